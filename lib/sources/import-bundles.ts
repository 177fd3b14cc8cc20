/*
 * Brings downloaded bundles into databases or into the public folder. An import waits for the
 * folder's turn, checks that all listed files can be read, and then handles the bundles of
 * "pouchdb" and "public" one after another. A damaged index or an unreadable listed file ends the
 * process, whereas a bundle that fails is logged and told to the user and the rest go on. The
 * checksum stored after a bundle's data is what lets later runs skip it.
 */
import { createReadStream, existsSync } from "node:fs";
import { access, constants, mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { basename, join } from "node:path";
import { createInterface } from "node:readline";
import type { Readable } from "node:stream";
import { promisify } from "node:util";
import type { ServerApp } from "../application.ts";
import { openDatabase, pAllDocs, pBulkDocs, pBulkUpsert, RefusedDocuments } from "../db/client.ts";
import { createIfMissing } from "../db/pouch.ts";
import { statusOf } from "../db/store-error.ts";
import type { StoredDoc } from "../db/types.ts";
import { createLogger } from "../logger.ts";
import { readJsonFromBZ2, unpackBz2, untarBz2ToFolder } from "../utils.ts";
import { bundleTurns, indexName, inside, listedFiles } from "./bundle-index.ts";
import { CodeList, metaPrefix } from "./code-list.ts";

/** What a meta file says of its bundle. */
export interface BundleMeta {
  type: string;
  bundleId: string;
  /** Lies beside the meta file. */
  dataFile: string;
  /**
   * Without one the bundle is imported at every run.
   */
  checksum?: string;
  /**
   * Read for dumps only; the bundle's id is used when it is absent.
   */
  destinationDbName?: string;
}

export interface ImportedBundle extends BundleMeta {
  importedOn?: string;
  /** Nothing was done, since it was imported before. */
  _skip?: true;
}

const DOCS_AT_A_TIME = 1000;
const log = createLogger("codesystem");

/** A file of the bundles that can't be read: the next download brings it anew. */
class BadFile extends Error {
  /**
   * Decides how much is removed: with a path only this file and the ready mark, without one the
   * whole content of the folder.
   */
  readonly path: string | undefined;
  constructor(message: string, path?: string) {
    super(message);
    this.path = path;
  }
}

/**
 * Imports the downloaded bundles whose checksum is new, or all of them.
 *
 * @returns what became of the bundles, a list for each folder; an entry is empty when its bundle was not imported
 */
export async function importOlvaBundles(
  app: ServerApp,
  forceAll = false,
  folder = app.olvaPath("olva-data"),
  sourceId?: string,
): Promise<(ImportedBundle | undefined)[][]> {
  app.forUI("aktualizácia číselníkov");
  // Whoever else takes a turn for the same folder waits until the import has ended, so files don't
  // change while they are read.
  return bundleTurns.run(folder, async () => {
    // A forced import does not ask for the ready mark.
    if (!forceAll && !existsSync(join(folder, "_ready"))) {
      app.forUI("aktualizácia číselníkov ukončená");
      return [];
    }
    // The handler either throws or ends the process, so after this line the files are known to be
    // readable.
    const files = await readIndex(folder).catch((error) => endWithBadFiles(app, folder, error));
    const results = [await importFolder(app, join(folder, "pouchdb"), files, forceAll, sourceId)];
    const published = join(folder, "public");
    if (existsSync(published)) results.push(await importFolder(app, published, files, forceAll, sourceId));
    return results;
  });
}

/** The listed files, all of which can be read. */
async function readIndex(folder: string): Promise<string[]> {
  const text = await readFile(join(folder, indexName), "utf8").catch((error) => {
    throw new BadFile(`the index can't be read: ${error.message}`);
  });
  const files = listedFiles(folder, text, log).map(({ path }) => path);
  // All files are checked before the first bundle is touched, so a missing one is noticed while
  // the databases are still as they were.
  for (const file of files) {
    await access(file, constants.R_OK).catch((error) => {
      throw new BadFile(`a listed file can't be read: ${error.message}`, file);
    });
  }
  return files;
}

/** Half a bundle would look like a whole one at every further start, so the next one downloads it again. */
async function endWithBadFiles(app: ServerApp, folder: string, error: unknown): Promise<never> {
  if (!(error instanceof BadFile)) throw error;
  log.error({ err: error }, "the bundles of code lists are damaged");
  // Removing the ready mark makes the next unforced import return early instead of ending the
  // process again.
  const names = error.path ? [error.path, join(folder, "_ready")] : await contentOf(folder);
  for (const name of names) await rm(name, { recursive: true, force: true });
  app.forUI("problém dát číselníkov ... je nutný REŠTART aplikácie");
  process.exit(1);
}

async function contentOf(folder: string): Promise<string[]> {
  // A folder that can't be read counts as empty, so a missing "pouchdb" gives an empty list of
  // results.
  const names = await readdir(folder).catch(() => []);
  return names.map((name) => join(folder, name));
}

async function importFolder(
  app: ServerApp,
  folder: string,
  files: string[],
  forceAll: boolean,
  sourceId: string | undefined,
): Promise<(ImportedBundle | undefined)[]> {
  // Returns undefined so that it can stand in a catch: its value becomes the empty entry of the
  // failed bundle.
  const reportFailure = (what: string, error: unknown): undefined => {
    log.error({ err: error }, "%s is not imported", what);
    app.forUI("chyba aktualizácie číselníkov ... reštartujete alebo kontaktujte podporu");
    return undefined;
  };
  const metas: BundleMeta[] = [];
  for (const path of await contentOf(folder)) {
    if (!basename(path).startsWith("meta.")) continue;
    // A meta file that can't be read is reported but gets no entry in the results, as it never
    // joins the bundles.
    const meta = await readMeta(path).catch((error) => reportFailure(path, error));
    // Compares beginnings, because the index may list "atc.str.bz2" where the meta file says
    // "atc.str".
    const isListed = meta && files.some((file) => basename(file).startsWith(meta.dataFile));
    if (isListed && (!sourceId || meta.bundleId === sourceId)) metas.push(meta);
  }
  // Code lists come before dumps and dumps before public folders; within a type the order of the
  // folder stays.
  metas.sort((a, b) => (a.type < b.type ? -1 : a.type > b.type ? 1 : 0));

  const results: (ImportedBundle | undefined)[] = [];
  for (const meta of metas) {
    const result = importBundle(app, folder, meta, forceAll);
    results.push(await result.catch((error) => reportFailure(`bundle ${meta.bundleId}`, error)));
  }
  return results;
}

async function readMeta(path: string): Promise<BundleMeta> {
  const content = path.endsWith(".bz2")
    ? await readJsonFromBZ2(path)
    : JSON.parse(await readFile(path, "utf8"));
  const { type, bundleId, dataFile } = (content ?? {}) as BundleMeta;
  // Only these three are checked. Content that is null was replaced by an empty object above and
  // fails here as well.
  if (![type, bundleId, dataFile].every((text) => typeof text === "string" && text))
    throw new Error("type, bundleId and dataFile are needed");
  return content as BundleMeta;
}

async function importBundle(
  app: ServerApp,
  folder: string,
  meta: BundleMeta,
  forceAll: boolean,
): Promise<ImportedBundle | undefined> {
  const { type, bundleId } = meta;
  if (type === "public-folder") return unpackPublicFolder(app, folder, meta, forceAll);
  if (type === "dbdump") {
    const database = meta.destinationDbName ?? bundleId;
    // Thrown before the database is opened, so a refused name creates nothing.
    if (!mayBeReplaced(database)) throw new Error(`the database '${database}' is not open to bundles`);
    return replaceDatabase(database, folder, meta, forceAll);
  }
  const list = app.get("qzSources").getSourceCtlBySourceId(bundleId);
  // Other kinds of sources have the same id space but need not have a database to replace, so they
  // are passed over with a warning and an empty result.
  if (type !== "codesystem" || !(list instanceof CodeList)) {
    log.warn(`unidentified bundle: type='${type}', bundleId='${bundleId}'`);
    return undefined;
  }
  const imported = await replaceDatabase(list.database, folder, meta, forceAll);
  // The index in memory still describes the old items until the list follows; after a skip nothing
  // has changed.
  if (!imported._skip) await list.follow();
  return imported;
}

/** A dump replaces all that its database holds: what the practice itself writes must be out of its reach. */
const mayBeReplaced = (database: string): boolean =>
  /^[a-z][\w-]*$/i.test(database) && !/^(amb|col-termIndex-pacient)/i.test(database);

function dataPath(folder: string, { dataFile }: BundleMeta): string {
  const path = join(folder, dataFile);
  // The pattern adds what basename lets through: ".." is its own base name, and a backslash
  // separates folders only on Windows.
  if (basename(dataFile) !== dataFile || /[\\/]|^\.\.?$/.test(dataFile))
    throw new Error(`the data file '${dataFile}' does not lie beside its meta file`);
  // The plain file is preferred. Whether the compressed one exists is not checked here; a missing
  // one fails when it is read.
  return existsSync(path) ? path : `${path}.bz2`;
}

/**
 * Two missing checksums are not taken as equal: a bundle without one is never known.
 */
const isKnown = (
  meta: BundleMeta,
  last: { [key: string]: unknown } | undefined,
  forceAll: boolean,
): boolean => !forceAll && meta.checksum !== undefined && last?.["checksum"] === meta.checksum;

/**
 * Writes the new documents over the old ones and only then removes those that are gone: whenever it ends, the list is
 * usable. The checksum comes last, so that an unfinished import is done again.
 */
async function replaceDatabase(
  database: string,
  folder: string,
  meta: BundleMeta,
  forceAll: boolean,
): Promise<ImportedBundle> {
  const { type, bundleId, checksum } = meta;
  const path = dataPath(folder, meta);
  const db = openDatabase(database);
  await createIfMissing(db);
  const metaId = metaPrefix + bundleId;
  // A 404 means that this bundle was never completely imported here; other errors must not pass
  // for that.
  const last = await db.get(metaId).catch((error) => {
    if (statusOf(error) !== 404) throw error;
    return undefined;
  });
  if (isKnown(meta, last, forceAll)) return { ...meta, _skip: true };

  // Ends before the meta documents, which would otherwise be counted as gone and deleted.
  const { rows } = await pAllDocs(database, { endkey: metaPrefix });
  const revisions = new Map(rows.map(({ id, value }) => [id, value.rev]));
  // Starts with every old id and loses each one that the file brings; what remains is deleted at
  // the end.
  const gone = new Set(revisions.keys());
  await eachPart(path, async (docs) => {
    // A revision from the file means nothing in this database. The one held here must be sent, or
    // the store refuses the change as a conflict.
    const results = await pBulkDocs(
      database,
      docs.map(({ _rev, ...doc }) => ({ ...doc, ...revisionOf(revisions, doc._id) })),
    );
    const refused = results.filter(({ error }) => error);
    // Stops before anything is deleted, so old items that were not replaced remain.
    if (refused.length > 0) throw new RefusedDocuments(database, refused);
    for (const { id, rev } of results) {
      gone.delete(id);
      // The same id may return in a later part and then needs the revision just written.
      if (rev) revisions.set(id, rev);
    }
  });
  // Each written id is among the revisions but no longer among the gone, so equal sizes mean that
  // nothing was written. With A1 and A2 stored, a file of A2 and A3 gives 3 revisions and 1 gone;
  // an empty file gives 2 and 2, and deleting would empty the list.
  if (gone.size === revisions.size) throw new Error(`${path} holds no documents`);
  await pBulkDocs(
    database,
    [...gone].map((_id) => ({ _id, ...revisionOf(revisions, _id), _deleted: true })),
  );

  const importedOn = new Date().toISOString();
  await pBulkUpsert(database, { [metaId]: { type, bundleId, checksum, importedOn } });
  return { ...meta, importedOn };
}

function revisionOf(revisions: Map<string, string>, id: string): { _rev?: string } {
  const _rev = revisions.get(id);
  return _rev ? { _rev } : {};
}

/** The documents of a data file, one a line, in parts. */
async function eachPart(path: string, onPart: (docs: StoredDoc[]) => Promise<void>): Promise<void> {
  const read = async (content: Readable) => {
    // Keyed by id, so of two lines with the same id in one part the last counts, and a bulk write
    // never holds a document twice.
    let part = new Map<string, StoredDoc>();
    for await (const line of createInterface({ input: content, crlfDelay: Number.POSITIVE_INFINITY })) {
      if (!line.trim()) continue;
      // A cut line throws here. Parts written before it stay, but the caller reaches neither the
      // deletion nor the checksum.
      const doc: StoredDoc = JSON.parse(line);
      // Views are code that the server would run.
      if (doc._id.startsWith("_")) continue;
      part.set(doc._id, doc);
      if (part.size < DOCS_AT_A_TIME) continue;
      await onPart([...part.values()]);
      part = new Map();
    }
    // The rest that did not fill a part; an empty file never calls onPart.
    if (part.size > 0) await onPart([...part.values()]);
  };
  if (path.endsWith(".bz2")) await unpackBz2(path, read);
  else await read(createReadStream(path));
}

async function unpackPublicFolder(
  app: ServerApp,
  folder: string,
  meta: BundleMeta,
  forceAll: boolean,
): Promise<ImportedBundle> {
  const target = app.get("olvaPublicPath");
  // The copy of the meta file serves as the memory of what was unpacked, as there is no database
  // for it. The id becomes part of a file name, so it must not lead out of the target.
  const copy = inside(target, `meta.${meta.bundleId}.json`);
  if (!copy) throw new Error(`'${meta.bundleId}' is no name of a bundle`);
  const path = dataPath(folder, meta);
  // A missing copy means that the folder was not unpacked yet.
  const last = await readFile(copy, "utf8").then(JSON.parse, () => undefined);
  if (isKnown(meta, last, forceAll)) return { ...meta, _skip: true };
  await mkdir(target, { recursive: true });
  await promisify(untarBz2ToFolder)(path, target);
  const imported = { ...meta, importedOn: new Date().toISOString() };
  // Written only after unpacking, so that an interrupted one is repeated.
  await writeFile(copy, JSON.stringify(imported));
  return imported;
}
