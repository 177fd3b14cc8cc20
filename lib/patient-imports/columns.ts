import { removeAccents } from "../../shared/remove-accents.ts";
import { asText } from "../../shared/scalar.ts";

export type Cell = string | number | boolean | Date | null;

interface Column {
  field: string;
  isRequired?: boolean;
  /** The cell as the patient's field; nothing for a value that is left out. Without it the cell's text. */
  format?(value: Cell): unknown;
}

/** "16.02.1976", or a date of the workbook, which arrives as midnight UTC. */
function readDay(value: Cell): string | undefined {
  if (value instanceof Date)
    return Number.isNaN(value.getTime()) ? undefined : value.toISOString().slice(0, 10);
  const [, day, month, year] = /^\s*(\d{1,2})\.\s*(\d{1,2})\.\s*(\d{4})/.exec(asText(value)) ?? [];
  const date = new Date(Date.UTC(Number(year), Number(month) - 1, Number(day)));
  // 31.2. is no day.
  return date.getUTCDate() === Number(day) ? date.toISOString().slice(0, 10) : undefined;
}

function readAction(value: Cell): { action: string; params: string[] } | undefined {
  const [action = "", ...params] = asText(value).trim().split(":");
  return action === "" || action === "nic" ? undefined : { action, params };
}

const readGender = (value: Cell): string => (asText(value).trim().toLowerCase() === "m" ? "male" : "female");

/** By the header, in lower case and without accents. */
const columns: { readonly [name: string]: Column } = {
  priezvisko: { field: "lastName" },
  meno: { field: "firstName" },
  rc: { field: "rc" },
  kod: { field: "code" },
  psc: { field: "postcode" },
  adresa: { field: "address" },
  mesto: { field: "city" },
  email: { field: "email" },
  telefon: { field: "telephone" },
  zp: { field: "billTo" },
  pohlavie: { field: "gender", format: readGender },
  "dat.nar.": { field: "birthDate", format: readDay },
  poznamka: { field: "comment" },
  idolva: { field: "_id" },
  id_: { field: "_id" },
  akcia: { field: "_action", isRequired: true, format: readAction },
};

/** Where a column of the sheet goes. */
export interface ColumnDef {
  /** Its place, from 0. */
  index: number;
  /** A name of the table. */
  name: string;
  /** What follows the name in the header; the first one is the default value. */
  params?: string[];
  /** The place of the column "Teraz ..." with the values that were exported. */
  oldIndex?: number;
}

const clean = (header: Cell | undefined): string => removeAccents(asText(header)).trim().toLowerCase();

/** The known columns of a header. */
export function readHeader(header: Cell[]): ColumnDef[] {
  const names = header.map(clean);
  return names.flatMap((text, index): ColumnDef[] => {
    const [first = "", ...params] = Object.hasOwn(columns, text) ? [text] : text.split(":");
    const name = first.trim();
    if (!Object.hasOwn(columns, name)) return [];
    const oldIndex = names.indexOf(`teraz ${name}`);
    return [{ index, name, params, ...(oldIndex >= 0 && { oldIndex }) }];
  });
}

export interface SheetPatient {
  /** The values that differ from what was exported. */
  document: { [field: string]: unknown };
  /** The code that the patient has had up to now. */
  knownCode?: string;
}

const isEmpty = (value: unknown): boolean => value === null || value === undefined || value === "";
const sameCell = (a: Cell, b: Cell): boolean =>
  a instanceof Date && b instanceof Date
    ? a.getTime() === b.getTime()
    : asText(a).trim() === asText(b).trim();

/** One row as a patient; nothing when it says nothing new. */
export function readRow(row: Cell[], defs: ColumnDef[]): SheetPatient | undefined {
  const document: SheetPatient["document"] = {};
  let knownCode: string | undefined;
  let isChanged = false;
  for (const { index, name, params = [], oldIndex } of defs) {
    const column = columns[name];
    if (!column) throw new TypeError(`unknown column '${name}'`);
    const { field, format, isRequired } = column;
    const given = row[index] ?? null;
    const value = isEmpty(given) ? (params[0] ?? null) : given;
    const old = oldIndex === undefined ? null : (row[oldIndex] ?? null);
    if (field === "code") knownCode = asText(isEmpty(old) ? value : old).trim() || undefined;
    if (isEmpty(value) || (!isEmpty(old) && sameCell(value, old))) continue;
    const formatted = format ? format(value) : asText(value).trim();
    if (isRequired && isEmpty(formatted)) continue;
    if (formatted === undefined) continue;
    document[field] = formatted;
    // Who it is and what to do with him is no change yet.
    isChanged ||= field !== "_id" && field !== "_action";
  }
  return isChanged ? { document, ...(knownCode && { knownCode }) } : undefined;
}
