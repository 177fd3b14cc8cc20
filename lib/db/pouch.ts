import { readdir } from "node:fs/promises";
import { join } from "node:path";
import HttpAdapter from "pouchdb-adapter-http";
import PouchCore from "pouchdb-core";
import Find from "pouchdb-find";
import Replication from "pouchdb-replication";
import { isIndex } from "./index-check.ts";
import { level } from "./level.ts";
import { levelAdapter } from "./level-adapter.ts";
import { mapReduce } from "./map-reduce.ts";
import { sqliteAdapter } from "./sqlite-adapter.ts";
import type { BulkResult, StoredDoc, ViewOptions, ViewResult } from "./types.ts";

export interface ChangesOptions {
  since?: number | string;
  live?: boolean;
  include_docs?: boolean;
  limit?: number;
}

export interface Change {
  id: string;
  seq: number | string;
  deleted?: boolean;
  doc?: StoredDoc;
}

export interface ChangesFeed
  extends NodeJS.EventEmitter,
    Promise<{ results: Change[]; last_seq: number | string }> {
  cancel(): void;
}

/** An open database: the same handle over the storage of this process and over a CouchDB-compatible server. */
export interface Database extends NodeJS.EventEmitter {
  readonly name: string;
  readonly adapter: string;
  info(): Promise<{ db_name: string; doc_count: number; update_seq: number | string }>;
  /** Fails with status 404 for a missing or removed document. */
  get(id: string, options?: { rev?: string; conflicts?: boolean; attachments?: boolean }): Promise<StoredDoc>;
  put(doc: object): Promise<{ ok: true; id: string; rev: string }>;
  remove(id: string, rev: string): Promise<{ ok: true; id: string; rev: string }>;
  /** Refused documents are results with `error`, not a failure. */
  bulkDocs(docs: object[], options?: { new_edits?: boolean }): Promise<BulkResult[]>;
  allDocs(options?: ViewOptions): Promise<ViewResult<StoredDoc, { rev: string; deleted?: boolean }>>;
  /** LevelDB only: documents as they are stored, see `stored-json.ts`. */
  storedJson?(ids: string[]): Promise<(Buffer | undefined)[]>;
  /** `view` is the design document's name, "/" and the view's name. */
  query(view: string, options?: ViewOptions): Promise<ViewResult>;
  viewCleanup(): Promise<unknown>;
  changes(options?: ChangesOptions): ChangesFeed;
  compact(): Promise<unknown>;
  close(): Promise<void>;
  destroy(): Promise<unknown>;
  /** Remote databases only: a request below the database's address. */
  fetch?(path: string, options?: { method?: string; body?: string }): Promise<Response>;
}

export type PouchOptions = { [option: string]: unknown };

export interface PouchConstructor {
  new (name: string, options?: PouchOptions): Database;
  readonly prototype: Database;
  fetch(url: string, options?: object): Promise<Response>;
  setMaxListeners(count: number): void;
  defaults(options: PouchOptions): PouchConstructor;
  plugin(plugin: unknown): PouchConstructor;
  /** Names of the stored databases. */
  allDbs?(): Promise<string[]>;
  /** Databases, their names or their addresses. */
  replicate(source: string | Database, target: string | Database, options?: object): Promise<unknown>;
}

const Pouch = (PouchCore as unknown as PouchConstructor)
  .plugin(levelAdapter)
  .plugin(sqliteAdapter)
  .plugin(HttpAdapter)
  .plugin(mapReduce)
  .plugin(Find)
  .plugin(Replication);

/**
 * A change feed with a filter or view that doesn't exist emits an error. Where only its promise is awaited,
 * nobody listens, and an event of that name without a listener ends the process.
 */
export function toleratesFeedErrors(database: Pick<Database, "changes">): void {
  const { changes } = database;
  database.changes = function (this: Database, ...args) {
    return changes.apply(this, args).on("error", () => {});
  };
}
toleratesFeedErrors(Pouch.prototype);

export type StorageKind = "leveldb" | "sqlite";

