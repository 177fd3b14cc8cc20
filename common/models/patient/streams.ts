import { Readable } from "node:stream";
import { pQueryView } from "../../../lib/model-helper.ts";
import type { Model } from "../../../lib/rest/index.ts";
import type { StoredPatient } from "./model.ts";

/** Every stored patient as `{ id }`, in the order of the codes, one by one or a list for each `limit` of them. */
export function streamAllPatientIds(model: Model<StoredPatient>, limit: number, inBatch: boolean): Readable {
  async function* items() {
    // Several patients may have one code: a page begins at the last code, behind those that were seen with it.
    let startkey: unknown;
    let skip = 0;
    for (;;) {
      const { rows } = await pQueryView(model, "byCode", { limit, startkey, skip });
      const page = rows.map(({ id }) => ({ id }));
      if (inBatch && page.length > 0) yield page;
      else if (!inBatch) yield* page;
      if (rows.length < limit) return;
      const last = rows.at(-1)?.key;
      const seen = rows.filter(({ key }) => key === last).length;
      skip = last === startkey ? skip + seen : seen;
      startkey = last;
    }
  }
  return Readable.from(items(), { highWaterMark: 1 });
}
