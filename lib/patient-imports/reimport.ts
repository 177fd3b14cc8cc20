import { mkdir } from "node:fs/promises";
import { basename } from "node:path";
import { fixCode, verifyRC } from "../../shared/clever-utils.ts";
import type { ServerApp } from "../application.ts";
import { Notifier, Reporter } from "../notifier.ts";
import type { Call, CallOptions } from "../rest/index.ts";
import { deliverTo, makeHxError } from "../utils.ts";
import { type Cell, type ColumnDef, readHeader, readRow, type SheetPatient } from "./columns.ts";
import { importPatient } from "./import.ts";
import { rebuildPatientIndex } from "./import-fast.ts";
import { readSheet } from "./sheet.ts";

export interface ReimportParams {
  /** The name that the file had at its sender. */
  fileName?: string;
  /** Ready columns instead of a header; all rows are data then. */
  def?: ColumnDef[];
}

const modes = { handlePatient: 2, handleHr: 2, handleAppo: 1 };

/** The window that asked follows it by its messages; refused rows also go into a file. */
export async function reimportForWindow(
  { app, options, req }: Call,
  path: string,
  params: ReimportParams,
): Promise<void> {
  const reporter = new Reporter({ notifier: new Notifier(app, "reimport", req, deliverTo.onlyForEmitter) });
  try {
    await reimportPatients(app, path, params, reporter, options);
  } finally {
    await mkdir(app.olvaPath("tmp"), { recursive: true });
    reporter.dumpToFile(app.olvaPath("tmp", "patient-import-errors.json"));
  }
}

/** Updates patients from a spreadsheet, one in a row. Refused rows are reported, the others go on. */
export async function reimportPatients(
  app: ServerApp,
  path: string,
  { fileName = basename(path), def }: ReimportParams,
  reporter: Reporter,
  options: CallOptions = {},
): Promise<void> {
  const rows = await readRows(path, fileName, reporter);
  const { defs, headerRows } = def ? { defs: def, headerRows: 0 } : findColumns(rows);
  if (defs.length === 0) throw makeHxError(`nesprávny formát súboru "${fileName}"`);

  const patients = rows.slice(headerRows).flatMap((row, index) => {
    const patient = readRow(row, defs);
    return patient ? [{ ...patient, row: index + 1 + headerRows }] : [];
  });
  const imported = new Set<string>();
  for (const [index, { row, ...patient }] of patients.entries()) {
    try {
      const document = await complete(app, patient);
      const id = await importPatient(app, document, modes, { ...options, bulkRun: true });
      if (id) imported.add(id);
    } catch (error) {
      reporter.error(error, { ...patient.document, "@rowIdx": row });
    }
    const done = index + 1;
    if (done < 20 || done % 30 === 0) reporter.progress(done, patients.length);
  }
  reporter.notify({ text: "aktualizujem index pacientov...", severity: 0 });
  await rebuildPatientIndex(app, [...imported]);
}

async function readRows(path: string, fileName: string, reporter: Reporter): Promise<Cell[][]> {
  let rows: Cell[][] | undefined;
  try {
    rows = await readSheet(path, fileName);
  } catch (error) {
    reporter.error(error);
    throw makeHxError(`napodarilo sa naimportovať súbor "${fileName}"`);
  }
  if (!rows) throw makeHxError(`nepodporovaný typ súboru "${fileName}"`);
  return rows;
}

/** A first cell that begins with "#" announces a second line of header, meant for people. */
function findColumns([first = []]: Cell[][]): { defs: ColumnDef[]; headerRows: number } {
  const [corner, ...others] = first;
  if (typeof corner !== "string" || !corner.startsWith("#"))
    return { defs: readHeader(first), headerRows: 1 };
  return { defs: readHeader([corner.slice(1), ...others]), headerRows: 2 };
}

/** The patient whom the row means, and for a new one what his birth number tells. */
async function complete(
  app: ServerApp,
  { document, knownCode }: SheetPatient,
): Promise<SheetPatient["document"]> {
  if (document["_id"]) return document;
  const rc = document["rc"] as string | undefined;
  const code = knownCode ?? document["code"] ?? fixCode(rc);
  if (!code) throw makeHxError('chýba "Kód" aj "Rodné číslo". nie je možné vytvoriť pacienta');
  const known = await app.models.patient.findOne({ where: { code }, fields: ["code"] });
  const { isValid, birthDate } = verifyRC(rc);
  return {
    code,
    ...(isValid && birthDate && { birthDate: birthDate.toISOString().slice(0, 10) }),
    ...document,
    ...(known && { _id: known.id }),
  };
}
