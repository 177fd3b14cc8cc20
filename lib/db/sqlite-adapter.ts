import BetterSqlite from "better-sqlite3";
import WebSqlPouch from "pouchdb-adapter-websql-core";
import customOpenDatabase from "websql/custom/index.js";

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

/** What the WebSQL layer asks of an SQLite file. */
class SqliteFile {
  readonly #db: BetterSqlite.Database;
  readonly #statements = new Map<string, BetterSqlite.Statement>();

  constructor(file: string) {
    this.#db = new BetterSqlite(file);
    this.#db.pragma("journal_mode = WAL");
    // Full: a confirmed save outlives a power cut. View indexes are rebuilt from where they stopped.
    this.#db.pragma(`synchronous = ${file.includes("-mrview-") ? "NORMAL" : "FULL"}`);
  }

  exec(queries: Query[], _readOnly: boolean, callback: (error: null, results: Result[]) => void): void {
    const results = queries.map((query) => this.#run(query));
    setImmediate(callback, null, results);
  }

  #run({ sql, args }: Query): Result {
    try {
      const statement = this.#prepare(sql);
      const values = args.map((value) =>
        typeof value === "boolean" ? Number(value) : value === undefined ? null : value,
      );
      if (statement.reader) return { error: null, rowsAffected: 0, rows: statement.all(...values) };
      const { changes, lastInsertRowid } = statement.run(...values);
      return { error: null, insertId: Number(lastInsertRowid), rowsAffected: changes, rows: [] };
    } catch (error) {
      return { error: error as Error };
    }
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

function SqlitePouch(this: object, options: object, callback: unknown): void {
  const websql = (name: string, version: number, description: string, size: number) =>
    openSqlite(name, version, description, size);
  WebSqlPouch.call(this, { ...options, websql }, callback);
}
SqlitePouch.valid = () => true;
SqlitePouch.use_prefix = false;

/** Plugin: the adapter "sqlite", one file for each database. */
export function sqliteAdapter(Pouch: {
  adapter(name: string, adapter: unknown, preferred: boolean): void;
}): void {
  Pouch.adapter("sqlite", SqlitePouch, false);
}
