import { readFile } from "node:fs/promises";
import { extname } from "node:path";
import { read, SSF, utils } from "@e965/xlsx";
import { readCsv } from "../../shared/csv-text.ts";
import type { Cell } from "./columns.ts";

/** Types of files by their ending. */
const readers: { [extension: string]: (content: Buffer) => Cell[][] } = {
  ".csv": readCsvCells,
  ".xls": readWorkbook,
  ".xlsx": readWorkbook,
};

/**
 * The rows of the first sheet at their places, empty cells as null. A workbook leaves empty rows and cells out. Nothing
 * for a type of file that can't be read.
 */
export async function readSheet(path: string, fileName: string): Promise<Cell[][] | undefined> {
  const reader = readers[extname(fileName).toLowerCase()];
  return reader?.(await readFile(path));
}

function readCsvCells(content: Buffer): Cell[][] {
  return readCsv(content, true).rows.map((row) => row.map((cell) => (cell === "" ? null : cell)));
}

/** Visits only the cells that exist: one blank in the last row makes the sheet a million rows long. */
function readWorkbook(content: Buffer): Cell[][] {
  const { SheetNames, Sheets, Workbook } = read(content, { cellNF: true });
  const rows: Cell[][] = [];
  for (const [address, cell] of Object.entries(Sheets[SheetNames[0] ?? ""] ?? {})) {
    if (address.startsWith("!")) continue;
    const value = readCell(cell, Workbook?.WBProps?.date1904);
    if (value === null) continue;
    const { r, c } = utils.decode_cell(address);
    rows[r] ??= [];
    rows[r][c] = value;
  }
  return rows;
}

interface SheetCell {
  /** Type: "e" is an error such as "#REF!". */
  t: string;
  /** Value, of a formula its result. */
  v?: string | number | boolean;
  /** Number format. */
  z?: string | number;
}

/** Days have no time zone in a workbook: they become midnight UTC. */
function readCell(cell: SheetCell, date1904: boolean | undefined): Cell {
  if (cell.t === "e" || cell.v === undefined || cell.v === "") return null;
  if (typeof cell.v !== "number" || !SSF.is_date(String(cell.z ?? ""))) return cell.v;
  const { y, m, d } = SSF.parse_date_code(cell.v, { date1904 });
  return new Date(Date.UTC(y, m - 1, d));
}
