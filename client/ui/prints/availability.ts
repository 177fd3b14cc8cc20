/** What entries ask before they offer themselves. */
import type { PrintData, PrintIdentity, PrintRecord } from "../../../shared/types/print.ts";

export const noRecord = "je nutné otvoriť dekurz";
export const needsRecord = ({ s }: PrintData): string | false => (s ? false : noRecord);

/** Also true for a code whose last section was removed. */
export const hasSection = (record: PrintRecord, code: string): boolean =>
  Object.hasOwn(record.data ?? {}, code);

const isInsurerEnabled =
  (name: string) =>
  (identity: PrintIdentity | undefined): boolean =>
    (identity?.config?.[name] as { enable?: unknown } | undefined)?.enable === 1;

/** Services of the insurers 24, 25 and 27. */
export const isBloEnabled = isInsurerEnabled("blo");
export const isVszpEnabled = isInsurerEnabled("vszp");
export const isUnionEnabled = isInsurerEnabled("union");
