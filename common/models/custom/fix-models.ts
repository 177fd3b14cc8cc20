import type { ServerApp } from "../../../lib/application.ts";
import type { StoredDoc } from "../../../lib/db/types.ts";
import { allDocsByChunks, pBulkDocs } from "../../../lib/model-helper.ts";
import { Notifier } from "../../../lib/notifier.ts";
import type { Request } from "../../../lib/rest/index.ts";
import { deliverTo } from "../../../lib/utils.ts";

const DOCS_AT_A_TIME = 500;

const recordTypes = ["examination", "lab-results", "default", "check"];

/**
 * What an old document is that lacks its tag. The reporting copies come first: taken for visits, they would be
 * claimed twice. Documents that never had a tag, such as those of maintenance, are none of these.
 */
export function kindOf(doc: StoredDoc): string | undefined {
  if (doc.loopbackModel || /^(_design|custom)\//.test(doc._id)) return undefined;
  if (doc["originHrId"]) return "hr-r";
  if (recordTypes.includes(doc["type"] as string)) return "hr";
  if (doc["stackData"]) return "stack";
  // Foreigners have no birth number.
  if (doc["rc"] || doc["lastName"]) return "patient";
  return undefined;
}

export interface FixedModels {
  checked: number;
  fixed: number;
}

/** Tags the documents of the record database that lack their model kind. */
export async function fixModels(app: ServerApp, req?: Request): Promise<FixedModels> {
  const notifier = new Notifier(req && app, "fixModels", req, deliverTo.toAll);
  const { custom } = app.models;
  const count: FixedModels = { checked: 0, fixed: 0 };
  await allDocsByChunks(custom, {}, DOCS_AT_A_TIME, async (_error, { rows }) => {
    const tagged = rows.flatMap(({ doc }) => {
      const loopbackModel = doc && kindOf(doc);
      return loopbackModel ? [{ ...doc, loopbackModel }] : [];
    });
    // A refused document was saved at this moment, and got its tag by that.
    const results = tagged.length ? await pBulkDocs(custom, tagged) : [];
    count.checked += rows.length;
    count.fixed += results.filter(({ error }) => !error).length;
    notifier.print({ text: `fixModels: ${count.fixed}/${count.checked}`, severity: 0 });
  });
  notifier.print({ text: `fixModels: ${count.fixed}/${count.checked}`, severity: 1 });
  return count;
}
