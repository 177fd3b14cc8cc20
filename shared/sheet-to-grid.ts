/** Turns sheets of XLSX and CSV files into what the grid viewer shows. Its hosts hand over the way to their files. */
import { utils, write } from "@e965/xlsx";
import Papa from "papaparse";
import type { Bytes } from "./decode-text.ts";
import { type Book, openCsv, openXlsx, type SheetRow } from "./sheet-cells.ts";
import type { GridData, GridValue, SheetDef, SheetGrid, SheetInfo } from "./types/grid.ts";

/** Node's `fs/promises` is one. */
export interface SheetFiles {
  stat(path: string): Promise<{ size: number; mtime: Date }>;
  readFile(path: string): Promise<Bytes>;
}

/**
 * What tells one state of a file from another: the same path, size and time mean that the counts
 * still hold.
 */
interface SheetFile {
  path: string;
  size: number;
  mtime: Date;
}

/**
 * Only a missing value is empty; 0 and false count as content.
 */
const hasValues = (row: SheetRow): boolean => row.some((value) => value !== undefined);

/** The day that the cell shows, "05.03.2020". */
const dayText = (date: Date): string => {
  const [year, month, day] = date.toISOString().slice(0, 10).split("-");
  return `${day}.${month}.${year}`;
};
const toText = (value: GridValue): string => (value instanceof Date ? dayText(value) : String(value));

/** Whole days are midnight UTC, which is that day in every window east of Greenwich; a time is this computer's. */
function toMoment(value: GridValue): GridValue {
  // The remainder is taken by the milliseconds of a day, so just the dates at midnight UTC pass
  // unchanged.
  if (!(value instanceof Date) || value.getTime() % 86_400_000 === 0) return value;
  // Without its closing "Z" the text is read as local time: 23:30 UTC becomes 23:30 on this
  // computer's clock.
  return new Date(value.toISOString().slice(0, -1));
}

/** A second column of the same name would take the place of the first one. */
function namesOf(header: SheetRow): (string | undefined)[] {
  const names = new Set<string>();
  return header.map((value) => {
    // The gap stays in the list, so that each name keeps the place of its column.
    if (value === undefined) return undefined;
    const label = toText(value);
    let name = label;
    // Counts on until the name is free: a second "Email" becomes "Email (2)", or "Email (3)" if a
    // column before it already has that name.
    for (let count = 2; names.has(name); count++) name = `${label} (${count})`;
    names.add(name);
    return name;
  });
}

function toGridData(rows: readonly SheetRow[]): GridData {
  // The first row with any value is the header, wherever it lies. A sheet without one gives no
  // columns and no data.
  const [header = [], ...others] = rows.filter(hasValues);
  const names = namesOf(header);
  const toRow = (row: SheetRow) =>
    Object.fromEntries(
      names.flatMap((name, place) => {
        const value = row[place];
        // An empty cell leaves its key out of the record altogether. Values beyond the last
        // heading are never reached, as the loop goes over the names.
        return name === undefined || value === undefined ? [] : [[name, toMoment(value)]];
      }),
    );
  return {
    data: others.map(toRow),
    schema: names.flatMap((name) => (name === undefined ? [] : { name })),
  };
}

/**
 * Each public method first looks the file up, so a change on disk is noticed at every call.
 * Between calls only the row counts are kept, not the contents of the sheets.
 */
export class SheetToGrid {
  readonly #files: SheetFiles;
  /** Rows of each sheet. To count them, the whole file has to be read. */
  readonly #counted = new Map<string, { file: SheetFile; counts: Promise<Map<string, number>> }>();

  constructor(files: SheetFiles) {
    this.#files = files;
  }

  /** The named sheet, or the first one. */
  async convert(filepath: string, sheet?: string): Promise<SheetGrid> {
    const file = await this.#find(filepath);
    // With counts at hand only the wanted sheet is read, 0 being the first one. Without them this
    // is undefined and the whole book is opened, which `#list` then counts without a second
    // reading.
    const book = await this.#open(file, this.#countsOf(file) && (sheet || 0));
    const name = nameIn(book, sheet);
    return {
      currentSheet: name,
      data: toGridData(book.rowsOf(name)),
      sheets: await this.#list(file, book),
    };
  }

  async getSheets(filepath: string): Promise<SheetInfo[]> {
    const file = await this.#find(filepath);
    return this.#list(file);
  }

  /** A file of that sheet alone, XLSX or CSV. */
  async download(filepath: string, sheet?: string, format?: string): Promise<Uint8Array> {
    const file = await this.#find(filepath);
    const book = await this.#open(file, sheet || 0);
    const name = nameIn(book, sheet);
    // Both formats get days as text, so a time of day is lost: 05.03.2020 23:30 is written as
    // "05.03.2020".
    const rows = book
      .rowsOf(name)
      .map((row) => row.map((value) => (value instanceof Date ? dayText(value) : value)));
    // Any other format, or none, gives CSV.
    return format === "xlsx" ? toXlsx(name, rows) : toCsv(rows);
  }

