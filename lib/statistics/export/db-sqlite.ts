/*
 * Fills an SQLite file with tables whose shape a YAML map prescribes: one for patients, one for
 * visit records, the others for the sections inside records. `open` must come first, as it creates
 * the tables and begins the transaction; `patient` and `hr` then insert rows, and `close` commits
 * before it adds indexes and runs the SQL scripts. Each table has its own prepared insert and a
 * counter, which `close` reports together with the sections that found no table.
 */
import type { Statement } from "better-sqlite3";
import { Log, type StatisticsLog } from "../log.ts";
import { flatten, quote, sanitise, toStored } from "./flatten.ts";
import { sectionsOf, sectionTypes } from "./sections.ts";
import { SqliteFile } from "./sqlite-file.ts";
import { REST, readTableMap, type Table } from "./table-map.ts";
import type { Exported, Writer } from "./types.ts";

/** One table while it is filled. */
class Rows {
  count = 0;
  readonly #insert: Statement;
  readonly #defaults: unknown[];
  readonly #places: Map<string, number>;
  readonly #restPlace: number | undefined;

  constructor(file: SqliteFile, { name, columns, foreignKey }: Table) {
    const parts = columns.map((column) => quote(column.name) + (column.name === "id_" ? " PRIMARY KEY" : ""));
    if (foreignKey) parts.push(foreignKey);
    // Columns are declared without a type, so SQLite keeps each value in the form that `toStored`
    // gives it.
    file.db.exec(`CREATE TABLE ${quote(name)} (${parts.join(", ")})`);
    this.#insert = file.db.prepare(
      `INSERT INTO ${quote(name)} VALUES (${columns.map(() => "?").join(", ")})`,
    );
    this.#defaults = columns.map((column) => column.default);
    this.#places = new Map(columns.map(({ source }, place) => [source, place]));
    this.#restPlace = this.#places.get(REST);
  }

  add(values: [key: string, value: unknown][]): void {
    this.count++;
    const row = [...this.#defaults];
    // The running number stays only where the values bring no `id_` of their own: a patient's "p1"
    // overwrites it in the loop below, while a section without an id keeps 1, 2, 3.
    row[this.#places.get("id_")!] = BigInt(this.count);
    const rest: [string, unknown][] = [];
    for (const [key, value] of values) {
      // `lastName` finds the column whose source is `lastname`. A key without a column goes to the
      // JSON column in its original spelling, or is dropped where the table has none.
      const place = this.#places.get(sanitise(key));
      if (place === undefined || place === this.#restPlace) rest.push([key, value]);
      else row[place] = toStored(value);
    }
    if (this.#restPlace !== undefined) row[this.#restPlace] = JSON.stringify(Object.fromEntries(rest));
    this.#insert.run(row);
  }
}

/** Writes the tables that `db-sqlite.yml` names, row by row in one transaction. */
export class DbSqlite implements Writer {
  log: StatisticsLog = new Log();
  /** Also keeps the texts of records, with an index over them. */
  fulltext = false;
  readonly #fileName: string;
  readonly #force: boolean;
  readonly #tables = new Map<string, Rows>();
  /** Sections without a table, by their type. */
  readonly #ignored: { [type: string]: number } = {};
  #file: SqliteFile | undefined;

  constructor(fileName: string, force = false) {
    this.#fileName = fileName;
    this.#force = force;
  }

  open(): void {
    const tables = readTableMap();
    const file = new SqliteFile(this.#fileName, this.#force);
    // Set before the tables are created, so that `discard` can remove the file if one of them
    // fails. If the output exists and may not be replaced, the line above has thrown and `discard`
    // finds nothing to remove.
    this.#file = file;
    for (const table of tables) {
      if (table.isText && !this.fulltext) this.#ignored[table.name] = 0;
      else this.#tables.set(table.name, new Rows(file, table));
    }
    file.db.exec("BEGIN");
  }

  patient(document: Exported): void {
    this.#tables.get("_p")?.add(Object.entries(document));
  }

  hr(record: Exported): void {
    const { data: _data, ...own } = record;
    this.#tables.get("_r")?.add(Object.entries({ ...own, sections_: sectionTypes(record) }));
    // A cancelled record still gets its `_r` row, but no section rows.
    for (const { type, item } of sectionsOf(record)) {
      const table = this.#tables.get(type);
      if (table) table.add(flatten(item));
      else this.#ignored[type] = (this.#ignored[type] ?? 0) + 1;
    }
  }

  close(): void {
    const file = this.#file!;
    file.db.exec("COMMIT");
    if (this.fulltext) {
      file.db.exec(`CREATE VIRTUAL TABLE _t USING fts5 (section UNINDEXED, ref UNINDEXED, t);
        INSERT INTO _t SELECT 't', r_, text FROM t`);
    }
    file.addIndexes();
    file.runScript("olva2sqlite.sql");
    file.runScript("db-sqlite.sql");
    file.finish();
    const counts = Object.fromEntries([...this.#tables].map(([name, { count }]) => [name, count]));
    this.log.info({ ignoredSections: this.#ignored, counts });
  }

  discard(): void {
    this.#file?.discard();
  }
}
