import { amountText } from "../../../shared/money.ts";
import { removeAccents } from "../../../shared/remove-accents.ts";
import { asText } from "../../../shared/scalar.ts";
import { type DateValue, dateJustDigits, toDate } from "../../../shared/time-helper.ts";
import type { ColumnLabels, Label } from "../types.ts";

/**
 * How the lines of a batch file are written. Fields are joined by "|", without quotes or escapes, and texts have no
 * accents. A batch kind describes its lines as lists of columns in the order of the format.
 */

export type Field = string | number;

/** What would end the field or the line becomes a blank. */
const inOneField = (text: string): string => text.replace(/[|\r\n]+/g, " ");

/** Zero writes nothing, and the first comma goes. */
export function string(value: unknown, length = 60): string {
  if (!value) return "";
  return inOneField(removeAccents(String(value)))
    .replace(",", "")
    .slice(0, length);
}

/** Letters and digits alone: "I10.0" gives "I100". */
export const code = (value: unknown, length = 5): string =>
  value === false
    ? ""
    : asText(value)
        .replace(/[^A-Za-z0-9]/g, "")
        .slice(0, length);

/** The value as it is; zero writes 0. */
export const number = (value: Field | null | undefined): Field =>
  typeof value === "string" ? inOneField(value) : (value ?? "");

/** Zero and what is no number write nothing, or "0.00" where the field is required. */
export function float(value: unknown, { required = false } = {}): string {
  const amount = Number(value);
  return amount || required ? amountText(Number.isFinite(amount) ? amount : 0) : "";
}

/** The local day; nothing for what is no date. */
export function date(
  value: DateValue | null | undefined,
  format: "YYYYMMDD" | "DDMMYYYY" | "YYYY-MM-DD" = "YYYYMMDD",
): string {
  const moment = toDate(value);
  if (Number.isNaN(moment.getTime())) return "";
  const [, dd = "", mm = "", yyyy = ""] = /(..)(..)(.+)/.exec(dateJustDigits(moment)) ?? [];
  return format.replace("YYYY", yyyy).replace("MM", mm).replace("DD", dd);
}

export const day = (value: DateValue | null | undefined): string => date(value).slice(-2);

export interface Column<Line> {
  /** In the claims viewer. */
  label?: Label;
  /** Under which the viewer and the printed batch read the field. */
  name?: string;
  /** A label without a field stands at the end of some lines. */
  write?: (line: Line) => Field;
}

export const column = <Line>(
  label: Label | undefined,
  write: ((line: Line) => Field) | undefined,
  name?: string,
): Column<Line> => ({ ...(label && { label }), ...(write && { write }), ...(name && { name }) });

/** Some fields of a format are nothing to a doctor's practice. */
export const empty = (): Field => "";

/** The report gives it when the rows are in order. */
export const rowNumber = column<unknown>("riadok", () => 0);

/** What the first two lines of a batch file say. */
export interface BatchHead {
  /** Batch type. */
  contextId: string;
  /** Empty when it can't be told. */
  charakter: string;
  ico: string;
  /** "YYYY/MM" */
  month: string;
  /** Two digits. */
  poistovna: string;
  fileNumber: number;
  rowCount: number;
  lekar: Lekar;
  /** Of batches from logs: "#" the state, "+" and "-" its changes. */
  typHlasenia?: string | undefined;
  cisloFa: string;
}

/** What a batch says of a doctor; what nobody knows is empty. */
export interface Lekar {
  identifikatorPzs: string;
  kodPzs: string;
  kodLekara: string;
  uvazok: number;
  typStarostlivosti: string;
}

/** The three kinds of lines of a batch file. */
export interface BatchFormat<Line> {
  identity: Column<BatchHead>[];
  header: Column<BatchHead>[];
  data: Column<Line>[];
  /** By which properties the viewer groups the files. */
  groupBy: string[];
  /** Positions of the columns that name the patient. */
  columnDef?: { patientCode: number; icp?: number };
}

export const writeLine = <Line>(columns: Column<Line>[], line: Line): Field[] =>
  columns.flatMap(({ write }) => (write ? write(line) : []));

const labelsOf = <Line>(columns: Column<Line>[]): Label[] =>
  columns.flatMap(({ label }) => (label ? [label] : []));
const namesOf = <Line>(columns: Column<Line>[]): string[] => columns.map(({ name }) => name ?? "");

export function columnLabels<Line>(format: BatchFormat<Line>): ColumnLabels {
  const { identity, header, data, groupBy, columnDef } = format;
  const numbered = (label: Label, index: number): Label => {
    const [short, ...long] = [label].flat();
    return long[0] === undefined ? `[${index + 1}]${short}` : [`[${index + 1}]${short}`, long[0]];
  };
  return {
    identity: labelsOf(identity),
    header: labelsOf(header),
    data: labelsOf(data).map(numbered),
    groupBy,
    identityDef: namesOf(identity),
    headerDef: namesOf(header),
    ...(columnDef && { columnDef }),
  };
}
