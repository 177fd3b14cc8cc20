/*
 * Declares the dashboard's routes: fixed numbers, the SQLite export, the workbook report and the
 * sheets of finished workbooks. Export and report go to the builders, which keep a second run from
 * starting; sheets are read through the application's statistics. A file name from a request
 * passes `checkGrid` before the statistics get it.
 */
import { readdir } from "node:fs/promises";
import { dirname, join, resolve } from "node:path";
import type { ServerApp } from "../../../lib/application.ts";
import { arg, FileAnswer, method } from "../../../lib/rest/index.ts";
import { makeHxError } from "../../../lib/utils.ts";
import { buildOverviews, gridFolder, toSqlite as runExport } from "./builds.ts";
import { statisticsData } from "./data.ts";

/** Only what lies directly in the folder of the practice's workbooks is shown. */
function checkGrid(app: ServerApp, file: string): string {
  // A bare name is taken from the folder and an absolute path stands as it is, so "olva.xlsx" and
  // its full path give the same result. Comparing the parent refuses "../a.xlsx" as well as files
  // in subfolders.
  const path = resolve(gridFolder(app), file);
  if (dirname(path) !== resolve(gridFolder(app)) || file.includes("\0")) {
    throw makeHxError(`súbor "${file}" nie je prístupný`);
  }
  return path;
}

/** Fixed numbers, which the statistics page reads without a login. */
export const data = method({ route: "GET /data", access: "$everyone", handler: () => statisticsData });

export const toSqlite = method({
  route: "GET /to-sqlite",
  accepts: { fn: arg.string().optional() },
  // A default parameter steps in only for undefined, so an empty name is turned into that and the
  // export gets its usual file.
  handler: ({ fn }, { app }) => runExport(app, fn || undefined),
});

export const xlsx = method({
  route: "GET /xlsx-report",
  accepts: { force: arg.number().default(0) },
  handler: ({ force }, { app, req }) => buildOverviews(app, force, req),
});

export const listGrids = method({
  route: "GET /list-grids",
  handler: async (_args, { app }) => {
    const folder = gridFolder(app);
    // A folder that can't be read, for instance before the first report, counts as empty.
    const names = await readdir(folder).catch(() => []);
    const sheets = names
      // Excel marks a workbook that it has open by a file "~$olva.xlsx", which is none.
      .filter((name) => /^(?!~\$).*\.(xlsx|csv)$/.test(name))
      .map((name) => app.get("statistics").sheets.getSheets(join(folder, name)));
    // The workbooks are read side by side, yet their sheets keep the order of the names; one that
    // fails makes the whole request fail.
    return (await Promise.all(sheets)).flat();
  },
});

export const sheetToGrid = method({
  route: "GET /sheet-to-grid",
  accepts: { file: arg.string(), sheet: arg.string().optional() },
  handler: async ({ file, sheet }, { app }) => {
    // The result is JSON in bytes already and is sent as it stands, without being parsed here.
    const json = await app.get("statistics").sheets.convert(checkGrid(app, file), sheet);
    return new FileAnswer(Buffer.from(json), { type: "application/json; charset=utf-8" });
  },
});

export const sheetDownload = method({
  route: "GET /sheet-download",
  accepts: { file: arg.string(), sheet: arg.string().optional(), format: arg.string().optional() },
  handler: async ({ file, sheet, format }, { app }) => {
    const bytes = await app.get("statistics").sheets.download(checkGrid(app, file), sheet, format);
    return new FileAnswer(Buffer.from(bytes), { type: "application/octet-stream" });
  },
});
