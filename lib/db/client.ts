import { answerTo } from "../callback.ts";
import { slices } from "../lists.ts";
import { type AllDocsResult, pagesOf } from "./pages.ts";
import { type Database, type OpenDatabase, remoteDatabases } from "./pouch.ts";
import type { BulkResult, StoredDoc, ViewOptions, ViewResult } from "./types.ts";
import { gated } from "./view-gate.ts";

/**
 * Reads and writes of whole databases. The process that holds the storage works on it directly
 * (`useDatabases`); every other one speaks to the server named by `OLVA_DB_REMOTE`.
 */

export type Callback<T = void> = (error: Error | null, result?: T) => void;
export type AllDocsRow = AllDocsResult["rows"][number];
export type { AllDocsResult };

export const defaultRemote = "http://127.0.0.1:5984";

const KEYS_AT_A_TIME = 100;
const DOCS_AT_A_TIME = 5000;
const TRIES = 3;

let openCurrent: OpenDatabase | undefined;

/** From now on all databases of this process are opened with `open`; without it the remote server serves again. */
export function useDatabases(open: OpenDatabase | undefined): void {
  openCurrent = open;
}

export function openDatabase(name: string): Database {
  openCurrent ??= remoteDatabases(process.env["OLVA_DB_REMOTE"] || defaultRemote);
  return gated(openCurrent(name));
}

/** Rows of a view of the design document `modelName`; the end key is inclusive. */
export function queryView(
  dbName: string,
  modelName: string,
  viewName: string,
  options: ViewOptions,
  cb: Callback<ViewResult>,
): void;
export function queryView(
  dbName: string,
  modelName: string,
  viewName: string,
  options?: ViewOptions,
): Promise<ViewResult>;
export function queryView(
  dbName: string,
  modelName: string,
  viewName: string,
  options: ViewOptions = {},
  cb?: Callback<ViewResult>,
): Promise<ViewResult> | undefined {
  const result = openDatabase(dbName).query(`${modelName}/${viewName}`, given(options));
  if (!cb) return result;
  void answerTo(cb, result);
  return undefined;
}

/** The all-documents list; long key lists are read in parts, in the order of the keys. */
export function allDocs(dbName: string, options: ViewOptions, cb: Callback<AllDocsResult>): void {
  void answerTo(cb, pAllDocs(dbName, options));
}

export async function pAllDocs(dbName: string, options: ViewOptions = {}): Promise<AllDocsResult> {
  const db = openDatabase(dbName);
  const { keys, ...others } = given(options);
  if (!keys || keys.length <= KEYS_AT_A_TIME) return db.allDocs(given(options));
  const rows: AllDocsRow[] = [];
  let total_rows = 0;
  for (const part of slices(keys, KEYS_AT_A_TIME)) {
    const page = await db.allDocs({ ...others, keys: part });
    rows.push(...page.rows);
    total_rows = page.total_rows;
  }
  return { total_rows, offset: 0, rows };
}

/** Documents as JSON, in the order of the ids; undefined for a missing one. */
export async function pAllJson(dbName: string, ids: string[]): Promise<(Buffer | undefined)[]> {
  const stored = (await openDatabase(dbName).storedJson?.(ids)) ?? [];
  const keys = ids.filter((_id, index) => !stored[index]);
  if (keys.length === 0) return stored;
  const { rows } = await pAllDocs(dbName, { keys, include_docs: true });
  const others = new Map(rows.flatMap(({ doc }) => (doc ? [[doc._id, doc]] : [])));
  return ids.map((id, index) => {
    const doc = others.get(id);
    return stored[index] ?? (doc && Buffer.from(JSON.stringify(doc)));
  });
}

/**
 * Pages through a database in id order, documents included, and awaits `onPage` for each page, the last
 * (possibly empty) one too. A failed read rejects. Gives the count of rows read.
 */
export async function allDocsByChunks(
  dbName: string,
  filter: ViewOptions,
  chunkSize: number,
  onPage: (error: null, page: AllDocsResult) => unknown,
): Promise<number> {
  const options: ViewOptions = { limit: chunkSize, include_docs: true, ...filter };
  if (options.keys) {
    const page = await pAllDocs(dbName, { ...filter, include_docs: filter.include_docs ?? true });
    await onPage(null, page);
    return page.rows.length;
  }
  let count = 0;
  const pages = pagesOf(openDatabase(dbName), { ...given(options), limit: options.limit ?? chunkSize });
  for await (const page of pages) {
    count += page.rows.length;
    await onPage(null, page);
  }
  return count;
}

/** Documents by id, each written over its current revision. Ends with an error that names the refused ones. */
export function bulkUpsert(dbName: string, docsMap: { [id: string]: object }, cb: Callback): void {
  void answerTo(cb, pBulkUpsert(dbName, docsMap));
}

export async function pBulkUpsert(dbName: string, docsMap: { [id: string]: object }): Promise<void> {
  for (const ids of slices(Object.keys(docsMap), DOCS_AT_A_TIME)) {
    let open = ids;
    let refused: BulkResult[] = [];
    for (let tries = 0; tries < TRIES && open.length > 0; tries++) {
      const current = await currentRevisions(dbName, open);
      const docs = open.map((id) => {
        const { _rev, ...doc } = docsMap[id] as StoredDoc;
        const rev = current.get(id);
        return rev ? { ...doc, _id: id, _rev: rev } : { ...doc, _id: id };
      });
      refused = (await pBulkDocs(dbName, docs)).filter((result) => result.error);
      open = refused.map((result) => result.id);
    }
    if (open.length > 0) throw new RefusedDocuments(dbName, refused);
  }
}

/** Refused documents are reported among the results, not as a failure. */
export function pBulkDocs(dbName: string, docs: object[]): Promise<BulkResult[]> {
  return openDatabase(dbName).bulkDocs(docs);
}

export class RefusedDocuments extends Error {
  readonly refused: BulkResult[];
  constructor(dbName: string, refused: BulkResult[]) {
    const names = refused.slice(0, 10).map(({ id, error }) => `${id} (${error})`);
    if (refused.length > names.length) names.push("...");
    super(`${refused.length} documents of ${dbName} were not written: ${names.join(", ")}`);
    this.name = "RefusedDocuments";
    this.refused = refused;
  }
}

async function currentRevisions(dbName: string, ids: string[]): Promise<Map<string, string>> {
  const { rows } = await pAllDocs(dbName, { keys: ids });
  return new Map(rows.flatMap((row) => (row.value && !row.value.deleted ? [[row.id, row.value.rev]] : [])));
}

/** The library takes a present but undefined option for a given one. */
function given(options: ViewOptions): ViewOptions {
  return Object.fromEntries(Object.entries(options).filter(([, value]) => value !== undefined));
}
