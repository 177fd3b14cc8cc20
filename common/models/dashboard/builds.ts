import { existsSync, statSync } from "node:fs";
import { mkdir, stat, utimes } from "node:fs/promises";
import { basename, dirname } from "node:path";
import type { ServerApp } from "../../../lib/application.ts";
import { createLogger } from "../../../lib/logger.ts";
import { Notifier } from "../../../lib/notifier.ts";
import type { Request } from "../../../lib/rest/index.ts";
import { deliverTo, makeHxError } from "../../../lib/utils.ts";
import { dateTimeSlovak } from "../../../shared/time-helper.ts";

const log = createLogger("dashboard");

export const gridFolder = (app: ServerApp): string => app.olvaPath("tmp", "vystupy");

/** True unless the file was finished today, and when that can't be told. */
export function needsRebuild(file: string): boolean {
  try {
    const { size, mtime } = statSync(file);
    if (size === 0 || (file.endsWith(".sqlite") && existsSync(`${file}-journal`))) return true;
    return mtime.getTime() < new Date().setHours(0, 0, 0, 0);
  } catch {
    return true;
  }
}

let exporting: Promise<void> | undefined;

/** One export at a time: a second one is not begun. */
export function toSqlite(app: ServerApp, fileName = "ambdata.sqlite", notifier?: Notifier): Promise<void> {
  if (exporting) {
    log.info("already building sqlite DB");
    return Promise.resolve();
  }
  exporting = exportRecords(app, fileName, notifier).finally(() => {
    exporting = undefined;
  });
  return exporting;
}

async function exportRecords(
  app: ServerApp,
  fileName: string,
  notifier: Notifier | undefined,
): Promise<void> {
  if (fileName !== basename(fileName) || /[\\:]|^\.*$/.test(fileName)) {
    throw makeHxError(`"${fileName}" nie je názov súboru`);
  }
  const path = app.olvaPath("tmp", fileName);
  await mkdir(dirname(path), { recursive: true });
  await app.get("statistics").exportRecords(path, notifier);
}

let isBuilding = false;

/** Builds the practice's workbooks, at most one set at a time; the window that asked follows it by its messages. */
export async function buildOverviews(
  app: ServerApp,
  force: number,
  req: Request,
): Promise<{ fn: string; fnUrl: string } | undefined> {
  if (isBuilding) {
    log.info("already building XLST report");
    return undefined;
  }
  isBuilding = true;
  const notifier = new Notifier(app, "xlsx-report", req, deliverTo.onlyForEmitter);
  try {
    notifier.print({ text: "začina sa vytváranie prehľadov...", severity: 0 });
    const workbook = `${gridFolder(app)}/olva.xlsx`;
    if (force > 0 || needsRebuild(workbook)) await build(app, workbook, force, notifier);
    const { mtime } = await stat(workbook);
    const text = `Zostavy boli vytvorené z údajov z ${dateTimeSlovak(mtime)}`;
    notifier.print({ text, severity: 1, grid: true, dialog: true });
    return { fn: workbook, fnUrl: app.models.attachment.buildDownloadUrl(workbook, req, false) };
  } catch (error) {
    log.error({ err: error }, "the overviews are not built");
    notifier.print({ text: (error as Error).message, severity: 5 });
    return undefined;
  } finally {
    isBuilding = false;
  }
}

async function build(app: ServerApp, workbook: string, force: number, notifier: Notifier): Promise<void> {
  await mkdir(dirname(workbook), { recursive: true });
  // An export that somebody else began may be writing this very file.
  while (exporting) await exporting.catch(() => {});
  const sqlite = app.olvaPath("tmp", "ambdata.sqlite");
  if (force > 1 || needsRebuild(sqlite)) await toSqlite(app, "ambdata.sqlite", notifier);
  await app.get("statistics").buildOverviews(sqlite, workbook, notifier);
  // Who looks for unread results has to see how old the list is.
  const { atime, mtime } = await stat(sqlite);
  await utimes(workbook, atime, mtime);
}
