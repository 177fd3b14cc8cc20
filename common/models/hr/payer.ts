import type { OneAfterAnother } from "../../../lib/one-after-another.ts";
import type { CallOptions, Model } from "../../../lib/rest/index.ts";
import { followsPayer } from "../../../shared/clever-data.ts";
import { hrStates } from "../../../shared/cs.ts";
import { sameText } from "../../../shared/scalar.ts";
import { localIso } from "../../../shared/time-helper.ts";
import type { Hr } from "../../../shared/types/record.ts";
import { readStored } from "./query.ts";

/** A patient's card has got another insurer. */
export interface NewPayer {
  patientId: string;
  former: unknown;
  billTo: string | number;
}

/** By patient, the newest last. */
const changes = new Map<string, NewPayer[]>();

/** He may have got back one that he had before. */
function noteChange(change: NewPayer): void {
  const earlier = changes.get(change.patientId) ?? [];
  const others = earlier.filter(({ former }) => !sameText(former, change.billTo));
  changes.set(change.patientId, [...others, change]);
}

/** To whom a visit goes that still has a former payer of the card; nothing for one that keeps its own. */
function newPayerOf(record: Partial<Hr>): Hr["billTo"] {
  const known = changes.get(record.patientId ?? "") ?? [];
  return known.some(({ former }) => followsPayer(record, former)) ? known.at(-1)?.billTo : undefined;
}

/** A window that hasn't heard of the change yet saves its visit with the former payer, or even closes it. */
export function takeNewPayer(saved: Partial<Hr>, stored: Partial<Hr> = {}): void {
  const wasOpen = stored.state === hrStates.open;
  const record = { ...stored, ...saved, ...(wasOpen && { state: hrStates.open }) };
  const billTo = "billTo" in saved ? newPayerOf(record) : undefined;
  if (billTo !== undefined) saved.billTo = billTo;
}

/** His visits of today that are still open go to the new one. */
export async function changePayer(
  hr: Model<Hr>,
  turns: OneAfterAnother,
  change: NewPayer,
  options?: CallOptions,
): Promise<void> {
  noteChange(change);
  const today = localIso(new Date()).slice(0, 10);
  const query = { examinedFrom: today, examinedUntil: today, patientId: change.patientId };
  for await (const records of readStored(hr, query)) {
    for (const { _id: id } of records)
      await turns.run(id, async () => {
        const record = await hr.findById(id);
        const billTo = record && newPayerOf(record);
        if (billTo !== undefined) await hr.updateAttributes(id, { billTo }, options);
      });
  }
}
