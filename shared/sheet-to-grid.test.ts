/*
 * Checks `SheetToGrid` against real files in a temporary folder, from the file on disk to the
 * grid, the list of sheets, the download or the error. Workbooks are written with ExcelJS, another
 * library than the one that reads them. All tests share one converter, and with it the row counts
 * that it keeps by path. They also share the folder, so a name that is written twice replaces the
 * earlier file.
 */
import * as fs from "node:fs/promises";
import { join } from "node:path";
import { read, utils } from "@e965/xlsx";
import ExcelJS, { type Workbook } from "exceljs";
import { afterAll, beforeAll, expect, it } from "vitest";
import type { Bytes } from "./decode-text.ts";
import { SheetToGrid } from "./sheet-to-grid.ts";

let folder: string;
/**
 * Notes each path before it reads, so that a test can tell how often a file was really opened.
 */
const readFile = async (path: string) => {
  reads.push(path);
  return fs.readFile(path);
};
const reads: string[] = [];
const converter = new SheetToGrid({ stat: fs.stat, readFile });
beforeAll(async () => {
  folder = await fs.mkdtemp("/tmp/sheets-");
});
afterAll(() => fs.rm(folder, { recursive: true }));

async function put(name: string, content: string | Bytes): Promise<string> {
  const path = join(folder, name);
  await fs.writeFile(path, content as string);
  return path;
}
/**
 * `fill` gets an empty workbook and adds the sheets; the path of the written file comes back.
 */
async function workbook(name: string, fill: (book: Workbook) => void): Promise<string> {
  const book = new ExcelJS.Workbook();
  fill(book);
  return put(name, new Uint8Array(await book.xlsx.writeBuffer()));
}

/**
 * One sheet with the awkward cases together: an empty first row, a column without a name, two
 * columns of one name, a number as a heading, and a value beyond the last heading.
 */
const outside = (book: Workbook) => {
  const sheet = book.addWorksheet("Pacienti");
  sheet.addRow([]);
  sheet.addRow(["RČ", "PSČ", "Spolu", "", "Chyba", "Email", "Pozn.", "Dňa", "Čas", "Od", "Email", 2024]);
  const row = sheet.addRow([
    "0102031234",
    101,
    { formula: "1+1", result: 2 },
    "pod prázdnou hlavičkou",
    { error: "#N/A" },
    { text: "eva@priklad.sk", hyperlink: "mailto:eva@priklad.sk" },
    { richText: [{ text: "pozor " }, { font: { bold: true }, text: "alergia" }] },
    new Date("2020-03-05"),
    new Date("2020-03-05T23:30:00Z"),
    0.5,
    "druhý",
    true,
    "za hlavičkou",
  ]);
  // Places count from 1 here. The format alone makes 101 a code, which is shown as "001 01"; 81101
  // further down has no such format and stays a number.
  row.getCell(2).numFmt = "000 00";
  // Both cells show only a day, but the second one also holds 23:30, which the grid must keep.
  for (const place of [8, 9]) row.getCell(place).numFmt = "DD.MM.YYYY";
  // Half a day in a format without day or year is a time alone, "12:00".
  row.getCell(10).numFmt = "h:mm";
  sheet.addRow([]);
  sheet.addRow(["815312/1234", 81101, { formula: "1+1" }]);
  book.addWorksheet("Prázdny");
};

it("shows what others wrote into a workbook", async () => {
  const path = await workbook("cudzi.xlsx", outside);
  const { currentSheet, data, sheets } = await converter.convert(path);
  expect(currentSheet).toBe("Pacienti");
  expect(data.schema.map(({ name }) => name)).toEqual([
    ...["RČ", "PSČ", "Spolu", "Chyba", "Email", "Pozn.", "Dňa", "Čas", "Od", "Email (2)", "2024"],
  ]);
  // The value under the empty heading and the one beyond the headings are missing here, as no
  // column name leads to them.
  expect(data.data).toEqual([
    {
      RČ: "0102031234",
      PSČ: "001 01",
      Spolu: 2,
      Chyba: "#N/A",
      Email: "eva@priklad.sk",
      "Pozn.": "pozor alergia",
      Dňa: new Date("2020-03-05T00:00:00.000Z"),
      Čas: new Date(2020, 2, 5, 23, 30),
      Od: "12:00",
      "Email (2)": "druhý",
      2024: true,
    },
    { RČ: "815312/1234", PSČ: 81101 },
  ]);
  // Neither the heading nor the empty rows count, and a sheet without any rows has 0, not -1.
  expect(sheets.map(({ id, label, rowCount, def }) => [id, label, rowCount, def])).toEqual([
    ["Pacienti", "Pacienti", 2, undefined],
    ["Prázdny", "Prázdny", 0, undefined],
  ]);
});

