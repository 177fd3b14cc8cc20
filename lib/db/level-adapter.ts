import LevelDbAdapter from "pouchdb-adapter-leveldb";
import { slices } from "../lists.ts";
import { afterIndexCheck } from "./index-check.ts";
import { readFailure, storeAt } from "./level.ts";
import { type Known, listRange, type RangeOptions } from "./level-range.ts";
import { refuseMalformed, type StorageAdapter } from "./malformed.ts";
import { closeWithIndexes } from "./map-reduce.ts";
import type { Database } from "./pouch.ts";
import { changeKey, type ReadableLevel, readStoredJson } from "./stored-json.ts";
import type { StoredDoc } from "./types.ts";

interface Row {
  id?: string;
  key: string;
  value?: { rev: string; deleted?: boolean };
  doc?: StoredDoc | null;
  error?: string;
}

interface AllDocsOptions extends RangeOptions {
  keys?: string[];
  inclusive_end?: boolean;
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
        readTogether(this, options.name);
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
function readTogether(db: Adapter, location: string): void {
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
    return { total_rows: await countDocs(), offset: 0, rows };
  };

  const countDocs = () =>
    new Promise<number>((resolve, reject) => {
      db._info((error, info) => (error ? reject(error) : resolve(info!.doc_count)));
    });

  /** The contents that belong to a listing; undefined for those that were replaced since. */
  const contentsOf = async (store: ReadableLevel, listed: Known[]): Promise<(StoredDoc | undefined)[]> => {
    const docs: (StoredDoc | undefined)[] = [];
    for (const some of slices(listed, DOCS_AT_A_TIME)) {
      const texts = await store.getMany(
        some.map(({ winningRev, rev_map }) => changeKey(rev_map[winningRev]!)),
      );
      docs.push(
        ...some.map(({ id, winningRev }, index) => {
          const text = texts[index];
          return text && { ...JSON.parse(text.toString()), _id: id, _rev: winningRev };
        }),
      );
    }
    return docs;
  };

  const byRange = async (options: AllDocsOptions): Promise<AllDocsResult> => {
    const store = storeAt(location);
    const listed = store && (await listRange(store, options));
    if (!listed) return stock(options);
    const docs = await contentsOf(store, listed);
    const replaced = listed.flatMap(({ id }, index) => (docs[index] ? [] : id));
    const later = new Map((await readAll(replaced)).map((doc, index) => [replaced[index], doc]));
    // One was removed since. Left out it would shorten the page, and a short page is the last.
    if (![...later.values()].every(Boolean)) return byRange(options);
    const rows = listed.map(({ id }, index): Row => {
      const doc = docs[index] ?? later.get(id)!;
      return { id, key: id, value: { rev: doc._rev! }, doc: withStubs(doc) };
    });
    return { total_rows: await countDocs(), offset: options.skip!, rows };
  };

  db._allDocs = (asked, callback) => {
    const options = toTheEnd(asked);
    const { keys, include_docs, attachments, conflicts, deleted, update_seq, inclusive_end } = options;
    const isPlain = !attachments && !conflicts && !deleted && !update_seq && inclusive_end !== false;
    if (!isPlain || !(keys || include_docs)) return allDocs.call(db, options, callback);
    const reading = keys ? byKeys(keys, options) : byRange(options);
    reading.then(
      (result) => callback(null, result),
      (error) => callback(error),
    );
    return undefined;
  };
}

/** The library ends a range without an end before ids that begin with "Č". Backups would go without them. */
function toTheEnd(options: AllDocsOptions): AllDocsOptions {
  if (options.keys || options.key) return options;
  const last = options.descending ? "startkey" : "endkey";
  return { ...options, [last]: options[last] || "\u{10ffff}" };
}

function withStubs(doc: StoredDoc): StoredDoc {
  for (const attachment of Object.values(doc["_attachments"] ?? {})) attachment.stub = true;
  return doc;
}
