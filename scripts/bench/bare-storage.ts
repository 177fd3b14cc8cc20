/** The storage without the data server, in a process of its own, with the work that `databases.ts` gives both. */
import { readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import LevelDbAdapter from "pouchdb-adapter-leveldb";
import PouchCore from "pouchdb-core";
import { stock } from "../../lib/db/map-reduce.ts";
import { createStorage, type Database, type PouchConstructor, storageKind } from "../../lib/db/pouch.ts";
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

/** The database library as it comes: without our way of reading, and without waiting for the disk. */
function openLibrary(folder: string): Database {
  const Pouch = PouchCore as unknown as PouchConstructor & { adapter(name: string, adapter: unknown): void };
  LevelDbAdapter({ adapter: (_name: string, adapter: unknown) => Pouch.adapter("library", adapter) });
  const db = new Pouch("ambdata", { adapter: "library", prefix: `${folder}/`, auto_compaction: true });
  return Object.assign(db, { query: stock.query });
}

async function measure(db: Database, work: Work): Promise<Results> {
  const { from: startkey, until: endkey } = work;
  return {
    patient: await median(work.patients, (key) => db.query("hr/byPatientId", { key, include_docs: true })),
    day: await median(work.records, () => db.query("hr/byDate", { startkey, endkey, include_docs: true })),
    record: await median(work.records, (id) => db.get(id)),
    save: await median(work.records, (id) => save(db, id)),
    bulk: await median([work.bulk], (docs) =>
      db.bulkDocs(docs.map((doc, at) => ({ ...doc, _id: `${db.adapter}-${at}` }))),
    ),
    memory: process.memoryUsage().rss / 2 ** 20,
  };
}

/** Without indexes the library builds them one by one, each on its first query. */
async function build({ folder, adapter, views }: Work): Promise<number> {
  for (const name of readdirSync(folder)) {
    if (name.includes("ambdata-mrview-")) rmSync(join(folder, name), { recursive: true });
  }
  const Storage = createStorage(folder, storageKind(adapter));
  const db = new Storage("ambdata");
  return seconds(async () => {
    for (const view of views) await db.query(view, { limit: 0 });
  });
}

/** Each kind of work in a fresh process: memory and what is known of views don't carry over. */
const kinds = {
  storage: (work: Work) => {
    const Storage = createStorage(work.folder, storageKind(work.adapter));
    return measure(new Storage("ambdata"), work);
  },
  library: (work: Work) => measure(openLibrary(work.folder), work),
  building: build,
};
export type Kind = keyof typeof kinds;

process.once("message", async ({ kind, work }: { kind: Kind; work: Work }) => {
  process.send!(await kinds[kind](work), () => process.exit(0));
});
