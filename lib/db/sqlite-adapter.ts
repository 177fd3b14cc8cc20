import { rmSync } from "node:fs";
import BetterSqlite from "better-sqlite3";
import WebSqlPouch from "pouchdb-adapter-websql-core";
import customOpenDatabase from "websql/custom/index.js";
import { refuseWhenFull } from "./full-disk.ts";
import { afterIndexCheck, isIndex } from "./index-check.ts";
import { refuseMalformed, type StorageAdapter } from "./malformed.ts";
import { closeWithIndexes } from "./map-reduce.ts";

interface Query {
  sql: string;
  args: unknown[];
}

interface Result {
  error: Error | null;
  insertId?: number;
  rowsAffected?: number;
  rows?: unknown[];
}

const countDocuments = `
  SELECT (SELECT COUNT(*) FROM "document-store") - COUNT(*) AS num
  FROM "by-sequence" AS removed
  WHERE deleted = 1 AND EXISTS (SELECT 1 FROM "document-store" WHERE winningseq = removed.seq)`;

/** All open files: the layer above keeps one object for each name and never lets go of it. */
const files = new Map<string, SqliteFile>();

/** What the WebSQL layer asks of an SQLite file. Opened on first use, and again after it was closed. */
class SqliteFile {
  readonly #path: string;
  readonly #statements = new Map<string, BetterSqlite.Statement>();
  #opened: BetterSqlite.Database | undefined;
  /** Until the next write. */
  #counted: unknown[] | undefined;

  constructor(path: string) {
    this.#path = path;
    files.set(path, this);
  }

  get #db(): BetterSqlite.Database {
    if (this.#opened) return this.#opened;
    const db = new BetterSqlite(this.#path);
    db.pragma("journal_mode = WAL");
    // Full: a confirmed save outlives a power cut. View indexes are rebuilt from where they stopped.
    db.pragma(`synchronous = ${isIndex(this.#path) ? "NORMAL" : "FULL"}`);
    this.#opened = db;
    return db;
  }

  /** Lets go of the file unless somebody is writing. */
  close(): void {
    if (this.#opened?.inTransaction) return;
    this.#statements.clear();
    this.#opened?.close();
    this.#opened = undefined;
  }

  remove(): void {
    this.close();
    if (!this.#opened) for (const end of ["", "-wal", "-shm"]) rmSync(this.#path + end, { force: true });
  }

  exec(queries: Query[], _readOnly: boolean, callback: (error: null, results: Result[]) => void): void {
    const results = queries.map((query) => this.#run(query));
    setImmediate(callback, null, results);
  }

  #run({ sql, args }: Query): Result {
    try {
      if (sql.includes("COUNT('document-store'.id)"))
        return { error: null, rowsAffected: 0, rows: this.#count() };
      const statement = this.#prepare(sql);
      const values = args.map((value) =>
        typeof value === "boolean" ? Number(value) : value === undefined ? null : value,
      );
      if (statement.reader) return { error: null, rowsAffected: 0, rows: statement.all(...values) };
      this.#counted = undefined;
      const { changes, lastInsertRowid } = statement.run(...values);
      return { error: null, insertId: Number(lastInsertRowid), rowsAffected: changes, rows: [] };
    } catch (error) {
      return { error: error as Error };
    }
  }

  /**
   * The adapter counts all documents for every list that it reads. Its own way visits each of them; the removed
   * ones are few and have an index.
   */
  #count(): unknown[] {
    if (!this.#statements.has(countDocuments)) {
      this.#db.exec(`CREATE INDEX IF NOT EXISTS "removed" ON "by-sequence" (seq) WHERE deleted = 1`);
    }
    this.#counted ??= this.#prepare(countDocuments).all();
    return this.#counted;
  }

  #prepare(sql: string): BetterSqlite.Statement {
    let statement = this.#statements.get(sql);
    if (!statement) {
      // SQLite reads double quotes as the name of a column; the adapter means the text.
      statement = this.#db.prepare(sql.replace('HEX("a")', "HEX('a')"));
      if (this.#statements.size > 300) this.#statements.clear();
      this.#statements.set(sql, statement);
    }
    return statement;
  }
}

const openSqlite = customOpenDatabase(SqliteFile);

type Done = (error?: unknown, result?: unknown) => void;

interface Adapter extends StorageAdapter {
  _putLocal(doc: object, ...rest: [callback: Done] | [options: object, callback: Done]): void;
  _close(callback: Done): void;
  _destroy(options: object, callback: Done): void;
}

function SqlitePouch(this: Adapter, options: { name: string }, callback: Done): void {
  const websql = (name: string, version: number, description: string, size: number) =>
    openSqlite(name, version, description, size);
  WebSqlPouch.call(this, { ...options, websql }, afterIndexCheck(this, options.name, callback));
  const { _close: close, _destroy: destroy } = this;
  const file = () => files.get(options.name);
  this._close = (done) =>
    close.call(this, (...outcome) => {
      file()?.close();
      done(...outcome);
    });
  closeWithIndexes(this);
  refuseOnFullDisk(this, options.name);
  refuseMalformed(this);
  this._destroy = (opts, done) =>
    destroy.call(this, opts, (...outcome) => {
      // After the transaction that dropped the tables has ended.
      setImmediate(() => {
        file()?.remove();
        done(...outcome);
      });
    });
}
/** SQLite would fill the disk to the end, and say only then, and of an unknown error. */
function refuseOnFullDisk(db: Adapter, location: string): void {
  const { _bulkDocs: write, _putLocal: note } = db;
  const ifFree = (callback: Done, work: () => void) => {
    try {
      refuseWhenFull(location);
    } catch (error) {
      callback(error);
      return;
    }
    work();
  };
  db._bulkDocs = (request, options, callback) =>
    ifFree(callback, () => write.call(db, request, options, callback));
  db._putLocal = (doc, ...rest) => ifFree(rest.at(-1) as Done, () => note.call(db, doc, ...rest));
}

SqlitePouch.valid = () => true;
SqlitePouch.use_prefix = false;

/** Plugin: the adapter "sqlite", one file for each database. */
export function sqliteAdapter(Pouch: {
  adapter(name: string, adapter: unknown, preferred: boolean): void;
}): void {
  Pouch.adapter("sqlite", SqlitePouch, false);
}
