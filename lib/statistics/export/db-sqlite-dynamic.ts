/*
 * Gathers patients, records and their sections as rows in memory and writes them to an SQLite file
 * at the end. Columns are found while rows arrive, so no table can be created before the last row
 * is known. `open` has to come before `close`, which creates the tables, fills them and then runs
 * the indexes and the script over them.
 */
import { Log, type StatisticsLog } from "../log.ts";
import { flatten, quote, type Stored, sanitise, toStored } from "./flatten.ts";
import { sectionsOf } from "./sections.ts";
import { SqliteFile } from "./sqlite-file.ts";
import { REST, readTableMap } from "./table-map.ts";
import type { Exported, Writer } from "./types.ts";

/** Of values that were once typed in place of a field. */
const PROBLEMATIC = /deň|káva|fajčiar/;

/**
 * The order of `columns` rules both the created table and the inserted values. Rows are maps
 * because a column may turn up after them; they then get NULL there.
 */
interface Table {
  columns: Set<string>;
  foreignKey?: string;
  rows: Map<string, Stored>[];
}

/** Makes a table for each kind of section that it meets, and a column for each key. Holds all rows until the end. */
export class DbSqliteDynamic implements Writer {
  log: StatisticsLog = new Log();
  readonly #fileName: string;
  readonly #force: boolean;
  /**
   * These two come first in the map, so they are written before the section tables that refer to
   * `_r`, and they exist even without rows.
   */
  readonly #tables = new Map<string, Table>([
    ["_p", { columns: new Set(["id_"]), rows: [] }],
    ["_r", { columns: new Set(["id_", "p_"]), foreignKey: "FOREIGN KEY (p_) REFERENCES _p (id_)", rows: [] }],
  ]);
  #file: SqliteFile | undefined;

  constructor(fileName: string, force = false) {
    this.#fileName = fileName;
    this.#force = force;
  }

  open(): void {
    this.#file = new SqliteFile(this.#fileName, this.#force);
  }

  patient(document: Exported): void {
    this.#add("_p", Object.entries(document));
  }

  /**
   * `data` stays out of the row in `_r`; the sections go to tables named by their type.
   */
  hr(record: Exported): void {
    const { data: _data, ...own } = record;
    this.#add("_r", Object.entries(own));
    for (const { type, item } of sectionsOf(record)) this.#add(type, flatten(item));
  }

  #add(name: string, values: [key: string, value: unknown][]): void {
    let table = this.#tables.get(name);
    if (!table) {
      const foreignKey = "FOREIGN KEY (r_) REFERENCES _r (id_)";
      table = { columns: new Set(["id_", "r_"]), foreignKey, rows: [] };
      this.#tables.set(name, table);
    }
    // Rows are numbered from 0 within their table: the third one starts with `id_` 2.
    const row = new Map<string, Stored>([["id_", BigInt(table.rows.length)]]);
    for (const [given, value] of values) {
      const key = given.trim();
      if (PROBLEMATIC.test(key)) {
        this.log.warn(`SKIPPING problematic field name '${key}'`);
        continue;
      }
      const column = sanitise(key);
      // Such a key is still exported, and the warning comes only when its column is new: "a-b"
      // warns, "a_b[0]" does not. If two keys give one column, the later value wins.
      if (!table.columns.has(column) && /[^\p{L}\p{N}_[\]]/u.test(key))
        this.log.warn(`CONTINUE with problematic field name '${key}'`);
      table.columns.add(column);
      row.set(column, value === "null" ? null : toStored(value));
    }
    table.rows.push(row);
  }

  close(): void {
    const file = this.#file!;
    this.#addKnownColumns();
    for (const [name, table] of this.#tables) this.#write(file, name, table);
    for (const column of ["time", "billto"]) {
      if (file.columnsOf("_r").includes(column))
        file.db.exec(`CREATE INDEX IDX_r_${column} ON _r (${column})`);
    }
    // No columns means that there is no such table, and altering it would fail.
    for (const name of ["b-lv", "lv"]) {
      const columns = file.columnsOf(name);
      if (columns.length && !columns.includes("props_priority"))
        file.db.exec(`ALTER TABLE ${quote(name)} ADD COLUMN props_priority TEXT`);
    }
    // When an index or the script fails, the tables already written are kept and the file is still
    // finished.
    try {
      file.addIndexes();
      file.runScript("olva2sqlite.sql");
    } catch (error) {
      this.log.error(error);
    }
    file.finish();
  }

  /** The script asks for fields that perhaps nobody has filled in. */
  #addKnownColumns(): void {
    for (const { name, columns, isText } of readTableMap()) {
      // A table that nobody filled is not created here.
      const own = isText ? undefined : this.#tables.get(name)?.columns;
      for (const { source } of columns) if (source !== REST) own?.add(source);
    }
  }

  #write({ db }: SqliteFile, name: string, { columns, foreignKey, rows }: Table): void {
    const names = [...columns].map(quote);
    const parts = names.map((column) => (column === '"id_"' ? `${column} PRIMARY KEY` : column));
    if (foreignKey) parts.push(foreignKey);
    try {
      db.exec(`CREATE TABLE ${quote(name)} (${parts.join(", ")})`);
    } catch (error) {
      this.log.error(`prepare ${name}: ${names.join(", ")}`, error);
      return;
    }
    const insert = db.prepare(`INSERT INTO ${quote(name)} VALUES (${names.map(() => "?").join(", ")})`);
    // A row that fails is logged inside the transaction, so the others are still committed.
    db.transaction(() => {
      for (const row of rows) {
        try {
          insert.run([...columns].map((column) => row.get(column) ?? null));
        } catch (error) {
          this.log.error(`${name}: ${names.join(", ")}`, error);
        }
      }
    })();
  }

  discard(): void {
    this.#file?.discard();
  }
}
