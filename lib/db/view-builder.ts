import { access, readdir } from "node:fs/promises";
import { join } from "node:path";
import { collate, normalizeKey, toIndexableString } from "pouchdb-collate";
import { createLogger } from "../logger.ts";
import { storeDesign } from "./design-docs.ts";
import { isIndex } from "./index-check.ts";
import { type IndexEntry, type IndexWriter, openIndex, type StoredView, writerFor } from "./index-writer.ts";
import { rowsOf, signatureOf } from "./map-reduce.ts";
import { pagesOf } from "./pages.ts";
import type { Database, OpenDatabase } from "./pouch.ts";
import { statusOf } from "./store-error.ts";
import type { DesignDoc, StoredDoc } from "./types.ts";

export type DesignDocs = { [name: string]: DesignDoc };

const DOCS_AT_A_TIME = 1000;

/**
 * Builds the views of a database that no server serves at the time: `true` takes those of its stored design
 * documents, else the given ones are stored and taken. Existing indexes are made anew.
 */
export async function quickViewBuilder(db: Database, selection: true | DesignDocs): Promise<void> {
  if (selection !== true) {
    for (const [name, design] of Object.entries(selection)) await storeDesign(db, name, design);
  }
  const isWanted = ({ name }: StoredView) =>
    selection === true || Object.hasOwn(selection, name.split("/")[0]!);
  await buildViews(db, (await storedViews(db)).filter(isWanted));
}

/** Builds those that nobody has built yet, or not to their end. */
export async function buildMissingViews(db: Database): Promise<void> {
  const views = await storedViews(db);
  const indexes = await Promise.all(views.map((view) => openIndex(db, view)));
  await buildViews(
    db,
    views.filter((_, place) => !indexes[place]!.seq),
  );
}

async function buildViews(db: Database, views: StoredView[]): Promise<void> {
  const note = await readNote(db);
  if (views.length > 0) {
    await db.put({ ...note, _id: BUILDING });
    await fillIndexes(db, views);
  }
  const done = await readNote(db);
  if (done) await db.remove(BUILDING, done._rev!);
}

/** While this document is there, views are being built, or were when the server was stopped. */
const BUILDING = "_local/views-being-built";
const readNote = (db: Database): Promise<StoredDoc | undefined> => readIfThere(db, BUILDING);
export const isBuildUnfinished = async (db: Database): Promise<boolean> => Boolean(await readNote(db));

/** Each document is read once for all views; the library would read it again for every view, and more slowly. */
async function fillIndexes(db: Database, views: StoredView[]): Promise<void> {
  await dropIndexes(db, views);
  // Views that are alike share an index.
  const indexed = [...new Map(views.map((view) => [signatureOf(view), view])).values()];
  const writers: IndexWriter[] = [];
  let writing: Promise<unknown> = Promise.resolve();
  try {
    for (const view of indexed) writers.push(await writerFor(db, view));
    const { update_seq } = await db.info();
    for await (const { rows } of pagesOf(db, { limit: DOCS_AT_A_TIME, include_docs: true })) {
      const docs = rows.flatMap(({ id, doc }) => (doc && !id.startsWith("_design/") ? doc : []));
      const entries = indexed.map(({ map }) => docs.flatMap((doc) => indexEntries(map, doc)));
      await writing;
      writing = Promise.all(writers.map((writer, place) => writer.write(entries[place]!)));
      // Its failure is met with the next page.
      writing.catch(() => {});
    }
    await writing;
    for (const writer of writers) await writer.finish(update_seq);
  } finally {
    await Promise.allSettled([writing]);
    await Promise.all(writers.map((writer) => writer.close()));
  }
  // What was written meanwhile.
  for (const { name } of views) await db.query(name, { limit: 0 });
}

/** The entries of one document, as the library writes them: its rows, and the list by which it finds them again. */
function indexEntries(map: string, doc: StoredDoc): IndexEntry[] {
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

const readIfThere = (db: Database, id: string): Promise<StoredDoc | undefined> =>
  db.get(id).catch((error) => {
    if (statusOf(error) === 404) return undefined;
    throw error;
  });

async function dropIndexes(db: Database, views: StoredView[]): Promise<void> {
  // The library notes here which indexes belong to a view.
  const noted = await readIfThere(db, "_local/mrviews");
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
