import type { ServerApp } from "../../../lib/application.ts";
import { pAllDocs } from "../../../lib/db/client.ts";
import { createStorage, storageKind } from "../../../lib/db/pouch.ts";

export interface BundleMeta {
  type: string;
  bundleId: string;
  checksum: string;
  importedOn: string;
}

/** Each imported code list notes its bundle at the very end of its database. */
const notes = { startkey: "\uffffmeta/", endkey: "\uffffmeta/\uffff", include_docs: true };

/** What is known of the imported code lists, by source. */
export async function readBundlesMeta(app: ServerApp): Promise<{ [sourceId: string]: BundleMeta }> {
  const storage = createStorage(app.olvaPath("pouchdb"), storageKind(app.get("pouchdb").adapter));
  const databases = ((await storage.allDbs?.()) ?? []).filter((name) => name.startsWith("codesystem-"));
  const all: { [sourceId: string]: BundleMeta } = {};
  for (const database of databases) {
    const { rows } = await pAllDocs(database, notes);
    for (const { doc } of rows) {
      if (!doc) continue;
      const { type, bundleId, checksum, importedOn } = doc as unknown as BundleMeta;
      all[bundleId] = { type, bundleId, checksum, importedOn };
    }
  }
  return all;
}
