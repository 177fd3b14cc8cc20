/** The storage without the data server, in a process of its own that does one work after another for `databases.ts`. */
import LevelDbAdapter from "pouchdb-adapter-leveldb";
import PouchCore from "pouchdb-core";
import { createConnector } from "../../lib/db/connector.ts";
import { storeDesign } from "../../lib/db/design-docs.ts";
import { stock } from "../../lib/db/map-reduce.ts";
import { createStorage, type Database, type PouchConstructor, storageKind } from "../../lib/db/pouch.ts";
import { type DesignDocs, quickViewBuilder } from "../../lib/db/view-builder.ts";
import { medians, milliseconds } from "./tools.ts";

/** What is measured, with the item of each single work. */
export interface Works {
  /** The id of a patient whose records are read. */
  patient: string;
  /** The records of a day; ISO 8601. */
  day: { from: string; until: string };
  record: string;
  save: string;
  /** Documents to write at once. */
  bulk: object[];
}
export type Work = { [name in keyof Works]: { name: name; item: Works[name] } }[keyof Works];

export interface Place {
  folder: string;
  adapter: string;
}

/** The database library as it comes: without our way of reading, and without waiting for the disk. */
function openLibrary({ folder }: Place): Database {
  const Pouch = PouchCore as unknown as PouchConstructor & { adapter(name: string, adapter: unknown): void };
  LevelDbAdapter({ adapter: (_name: string, adapter: unknown) => Pouch.adapter("library", adapter) });
  const db = new Pouch("ambdata", { adapter: "library", prefix: `${folder}/`, auto_compaction: true });
  return Object.assign(db, { query: stock.query });
}

function openStored({ folder, adapter }: Place): Database {
  const Storage = createStorage(folder, storageKind(adapter));
  return new Storage("ambdata");
}

async function perform(db: Database, work: Work): Promise<unknown> {
  switch (work.name) {
    case "patient":
      return db.query("hr/byPatientId", { key: work.item, include_docs: true });
    case "day":
      return db.query("hr/byDate", {
        startkey: work.item.from,
        endkey: work.item.until,
        include_docs: true,
      });
    case "record":
      return db.get(work.item);
    case "save":
      return db.put({ ...(await db.get(work.item)), summary: "Kontrola" });
    case "bulk":
      return db.bulkDocs(work.item);
  }
}

/** Without indexes the library builds them one by one, each on its first query. */
async function buildByQueries(db: Database, designs: DesignDocs): Promise<void> {
  for (const [name, design] of Object.entries(designs)) {
    await storeDesign(db, name, design);
    for (const view of Object.keys(design.views)) await db.query(`${name}/${view}`, { limit: 0 });
  }
}

const builders = {
  quickly: quickViewBuilder,
  "by queries": buildByQueries,
  /** As a start does it after an update. */
  "after an update": (db: Database, designDocs: DesignDocs) =>
    createConnector(() => db).autoupdate([{ name: "all", database: "ambdata", designDocs }]),
};

/** How much longer it takes to find a patient's records and read them as they are stored than to read them alone. */
async function compareReading(db: Database, patientId: string): Promise<number> {
  const find = async () => (await db.query("hr/byPatientId", { key: patientId })).rows.map(({ id }) => id);
  const ids = await find();
  const read = async (known: string[]) =>
    (await db.storedJson!(known)).map((json) => JSON.parse(String(json)));
  const rivals = [
    () => milliseconds(async () => db.storedJson!(await find())),
    () => milliseconds(() => read(ids)),
  ];
  const [found = 0, known = 1] = await medians(Array(100).fill(0), rivals);
  return found / known;
}

export type Request =
  | { open: "storage" | "library"; place: Place }
  | { build: keyof typeof builders; designs: DesignDocs }
  | { compareReading: string }
  | { work: Work }
  | { memory: true };

let db: Database;

/** Milliseconds, or megabytes of memory. */
async function answer(request: Request): Promise<number> {
  if ("open" in request) {
    db = request.open === "library" ? openLibrary(request.place) : openStored(request.place);
    return milliseconds(() => db.info());
  }
  if ("build" in request) {
    const took = await milliseconds(() => builders[request.build](db, request.designs));
    await db.close();
    return took;
  }
  if ("compareReading" in request) return compareReading(db, request.compareReading);
  if ("work" in request) return milliseconds(() => perform(db, request.work));
  return process.memoryUsage().rss / 2 ** 20;
}

process.on("message", async (request: Request) => process.send!(await answer(request)));
