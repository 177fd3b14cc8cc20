import { mkdir } from "node:fs/promises";
import { basename } from "node:path";
import { analyzePatientCode, fixCode, fixRc, rcDigits, verifyRC } from "../../shared/clever-utils.ts";
import { formatDay } from "../../shared/date-math.ts";
import { escapeHtml } from "../../shared/html-text.ts";
import { hasSameSurname, hasTitles, isNobodys, newNames, type Person } from "../../shared/same-person.ts";
import { asText } from "../../shared/scalar.ts";
import type { Patient } from "../../shared/types/record.ts";
import type { ServerApp } from "../application.ts";
import { Notifier, Reporter } from "../notifier.ts";
import type { Call, CallOptions } from "../rest/index.ts";
import { deliverTo, makeHxError } from "../utils.ts";
import { poorerFields } from "./address.ts";
import { type Cell, type ColumnDef, cellsOf, readHeader, readRow, type SheetPatient } from "./columns.ts";
import { importPatient } from "./import.ts";
import { rebuildPatientIndex } from "./import-fast.ts";
import { type Found, findPerson, OtherNumbers } from "./known-patient.ts";
import { readSheet } from "./sheet.ts";
import type { PatientJson } from "./types.ts";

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
  const { defs, leftOut, headerRows } = def ? { defs: def, leftOut: [], headerRows: 0 } : findColumns(rows);
  if (defs.length === 0) throw makeHxError(`nesprávny formát súboru "${fileName}"`);

  const refused = new Map<string, number[]>();
  const refuse = (error: unknown, row: number, ref: object): void => {
    reporter.error(error, { ...ref, "@rowIdx": row });
    const reason = reporter.messages.at(-1)?.err ?? "";
    refused.set(reason, [...(refused.get(reason) ?? []), row]);
  };
  const patients = rows.slice(headerRows).flatMap((cells, index) => {
    const row = index + 1 + headerRows;
    try {
      const patient = readRow(cells, defs);
      return patient ? [{ ...patient, row }] : [];
    } catch (error) {
      refuse(error, row, cellsOf(cells, defs));
      return [];
    }
  });
  const imported = new Set<string>();
  const others = new OtherNumbers(app);
  for (const [index, { row, ...patient }] of patients.entries()) {
    try {
      const document: Partial<PatientJson> = await complete(app, patient, others);
      const id = await importPatient(app, document, modes, { ...options, bulkRun: true });
      if (id) {
        imported.add(id);
        await others.add({ id, firstName: document.firstName, lastName: document.lastName });
      }
    } catch (error) {
      refuse(error, row, patient.document);
    }
    const done = index + 1;
    if (done < 20 || done % 30 === 0) reporter.progress(done, patients.length);
  }
  reporter.notify({ text: "aktualizujem index pacientov...", severity: 0 });
  await rebuildPatientIndex(app, [...imported]);
  reporter.notify(resultOf(imported.size, refused, leftOut));
}

/**
 * What the user reads at the end: each reason once, with the rows of the sheet that have to be mended. It opens by itself
 * when something did not come in.
 */
