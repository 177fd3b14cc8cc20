import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import Database from "better-sqlite3";
import { ownFiles, transferOf } from "../folders.ts";

/** A file as the server lists it; another size or time makes it a new one. */
export interface Version {
  size: number;
  time: string;
}

export interface Fetched {
  /** It is no archive that has still to be unpacked. */
  isDone: boolean;
}

/** After half a year, many servers list "Mar 5 08:15" as "Mar 5 2026". */
function isSameTime(then: string, now: string): boolean {
  const [, day] = /^(\w{3} +\d+) +\d\d:\d\d$/.exec(then) ?? [];
  return (
    then === now || (day !== undefined && /^ +\d{4}$/.test(now.slice(day.length)) && now.startsWith(day))
  );
}

/** Remembers what was fetched: most laboratories keep their files, and each run would fetch them anew. */
export class FetchedFiles {
  readonly #database: Database.Database;
  readonly #isDeduped: number;

  /** `isDeduped`: the import will know the values of what is fetched now. */
  constructor(folder: string, isDeduped: boolean) {
    mkdirSync(transferOf(folder), { recursive: true });
    this.#isDeduped = Number(isDeduped);
    this.#database = new Database(join(transferOf(folder), "fetched.sqlite"));
    this.#database.exec(
      "CREATE TABLE IF NOT EXISTS fetched (path TEXT PRIMARY KEY, size INT, time TEXT, isDeduped INT, isDone INT)",
    );
    const columns = this.#database.pragma("table_info(fetched)") as { name: string }[];
    if (!columns.some(({ name }) => name === "place"))
      this.#database.exec("ALTER TABLE fetched ADD COLUMN place TEXT");
    this.#database.exec(
      "CREATE TABLE IF NOT EXISTS unfinished (path TEXT PRIMARY KEY, size INT, time TEXT, run TEXT)",
    );
    const values = join(folder, ownFiles.values);
    if (!isDeduped || existsSync(values)) return;
    // Who deletes the known values wants to have everything again. An empty file is an empty database.
    this.#database.exec("DELETE FROM fetched WHERE isDeduped");
    writeFileSync(values, "");
  }

  find(path: string, { size, time }: Version): Fetched | undefined {
    const sql = "SELECT time, isDone FROM fetched WHERE path = ? AND size = ?";
    const row = this.#database.prepare<unknown[], { time: string; isDone: number }>(sql).get(path, size);
    return row && isSameTime(row.time, time) ? { isDone: Boolean(row.isDone) } : undefined;
  }

  /** Did an earlier run find the file as it is now? */
  isSteady(path: string, { size, time }: Version, run: string): boolean {
    const sql = "SELECT time, run FROM unfinished WHERE path = ? AND size = ?";
    const seen = this.#database.prepare<unknown[], { time: string; run: string }>(sql).get(path, size);
    const isSame = seen !== undefined && isSameTime(seen.time, time);
    if (isSame && seen.run !== run) return true;
    if (!isSame)
      this.#database.prepare("REPLACE INTO unfinished VALUES (?, ?, ?, ?)").run(path, size, time, run);
    return false;
  }

  /** `place`: its path here, where others of its name may wait. */
  add(path: string, { size, time }: Version, isDone: boolean, place: string): void {
    const sql = "REPLACE INTO fetched (path, size, time, isDeduped, isDone, place) VALUES (?, ?, ?, ?, ?, ?)";
    this.#database.prepare(sql).run(path, size, time, this.#isDeduped, Number(isDone), place);
  }

  /** The server has it no more: what comes there under this name is new, even within the same minute. */
  forget(path: string): void {
    this.#database.prepare("DELETE FROM fetched WHERE path = ?").run(path);
  }

  /** The archive has been unpacked. */
  finish(place: string): void {
    this.#database.prepare("UPDATE fetched SET isDone = 1 WHERE ifnull(place, path) = ?").run(place);
  }
}
