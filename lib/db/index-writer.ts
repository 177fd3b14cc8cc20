/** Fills the new index of a view. */
import { createHash } from "node:crypto";
import { promisify } from "node:util";
import { level } from "./level.ts";
import { signatureOf } from "./map-reduce.ts";
import type { Database } from "./pouch.ts";
import { changeKey, documentKey, type Metadata } from "./stored-json.ts";

/** A row of the index, or ("_local/doc_…") the list by which the library finds the rows of a document again. */
export interface IndexEntry {
  _id: string;
  value?: unknown;
  keys?: string[];
}

export interface IndexWriter {
  write(entries: IndexEntry[]): Promise<unknown>;
  /** Until then the index counts as unfinished. */
  finish(seq: number | string): Promise<void>;
  /** In any case: queries find the index locked before. */
  close(): Promise<void>;
}

/** A view as the database library keeps it open. */
export interface OpenIndex {
  db: Database;
  /** Up to which change it is built. */
  seq: number | string;
}
type OpenViews = { _cachedViews: { [signature: string]: Promise<OpenIndex> } };

export interface StoredView {
  /** Design document, "/" and view. */
  name: string;
  map: string;
  reduce?: string;
}

export async function openIndex(db: Database, view: StoredView): Promise<OpenIndex> {
  await db.query(view.name, { limit: 0, stale: "ok" });
  return (await (db as unknown as OpenViews)._cachedViews[signatureOf(view)])!;
}

export async function writerFor(db: Database, view: StoredView): Promise<IndexWriter> {
  const index = await openIndex(db, view);
  const { adapter, name } = (index.db as unknown as { __opts: { adapter: string; name: string } }).__opts;
  if (adapter !== "leveldb")
    return {
      write: (entries) => index.db.bulkDocs(entries),
      async finish(seq) {
        await index.db.put({ _id: "_local/lastSeq", seq });
        index.seq = seq;
      },
      close: async () => {},
    };
  // The library has registered it, and opens it again with the next query.
  await index.db.close();
  delete (db as unknown as OpenViews)._cachedViews[signatureOf(view)];
  return writeInto(name);
}

const localKey = (id: string): string => `\xfflocal-store\xff${id}`;
const counterKey = (name: string): string => `\xffmeta-store\xff${name}`;

/**
 * Straight into the store, twice as fast as through the library: that looks for earlier revisions, of which a new index
 * has none. Keys and contents are its own.
 */
async function writeInto(location: string): Promise<IndexWriter> {
  const store = level(location);
  await promisify(store.open.bind(store))({ createIfMissing: false });
  const batch = promisify(store.batch.bind(store));
  const put = (key: string, value: unknown) => ({ type: "put", key, value: JSON.stringify(value) });
  const local = (doc: { _id: string }) => put(localKey(doc._id), { ...doc, _rev: "0-1" });
  let rows = 0;

  const operationsFor = (entry: IndexEntry): object[] => {
    if (entry.keys) return [local(entry)];
    const { _id: id, ...data } = entry;
    const hash = createHash("md5").update(JSON.stringify(entry), "latin1").digest("hex");
    const rev = `1-${hash}`;
    const seq = ++rows;
    const metadata: Metadata & { [member: string]: unknown } = {
      id,
      rev_tree: [{ pos: 1, ids: [hash, { status: "available" }, []] }],
      rev,
      rev_map: { [rev]: seq },
      winningRev: rev,
      deleted: false,
      seq,
    };
    return [put(changeKey(seq), { ...data, _id: id, _rev: rev }), put(documentKey(id), metadata)];
  };

  return {
    write: (entries) => {
      const operations = entries.flatMap(operationsFor);
      // With each batch: after a sudden end, later rows would take the places of those that are there.
      const counters = ["_local_last_update_seq", "_local_doc_count"].map((name) =>
        put(counterKey(name), rows),
      );
      return batch([...operations, ...counters]);
    },
    async finish(seq) {
      const last: IndexEntry & { seq: typeof seq } = { _id: "_local/lastSeq", seq };
      await batch([local(last)]);
    },
    close: promisify(store.close.bind(store)),
  };
}
