/** The storage alone, in a process of its own, with the work that `databases.ts` gives the data server. */
import { readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { createStorage, type Database, storageKind } from "../../lib/db/pouch.ts";
import type { StoredDoc } from "../../lib/db/types.ts";
import { median, seconds } from "./tools.ts";

export interface Work {
  folder: string;
  adapter: string;
  patients: string[];
  records: string[];
  /** ISO 8601. */
  from: string;
  until: string;
  /** Documents to write at once. */
  bulk: object[];
  views: string[];
}

export interface Results {
  patient: number;
  day: number;
  record: number;
  save: number;
  bulk: number;
  memory: number;
}

async function save(db: Database, id: string): Promise<void> {
  const doc: StoredDoc = await db.get(id);
  await db.put({ ...doc, summary: "Kontrola" });
}

async function measure(work: Work): Promise<Results & { building: number }> {
  const Storage = createStorage(work.folder, storageKind(work.adapter));
  const db = new Storage("ambdata");
  const { from: startkey, until: endkey } = work;
  const results = {
    patient: await median(work.patients, (key) => db.query("hr/byPatientId", { key, include_docs: true })),
    day: await median(work.records, () => db.query("hr/byDate", { startkey, endkey, include_docs: true })),
    record: await median(work.records, (id) => db.get(id)),
    save: await median(work.records, (id) => save(db, id)),
    bulk: await median([work.bulk], (docs) => db.bulkDocs(docs)),
    memory: process.memoryUsage().rss / 2 ** 20,
  };

  // Without indexes the library builds them one by one, each on its first query.
  await db.close();
  for (const name of readdirSync(work.folder)) {
    if (name.includes("ambdata-mrview-")) rmSync(join(work.folder, name), { recursive: true });
  }
  const fresh = new Storage("ambdata");
  const building = await seconds(async () => {
    for (const view of work.views) await fresh.query(view, { limit: 0 });
  });
  return { ...results, building };
}

process.once("message", async (work: Work) => {
  process.send!(await measure(work), () => process.exit(0));
});
