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

/** The rows of the first sheet, empty cells as null; nothing for a type of file that can't be read. */
export async function readSheet(path: string, fileName: string): Promise<Cell[][] | undefined> {
  const reader = readers[extname(fileName).toLowerCase()];
  return reader?.(await readFile(path));
}

function readCsvCells(content: Buffer): Cell[][] {
  return readCsv(content).rows.map((row) => row.map((cell) => (cell === "" ? null : cell)));
}

function readWorkbook(content: Buffer): Cell[][] {
  const { SheetNames, Sheets, Workbook } = read(content, { cellNF: true });
  const sheet = Sheets[SheetNames[0] ?? ""];
  if (!sheet?.["!ref"]) return [];
  const { s: from, e: to } = utils.decode_range(sheet["!ref"]);
  const rows: Cell[][] = [];
  for (let r = 0; r <= to.r; r++) {
    const row: Cell[] = [];
    for (let c = 0; c <= to.c; c++) {
      const cell = r < from.r || c < from.c ? undefined : sheet[utils.encode_cell({ r, c })];
      row.push(readCell(cell, Workbook?.WBProps?.date1904));
    }
    rows.push(row);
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
function readCell(cell: SheetCell | undefined, date1904: boolean | undefined): Cell {
  if (!cell || cell.t === "e" || cell.v === undefined || cell.v === "") return null;
  if (typeof cell.v !== "number" || !SSF.is_date(String(cell.z ?? ""))) return cell.v;
  const { y, m, d } = SSF.parse_date_code(cell.v, { date1904 });
  return new Date(Date.UTC(y, m - 1, d));
}