function resultOf(stored: number, refused: Map<string, number[]>, leftOut: string[]) {
  const rows = [...refused.values()].flat().length;
  const columns = leftOut.length > 0 ? `, vynechané stĺpce: ${leftOut.join(", ")}` : "";
  const text = `Uložení pacienti: ${stored}, odmietnuté riadky: ${rows}${columns}`;
  if (rows === 0 && leftOut.length === 0) return { text, severity: 0 };
  const reasons = [...refused].map(
    ([reason, places]) =>
      `<li>${escapeHtml(reason)}: ${places.length > 1 ? "riadky" : "riadok"} ${places.join(", ")}</li>`,
  );
  const advice = `<p>Opravte tieto riadky a naimportujte súbor, v ktorom sú iba ony:</p><ul>${reasons.join("")}</ul>`;
  // Who has closed it finds it among the messages while he mends the file.
  return {
    text,
    severity: 5,
    html: `<p>${escapeHtml(text)}</p>${rows > 0 ? advice : ""}`,
    autoOpen: true,
    stays: true,
  };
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

/**
 * The header, below lines that may be empty. A first cell that begins with "#" announces a second line of it, meant for
 * people.
 */
function findColumns(rows: Cell[][]): ReturnType<typeof readHeader> & { headerRows: number } {
  const above = Math.max(
    0,
    rows.findIndex((row) => row?.some((cell) => cell !== null)),
  );
  const header = rows[above] ?? [];
  const [corner, ...others] = header;
  if (typeof corner !== "string" || !corner.startsWith("#"))
    return { ...readHeader(header), headerRows: above + 1 };
  return { ...readHeader([corner.slice(1), ...others]), headerRows: above + 2 };
}

/** What the row says, for the patient whom it means. */
async function complete(
  app: ServerApp,
  { document: said, titles, knownCode, person }: SheetPatient,
  others: OtherNumbers,
): Promise<SheetPatient["document"]> {
  const { _id, rc, code: newCode } = said as Partial<PatientJson>;
  const code = knownCode ?? newCode ?? fixCode(rc) ?? "";
  const found = await findPerson(app, { ...person, _id, code, rc: rc ?? code });
  const { how, known, other } = found;
  const document = withTitle(said, titles, found);
  switch (how) {
    case "named":
      await checkNumber(app, known, person, rc);
      return withPostcode(newsOf(document, known), newCode ?? known.code);
    case "own":
      if (rc && sharesOnlyNumber(known, person, code, rc)) throw isTaken(rc, known, person);
      await checkNumber(app, known, person, rc);
      return changesOf(known, code, newsOf(document, known), false);
    case "beside":
      return changesOf(known, code, newsOf(document, known), true);
    case "taken": {
      const isByCode = other.code?.toUpperCase() === code.toUpperCase();
      throw isTaken((isByCode && (knownCode ?? newCode)) || (rc ?? code), other, person);
    }
    case "new": {
      const card = code && (await others.holder({ ...person, code, rc }));
      if (card) throw hasOther(card);
      return newPatient(document, code);
    }
  }
}

/** With what his birth number tells. */
function newPatient(document: SheetPatient["document"], code: string): SheetPatient["document"] {
  const { rc, code: newCode, lastName } = document as Partial<PatientJson>;
  if (!code) throw makeHxError('chýba "Kód" aj "Rodné číslo". nie je možné vytvoriť pacienta');
  if (!lastName) throw makeHxError('chýba "Priezvisko". nie je možné vytvoriť pacienta');
  const number = rc ?? newCode ?? code;
  const { isValid, birthDate, gender } = verifyRC(number);
  return withPostcode(
    {
      code,
      ...(birthDate && isValid && { birthDate: isoDay(birthDate) }),
      // Claims, forms and laboratories know him by `rc` alone.
      ...(isValid && { gender, rc: fixRc(number) }),
      ...document,
    },
    code,
  );
}

/** Fails when the row gives a known patient the number of somebody else. */
async function checkNumber(app: ServerApp, known: Patient, person: Person, rc?: string): Promise<void> {
  if (!rc || rcDigits(rc) === rcDigits(known.rc)) return;
  const found = await findPerson(app, { ...person, rc });
  // A son of the same name has his own number.
  const holder = found.other ?? found.known;
  if (holder && holder.id !== known.id) throw isTaken(rc, holder, person);
}

/**
 * Some programs give one number to all who have none, and it is no birth number. Whose row has a code of another program
 * is known by it only together with his surname.
 */
function sharesOnlyNumber(known: Patient, row: Person, code: string | undefined, rc: string): boolean {
  if (verifyRC(rc).isValid) return false;
  const numbers = [known.code, rc].map((number) => rcDigits(number).toUpperCase());
  return !numbers.includes(rcDigits(code).toUpperCase()) && !hasSameSurname(known.lastName, row.lastName);
}

/** Cards of older imports have titles in their names: these stay there, and don't come once more. */
function withTitle(
  { title = "", ...document }: SheetPatient["document"],
  titles: string | undefined,
  { how, known }: Found,
): SheetPatient["document"] {
  const said = asText(title) || (known?.title ? "" : titles);
  // Who is named by his id gets the names of the row.
  const names = how === "named" ? [] : [known?.firstName, known?.lastName];
  const isKnown = !said || hasTitles([known?.title, ...names].join(" "), said);
  return isKnown ? document : { ...document, title: said };
}

/**
 * A letter that was broken in the file takes the place of none on the card, nor does a street that of a whole address, or
 * a mistyped birth number that of the right one.
 */
function newsOf(document: SheetPatient["document"], known: Patient): SheetPatient["document"] {
  const isMistyped = verifyRC(known.rc).isChecked && !verifyRC(asText(document["rc"])).isChecked;
  const poorer = [...poorerFields(document, known), ...(isMistyped ? ["rc"] : [])];
  return Object.fromEntries(
    Object.entries(document).filter(
      ([field, value]) =>
        !asText(value).includes("\ufffd") && !poorer.includes(field) && !saysNothing(field, value, known),
    ),
  );
}

const contacts = new Set(["telephone", "email", "address", "city", "postcode"]);
/** A spreadsheet leaves out the zero at a telephone number's start. */
const localNumber = (digits: string): string => digits.replace(/^(00421|421|0)/, "");

/** "-" and "nemá" are no telephone number, and "905123456" is the known one of "0905 123 456". */
function saysNothing(field: string, value: unknown, known: Patient): boolean {
  if (!contacts.has(field)) return false;
  if (isNobodys(value)) return true;
  const [digits = "", old = ""] = [value, known.telephone].map((text) => asText(text).replace(/\D/g, ""));
  return field === "telephone" && localNumber(digits) === localNumber(old) && digits.length < old.length;
}

/** A son may have his father's name: where the row has a day of birth, that of the other one stands beside it. */
function isTaken(number: string, { firstName, lastName, birthDate }: Person, row: Person): Error {
  const name = [firstName, lastName].filter(Boolean).join(" ");
  const born = row.birthDate && birthDate ? `, nar. ${formatDay(birthDate)}` : "";
  return makeHxError(`číslo ${number} už má ${name}${born}`);
}

/** The row has the number that was corrected on the card since, or one that was mistyped. */
function hasOther({ firstName, lastName, birthDate, rc, code }: Patient): Error {
  const born = birthDate ? `, nar. ${formatDay(birthDate)},` : "";
  return makeHxError(`${[firstName, lastName].filter(Boolean).join(" ")}${born} už má číslo ${rc || code}`);
}

const isoDay = (date: Date): string => date.toISOString().slice(0, 10);

/** What a row says of a known patient, who may have only a part in its number. */
function changesOf(
  known: Patient & { id: string; code: string },
  code: string,
  { firstName, lastName, rc, ...document }: Partial<PatientJson>,
  isNumberLent: boolean,
): SheetPatient["document"] {
  const { isValid, birthDate } = verifyRC(isNumberLent ? undefined : rc);
  // He may have been found by his birth number: that of a foreigner isn't all of his code.
  const isCode = known.code.toLowerCase() === code.toLowerCase();
  const newCode = isCode ? (document.code ?? code) : known.code;
  return withPostcode(
    {
      ...(isValid && birthDate && { birthDate: isoDay(birthDate) }),
      ...document,
      ...newNames(known, { firstName, lastName }),
      ...(rc && !isNumberLent && rcDigits(rc) !== rcDigits(known.rc) && { rc }),
      code: newCode,
      _id: known.id,
    },
    newCode,
  );
}

/** Slovak postcodes may begin with a zero, which a spreadsheet leaves out. */
function withPostcode(
  document: SheetPatient["document"],
  code: string | undefined,
): SheetPatient["document"] {
  const postcode = document["postcode"] as string | undefined;
  const isShort = /^\d{4}$/.test(postcode ?? "") && ["", "SK"].includes(analyzePatientCode(code).stat);
  return isShort ? { ...document, postcode: `0${postcode}` } : document;
}
