import { access, readdir } from "node:fs/promises";
import { join } from "node:path";
import { collate, normalizeKey, toIndexableString } from "pouchdb-collate";
import { createLogger } from "../logger.ts";
import { storeDesign } from "./design-docs.ts";
import { isIndex } from "./index-check.ts";
import { rowsOf, signatureOf } from "./map-reduce.ts";
import { pagesOf } from "./pages.ts";
import type { Database, OpenDatabase } from "./pouch.ts";
import { statusOf } from "./store-error.ts";
import type { DesignDoc, StoredDoc } from "./types.ts";

export type DesignDocs = { [name: string]: DesignDoc };

interface StoredView {
  /** Design document, "/" and view. */
  name: string;
  map: string;
  reduce?: string;
}

/** A view as the database library keeps it open. */
interface OpenIndex {
  db: Database;
  seq: number | string;
}

const DOCS_AT_A_TIME = 1000;

/**
 * Builds the views of a database that no server serves at the time: `true` takes those of its stored design
 * documents, else the given ones are stored and taken. Existing indexes are made anew. Each document is read
 * once for all views; the library would read it again for every view, and more slowly.
 */
export async function quickViewBuilder(db: Database, selection: true | DesignDocs): Promise<void> {
  if (selection !== true) {
    for (const [name, design] of Object.entries(selection)) await storeDesign(db, name, design);
  }
  const views = (await storedViews(db)).filter(
    ({ name }) => selection === true || Object.hasOwn(selection, name.split("/")[0]!),
  );
  await dropIndexes(db, views);

  const indexes = await Promise.all(views.map((view) => openIndex(db, view)));
  const { update_seq } = await db.info();
  for await (const { rows } of pagesOf(db, { limit: DOCS_AT_A_TIME, include_docs: true })) {
    const docs = rows.flatMap(({ id, doc }) => (doc && !id.startsWith("_design/") ? doc : []));
    await Promise.all(
      views.map(({ map }, index) =>
        indexes[index]!.db.bulkDocs(docs.flatMap((doc) => indexEntries(map, doc))),
      ),
    );
  }
  for (const index of indexes) {
    await index.db.put({ _id: "_local/lastSeq", seq: update_seq });
    index.seq = update_seq;
  }
  // What was written meanwhile.
  for (const { name } of views) await db.query(name, { limit: 0 });
}

/** The entries of one document, as the library writes them: its rows, and the list by which it finds them again. */
function indexEntries(map: string, doc: StoredDoc): object[] {
  const rows = rowsOf(map, doc)
    .map(({ key, value }) => ({ key: normalizeKey(key), value: normalizeKey(value) }))
    .sort((a, b) => collate(a.key, b.key) || collate(a.value, b.value));
  const entries = rows.map(({ key, value }, place) => {
    const isRepeated = place > 0 && collate(key, rows[place - 1]!.key) === 0;
    const _id = toIndexableString(isRepeated ? [key, doc._id, place] : [key, doc._id]);
    return value === null ? { _id } : { _id, value };
  });
  return [...entries, { _id: `_local/doc_${doc._id}`, keys: entries.map((entry) => entry._id) }];
}

async function storedViews(db: Database): Promise<StoredView[]> {
  const { rows } = await db.allDocs({ startkey: "_design/", endkey: "_design/\uffff", include_docs: true });
  return rows.flatMap(({ id, doc }) => {
    const design = id.slice(id.lastIndexOf("/") + 1);
    return Object.entries((doc?.["views"] ?? {}) as DesignDoc["views"]).map(([view, { map, reduce }]) => ({
      name: `${design}/${view}`,
      map,
      reduce,
    }));
  });
}

/** Names of all stored views of a database. */
export async function viewsOf(db: Database): Promise<string[]> {
  return (await storedViews(db)).map((view) => view.name);
}

async function openIndex(db: Database, view: StoredView): Promise<OpenIndex> {
  await db.query(view.name, { limit: 0, stale: "ok" });
  const open = (db as unknown as { _cachedViews: { [signature: string]: Promise<OpenIndex> } })._cachedViews;
  return (await open[signatureOf(view)])!;
}

async function dropIndexes(db: Database, views: StoredView[]): Promise<void> {
  // The library notes here which indexes belong to a view.
  const noted = await db.get("_local/mrviews").catch((error) => {
    if (statusOf(error) === 404) return undefined;
    throw error;
  });
  const indexes = (noted?.["views"] ?? {}) as { [view: string]: { [index: string]: true } };
  const Storage = db.constructor as new (name: string, options: object) => Database;
  const options = (db as unknown as { __opts: object }).__opts;
  const names = new Set(views.flatMap(({ name }) => Object.keys(indexes[name] ?? {})));
  await Promise.all([...names].map((name) => new Storage(name, options).destroy()));
}

/** One index of any database counts: whether views are there is decided by the folder's listing alone. */
export async function hasMissingView(folder: string): Promise<boolean> {
  return !(await readdir(folder)).some(isIndex);
}

/** Builds the views of one database of a folder. "rebuild" takes the stored design documents, others the given ones. */
export async function rebuildViews(
  dbName: string,
  folder: string,
  designDocs: DesignDocs,
  command: string | undefined,
  open: OpenDatabase,
): Promise<void> {
  const log = createLogger("dbserver");
  const path = join(folder, dbName);
  try {
    await access(path);
  } catch {
    log.warn("neexistujúca databáza %s", path);
    return;
  }
  log.info("vytváram indexy pre databázu v %s", dbName);
  const db = open(dbName);
  await quickViewBuilder(db, command === "rebuild" ? true : designDocs);
  await db.close();
}
