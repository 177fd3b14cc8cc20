import type { OneAfterAnother } from "../../../lib/one-after-another.ts";
import type { CallOptions, Model } from "../../../lib/rest/index.ts";
import { followsPayer } from "../../../shared/clever-data.ts";
import { localIso } from "../../../shared/time-helper.ts";
import type { Hr } from "../../../shared/types/record.ts";
import { readStored } from "./query.ts";

/** A patient's card has got another insurer. */
export interface NewPayer {
  patientId: string;
  former: unknown;
  billTo: string | number;
}

/** His visits of today that are still open go to the new one; a close that is under way keeps its own. */
export async function changePayer(
  hr: Model<Hr>,
  turns: OneAfterAnother,
  { patientId, former, billTo }: NewPayer,
  options?: CallOptions,
): Promise<void> {
  const today = localIso(new Date()).slice(0, 10);
  const query = { examinedFrom: today, examinedUntil: today, patientId };
  for await (const records of readStored(hr, query)) {
    for (const { _id: id } of records)
      await turns.run(id, async () => {
        const record = await hr.findById(id);
        if (record && followsPayer(record, former)) await hr.updateAttributes(id, { billTo }, options);
      });
  }
}
