/*
 * Walks a backup folder by folder and hands the writer the patients and visit records it finds.
 * `open` checks that the folder is there, so a wrong source fails before anything is read; `run`
 * parses one file at a time and waits for the writer before the next. Documents that are neither
 * are skipped.
 */
import { existsSync } from "node:fs";
import { readdir, readFile } from "node:fs/promises";
import { basename, join } from "node:path";
import { filesBelow } from "../../files-below.ts";
import { Log, type StatisticsLog } from "../log.ts";
import { exportedPatient, exportedRecord, kindOf } from "./documents.ts";
import type { Reader, Writer } from "./types.ts";

async function foldersIn(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true });
  return entries.filter((entry) => entry.isDirectory()).map(({ name }) => join(folder, name));
}

/** Reads the folder `data` of a backup's export, which holds a file for each document. */
export class ReaderNativeBackup implements Reader {
  readonly #folder: string;
  readonly #log: StatisticsLog;

  constructor(source: string, log: StatisticsLog = new Log()) {
    this.#folder = join(source, "ambdata", "pacient");
    this.#log = log;
  }

  open(): void {
    if (!existsSync(this.#folder)) throw new Error(`Missing folder '${this.#folder}'`);
  }

  async run(writer: Writer): Promise<void> {
    for (const patient of await foldersIn(this.#folder)) {
      // Only files at least two folders below `pacient` are reached; one lying directly in either
      // upper level is not read.
      for (const folder of await foldersIn(patient)) {
        for (const path of await filesBelow(folder)) {
          if (!/\.json$/i.test(path)) continue;
          const document = JSON.parse(await readFile(path, "utf8"));
          // The file name alone makes a document a patient here; `kindOf` is asked about the
          // others.
          if (/^pacient\.json$/i.test(basename(path))) await writer.patient(exportedPatient(document));
          // Beside the records lie the patient's appointments and whatever else names him.
          else if (kindOf(document, this.#log) === "hr") await writer.hr(exportedRecord(document));
        }
      }
    }
  }

  close(): void {}
}