it("offers the sheets that lie beside a workbook, and reads it again only after a change", async () => {
  const path = await workbook("prehlad.xlsx", (book) => {
    for (const name of ["a", "b", "c"]) book.addWorksheet(name).addRows([["RČ"], [name], [name]]);
  });
  // The order here is the order of the offer. "c" is not named and so not offered, "chýba" has no
  // sheet and is dropped, and "a" has no label and shows its own name.
  const definitions = { b: { label: "Bé", storeLastTemplate: "x" }, chýba: { label: "?" }, a: {} };
  await put("prehlad.xlsx.def", JSON.stringify(definitions));
  const listed = async () =>
    (await converter.getSheets(path)).map(({ id, label, rowCount }) => [id, label, rowCount]);
  expect(await listed()).toEqual([
    ["b", "Bé", 2],
    ["a", "a", 2],
  ]);
  expect((await converter.getSheets(path))[0]).toMatchObject({ filepath: path, def: definitions.b });
  // Two listings came before, yet the workbook was read once: the second took the kept counts.
  expect(reads.filter((read) => read === path)).toHaveLength(1);
  // A sheet that is not offered can still be opened by its name.
  expect((await converter.convert(path, "c")).data.data).toEqual([{ RČ: "c" }, { RČ: "c" }]);

  // The new content changes the file's size or time, which makes the kept counts void. "b" is
  // still defined beside it but has no sheet any more.
  await workbook("prehlad.xlsx", (book) => book.addWorksheet("a").addRows([["RČ"], [1]]));
  expect(await listed()).toEqual([["a", "a", 1]]);
  // The definitions are read anew for each listing, so the damage shows although the workbook is
  // unchanged.
  await put("prehlad.xlsx.def", "{");
  await expect(listed()).rejects.toThrow(/JSON/);
});

/**
 * With semicolons between the cells the comma is the decimal sign: "12,5" becomes a number and
 * "12.5" stays text. A leading zero or plus keeps a value text too.
 */
const csv =
  "\ufeffRČ;Telefón;Cena;Text\r\n0102031234;+421905123456;12,5;\r\n8102031234;0905123456;-3;12.5\r\n";
const windows1250 = Buffer.from("52c83b4d65736369650a313b8a656c610a", "hex");

// A CSV file has a single sheet, so any name that is asked for finds it.
it("reads CSV files of Slovak programs", async () => {
  const { data, sheets } = await converter.convert(await put("a.csv", csv), "nejaký hárok");
  expect(data.data).toEqual([
    { RČ: "0102031234", Telefón: "+421905123456", Cena: 12.5 },
    { RČ: 8102031234, Telefón: "0905123456", Cena: -3, Text: "12.5" },
  ]);
  expect(sheets).toHaveLength(1);
  expect((await converter.convert(await put("b.csv", windows1250))).data.data).toEqual([
    { RČ: 1, Mescie: "Šela" },
  ]);
});

it("gives a sheet as a file of its own", async () => {
  const path = await workbook("cudzi.xlsx", outside);
  // The decoder would otherwise swallow the byte order mark, which the next check wants to see.
  const text = new TextDecoder("utf-8", { ignoreBOM: true }).decode(await converter.download(path));
  expect(text.split("\r\n")).toEqual([
    "\ufeff",
    "RČ;PSČ;Spolu;;Chyba;Email;Pozn.;Dňa;Čas;Od;Email;2024",
    expect.stringMatching(/^0102031234;001 01;2;pod .*;05\.03\.2020;05\.03\.2020;12:00;druhý;true;za /),
    "",
    "815312/1234;81101",
  ]);
  const { SheetNames, Sheets } = read(await converter.download(path, "Pacienti", "xlsx"));
  expect(SheetNames).toEqual(["Pacienti"]);
  // With `header: 1` each row is a plain list, and the empty first row counts, so the first record
  // is at 2.
  const rows = utils.sheet_to_json<unknown[]>(Sheets["Pacienti"]!, { header: 1 });
  expect(rows[2]?.slice(0, 3)).toEqual(["0102031234", "001 01", 2]);
});

it("says what is wrong with a file", async () => {
  const whole = await fs.readFile(await workbook("cely.xlsx", outside));
  // The ending is compared with its case, so "report.XLSX" is refused despite its good content.
  // The halved workbook still begins like a whole one and fails only in the reader.
  const cases = [
    [join(folder, "nikde.xlsx"), "File does not exist: '"],
    ["", "File does not exist: ''"],
    [await put("report.XLSX", whole), "File is not a spreadsheet: '"],
    [await put("stary.xls", whole), "File is not a spreadsheet: '"],
    [await put("text.xlsx", "RČ;Meno"), "sa nedá prečítať: nie je to zošit XLSX"],
    [await put("polovica.xlsx", whole.subarray(0, whole.length / 2)), "sa nedá prečítať: "],
    [await put("uvodzovka.csv", 'RČ;Meno\n1;"Eva\n2;Jana'), "sa nedá prečítať: riadok"],
  ] as const;
  for (const [path, message] of cases) await expect(converter.convert(path)).rejects.toThrow(message);
  await expect(converter.convert(join(folder, "cely.xlsx"), "iný")).rejects.toThrow(
    "V súbore nie je hárok 'iný'",
  );
});
