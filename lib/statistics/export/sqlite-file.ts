import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import Sqlite from "better-sqlite3";
import { htmlToText } from "../../../shared/html-text.ts";
import { removeAccents } from "../../../shared/remove-accents.ts";
import { ageAt, dayOf, today } from "../days.ts";
import { discard, finish, unfinished } from "../whole-file.ts";
import { quote } from "./flatten.ts";

/** By these the views find the diagnosis above a procedure; without them that takes hours. */
const orderedTables = ["vd", "vv", "r", "pp", "b-lv", "lv"];

/**
 * What queries over exported records may use: `den` gives the day of a stored date, `vek` the whole years between two
 * such days, `dnes` today, `text` the plain text of a field, which is stored as markup, `abeceda` by what names are sorted.
 */
export function addFunctions(db: Sqlite.Database): void {
  db.function("den", { deterministic: true }, dayOf);
  db.function("vek", { deterministic: true }, (born, day) =>
    born && day ? ageAt(String(born), String(day)) : null,
  );
  db.function("dnes", today);
  db.function("abeceda", { deterministic: true }, (name) => removeAccents(String(name ?? "")).toLowerCase());
  db.function("text", { deterministic: true }, (value) => (value === null ? null : htmlToText(value).trim()));
}

/** An SQLite file that appears under its name when it is whole. */
export class SqliteFile {
  readonly db: Sqlite.Database;
  readonly #path: string;

  constructor(path: string, force: boolean) {
    if (existsSync(path) && !force)
      throw new Error(`Use --force to override existing output file '${path}'.`);
    this.#path = path;
    discard(path);
    this.db = new Sqlite(unfinished(path));
    // A file that was cut off is thrown away, so nothing has to wait for the disk.
    this.db.pragma("synchronous = OFF");
    // A backup may hold the records before their patient.
    this.db.pragma("foreign_keys = OFF");
    addFunctions(this.db);
  }

  columnsOf(table: string): string[] {
    const columns = this.db.pragma(`table_info(${quote(table)})`) as { name: string }[];
    return columns.map(({ name }) => name);
  }

  addIndexes(): void {
    for (const table of orderedTables) {
      const columns = this.columnsOf(table);
      if (columns.includes("r_") && columns.includes("order"))
        this.db.exec(`CREATE INDEX ${quote(`IDX_${table}_r`)} ON ${quote(table)} (r_, "order")`);
    }
  }

  /** Runs a script that stands beside this file. */
  runScript(name: string): void {
    this.db.exec(readFileSync(join(import.meta.dirname, name), "utf8"));
  }

  finish(): void {
    // Tells queries which index leads to few rows: most procedures are reported for everybody.
    this.db.exec("PRAGMA analysis_limit = 1000; ANALYZE");
    this.db.close();
    finish(this.#path);
  }

  discard(): void {
    this.db.close();
    discard(this.#path);
  }
}