  async #find(path: string): Promise<SheetFile> {
    // Every failure of `stat` is taken for a file that does not exist.
    const found = await this.#files.stat(path || "").catch(() => undefined);
    if (!found) throw new Error(`File does not exist: '${path}'`);
    if (!/\.(xlsx|csv)$/.test(path)) throw new Error(`File is not a spreadsheet: '${path}'`);
    return { path, size: found.size, mtime: found.mtime };
  }

  async #open({ path }: SheetFile, sheet?: string | number): Promise<Book> {
    // Stands outside the `try`, so a failed reading of the file keeps its own error; only
    // unreadable content gets the message below.
    const content = await this.#files.readFile(path);
    try {
      return path.endsWith(".csv") ? openCsv(content) : openXlsx(content, sheet);
    } catch (error) {
      throw new Error(`Súbor '${path}' sa nedá prečítať: ${(error as Error).message}`, { cause: error });
    }
  }

  #countsOf({ path, size, mtime }: SheetFile): Promise<Map<string, number>> | undefined {
    const known = this.#counted.get(path);
    // Times are compared as numbers, since two `Date` objects are never equal by identity.
    const isSame = known?.file.size === size && known.file.mtime.getTime() === mtime.getTime();
    return isSame ? known?.counts : undefined;
  }

  #count(file: SheetFile, opened?: Book): Promise<Map<string, number>> {
    const count = async () => {
      const book = opened ?? (await this.#open(file));
      const rowsOf = (name: string) => book.rowsOf(name).filter(hasValues).length;
      // One row is the header. An empty sheet has not even that, hence the lower limit of 0.
      return new Map(book.names.map((name) => [name, Math.max(0, rowsOf(name) - 1)]));
    };
    const counts = count();
    // The promise is stored before the counting is done, so that callers who come meanwhile wait
    // for the same one.
    this.#counted.set(file.path, { file, counts });
    // Who asks again may have mended it.
    counts.catch(() => this.#counted.delete(file.path));
    // The caller still gets a failure from this promise; the handler above only forgets the entry.
    return counts;
  }

  async #list(file: SheetFile, opened?: Book): Promise<SheetInfo[]> {
    const counts = await (this.#countsOf(file) ?? this.#count(file, opened));
    const definitions = await this.#sidecarOf(file);
    // With definitions their order counts, without them the order in the workbook.
    const names = definitions ? Object.keys(definitions) : [...counts.keys()];
    return names.flatMap((id) => {
      const rowCount = counts.get(id);
      const def = definitions?.[id];
      // A definition without a sheet is dropped. The test is for undefined, so a sheet with 0 rows
      // stays.
      if (rowCount === undefined) return [];
      return {
        id,
        label: def?.label ?? id,
        rowCount,
        filepath: file.path,
        ts: file.mtime,
        ...(def && { def }),
      };
    });
  }

  /** Which sheets of a workbook are offered, and how they are shown. */
  async #sidecarOf({ path }: SheetFile): Promise<{ [sheet: string]: SheetDef } | undefined> {
    const content = await this.#files.readFile(`${path}.def`).catch((error: { code?: string }) => {
      // Only a missing file means that there are no definitions. Other failures, and broken JSON
      // below, reach the caller of `convert` or `getSheets`.
      if (error.code !== "ENOENT") throw error;
      return undefined;
    });
    return content && JSON.parse(new TextDecoder().decode(content));
  }
}

function nameIn(book: Book, sheet: string | undefined): string {
  const name = book.find(sheet);
  if (name === undefined) throw new Error(`V súbore nie je hárok '${sheet ?? ""}'`);
  return name;
}

type PlainRow = (string | number | boolean | undefined)[];

function toXlsx(name: string, rows: readonly PlainRow[]): Uint8Array {
  const sheet = utils.aoa_to_sheet([...rows], { dense: true });
  sheet["!cols"] = (rows[0] ?? []).map(() => ({ wch: 15 }));
  return new Uint8Array(write({ SheetNames: [name], Sheets: { [name]: sheet } }, { type: "array" }));
}

/** As Slovak spreadsheet programs read it. */
function toCsv(rows: readonly PlainRow[]): Uint8Array {
  // 12.5 is written as "12,5", which is why a semicolon must part the cells.
  const cells = rows.map((row) =>
    Array.from(row, (value) => (typeof value === "number" ? String(value).replace(".", ",") : value)),
  );
  // The byte order mark in front tells spreadsheet programs that the text is UTF-8.
  return new TextEncoder().encode(`\ufeff${Papa.unparse(cells, { delimiter: ";", newline: "\r\n" })}`);
}
