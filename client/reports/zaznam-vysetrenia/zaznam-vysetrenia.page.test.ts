/*
 * Prints the card in a real browser, turns it into a PDF and measures where the words ended up on
 * the paper. The tests check that a second print continues right below the first, that a culture
 * is not split between pages, and that content too wide for the paper is neither cut nor shrunk.
 * `print` does the work for all of them: it opens the report with made-up visits, waits for the
 * position the card sends to the main window, and returns it together with the measured words. The
 * browser context and the list `asked` are shared, so prints have to run one after another.
 */
import { writeFileSync } from "node:fs";
import type { BrowserContext } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { JSONToDekurz } from "../../../lib/qzeditors/data/index.ts";
import { getOlvaSections } from "../../../lib/qzeditors/olva-setup/index.ts";
import { cleanHtml } from "../../../shared/clean-html.ts";
import type { CardOptions, PrintData, PrinterProfile } from "../../../shared/types/print.ts";
import { hr, patient, section, vd } from "../../../test/builders.ts";
import { openPrinter, openReport, toPdf, type Word, wordsOf } from "../../../test/report-window.ts";

let context: BrowserContext;
/**
 * What the card sent to the main window during the current print; `print` empties it.
 */
let asked: { print: { "zaznam-vysetrenia": { posTop: number; lastFromTime: string } } }[] = [];
beforeAll(async () => {
  context = await openPrinter();
  await context.exposeFunction("ask", (data: (typeof asked)[number]) => asked.push(data));
  // Runs in a page before its own scripts, so the card finds the false main window as soon as it
  // starts.
  await context.addInitScript(() => {
    const { ask } = globalThis as unknown as { ask(data: unknown): void };
    const qzMsgPrint2Ui = (_: string, { data, patientCode }: { data: unknown; patientCode: string }) => {
      // Messages about other patients are ignored; `print` uses this same code.
      if (patientCode === "7602161237") ask(data);
    };
    Object.defineProperty(window, "opener", { value: { qzMsgPrint2Ui } });
    // `confirm` has to say yes, or the card printed from a browser would not report where it
    // ended. `close` does nothing, which leaves the page open for the PDF.
    Object.assign(window, { print: () => {}, close: () => {}, confirm: () => true });
  });
});
// The context is missing when the browser failed to start, and then there is nothing to close.
afterAll(() => context?.browser()?.close());

const sections = getOlvaSections();
const lastTime = "2026-03-12T08:05:00.000Z";
/**
 * A visit whose last word is "Koniec", by which `print` finds the end of the text in the PDF.
 */
const visit = (text: string) => {
  const s = { ...hr(vd("I10"), section("s", { s: text }), section("t", { t: "Koniec" })), time: lastTime };
  return { ...s, content: cleanHtml(JSONToDekurz(s.data ?? {}, sections, "view")) };
};

async function print(
  texts: string[],
  own: Partial<CardOptions & PrintData> = {},
  printerProfile?: PrinterProfile,
) {
  // Has to come before the page opens, otherwise the poll below would count the message of the
  // previous print.
  asked = [];
  const u = { identity: { name: "MUDr. Lipová", type: "VLD", pzs: { street: "Lipová 1", city: "Zvolen" } } };
  const options = { posTop: 0, fontSize: 10, lastTime, toTime: null, patientCode: "7602161237" };
  // `own` is spread last, so a test can replace any of these values, even the sessions made from
  // `texts`.
  const data = { u, p: patient(), sessions: texts.map(visit), ...options, ...own };
  const page = await openReport(context, {
    src: "zaznam-vysetrenia",
    data,
    ...(printerProfile && { printerProfile }),
  });
  // The card measures its end in a temporary element `.columns`. Once `main` is there and that
  // element is gone, the page is as it will be printed.
  await page.waitForFunction(() => document.querySelector("main") && !document.querySelector(".columns"));
  await expect.poll(() => asked.length).toBe(1);
  const pdf = await toPdf(page);
  // Set LOOK to a folder to see the results. The files are named by `posTop`, so a later print
  // from the same position overwrites the earlier one.
  if (process.env["LOOK"]) {
    writeFileSync(`${process.env["LOOK"]}/karta-${own.posTop ?? 0}.pdf`, pdf);
    await page.screenshot({ path: `${process.env["LOOK"]}/karta-${own.posTop ?? 0}.png` });
  }
  await page.close();
  const { words, pages } = wordsOf(pdf);
  const last = words.findLast(({ text }) => text === "Koniec") as Word;
  return { words, pages: pages.length, last, place: asked[0]?.print["zaznam-vysetrenia"] };
}
/**
 * Compares whole words, on the first page unless told otherwise.
 */
const has = (words: Word[], text: string, page = 1) =>
  words.some((word) => word.page === page && word.text === text);

const LONG = Array.from(
  { length: 25 },
  (_, line) => `Veta ${line} o tom, ako sa pacient cíti a čo užíva. `,
).join("");

