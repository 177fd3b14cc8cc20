import { setImmediate as nextTurn } from "node:timers/promises";
import { allDocsByChunks, openDatabase, pAllDocs, pBulkDocs, pBulkUpsert } from "../db/client.ts";
import { createIfMissing } from "../db/pouch.ts";
import { statusOf } from "../db/store-error.ts";
import type { StoredDoc } from "../db/types.ts";
import type { Entry } from "./term-index.ts";

/** Items with neighbouring codes, under the key of the first one. */
export interface Leaf {
  /** "$kod=" and a code. */
  _id: string;
  docIds: string[];
  entries: Entry[];
}

/** Raise it when entries are made in another way: stored indexes are then made anew. */
const FORM = 4;
const MARK = "whole";
const leaves = { startkey: "$", endkey: "$\uffff" };
const ENTRIES_AT_A_TIME = 200;
const IDS_AT_A_TIME = 1000;

/** Where an index survives the end of the server. */
export class TermStore {
  readonly database: string;
  readonly #leavesAtATime: number;

  /** @param leavesAtATime how many are read together: the more, the fewer entries each has */
  constructor(source: string, leavesAtATime: number) {
    this.#leavesAtATime = leavesAtATime;
    this.database = `col-termIndex-${source}-default`;
  }

  /** True when the index was stored whole and made of `version`. */
  async isWhole(version: string): Promise<boolean> {
    const mark = await this.#read(MARK);
    return mark?.["form"] === FORM && mark["version"] === version;
  }

  async markWhole(version: string): Promise<void> {
    await pBulkUpsert(this.database, { [MARK]: { form: FORM, version } });
  }

  /** All stored entries, in slices so that others are served in between. */
  async read(onEntry: (entry: Entry) => void): Promise<void> {
    let count = 0;
    await allDocsByChunks(this.database, leaves, this.#leavesAtATime, async (_error, { rows }) => {
      for (const { doc } of rows) {
        for (const entry of (doc as unknown as Leaf | undefined)?.entries ?? []) {
          onEntry(entry);
          if (++count % ENTRIES_AT_A_TIME === 0) await nextTurn();
        }
      }
    });
  }

  /** Leaves without entries are removed. */
  async write(changed: Leaf[]): Promise<void> {
    await createIfMissing(openDatabase(this.database));
    const empty = changed.filter(({ entries }) => entries.length === 0).map(({ _id }) => _id);
    const full = changed.filter(({ entries }) => entries.length > 0);
    await pBulkUpsert(this.database, Object.fromEntries(full.map((leaf) => [leaf._id, leaf])));
    await this.#remove(empty);
  }

  /** Removes the leaves that a new index has no longer. */
  async keepOnly(isKept: (id: string) => boolean): Promise<void> {
    let startkey = leaves.startkey;
    for (;;) {
      const { rows } = await pAllDocs(this.database, { ...leaves, startkey, limit: IDS_AT_A_TIME });
      await this.#remove(rows.map(({ id }) => id).filter((id) => !isKept(id)));
      if (rows.length < IDS_AT_A_TIME) return;
      startkey = `${rows.at(-1)?.id}\u0000`;
    }
  }

  async #remove(ids: string[]): Promise<void> {
    if (ids.length === 0) return;
    const { rows } = await pAllDocs(this.database, { keys: ids });
    const docs = rows.flatMap(({ id, value }) =>
      value && !value.deleted ? [{ _id: id, _rev: value.rev, _deleted: true }] : [],
    );
    await pBulkDocs(this.database, docs);
  }

  async #read(id: string): Promise<StoredDoc | undefined> {
    const db = openDatabase(this.database);
    await createIfMissing(db);
    try {
      return await db.get(id);
    } catch (error) {
      if (statusOf(error) === 404) return undefined;
      throw error;
    }
  }
}
