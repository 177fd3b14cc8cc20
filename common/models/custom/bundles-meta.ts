import type { ServerApp } from "../../../lib/application.ts";
import { pAllDocs } from "../../../lib/db/client.ts";
import { statusOf } from "../../../lib/db/store-error.ts";
import { metaPrefix } from "../../../lib/sources/code-list.ts";

export interface BundleMeta {
  type: string;
  bundleId: string;
  checksum: string;
  importedOn: string;
}

/** Each imported code list notes its bundle at the very end of its database. */
const notes = { startkey: metaPrefix, endkey: `${metaPrefix}\uffff`, include_docs: true };

/** What is known of the imported code lists, by source. */
export async function readBundlesMeta(app: ServerApp): Promise<{ [sourceId: string]: BundleMeta }> {
  const all: { [sourceId: string]: BundleMeta } = {};
  for (const { database } of app.get("qzSources").codeLists()) {
    const { rows } = await pAllDocs(database, notes).catch((error) => {
      // A server of its own has only the databases of imported lists.
      if (statusOf(error) === 404) return { rows: [] };
      throw error;
    });
    for (const { doc } of rows) {
      if (!doc) continue;
      const { type, bundleId, checksum, importedOn } = doc as unknown as BundleMeta;
      all[bundleId] = { type, bundleId, checksum, importedOn };
    }
  }
  return all;
}
