/*
 * Turns the rows of each report, from a query or a ready list, into a sheet whose formulas already
 * carry their results. The calls go startOutput, add for each report, close, then the same again
 * for the next workbook, and end once at the last. A workbook is either streamed to the disk or,
 * with a template, kept in memory, and only the latter has its other sheets calculated anew in
 * close. Cell functions get the Generator itself and answer through `skip`; #sheets collects names
 * for the sidecar, #ranges the rows that template formulas ask for.
 */
import { existsSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import Sqlite from "better-sqlite3";
import type { Cell, CellFormulaValue, CellValue, Workbook, Worksheet } from "exceljs";
import ExcelJS from "exceljs";
import type { ServerApp } from "../application.ts";
import { giveWay } from "../give-way.ts";
import { cellDate, today, toSerial } from "./days.ts";
import { addFunctions } from "./export/sqlite-file.ts";
import { readFormula, type Surroundings, type Value } from "./formula.ts";
import type { StatisticsLog } from "./log.ts";
import { type Column, calculated, type Sheet, type SourceRow } from "./sheet.ts";
import { reports } from "./sheets/index.ts";
import { discard, finish, unfinished } from "./whole-file.ts";

/**
 * Any format that isn't a key here goes to the spreadsheet as it stands, such as "0.00".
 */
const formats: { [format: string]: string } = { t: "@", d: "DD.MM.YYYY" };
const WIDTH = 15;
const BOLD_CELLS = 20;

/** 0 for the column A. */
const placeOf = (column: string): number =>
  [...column].reduce((place, letter) => 26 * place + letter.charCodeAt(0) - 64, 0) - 1;

/** What formulas see of a cell. */
function seenValue(content: unknown): Value {
  if (content instanceof Date) return toSerial(content);
  // A formula cell counts with its stored result. Other objects, such as rich text, have none and
  // are seen as undefined.
  if (content !== null && typeof content === "object") return (content as CellFormulaValue).result as Value;
  return (content as Value | null) ?? undefined;
}

/** Fills workbooks from the exported records. Lives for one build. */
export class Generator {
  readonly db: Sqlite.Database;
  readonly log: StatisticsLog;
  /** The local day of the build, "2026-07-03". */
  readonly today = today();
  readonly olvaPath: ServerApp["olvaPath"] | undefined;
  /** Set by a cell function that wants no such row. */
  skip = false;
  #fileName = "";
  #workbook: Workbook | undefined;
  /** Those that were made for the workbook. */
  #sheets: { [name: string]: { label: string } } = {};
  /**
   * By the name of the range. The count includes the header row.
   */
  readonly #ranges = new Map<string, { sheet: Worksheet; rowCount: number }>();

  constructor(sqlitePath: string, log: StatisticsLog, olvaPath?: ServerApp["olvaPath"]) {
    this.log = log;
    this.olvaPath = olvaPath;
    this.db = new Sqlite(sqlitePath, { readonly: true, fileMustExist: true });
    // Queries of the sheets use functions that SQLite lacks, such as den(), so this must come
    // before the first prepare.
    addFunctions(this.db);
  }

  /** Begins a workbook. One without a template goes to the disk row by row, as it may be large. */
  async startOutput(fileName: string, template?: string): Promise<void> {
    this.#fileName = fileName;
    discard(fileName);
    // A template that is named but not on the disk is no error: the workbook is then streamed.
    if (template && existsSync(template)) {
      this.#workbook = new ExcelJS.Workbook();
      await this.#workbook.xlsx.readFile(template);
    } else {
      // The stream writer leaves styles out by default; number formats, bold type and fills would
      // be lost.
      const options = { filename: unfinished(fileName), useStyles: true };
      this.#workbook = new ExcelJS.stream.xlsx.WorkbookWriter(options) as unknown as Workbook;
    }
  }

  async add(reportName: string): Promise<void> {
    const report = reports[reportName];
    if (!report) {
      this.log.warn(`neimplementovane ${reportName}`);
      return;
    }
    this.log.info(`adding report: ${reportName}`);
    const definition = await report(this);
    if (!definition) return;
    // Only now, so that a report without a definition leaves neither a sheet nor an entry in the
    // sidecar.
    const sheet = this._newSheet(definition.name);
    const rowCount = await this._export(sheet, definition.source, definition.columns);
    if (definition.range) this.#nameRange(sheet, rowCount, definition.range);
  }

  /** The sheet of that name: a template may hold it already, between sheets that calculate with its rows. */
  _newSheet(name: string): Worksheet {
    // Being listed here also keeps the sheet out of #calculateTemplate, as _setCell has already
    // stored its results.
    this.#sheets[name] = { label: name };
    const options = { views: [{ state: "frozen" as const, ySplit: 1 }] };
    return this.#workbook!.getWorksheet(name) ?? this.#workbook!.addWorksheet(name, options);
  }

  /** Writes the header and all rows; gives the number of the last one. */
  async _export(sheet: Worksheet, source: Sheet["source"], columns: Sheet["columns"]): Promise<number> {
    // The order of the keys decides the column letters that formulas use. Keys that look like
    // whole numbers would move to the front.
    const list = Object.entries(columns).map(([key, column]) => ({ ...column, key }));
    sheet.columns = list.map(({ format }) => ({
      width: WIDTH,
      style: { numFmt: formats[format] ?? format },
    }));
    const header = sheet.getRow(1);
    header.values = list.map(({ label }) => label);
    for (let place = 1; place <= BOLD_CELLS; place++)
      header.getCell(place).font = { name: "Calibri", size: 11, bold: true };
    header.commit();

    // The header is row 1, so a source without rows gives 1.
    let last = 1;
    for (const row of this.#rowsOf(source)) {
      await giveWay();
      this.skip = false;
      // All cells are worked out, from left to right, before one is written: any column may skip
      // the row, and a function may change `row` for the columns after it. The number passed on is
      // the one the row will have if it stays. After a skipped row `last` is unchanged, so the
      // next row gets the same number and no gap appears.
      const contents = list.map((column) => this.#contentOf(row, column, last + 1));
      if (this.skip) continue;
      last++;
      const sheetRow = sheet.getRow(last);
      const results = this.#resultsOf(contents);
      for (const [place, column] of list.entries())
        this._setCell(sheetRow.getCell(place + 1), contents[place], column, results(place));
      sheetRow.commit();
    }
    return last;
  }

  *#rowsOf(source: Sheet["source"]): IterableIterator<SourceRow> {
    if (typeof source !== "string") {
      yield* source;
      return;
    }
    try {
      yield* this.db.prepare(source).iterate() as IterableIterator<SourceRow>;
    } catch (error) {
      // Reached when the query can't be prepared or read, not when the loop that takes the rows
      // throws.
      this.log.error(source);
      throw error;
    }
  }

  #contentOf(row: SourceRow, column: Column & { key: string }, sheetRow: number): unknown {
    // A cell function gets the converted date as its value, but finds the raw one in `row`.
    const value = column.format === "d" ? cellDate(row[column.key]) : row[column.key];
    return column.fn ? column.fn(value, sheetRow, row, column, this) : value;
  }

  /** The results of a row's formulas. They may ask for one another. */
  #resultsOf(contents: unknown[]): (place: number) => Value {
    // Calculates afresh whenever it is asked, following references to other formulas of the row.
    // These must not form a circle, or the recursion would not end.
    const result = (place: number): Value => {
      const content = contents[place];
      return Array.isArray(content)
        ? readFormula(content[0].slice(1)).calculate(surroundings)
        : seenValue(content);
    };
    // Formulas name columns by letter: "D" becomes place 3, the fourth content of the same row.
    const surroundings: Surroundings = {
      today: new Date(this.today),
      cell: (column) => result(placeOf(column)),
    };
    return result;
  }

  _setCell(cell: Cell, content: unknown, { styleFn }: Column, result: Value): void {
    if (Array.isArray(content)) {
      // Formulas are written with bare column letters, as in YEAR(M); the stored one needs the row
      // of its cell.
      const formula = readFormula(content[0].slice(1)).inRow(Number(cell.row));
      cell.value = { formula, result } as CellFormulaValue;
      cell.fill = calculated;
    } else cell.value = (content ?? null) as CellValue;
    // Comes last, so that it can replace the fill of a formula. For a formula, `content` is still
    // the list.
    styleFn?.(cell, content);
  }

  #nameRange(sheet: Worksheet, rowCount: number, { name, until }: NonNullable<Sheet["range"]>): void {
    const names = this.#workbook!.definedNames;
    const earlier = names.model.find((defined) => defined.name === name)?.ranges[0];
    // The template decides how wide the range is, the new rows how long. If it had $A$1:$P$900 and
    // 341 rows were written, the name now covers $A$1:$P$341.
    const last = /\$([A-Z]+)\$\d+$/.exec(earlier ?? "")?.[1] ?? until;
    // add() would extend a name that exists, so the old range has to go first.
    names.model = names.model.filter((defined) => defined.name !== name);
    names.add(`'${sheet.name}'!$A$1:$${last}$${rowCount}`, name);
    this.#ranges.set(name, { sheet, rowCount });
  }

  /** The sheets that came with the template calculate with the new rows. */
  #calculateTemplate(workbook: Workbook): void {
    // Many formulas may ask for the same column, so each is read from the sheet once.
    const columns = new Map<string, Value[]>();
    const column = (name: string, place: number): Value[] => {
      const key = `${name} ${place}`;
      const known = columns.get(key);
      if (known) return known;
      // Throws for a range that #nameRange hasn't set: reports that a template counts on must be
      // added before close.
      const { sheet, rowCount } = this.#ranges.get(name)!;
      const values = Array.from({ length: rowCount }, (_, row) =>
        seenValue(sheet.getCell(row + 1, place).value),
      );
      columns.set(key, values);
      return values;
    };
    const today = new Date(this.today);
    for (const sheet of workbook.worksheets.filter(({ name }) => !Object.hasOwn(this.#sheets, name))) {
      // References stay within the sheet at hand. A cell with a formula is calculated again and
      // its old result ignored, so the order in which cells are visited doesn't matter.
      const cell = (letter: string, row = 1) => resultOf(sheet.getCell(`${letter}${row}`));
      const resultOf = ({ formula, value }: Cell): Value =>
        formula ? readFormula(formula).calculate({ today, cell, column }) : seenValue(value);
      sheet.eachRow((row) =>
        row.eachCell((own) => {
          // The formula stays; without a new result the file would still show the template's
          // numbers.
          if (own.formula) own.value = { formula: own.formula, result: resultOf(own) } as CellFormulaValue;
        }),
      );
    }
  }

  /** Writes the workbook, and beside it which of its sheets windows offer. */
  async close(): Promise<void> {
    const workbook = this.#workbook as Workbook | ExcelJS.stream.xlsx.WorkbookWriter;
    // Only the stream writer has `commit`. Its rows are already written, while the other workbook
    // is written here as a whole.
    if ("commit" in workbook) await workbook.commit();
    else {
      this.#calculateTemplate(workbook);
      await workbook.xlsx.writeFile(unfinished(this.#fileName));
    }
    const sidecar = `${this.#fileName}.def`;
    await writeFile(unfinished(sidecar), JSON.stringify(this.#sheets));
    // The sidecar is finished before the workbook, so that a finished workbook has its list beside
    // it.
    finish(sidecar);
    finish(this.#fileName);
    // The next workbook of this generator must not list these sheets.
    this.#sheets = {};
  }

  /** Lets go of the records, and of a workbook that was not finished. */
  end(): void {
    this.db.close();
    discard(this.#fileName);
  }
}
