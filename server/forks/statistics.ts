/**
 * Exports, builds and reads what the practice's numbers are made of, beside the data server. It works on a copy of the
 * record database, so that no window waits. Also loads the practice's own modules for this.
 *
 * What the server asks for is a function of `jobs`; `../statistics.ts` calls it by its name.
 */
import * as files from "node:fs/promises";
import { dirname, join } from "node:path";
import { resolveConfigPath } from "../../lib/config-path.ts";
import { openDatabase } from "../../lib/db/client.ts";
import { copyDatabases } from "../../lib/db/copy.ts";
import { createStorage, type Database } from "../../lib/db/pouch.ts";
import { alternativeRequire } from "../../lib/statistics/alternative-module.ts";
import { Log } from "../../lib/statistics/log.ts";
import { removeUnfinished } from "../../lib/statistics/whole-file.ts";
import { SheetToGrid } from "../../shared/sheet-to-grid.ts";
import { isElsewhere, kindOf, readSettings } from "../backup/settings.ts";
import type { JobMessage, JobRequest } from "../statistics.ts";

interface Messenger {
  print(payload: { [key: string]: unknown }): void;
}

const DATABASE = "ambdata";
const settings = await readSettings();
const olvaPath = (name?: string, ...more: string[]): string => resolveConfigPath(settings, name, ...more);
const log = new Log();

const copies = olvaPath("tmp", "statistika");
// One that was cut off left its copy behind.
await files.rm(copies, { recursive: true, force: true });

/** Opens the records as they are at this moment, and closes them when the work is done. */
async function withRecords(work: (db: Database) => Promise<void>): Promise<void> {
  if (isElsewhere(settings)) return work(openDatabase(DATABASE));
  const copy = join(copies, String(process.pid));
  try {
    await copyDatabases(olvaPath("pouchdb"), copy, (name) => name.replace(/^db-/, "") === DATABASE);
    const db = new (createStorage(copy, kindOf(settings)))(DATABASE);
    try {
      await work(db);
    } finally {
      await db.close();
    }
  } finally {
    await files.rm(copies, { recursive: true, force: true });
  }
}

const sheets = new SheetToGrid(files);

const jobs = {
  getSheets: (path: string) => sheets.getSheets(path),
  convert: async (path: string, sheet?: string) =>
    new TextEncoder().encode(JSON.stringify(await sheets.convert(path, sheet))),
  download: (path: string, sheet?: string, format?: string) => sheets.download(path, sheet, format),

  async exportRecords(this: Messenger, path: string): Promise<void> {
    removeUnfinished(dirname(path));
    const builtIn = await import("../../lib/statistics/olva2sqlite.ts");
    const module = await alternativeRequire(olvaPath, builtIn, "olva2sqlite/olva2sqlite", log);
    const { run, ReaderPouchDb, DbSqlite } = module;
    await withRecords((db) => run(new ReaderPouchDb(db, log), new DbSqlite(path, true), log, this));
  },

  async buildOverviews(this: Messenger, sqlite: string, mainWorkbook: string): Promise<void> {
    const folder = dirname(mainWorkbook);
    await files.mkdir(folder, { recursive: true });
    removeUnfinished(folder);
    const builtIn = await import("../../lib/statistics/reporting.ts");
    const { run } = await alternativeRequire(olvaPath, builtIn, "olva2sqlite/reporting", log);
    await run(sqlite, mainWorkbook, log, olvaPath, this);
    // Their list is asked for next, and to count the rows takes as long as reading all of them.
    for (const name of await files.readdir(folder))
      if (name.endsWith(".xlsx")) sheets.getSheets(join(folder, name)).catch(() => {});
  },
};
export type Jobs = typeof jobs;

async function work({ id, job, args }: JobRequest): Promise<void> {
  const tell = (message: Omit<JobMessage, "id">) => process.send?.({ id, ...message } satisfies JobMessage);
  const messenger: Messenger = { print: (print) => tell({ print }) };
  try {
    const result = await (jobs[job] as (...values: unknown[]) => Promise<unknown>).apply(messenger, args);
    tell({ ended: { result } });
  } catch (error) {
    log.error(error);
    tell({ ended: { error: (error as Error).message } });
  }
}

process.on("message", (request: JobRequest) => work(request));
// The server has ended, or needs no numbers for a while.
process.on("disconnect", () => process.exit(0));
