/** The practice's overviews over any patients, without a server, and LibreOffice as the judge of their formulas. */
import { execFile } from "node:child_process";
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { promisify } from "node:util";
import { type CellObject, read, utils, type WorkBook } from "@e965/xlsx";
import ExcelJS from "exceljs";
import type { DemoPatient } from "../demo/cast.ts";
import type { ServerApp } from "../lib/application.ts";
import { ReaderMigrationJson } from "../lib/statistics/export/reader-migration-json.ts";
import type { StatisticsLog } from "../lib/statistics/log.ts";
import { DbSqlite, run as exportRecords } from "../lib/statistics/olva2sqlite.ts";
import { run as buildWorkbooks } from "../lib/statistics/reporting.ts";
import { localIso } from "../shared/time-helper.ts";

const nothing = () => {};
export const quiet: StatisticsLog = { info: nothing, warn: nothing, error: nothing, ref: () => quiet };

const workbooksIn = (folder: string): string[] =>
  readdirSync(folder)
    .filter((name) => name.endsWith(".xlsx"))
    .map((name) => join(folder, name));

/** Writes patients as files of the migration, by which any reader of the export gets them. */
export function writePatients(folder: string, patients: DemoPatient[]): void {
  mkdirSync(folder, { recursive: true });
  for (const { __, ...patient } of patients) {
    const data = __.hrs.data.map((record, place) => ({ id_: `${patient.code}-${place}`, ...record }));
    const file = { id_: patient.code, ...patient, __: { hrs: { data } } };
    writeFileSync(join(folder, `${patient.code}.json`), JSON.stringify(file));
  }
}

/** Builds all workbooks in a folder, over the data folder `olvaPath` when there is one. */
export async function buildOverviews(
  folder: string,
  patients: DemoPatient[],
  olvaPath?: ServerApp["olvaPath"],
): Promise<{ [sheet: string]: Row[] }> {
  writePatients(join(folder, "patients"), patients);
  const sqlite = join(folder, "ambdata.sqlite");
  await exportRecords(new ReaderMigrationJson(join(folder, "patients")), new DbSqlite(sqlite), quiet);
  await buildWorkbooks(sqlite, join(folder, "olva.xlsx"), quiet, olvaPath);
  const sheets = workbooksIn(folder).flatMap((path) =>
    Object.entries(read(readFileSync(path), { cellDates: true, UTC: true }).Sheets),
  );
  return Object.fromEntries(
    sheets.map(([name, sheet]) => [name, utils.sheet_to_json<Row>(sheet, { UTC: true }).map(plain)]),
  );
}

/** What stands under each header; a date as its day. */
export type Row = { [header: string]: unknown };

const plain = (row: Row): Row =>
  Object.fromEntries(
    Object.entries(row).map(([header, value]) => [
      header,
      value instanceof Date ? value.toISOString().slice(0, 10) : value,
    ]),
  );

function* formulasOf({ SheetNames, Sheets }: WorkBook): Generator<[place: string, cell: CellObject]> {
  for (const name of SheetNames) {
    for (const [address, cell] of Object.entries(Sheets[name] ?? {}))
      if (cell.f) yield [`${name} ${address} ${cell.f}`, cell];
  }
}

/** LibreOffice uses stored results unless its profile tells it otherwise. */
const profile = `<?xml version="1.0" encoding="UTF-8"?>
<oor:items xmlns:oor="http://openoffice.org/2001/registry">
<item oor:path="/org.openoffice.Office.Calc/Formula/Load">
<prop oor:name="OOXMLRecalcMode" oor:op="fuse"><value>0</value></prop>
</item>
</oor:items>`;

/** A result that is wrong on purpose: LibreOffice has to mend it. */
async function writeControl(path: string): Promise<void> {
  const workbook = new ExcelJS.Workbook();
  workbook.addWorksheet("kontrola").getCell("A1").value = { formula: "2*3", result: 99 };
  await workbook.xlsx.writeFile(path);
}

/** What the formulas of the workbooks hold, beside what LibreOffice makes of them on the test's day. */
export async function calculateAnew(
  folder: string,
): Promise<{ place: string; stored: unknown; calculated: unknown }[]> {
  mkdirSync(join(folder, "profile/user"), { recursive: true });
  writeFileSync(join(folder, "profile/user/registrymodifications.xcu"), profile);
  const [paths, control] = [workbooksIn(folder), join(folder, "kontrola.xlsx")];
  await writeControl(control);
  const options = ["--headless", "--convert-to", "xlsx", "--outdir", join(folder, "anew"), ...paths, control];
  await promisify(execFile)(
    "faketime",
    [
      localIso(new Date()).slice(0, 19).replace("T", " "),
      "soffice",
      `-env:UserInstallation=file://${folder}/profile`,
      ...options,
    ],
    { env: { ...process.env, NO_FAKE_STAT: "1" } },
  );
  const calculatedIn = (path: string) =>
    new Map(formulasOf(read(readFileSync(join(folder, "anew", basename(path))))));
  const [six] = calculatedIn(control).values();
  if (six?.v !== 6) throw new Error("LibreOffice believed the stored results");
  return paths.flatMap((path) => {
    const anew = calculatedIn(path);
    return [...formulasOf(read(readFileSync(path)))].map(([place, { v: stored }]) => ({
      place,
      stored,
      calculated: anew.get(place)?.v,
    }));
  });
}
