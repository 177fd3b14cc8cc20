/*
 * Reads a PouchDB database page by page and passes its patients and visit records to the writer,
 * in the order in which the pages deliver them. `open` settles which database `run` reads: one
 * handed to the constructor, or one it opens itself from a folder, which `close` then closes
 * again.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { pagesOf } from "../../db/pages.ts";
import { createStorage, type Database } from "../../db/pouch.ts";
import { Log, type StatisticsLog } from "../log.ts";
import { exportedPatient, exportedRecord, kindOf } from "./documents.ts";
import type { Reader, Writer } from "./types.ts";

/** Larger pages are no faster and take more memory. */
const PAGE = 2000;
const NAME = "ambdata";

/** Reads the record database: an open one, or the one in a folder of databases that no server works on. */
export class ReaderPouchDb implements Reader {
  readonly #source: string | Database;
  readonly #log: StatisticsLog;
  #db: Database | undefined;

  constructor(source: string | Database, log: StatisticsLog = new Log()) {
    this.#source = source;
    this.#log = log;
  }

  open(): void {
    const source = this.#source;
    if (typeof source !== "string") {
      this.#db = source;
      return;
    }
    // `db-ambdata` marks the SQLite form and is looked for first; a folder with both forms is read
    // as SQLite.
    const isSqlite = existsSync(join(source, `db-${NAME}`));
    if (!isSqlite && !existsSync(join(source, NAME)))
      throw new Error(`Missing database '${join(source, NAME)}'`);
    const Storage = createStorage(source, isSqlite ? "sqlite" : "leveldb");
    this.#db = new Storage(NAME);
  }

  async run(writer: Writer, progress?: (done: number, total: number) => void): Promise<void> {
    let count = 0;
    for await (const { rows, total_rows: total } of pagesOf(this.#db!, { limit: PAGE, include_docs: true })) {
      if (rows.length === 0) return;
      count += rows.length;
      this.#log.info(`processing ${count}/${total}`);
      // Told before the page is written, and counted over all documents, skipped ones too: with
      // 4500 of them a first full page reports 2000, which the window shows as 44%.
      progress?.(count, total);
      for (const { doc } of rows) {
        const kind = doc && kindOf(doc, this.#log);
        if (kind === "patient") await writer.patient(exportedPatient(doc!));
        if (kind === "hr") await writer.hr(exportedRecord(doc!));
      }
    }
  }

  /** A database that was handed over stays open. */
  async close(): Promise<void> {
    if (typeof this.#source === "string") await this.#db?.close();
  }
}
