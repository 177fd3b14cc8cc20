/** The practice's lists as an inspector, the reception and a spreadsheet get them. */
import exceljs from "exceljs";
import type { BrowserContext, Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { hrStates } from "../../shared/cs.ts";
import type { ListedVisit, VisitOptions } from "../../shared/types/print-lists.ts";
import { hr, patient, pl, type SectionDraft, section, vd, vv } from "../../test/builders.ts";
import { openPrinter, openReport, textOfList, toPdf, wordsOf } from "../../test/report-window.ts";

let context: BrowserContext;
/** What the pages ask of the main window. */
let asked: [name: string, ...args: unknown[]][];
beforeAll(async () => {
  context = await openPrinter();
  // The callback reads `asked` when a call comes, so `open` may replace the array and later calls
  // land in the new one.
  await context.exposeFunction("ask", (call: (typeof asked)[number]) => asked.push(call));
  await context.addInitScript(() => {
    const { ask } = globalThis as unknown as { ask(call: unknown[]): void };
    const names = ["qzDispatchSearch", "qzOpenDocById", "qzSaveToDisk", "qzDispatchUiMessage"];
    // Arguments have to cross from the page to the test as plain data. Bytes become a list of
    // numbers, since JSON would make an object with numbered keys of them, and an undefined
    // argument becomes null.
    const plain = (value: unknown) =>
      JSON.parse(JSON.stringify(value ?? null, (_, one) => (one instanceof Uint8Array ? [...one] : one)));
    const main = names.map((name) => [name, (...args: unknown[]) => ask([name, ...args.map(plain)])]);
    // The script runs before the page's own, so a report finds a main window although none opened
    // it.
    Object.defineProperty(window, "opener", { value: { ...Object.fromEntries(main), focus: () => {} } });
    // Closing is recorded instead of done, so that a test can wait for it; the tests close their
    // pages themselves.
    window.close = () => ask(["close"]);
  });
});
afterAll(() => context?.browser()?.close());

async function open(src: string, data: object, options: object = {}): Promise<Page> {
  // Emptied before the page loads, because an export may ask for its saving as soon as it runs.
  // Open one page at a time: a call from an earlier page would land in the new list.
  asked = [];
  const page = await openReport(context, { src, data, ...options });
  // The key alone decides, not its value: with `export` no list is waited for, and the tests wait
  // for the recorded calls instead.
  if (!("export" in data)) await page.locator(".list").waitFor();
  return page;
}
/**
 * Takes the first argument of the first call, so it holds the files only when saving was the first
 * thing asked.
 */
const savedFiles = <Content>() => (asked[0]?.[1] ?? []) as { fn: string; content: Content }[];

/**
 * The time is given without a zone and so read as local, then stored as UTC. The tags in the first
 * name must come out as text, and the semicolon in the address must be quoted in a CSV. `fields`
 * comes last and can override what stands before it.
 */
const visit = (id: string, time: string, sections: SectionDraft[], fields: object = {}): ListedVisit => ({
  ...hr(...sections),
  _id: id,
  time: new Date(time).toISOString(),
  _patient: patient({ firstName: "<b>Ján</b>", address: "Lipová 4; dvor", telephone: "0900" } as object),
  _ownerName: "MUDr. Lipová",
  ...fields,
});
const options: VisitOptions = {
  examinedFrom: "2026-03-11",
  examinedUntil: "2026-03-12",
  billTo: null,
  patientId: null,
  filterSections: ["od"],
  show: ["add", "vd", "vv"],
};
/**
 * One letter more than the 40 that the book prints before the dots; the CSV keeps all 41.
 */
const od = section("od", { od: "a".repeat(41) });

it("the visit book goes by local days, and its rows lead back to patient and record", async () => {
  // Half past midnight is still the day before in UTC wherever the local clock is ahead of it, so
  // grouping by the stored UTC date would put "late" under 11 March.
  const hrs = [
    visit("late", "2026-03-12T00:30", [vd("I10"), vv("62"), od]),
    visit("early", "2026-03-11T08:05", [vd("J00")], { state: hrStates.canceled }),
  ];
  // As the form saves a switch that is off.
  const page = await open("ambulantna-kniha", { hrs, _options: { ...options, asPdf: "0" } });
  const text = await textOfList(page);
  expect(text).toMatch(/11\.3\.2026 Pacient: <b>Ján<\/b> Novák 760216\/1237 VšZP 8:05 stornovaný/);
  expect(text).toMatch(/12\.3\.2026 .* 0:30 Kontakt: Lipová 4; dvor; 0900 Dg: I10 Výkony: 62/);
  expect(text).toContain(`OD:${"a".repeat(40)}...`);
  await page.getByText("0:30").click();
  // After the click, one step back from the time lands on the patient, whom Enter opens; the two
  // calls are checked in that order.
  await page.keyboard.press("Shift+Tab");
  await page.keyboard.press("Enter");
  await expect.poll(() => asked.length).toBe(2);
  expect(asked[0]).toEqual(["qzOpenDocById", "late", "history"]);
  expect(asked[1]?.slice(0, 3)).toEqual(["qzDispatchSearch", "760216/1237", "open-demographics"]);
  await page.close();

  const empty = await open("ambulantna-kniha", { hrs: [], _options: { ...options, asPdf: 1 } });
  expect(await textOfList(empty)).toContain("Žiadne dekurzy medzi 11.3.2026 a 12.3.2026");
  await expect.poll(() => asked[0]?.[1]).toMatch(/desktopovej/);
  await empty.close();
});

it("a file holds the columns that were asked for, whatever stands in them, and Excel reads its accents", async () => {
  const hrs = [
    visit("a", "2026-03-11T08:05", [vd("I10"), od], {
      _ownerName: 'MUDr. "Ľ"',
      state: hrStates.canceled,
    }),
  ];
  const saved = async (own: Partial<VisitOptions>) => {
    const page = await open("ambulantna-kniha", { hrs, _options: { ...options, ...own }, export: true });
    // Closing is the last thing the export asks, so the file and its message are in by then.
    await expect.poll(() => asked.at(-1)).toEqual(["close"]);
    await page.close();
    const [file] = savedFiles<string>();
    expect([file?.fn, asked[0]?.[2]]).toEqual([
      "ambulantna-kniha.csv",
      "Ambulantná kniha bola úspešne uložená.",
    ]);
    return file?.content.split("\r\n");
  };
  // The byte order mark tells Excel that the text is UTF-8. Address and telephone share a column,
  // quoted for its semicolons; quotes inside a value are doubled. The empty last entry comes from
  // the line break that ends the file.
  expect(await saved({})).toEqual([
    "\ufeffDátum;Čas;IČP;Meno;Priezvisko;Adresa;ZP;Kód lekára;Meno lekára;VD;VV;OBJ;Detaily",
    `11.3.2026;8:05;760216/1237;<b>Ján</b>;Novák;"Lipová 4; dvor; 0900";VšZP;P12345020@P98765;"MUDr. ""Ľ""";I10;;stornovaný;OD: ${"a".repeat(41)}`,
    "",
  ]);
  // With nothing to show and no sections, the columns Adresa, VD, VV and Detaily are gone, not
  // just empty.
  expect((await saved({ show: [], filterSections: [] }))?.[0]).toBe(
    "\ufeffDátum;Čas;IČP;Meno;Priezvisko;ZP;Kód lekára;Meno lekára;OBJ",
  );
});

it("the care overview has a table for each doctor and insurer, with prices and what the insurer would refuse", async () => {
  const priced = (code: string, cena: number, count = 1) =>
    vv(
      code,
      { propCena: cena, propP25body: 10, propP25cena: cena, propP24body: 10, propP24cena: cena },
      count,
    );
  // Three visits with three different pairs of doctor and insurer, hence three tables, of which
  // the nameless doctor's comes first. Visit "b" has the insurer 24 against the patient's 25, and
  // a "b-pd" section without its receipt.
  const hrs = [
    visit("a", "2026-03-11T20:15", [priced("62", 5, 2), vd("I10"), priced("1", 0.1)], { state: 1 }),
    visit("b", "2026-03-11T09:00", [vd("I10"), priced("62", 5), section("b-pd"), pl("X", "S")], {
      state: hrStates.canceled,
      billTo: "24",
      owner: "Z",
    }),
    visit("c", "2026-03-12T09:00", [], { owner: "A", _ownerName: undefined }),
  ];
  const page = await open("prehlad", { hrs, _options: { ...options, check: 1 } });
  const headings = await page.locator("h2").allInnerTexts();
  expect(headings[0]).toBe(" (A), pre ZP 25, za obdobie 11.3.2026 až 12.3.2026".trim());
  expect(headings.slice(1).map((text) => text.split(", za")[0])).toEqual([
    "MUDr. Lipová (), pre ZP 25",
    "MUDr. Lipová (Z), pre ZP 24",
  ]);
  const text = await textOfList(page);
  expect(text).toContain("11.3.2026 20:15 760216/1237 I10 2x10€ (62)+1x0.1€ (1) 10.10");
  expect(text).toContain("11.3.2026 9:00 stornovaný 760216/1237");
  for (const fault of [
    "dekurz nie je uzatvorený",
    "neočakávaný počet výkonov pre vykon '62', počet: 2",
    "chýba sekcia príjmového dokladu",
    "LSPP: chýbajúci výkon, kód 6",
    "rozdielna ZP na pacientovi (25) a dekurze (24)",
    "liek so zlým spôsobom úhrady",
  ])
    expect(text).toContain(fault);
  expect(wordsOf(await toPdf(page)).pages).toHaveLength(3);
  await page.close();
});

it("the patient list tells when each one was and will be here, and exports its twelve columns", async () => {
  // Without sex, last visit and next appointment, the second patient shows that missing values
  // leave empty cells; the `$` below shows that nothing is printed after his insurer.
  const { gender, ...unknown } = patient({ lastName: "Breza" });
  const patients = [
    { ...patient(), _kap: "01.02.2020", _lastHr: "2026-03-11T08:05:00Z", _nextAppo: "2026-04-01T08:05:00Z" },
    { ...unknown, _kap: "" },
  ];
  const page = await open("zoznam-pacientov", { patients });
  expect(await textOfList(page)).toMatch(
    /Ján Novák 760216\/1237 VšZP Kapitovaný od: 01\.02\.2020,Posl\. vyšetrenie: 11\.3\.2026,Nasl\. objednanie: 1\.4\.2026 Pacient: Ján Breza 760216\/1237 VšZP$/,
  );
  await page.close();
  const file = await open("zoznam-pacientov", { patients, export: true });
  await expect.poll(() => asked.length).toBe(2);
  expect(savedFiles<string>()[0]?.content.split("\r\n").slice(1)).toEqual([
    "760216/1237;Ján;Novák;;;;M;VšZP;01.02.2020;;11.3.2026;1.4.2026",
    "760216/1237;Ján;Breza;;;;;VšZP;;;;",
    "",
  ]);
  await file.close();
});

const day = (start: string, own: object = {}) => ({
  start: new Date(`2026-03-12T${start}`).toISOString(),
  patient: "Novák Ján",
  type: "K",
  typeTitle: "kontrola",
  calTitle: "ambulancia",
  patientData: { rc: "760216/1237", billTo: "25", birthDate: "1976-02-16" },
  ...own,
});
/**
 * The second has no patient data, so no birth number. The third has `display` 0: the list to read
 * shows its hour and type but not "tajné", and the sheet to sign leaves it out.
 */
const appointments = [
  day("08:00"),
  day("08:30", { calTitle: "sono", patientData: undefined, patient: "Cudzí" }),
  day("12:00", { type: "L", display: 0, patient: "tajné", typeTitle: "obed" }),
];
const date = new Date("2026-03-12T00:00").toISOString();

it("the day's appointments come by calendar, to read or to sign, and hide whom they should", async () => {
  const page = await open("calendar-day-todo", { date, appointments, podpisat: null });
  expect(await textOfList(page)).toBe(
    "Objednávky na 12.3.2026 ambulancia Čas Meno - Rodné číslo ZP Typ 8:00 Novák Ján - 760216/1237 25 kontrola 12:00 obed " +
      "Objednávky na 12.3.2026 sono Čas Meno - Rodné číslo ZP Typ 8:30 Cudzí kontrola",
  );
  await page.close();
  // The template begins with a section whose heading is blank; "Súhlasím" must reach the sheet,
  // but not the label "n".
  const vzor =
    '<section data-type="t-nadpis"><label data-for="nadpis">n</label><div data-name="nadpis"> </div></section>Súhlasím';
  const sheet = await open("calendar-day-todo", { date, appointments, podpisat: 1, vzor });
  expect(await textOfList(sheet)).toBe(
    "Objednávky na 12.3.2026 ambulancia Súhlasím Čas Pacient ZP Podpis 8:00 Novák Ján, 1976 25 " +
      "Objednávky na 12.3.2026 sono Súhlasím Čas Pacient ZP Podpis 8:30 Cudzí",
  );
  expect(wordsOf(await toPdf(sheet)).pages).toHaveLength(2);
  await sheet.close();

  const file = await open("calendar-day-todo", { date, appointments, export: true });
  await expect.poll(() => asked.length).toBe(2);
  const [workbook] = savedFiles<number[]>();
  expect(workbook?.fn).toBe("Obj. 12.3.2026.xlsx");
  const book = new exceljs.Workbook();
  await book.xlsx.load(Uint8Array.from(workbook?.content ?? []).buffer as never);
  const table = book.getWorksheet("Obj. 12.3.2026");
  expect(table?.getRow(1).getCell(2).font?.bold).toBe(true);
  expect(table?.getColumn(2).width).toBeCloseTo(40, 0);
  // exceljs counts rows and cells from 1, so index 0 is a hole: hence `slice(1)` and the leading
  // "". `Array.from` visits holes, which `map` would skip. The rows go by time here, so the sono
  // calendar stands between two of ambulancia.
  const rows = table?.getSheetValues().map((row) => Array.from((row as unknown[]) ?? [], (one) => one ?? ""));
  expect(rows?.slice(1)).toEqual([
    ["", "Čas", "Pacient", "RČ", "ZP", "Typ", "Kalendár"],
    ["", "8:00", "Novák Ján", "760216/1237", "25", "kontrola", "ambulancia"],
    ["", "8:30", "Cudzí", "", "", "kontrola", "sono"],
    ["", "12:00", "", "", "", "obed", "ambulancia"],
  ]);
  await file.close();
});
