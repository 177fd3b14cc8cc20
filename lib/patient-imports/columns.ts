import { billto2ZP, rcDigits, verifyRC } from "../../shared/clever-utils.ts";
import { billTo as insurers } from "../../shared/cs.ts";
import { removeAccents } from "../../shared/remove-accents.ts";
import { isNobodys, type Person, partTitles, standsBehindName } from "../../shared/same-person.ts";
import { asText } from "../../shared/scalar.ts";
import { makeHxError } from "../utils.ts";
import { addressFields, houseNumbers, joinAddress, type Place } from "./address.ts";

export type Cell = string | number | boolean | Date | null;

interface Column {
  field: string;
  isRequired?: boolean;
  /**
   * The cell as the patient's field; nothing for a value that is left out. Without it the cell's text. Fails when the
   * whole row can't be trusted then.
   */
  format?(value: Cell, row: Beside): unknown;
}

/** What else a row says of its birth numbers. */
interface Beside {
  /** The digits of those that have their slash. */
  written: string[];
  /** The days of birth, as they stand there now and before. */
  born: (string | undefined)[];
}

/** Whether somebody born then may be a patient: nobody is older than 110 years. */
function mayLive(birthDate: Date | null): boolean {
  const oldest = new Date();
  oldest.setFullYear(oldest.getFullYear() - 110);
  return birthDate !== null && birthDate >= oldest;
}

/**
 * A spreadsheet keeps a birth number as a number, without the zeros at its start. Nine digits may also be a whole one
 * from before 1954: the day of birth decides. With its slash, a number has lost nothing.
 */
function readRc(value: Cell, { written, born }: Beside): string | undefined {
  const text = asText(value)
    .trim()
    .replace(/^(\d{6})\s*[-–]\s*(\d{3,4})$/, "$1/$2");
  // "nemá", "-" and "0" are nobody's number.
  if (!/[1-9]/.test(text)) return undefined;
  if (!/^\d{7,9}$/.test(text)) return text;
  const whole = text.padStart(10, "0");
  const asWritten = written.find((digits) => digits === text || digits === whole);
  if (asWritten) return asWritten;
  const { isValid, isChecked, birthDate } = verifyRC(whole);
  if (!isValid || !isChecked) return text;
  const { birthDate: earlier } = verifyRC(text);
  if (mayLive(birthDate) && mayLive(earlier)) {
    const isBorn = (day: Date | null) => born.includes(day?.toISOString().slice(0, 10));
    if (isBorn(birthDate)) return whole;
    if (isBorn(earlier)) return text;
    throw makeHxError("rodné číslo bez lomky môže patriť dvom ľuďom, napíšte ho s lomkou");
  }
  return whole;
}

/** Birth numbers are stored as digits alone; the codes of others have letters, in capitals. */
function readCode(value: Cell, row: Beside): string | undefined {
  if (isNobodys(value)) return undefined;
  const text = (readRc(value, row) ?? asText(value).trim()).toUpperCase();
  return /^\d{6}[\s/]+\d{3,4}$/.test(text) ? rcDigits(text) : text;
}

/** "16.02.1976", "1976-02-16", or a date of the workbook, which arrives as midnight UTC. */
function readDay(value: Cell): string | undefined {
  if (value instanceof Date)
    return Number.isNaN(value.getTime()) ? undefined : value.toISOString().slice(0, 10);
  const text = asText(value);
  const [, isoYear, isoMonth, isoDay] = /^\s*(\d{4})-(\d{1,2})-(\d{1,2})(?!\d)/.exec(text) ?? [];
  const [, day = isoDay, month = isoMonth, year = isoYear] =
    /^\s*(\d{1,2})\.\s*(\d{1,2})\.\s*(\d{4})/.exec(text) ?? [];
  const date = new Date(Date.UTC(Number(year), Number(month) - 1, Number(day)));
  // 31.2. is no day, and neither is 2.16.
  const isDay = date.getUTCDate() === Number(day) && date.getUTCMonth() === Number(month) - 1;
  return isDay ? date.toISOString().slice(0, 10) : undefined;
}

function readAction(value: Cell): { action: string; params: string[] } | undefined {
  const [action = "", ...params] = asText(value).trim().split(":");
  return action === "" || action === "nic" ? undefined : { action, params };
}

function readGender(value: Cell): string | undefined {
  const text = removeAccents(asText(value)).trim().toLowerCase();
  if (/^m(uz.*)?$/.test(text)) return "male";
  return /^[zf]/.test(text) ? "female" : undefined;
}

