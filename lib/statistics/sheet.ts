import type { Cell, Style } from "exceljs";
import type { Generator } from "./generator.ts";

export type SourceRow = { [key: string]: unknown };

export type CellFunction = (
  value: unknown,
  sheetRow: number,
  row: SourceRow,
  column: Column,
  generator: Generator,
) => unknown;

export interface Column {
  label: string;
  /** "t" text, "d" date, or the number format of spreadsheet programs. */
  format: string;
  /**
   * Gives the cell's content: a value, or a formula beginning with "=" as the one element of a list. May set `skip` of
   * the generator, and change what later columns show.
   */
  fn: CellFunction | undefined;
  styleFn: ((cell: Cell, content: unknown) => void) | undefined;
}

/** One column of a sheet. */
export const field = (
  label: string,
  format = "t",
  fn?: Column["fn"],
  styleFn?: Column["styleFn"],
): Column => ({ label, format, fn, styleFn });

export interface Sheet {
  name: string;
  /** A query over the export, or the rows themselves. */
  source: string | SourceRow[];
  /** By the names of the values that they show, in the order of the sheet. Formulas count on it. */
  columns: { [key: string]: Column };
  /** A name for the written range, and its last column unless the template has another. */
  range?: { name: string; until: string };
}

/** Reads what a sheet needs at the moment of the build; without a result there is no sheet. */
export type Report = (generator: Generator) => Sheet | undefined | Promise<Sheet | undefined>;

/** What a formula calculates has this colour. */
export const calculated = {
  type: "pattern",
  pattern: "solid",
  fgColor: { argb: "FFB2D8D8" },
} as const satisfies Style["fill"];
