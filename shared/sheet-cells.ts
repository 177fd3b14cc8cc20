/** The cells of a spreadsheet file, whatever its kind: rows of values, where nothing stands for an empty cell. */
import { type CellObject, read, SSF } from "@e965/xlsx";
import { readCsv } from "./csv-text.ts";
import type { Bytes } from "./decode-text.ts";
import type { GridValue } from "./types/grid.ts";

/** A date is what the clock showed in the cell, taken as UTC: spreadsheets know no time zones. */
export type SheetRow = readonly (GridValue | undefined)[];

export interface Book {
  names: readonly string[];
  /** The sheet that is meant, without a name the first one. */
  find(name?: string): string | undefined;
  rowsOf(name: string): readonly SheetRow[];
}

/** "0000000000" or "000 00": the leading zeros of birth numbers and post codes exist only in the number's format. */
const isCode = (format: string): boolean => /^0[0/ -]+$/.test(format.replace(/[\\"]/g, ""));

/** By their numbers in the file. */
const errors: { [code: number]: string } = {
  0: "#NULL!",
  7: "#DIV/0!",
  15: "#VALUE!",
  23: "#REF!",
  29: "#NAME?",
  36: "#NUM!",
  42: "#N/A",
  43: "#GETTING_DATA",
};

function readCell({ t: type, v: value, z }: CellObject, date1904: boolean): GridValue | undefined {
  const format = String(z ?? "");
  if (type === "e") return errors[Number(value)] ?? "#";
  if (value === undefined || value === "") return undefined;
  if (typeof value !== "number") return value;
  if (!SSF.is_date(format)) return isCode(format) ? SSF.format(format, value) : value;
  // Times alone, and hours that were added up.
  if (!/[dy]/i.test(format)) return SSF.format(format, value);
  const { y, m, d, H, M, S } = SSF.parse_date_code(value, { date1904 });
  return new Date(Date.UTC(y, m - 1, d, H, M, S));
}

/** Reads only the sheet that is asked for; without one, all of them. */
export function openXlsx(content: Bytes, sheet?: string | number): Book {
  // What is no such file at all would be taken for some kind of text.
  if (content[0] !== 0x50 || content[1] !== 0x4b) throw new Error("nie je to zošit XLSX");
  const { SheetNames, Sheets, Workbook } = read(content, {
    dense: true,
    cellNF: true,
    cellText: false,
    cellHTML: false,
    cellFormula: false,
    ...(sheet !== undefined && { sheets: sheet }),
  });
  const isOf1904 = Boolean(Workbook?.WBProps?.date1904);
  return {
    names: SheetNames,
    find: (name) => (name ? SheetNames.find((one) => one === name) : SheetNames[0]),
    rowsOf: (name) =>
      // Rows without a cell are holes in the list.
      Array.from(Sheets[name]?.["!data"] ?? [], (row) =>
        Array.from(row ?? [], (cell) => cell && readCell(cell, isOf1904)),
      ),
  };
}

const CSV_SHEET = "Hárok1";
const digits = 15;

/** Telephones ("0905…", "+421…") and codes stay text, as does a number that would lose digits. */
function readText(text: string, hasCommas: boolean): GridValue | undefined {
  if (text === "") return undefined;
  const number = hasCommas ? text.replace(/[.,]/g, (sign) => (sign === "," ? "." : ",")) : text;
  return text.length <= digits && /^-?(0|[1-9]\d*)(\.\d+)?$/.test(number) ? Number(number) : text;
}

/** Has one sheet, whatever name is asked for. */
export function openCsv(content: Bytes): Book {
  const { rows, delimiter } = readCsv(content);
  const cells = rows.map((row) => row.map((text) => readText(text, delimiter !== ",")));
  return { names: [CSV_SHEET], find: () => CSV_SHEET, rowsOf: () => cells };
}