it.each([
  ["a short one", ["Bolesť hlavy"], 10, {}],
  ["several, in larger type", ["Bolesť", LONG, "Kašeľ"], 13, {}],
  ["over two pages", Array.from({ length: 10 }, () => LONG), 10, {}],
  ["by the printer's own borders", [LONG, LONG], 9, { x: 22.3, y: 17.7 }],
])("continues the card to the millimetre below the last print: %s", async (_, texts, fontSize, profile) => {
  // The card counts `posTop` from the upper border and the PDF from the edge of the paper, so the
  // border is added before comparing. 10 is also the card's own default.
  const top = profile.y ?? 10;
  const first = await print(texts, { fontSize }, profile);
  expect(has(first.words, "Lipová")).toBe(true);
  expect(first.place?.lastFromTime).toBe(lastTime);
  const posTop = first.place?.posTop ?? 0;
  expect(posTop + top).toBeGreaterThan(first.last.bottom - 0.5);
  expect(posTop + top).toBeLessThan(first.last.bottom + 1);

  const next = await print(["Nasledujúci"], { fontSize, posTop }, profile);
  // The name stands in the header, which must not be printed again on a used sheet.
  expect(has(next.words, "Lipová")).toBe(false);
  const start = Math.min(...next.words.map((word) => word.top));
  // The new text may touch the old by a fraction of a millimetre, and may leave less than one
  // millimetre free.
  expect(start - first.last.bottom).toBeGreaterThan(-0.3);
  expect(start - first.last.bottom).toBeLessThan(1);
});

it("parts no culture at the end of a page, neither from its date nor from its germs", async () => {
  const culture = `${" ".repeat(20)}Proteus\nAmpicilín${" ".repeat(11)}rez\nNitrofurantoín${" ".repeat(6)}cit`;
  const results = hr(section("lv", { id: "Moč", value: culture }));
  const content = cleanHtml(JSONToDekurz(results.data ?? {}, sections, "view"));
  // From 54 to 61 lines above it, the culture moves down a line at a time across the end of the
  // page, so some of the eight prints would split it if nothing kept it together.
  for (let lines = 54; lines < 62; lines++) {
    const sessions = [
      visit("Text<br>".repeat(lines)),
      { ...results, time: "2026-04-15T08:05:00.000Z", content },
    ];
    const { words, place } = await print([], { sessions });
    // The date, the label, the germ and the last result mark the culture from its first line to
    // its last.
    const parts = words.filter(({ text }) => ["15.4.2026", "Lab.vys.:", "Proteus", "cit"].includes(text));
    expect(parts).toHaveLength(4);
    expect(new Set(parts.map(({ page }) => page)).size, `${lines}`).toBe(1);
    const end = parts.find(({ text }) => text === "cit")?.bottom ?? 0;
    // The card reports 0 when its text ends too low for another record. There is no position to
    // compare then.
    const isFull = (place?.posTop ?? 0) === 0;
    expect(isFull || Math.abs(place!.posTop + 10 - end) < 1, `${lines}`).toBe(true);
  }
});

const words = "nejaký dosť dlhý text ".repeat(20);
// Each text holds "125,4", mostly at its far end, where cutting would lose it first.
it.each([
  ["a link to a picture archive", `https://archiv.sk/snimka/${"a1b2c3d4e5".repeat(14)} 125,4`],
  ["a line for the pen", `${"_".repeat(160)} 125,4`],
  [
    "a table of many columns",
    `<table><tr>${"<td>Nameranáhodnota</td>".repeat(11)}<td>125,4</td></tr></table>`,
  ],
  [
    "a table of more numbers than fit",
    `<table><tr>${"<td>117,2</td>".repeat(25)}<td>125,4</td></tr></table>`,
  ],
  [
    "a table with widths of its own",
    `<table width="1400" style="margin-left: 36pt"><tr><td style="width: 900px">${words}</td><td width="500" nowrap>${words}</td><td>125,4</td></tr></table>`,
  ],
  ["a text that doesn't wrap", `<span style="white-space: nowrap">${words}125,4</span>`],
  ["lines of another program", `<pre style="min-width: 900px">${words}125,4</pre>`],
  [
    "boxes of a web page",
    `<p style="width: 600px; margin-left: 300px">${words}</p><div style="display: flex"><p style="flex: 0 0 900px">${words}</p><p>125,4</p></div>`,
  ],
  ["a table beside the text", `<table align="right">${"<tr><td>125,4</td></tr>".repeat(9)}</table>`],
  ["a text that is higher than its box", `<p style="height: 1px">${"riadok<br>".repeat(9)}125,4</p>`],
  [
    "a picture",
    `<img width="2000" height="900" src="data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg'/>">125,4`,
  ],
  [
    "lines outside of their place",
    `<p style="margin-top: -400px">a</p><p style="text-indent: -20px">125,4</p>`,
  ],
])(
  "neither shrinks nor cuts what is wider than the paper, and leaves the old text alone: %s",
  async (_, text) => {
    const first = await print([LONG]);
    // With a left border of 0 and the fixed right one of 10 the text may reach 200 mm, which is
    // the limit checked below with half a millimetre to spare.
    const next = await print([text], { posTop: first.place?.posTop ?? 0 }, { x: 0, y: 10 });
    expect(Math.min(...next.words.map(({ top }) => top))).toBeGreaterThan(first.last.bottom - 0.3);
    // The same word is as high as in the first print, so the page was not scaled down to make the
    // wide content fit.
    expect(next.last.bottom - next.last.top).toBeCloseTo(first.last.bottom - first.last.top, 1);
    expect(next.words.some((word) => word.text === "125,4")).toBe(true);
    expect(next.pages).toBe(1);
    expect(Math.max(...next.words.map(({ right }) => right))).toBeLessThan(200.5);
    // The next print has to start below the lowest word, even one that sticks out of its box.
    expect((next.place?.posTop ?? 0) + 10).toBeGreaterThan(
      Math.max(...next.words.map(({ bottom }) => bottom)) - 0.5,
    );
  },
);