/** Any value but "sqlite" means LevelDB, a missing one included. */
export function storageKind(adapter: unknown): StorageKind {
  return adapter === "sqlite" ? "sqlite" : "leveldb";
}

/**
 * The databases of one folder: a sub-folder each with LevelDB, a file "db-" and the name each with SQLite.
 * Bodies of old revisions are dropped at once: windows save an open record every few seconds.
 */
export function createStorage(folder: string, kind: StorageKind): PouchConstructor {
  const isSqlite = kind === "sqlite";
  const Storage = Pouch.defaults({
    auto_compaction: true,
    view_update_changes_batch_size: 1000,
    ...(isSqlite ? { adapter: "sqlite" } : { adapter: "leveldb", db: level }),
    prefix: join(folder, isSqlite ? "db-" : "/"),
  });
  // Each open database listens for its removal.
  Storage.setMaxListeners(0);
  // Its own way would take the address of another server for the name of a folder.
  const openAny = (place: string | Database) => {
    if (typeof place !== "string") return place;
    return /^https?:/.test(place) ? new Pouch(place, { adapter: "http" }) : new Storage(place);
  };
  Storage.replicate = (source, target, options) => Pouch.replicate(openAny(source), openAny(target), options);
  // The folder itself says which databases there are: restored ones need no registration.
  Storage.allDbs = async () => {
    const entries = await readdir(folder, { withFileTypes: true });
    return entries
      .filter((entry) => !isIndex(entry.name))
      .flatMap((entry) => {
        if (!isSqlite) return entry.isDirectory() ? entry.name : [];
        return /^db-(.*?)(?<!-wal|-shm|-journal)$/.exec(entry.name)?.[1] ?? [];
      });
  };
  return Storage;
}

export type OpenDatabase = (name: string) => Database;

/** One handle for each database, made on its first use and forgotten when the database is closed or destroyed. */
export function cached(open: OpenDatabase): OpenDatabase {
  const handles = new Map<string, Database>();
  return (name) => {
    let handle = handles.get(name);
    if (!handle) {
      handle = open(name);
      handles.set(name, handle);
      const forget = () => handles.delete(name);
      handle.once("destroyed", forget);
      handle.once("closed", forget);
    }
    return handle;
  };
}

/** A local database exists once it is open; on a remote server it has to be made. */
export async function createIfMissing(db: Database): Promise<void> {
  if (db.adapter !== "http") return;
  const answer = await db.fetch!("", { method: "PUT" });
  // 412: it exists.
  if (!answer.ok && answer.status !== 412) {
    throw new Error(`database ${db.name} can't be made: ${answer.status} ${await answer.text()}`);
  }
}

/** Opens the databases of a CouchDB-compatible server. It doesn't make missing ones. */
export function remoteDatabases(url: string): OpenDatabase {
  const base = url.replace(/\/+$/, "");
  let named: Promise<boolean> | undefined;

  /** Our own database server takes names as they are, CouchDB refuses capital letters. */
  const takesCapitals = async (headers: Headers): Promise<boolean> => {
    const { protocol, host, pathname } = new URL(`${base}/`);
    const answer = await Pouch.fetch(`${protocol}//${host}${pathname}`, { headers });
    return "express-pouchdb" in ((await answer.json()) as object);
  };

  return cached((name) => {
    const address = `${base}/${encodeURIComponent(name)}`;
    const options = { adapter: "http", skip_setup: true };
    if (name === name.toLowerCase()) return new Pouch(address, options);
    const lowered = name.replace(/[A-Z]/g, (letter) => `$${letter.toLowerCase()}`);
    const fetch = async (path: string, init: { headers: Headers }) => {
      named ??= takesCapitals(init.headers);
      const isTaken = await named.catch((error) => {
        named = undefined;
        throw error;
      });
      const place = isTaken
        ? path
        : path.replace(`/${encodeURIComponent(name)}/`, () => `/${encodeURIComponent(lowered)}/`);
      return Pouch.fetch(place, init);
    };
    return new Pouch(address, { ...options, fetch });
  });
}