const lettersOf = (name: string): string =>
  removeAccents(name)
    .toLowerCase()
    .replace(/[^a-z]/g, "");
/** "Union", "Union ZP", "Union zdravotná poisťovňa, a.s." */
const insurerNames = insurers.flatMap(({ code, short, v }) =>
  [short, `${short} ZP`, v, v.replace(/,.*/, "")].map((name) => [lettersOf(name), code] as const),
);

function readInsurer(value: Cell): string {
  const text = asText(value).trim();
  if (text === "0" || lettersOf(text) === "samoplatca") return "0";
  // Some write the branch behind the insurer's code; older versions stored foreigners as "CU25".
  const code = /^(\d\d(\d\d)?|[A-Z]{2}\d\d)$/.test(text) && billto2ZP(text);
  const name = /\d/.test(text) ? "" : lettersOf(text);
  const found = insurers.find((insurer) => insurer.code === code)?.code ?? new Map(insurerNames).get(name);
  if (!found) throw makeHxError(`neznáma zdravotná poisťovňa "${text}"`);
  return found;
}

/** A spreadsheet takes "12/5" for a day: better no number than a wrong one. */
const readHouseNumber = (value: Cell): string | undefined =>
  value instanceof Date ? undefined : asText(value).trim();

/** By the header, in lower case and without accents. */
const columns: { readonly [name: string]: Column } = {
  priezvisko: { field: "lastName" },
  meno: { field: "firstName" },
  titul: { field: "title" },
  rc: { field: "rc", format: readRc },
  "rodne cislo": { field: "rc", format: readRc },
  kod: { field: "code", format: readCode },
  psc: { field: "postcode" },
  adresa: { field: "address" },
  mesto: { field: "city" },
  "supisne cislo": { field: "registerNumber", format: readHouseNumber },
  "popisne cislo": { field: "registerNumber", format: readHouseNumber },
  "cislo domu": { field: "houseNumber", format: readHouseNumber },
  "c. domu": { field: "houseNumber", format: readHouseNumber },
  "orientacne cislo": { field: "streetNumber", format: readHouseNumber },
  email: { field: "email" },
  telefon: { field: "telephone" },
  zp: { field: "billTo", format: readInsurer },
  pohlavie: { field: "gender", format: readGender },
  "dat.nar.": { field: "birthDate", format: readDay },
  poznamka: { field: "comment" },
  idolva: { field: "_id" },
  id_: { field: "_id" },
  akcia: { field: "_action", isRequired: true, format: readAction },
};

