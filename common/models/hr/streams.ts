import { Readable } from "node:stream";
import { createLogger } from "../../../lib/logger.ts";
import { pQueryView } from "../../../lib/model-helper.ts";
import type { FindOptions, Instance, Model } from "../../../lib/rest/index.ts";
import type { Hr, HrReporting } from "../../../shared/types/record.ts";

export interface StreamedHr {
  /** The patient's id. */
  id: string | undefined;
  hr: Instance<Hr>;
  /** The record's reporting copies. */
  hrRep?: Instance<HrReporting>[];
}

/** The database looks up all keys of a query at once and answers nobody else meanwhile. */
const KEYS_AT_A_TIME = 50;

const log = createLogger("hr");

/** The records that one query finds, one by one or in lists of `chunkSize`. */
export function streamFind(hr: Model<Hr>, filter: FindOptions, chunkSize?: number | false): Readable {
  async function* items() {
    const found = (await hr.find(filter)).map((record): StreamedHr => ({ id: record.patientId, hr: record }));
    if (!chunkSize) yield* found;
    else
      for (let start = 0; start < found.length; start += chunkSize)
        yield found.slice(start, start + chunkSize);
  }
  return Readable.from(items(), { highWaterMark: 1 });
}

/** Adds to each item the reporting copies of its record. */
export async function batchLoadHrReporting(hr: Model<Hr>, chunk: StreamedHr[]): Promise<StreamedHr[]> {
  const items = new Map(chunk.map((item) => [item.hr.id, item]));
  for (const item of chunk) item.hrRep = [];
  const ids = [...items.keys()];
  for (let start = 0; start < ids.length; start += KEYS_AT_A_TIME) {
    const { rows } = await pQueryView(hr.app.models.hrReporting, "byOriginHrId", {
      keys: ids.slice(start, start + KEYS_AT_A_TIME),
      include_docs: true,
    });
    for (const { key, doc, error } of rows) {
      if (!doc || error || doc._deleted) continue;
      const item = items.get(String(key));
      if (item) item.hrRep?.push({ ...doc, id: doc._id } as Instance<HrReporting>);
      else log.error("error in batchLoadHrReporting");
    }
  }
  return chunk;
}
