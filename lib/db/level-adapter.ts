import LevelDbAdapter from "pouchdb-adapter-leveldb";
import { afterIndexCheck } from "./index-check.ts";
import { readFailure, storeAt } from "./level.ts";
import { refuseMalformed, type StorageAdapter } from "./malformed.ts";
import { closeWithIndexes } from "./map-reduce.ts";
import type { Database } from "./pouch.ts";
import { readStoredJson } from "./stored-json.ts";
import type { StoredDoc } from "./types.ts";

interface Row {
  id?: string;
  key: string;
  value?: { rev: string; deleted?: boolean };
  doc?: StoredDoc | null;
  error?: string;
}

interface AllDocsOptions {
  keys?: string[];
  key?: string;
  include_docs?: boolean;
  attachments?: boolean;
  conflicts?: boolean;
  deleted?: string;
  update_seq?: boolean;
}

interface AllDocsResult {
  total_rows: number;
  offset?: number;
  rows: Row[];
}

type Callback<T> = (error: unknown, result?: T) => void;

interface Adapter extends StorageAdapter, Pick<Database, "storedJson"> {
  _allDocs(options: AllDocsOptions, callback: Callback<AllDocsResult>): unknown;
  _get(id: string, options: object, callback: Callback<{ doc: StoredDoc }>): void;
  _close(callback: (error?: unknown) => void): void;
  _info(callback: Callback<{ doc_count: number }>): void;
}

/** Decoding them holds up every other window; more at a time would not be faster. */
const DOCS_AT_A_TIME = 100;

/** Plugin: the adapter "leveldb", which reads many documents at a time. */
export function levelAdapter(Pouch: {
  adapter(name: string, adapter: unknown, preferred: boolean): void;
}): void {
  LevelDbAdapter({
    adapter(
      name: string,
      Base: (this: Adapter, options: object, callback: Callback<unknown>) => void,
      preferred: boolean,
    ) {
      function FastLevelPouch(this: Adapter, options: { name: string }, callback: Callback<unknown>): void {
        Base.call(this, options, afterIndexCheck(this, options.name, callback));
        tellFailures(this);
        readTogether(this);
        closeWithIndexes(this);
        refuseMalformed(this);
        this.storedJson = async (ids) => {
          const store = storeAt(options.name);
          return store ? readStoredJson(store, ids) : [];
        };
      }
      Pouch.adapter(
        name,
        Object.assign(FastLevelPouch, Base, { valid: () => true, use_prefix: false }),
        preferred,
      );
    },
  });
}

/** A document that can't be read is no missing one: whoever asks would go on without it. */
function tellFailures(db: Adapter): void {
  const { _get: get } = db;
  db._get = (id, options, callback) =>
    get.call(db, id, options, (error, result) => callback(error && (readFailure() ?? error), result));
}

/**
 * The stock adapter opens an iterator for every key and reads the contents of a range one after the other. The
 * records of a patient take a quarter of the time when all are asked for at once.
 */
function readTogether(db: Adapter): void {
  const allDocs = db._allDocs;

  /** Null for a removed document, undefined for one that never was. */
  const read = (id: string) =>
    new Promise<StoredDoc | null | undefined>((resolve, reject) => {
      db._get(id, {}, (error, result) => {
        const { status, reason } = (error ?? {}) as { status?: number; reason?: string };
        if (!error) resolve(result!.doc);
        else if (status === 404) resolve(reason === "deleted" ? null : undefined);
        else reject(error);
      });
    });

  const readAll = async (ids: string[]): Promise<(StoredDoc | null | undefined)[]> => {
    const docs: (StoredDoc | null | undefined)[] = [];
    for (let start = 0; start < ids.length; start += DOCS_AT_A_TIME) {
      docs.push(...(await Promise.all(ids.slice(start, start + DOCS_AT_A_TIME).map(read))));
    }
    return docs;
  };

  const stock = (options: AllDocsOptions) =>
    new Promise<AllDocsResult>((resolve, reject) => {
      // Key lists are answered by a promise, everything else by the callback.
      const answer = allDocs.call(db, options, (error, result) => (error ? reject(error) : resolve(result!)));
      if (answer instanceof Promise) answer.then(resolve, reject);
    });

  const byKeys = async (keys: string[], options: AllDocsOptions): Promise<AllDocsResult> => {
    const docs = await readAll(keys);
    const rows = await Promise.all(
      keys.map(async (key, index): Promise<Row> => {
        const doc = docs[index];
        if (doc === undefined) return { key, error: "not_found" };
        if (!doc) return (await stock({ ...options, keys: [key] })).rows[0]!;
        const row: Row = { id: key, key, value: { rev: doc._rev! } };
        return options.include_docs ? { ...row, doc: withStubs(doc) } : row;
      }),
    );
    const count = await new Promise<number>((resolve, reject) => {
      db._info((error, info) => (error ? reject(error) : resolve(info!.doc_count)));
    });
    return { total_rows: count, offset: 0, rows };
  };

  const byRange = async (options: AllDocsOptions): Promise<AllDocsResult> => {
    const result = await stock({ ...options, include_docs: false });
    const docs = await readAll(result.rows.map((row) => row.id!));
    // One was removed since the ids were read. Left out it would shorten the page, and a short page is the last.
    if (!docs.every(Boolean)) return byRange(options);
    const rows = result.rows.map((row, index): Row => {
      const doc = docs[index]!;
      return { ...row, value: { rev: doc._rev! }, doc: withStubs(doc) };
    });
    return { ...result, rows };
  };

  db._allDocs = (options, callback) => {
    const { keys, include_docs, attachments, conflicts, deleted, update_seq } = options;
    const isPlain = !attachments && !conflicts && !deleted && !update_seq;
    if (!isPlain || !(keys || include_docs)) return allDocs.call(db, options, callback);
    const reading = keys ? byKeys(keys, options) : byRange(options);
    reading.then(
      (result) => callback(null, result),
      (error) => callback(error),
    );
    return undefined;
  };
}

function withStubs(doc: StoredDoc): StoredDoc {
  for (const attachment of Object.values(doc["_attachments"] ?? {})) attachment.stub = true;
  return doc;
}