/** What other programs call them. Where a list has both, it means two things. */
const otherNames: { readonly [name: string]: string } = {
  "datum narodenia": "dat.nar.",
  ulica: "adresa",
  obec: "mesto",
  poistovna: "zp",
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

/** The name in the table of columns. */
function nameOf(written: string, names: string[], index: number): string {
  // Elsewhere, it may be the number of anything.
  const isHouse = written === "cislo" && /^(ulica|adresa)$/.test(names[index - 1] ?? "");
  const usual = isHouse ? "cislo domu" : Object.hasOwn(otherNames, written) && otherNames[written];
  return usual && !names.includes(usual) ? usual : written;
}

/** The known columns of a header, and how the others are called there. */
export function readHeader(header: Cell[]): { defs: ColumnDef[]; leftOut: string[] } {
  // A workbook has no empty cells.
  const names = Array.from(header, clean);
  const defs: ColumnDef[] = [];
  const leftOut: string[] = [];
  /** Fields of the first address. Half of a second one would be mixed into it. */
  const taken = new Set<string>();
  for (const [index, text] of names.entries()) {
    const [first = "", ...params] = Object.hasOwn(columns, text) ? [text] : text.split(":");
    const written = first.trim();
    const name = nameOf(written, names, index);
    const oldIndex = names.indexOf(`teraz ${written}`);
    const field = Object.hasOwn(columns, name) ? (columns[name]?.field ?? "") : "";
    if (field && !taken.has(field)) {
      defs.push({ index, name, params, ...(oldIndex >= 0 && { oldIndex }) });
      if (addressFields.has(field)) taken.add(field);
    } else if (text && oldIndex < 0 && !text.startsWith("teraz ")) {
      // What stands there twice is from our own overviews.
      leftOut.push(asText(header[index]).trim());
      // What follows a second street is the number of its house.
      if (field === "address") for (const number of houseNumbers) taken.add(number);
    }
  }
  return { defs, leftOut };
}

export interface SheetPatient {
  /** The values that differ from what was exported. */
  document: { [field: string]: unknown };
  /** The code that the patient has had up to now. */
  knownCode?: string;
  /** Titles that stood beside his names, without a column of their own. */
  titles?: string;
  /** The names and the day of birth that he has had up to now, changed by the sheet or not. */
  person: Person;
}

/** Some programs fill their cells up with blanks. */
const isEmpty = (value: unknown): boolean => asText(value).trim() === "";
const sameCell = (a: Cell, b: Cell): boolean =>
  a instanceof Date && b instanceof Date
    ? a.getTime() === b.getTime()
    : asText(a).trim() === asText(b).trim();

/** The row as it stands in the sheet, for who has to correct it. */
export const cellsOf = (row: Cell[], defs: ColumnDef[]): { [name: string]: string } =>
  Object.fromEntries(
    defs.flatMap(({ index, name }) => (isEmpty(row[index]) ? [] : [[name, asText(row[index])]])),
  );

/** One row as a patient; nothing when it says nothing new. Fails when it can't be told whom it means. */
export function readRow(row: Cell[], defs: ColumnDef[]): SheetPatient | undefined {
  const beside: Beside = {
    written: row.flatMap((cell) =>
      /^\s*\d{6}\s*[/–-]\s*\d{3,4}\s*$/.test(asText(cell)) ? asText(cell).replace(/\D/g, "") : [],
    ),
    born: defs
      .filter(({ name }) => columns[name]?.field === "birthDate")
      .flatMap(({ index, oldIndex = index }) => [row[index], row[oldIndex]])
      .map((cell) => readDay(cell ?? null)),
  };
  const document: SheetPatient["document"] = {};
  const place: Place = {};
  const person: Person = {};
  let codeCell: Cell = null;
  let isChanged = false;
  for (const { index, name, params = [], oldIndex } of defs) {
    const column = columns[name];
    if (!column) throw new TypeError(`unknown column '${name}'`);
    const { field, format, isRequired } = column;
    const given = row[index] ?? null;
    const value = isEmpty(given) ? (params[0] ?? null) : given;
    const old = oldIndex === undefined ? null : (row[oldIndex] ?? null);
    const known = isEmpty(old) ? value : old;
    if (field === "code") codeCell = known;
    if (field === "firstName" || field === "lastName") person[field] = asText(known);
    if (field === "birthDate") person.birthDate = readDay(known) ?? null;
    // The number of a house is new, and its street is not.
    if (addressFields.has(field)) place[field] = asText(format ? format(value, beside) : value).trim();
    if (isEmpty(value) || (!isEmpty(old) && sameCell(value, old))) continue;
    const formatted = format ? format(value, beside) : asText(value).trim();
    if (isRequired && isEmpty(formatted)) continue;
    if (formatted === undefined) continue;
    // Some have a column for those before his name, and one for those behind it.
    const isSecondTitle = field === "title" && document[field] !== undefined;
    document[field] = isSecondTitle ? `${asText(document[field])} ${asText(formatted)}` : formatted;
    // Who it is and what to do with him is no change yet.
    isChanged ||= field !== "_id" && field !== "_action";
  }
  if (!isChanged) return undefined;
  const knownCode = readCode(codeCell, beside);
  return { ...withoutTitles(withAddress(document, place)), person, ...(knownCode && { knownCode }) };
}

function withAddress(document: SheetPatient["document"], place: Place): SheetPatient["document"] {
  const isNew = ["address", ...houseNumbers, ...(place["address"] ? [] : ["city"])].some(
    (field) => document[field] !== undefined,
  );
  const others = Object.entries(document).filter(
    ([field]) => field !== "address" && !houseNumbers.includes(field),
  );
  const address = isNew && joinAddress(place);
  return { ...Object.fromEntries(others), ...(address && { address }) };
}

/** Names go into claims, which have no place for titles. */
function withoutTitles(document: SheetPatient["document"]): Pick<SheetPatient, "document" | "titles"> {
  const titles: string[] = [];
  const names = ["firstName", "lastName"].flatMap((field) => {
    if (document[field] === undefined) return [];
    const parted = partTitles(asText(document[field]));
    titles.push(...parted.titles);
    return [[field, parted.name]];
  });
  const given = asText(document["title"]);
  const others = titles.filter((title) => !given.includes(title));
  const all = [...(given ? [given] : []), ...others]
    .sort((one, other) => Number(standsBehindName(one)) - Number(standsBehindName(other)))
    .join(" ");
  const own = { ...document, ...Object.fromEntries(names) };
  if (!all) return { document: own };
  return given ? { document: { ...own, title: all } } : { document: own, titles: all };
}
