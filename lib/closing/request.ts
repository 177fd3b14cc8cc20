import { formatDay, readDay, startOfDay } from "../../shared/date-math.ts";
import { asText } from "../../shared/scalar.ts";
import { dateToMonthId, makeHxError } from "../utils.ts";
import type { ClosingOptions } from "./types.ts";

/** What windows send, checked: a month becomes the name of a folder, and that folder may be deleted. */

const MONTH = /^\d{4}\/(0[1-9]|1[0-2])$/;
const DATE = /^(\d{4})-(\d\d)-(\d\d)(T\d\d:\d\d(:\d\d(\.\d+)?)?(Z|[+-]\d\d:?\d\d)?)?$/;

/** "2026/03" or an ISO date; a time means the month in which it lies by the local clock. */
export function readMonth(refDate: string): string {
  if (MONTH.test(refDate)) return refDate;
  const [, year, month, day, time] = DATE.exec(refDate) ?? [];
  const isDay = Boolean(day) && !Number.isNaN(readDay(`${day}.${month}.${year}`).getTime());
  if (isDay && !time) return `${year}/${month}`;
  const monthId = isDay && !Number.isNaN(Date.parse(refDate)) && dateToMonthId(refDate);
  if (!monthId) throw makeHxError(`neznáme obdobie "${refDate}"`);
  return monthId;
}

/** Options of the invoices as the user fills them in. */
export interface FaOpts {
  /** "DD.MM.YYYY" */
  datumOdoslania?: unknown;
  dniSplatnosti?: unknown;
  lekarId?: unknown;
  setSequence?: unknown;
}

const isGiven = (value: unknown): boolean => value !== undefined && value !== null && value !== "";

export function readFaOpts({
  datumOdoslania,
  dniSplatnosti,
  lekarId,
  setSequence,
}: FaOpts = {}): Omit<ClosingOptions, "close" | "identity"> {
  const day = isGiven(datumOdoslania) ? readDay(String(datumOdoslania)) : startOfDay(new Date());
  if (Number.isNaN(day.getTime())) throw makeHxError(`neznámy dátum odoslania "${datumOdoslania}"`);
  const first = isGiven(setSequence) ? Number(setSequence) : undefined;
  if (first !== undefined && !(/^\d+$/.test(String(setSequence).trim()) && Number.isSafeInteger(first)))
    throw makeHxError(`"${setSequence}" nie je číslo, od ktorého sa dá číslovať`);
  return {
    datumOdoslania: day,
    ...(isGiven(dniSplatnosti) && { dniSplatnosti: dniSplatnosti as number | string }),
    ...(isGiven(lekarId) && { lekarId: String(lekarId) }),
    ...(first !== undefined && { setSequence: first }),
  };
}

/** What goes into batches and invoices, with its name in the form. */
const optionNames = {
  datumOdoslania: "Dátum odoslania",
  dniSplatnosti: "Počet dní splatnosti",
  lekarId: "Zjednotiť pod lekára",
};
type OptionName = keyof typeof optionNames;

/** The options of a build as texts, to be compared later. */
export type BuildOptions = { [name in OptionName]: string };

export const buildOptionsOf = ({
  datumOdoslania,
  dniSplatnosti,
  lekarId,
}: Pick<ClosingOptions, OptionName>): BuildOptions => ({
  datumOdoslania: formatDay(datumOdoslania),
  dniSplatnosti: asText(dniSplatnosti),
  lekarId: asText(lekarId),
});

/** Names of what the user has filled in otherwise than for the build. No doctor is a choice, too: each claims his own. */
export function changedOptions(built: BuildOptions, faOpts: FaOpts = {}): string[] {
  const asked = buildOptionsOf(readFaOpts(faOpts));
  return (Object.keys(optionNames) as OptionName[])
    .filter((name) => (name === "lekarId" ? faOpts.lekarId !== undefined : isGiven(faOpts[name])))
    .filter((name) => asked[name] !== built[name])
    .map((name) => optionNames[name]);
}
