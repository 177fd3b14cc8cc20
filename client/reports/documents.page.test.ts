/** What a monthly closing prints: its invoices, and the document for the Social Insurance Agency. */
import type { BrowserContext, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import { openPrinter, openReport, placesOf, toPdf, wordsOf } from "../../test/report-window.ts";

let context: BrowserContext;
/**
 * What the pages asked the host to open, and below it how often they asked to be closed. Both are
 * filled from inside the browser.
 */
let opened: { title: string; body: string; style: string }[];
let closed: number;
// The functions and the script belong to the context, so they must be in place before the first
// page opens: the script runs in each new page ahead of the page's own code.
beforeAll(async () => {
  context = await openPrinter();
  // The callback runs in the test's process and looks the variable up at each call, so it fills
  // the fresh array that beforeEach has put there.
  await context.exposeFunction("noteWindow", (one: (typeof opened)[number]) => opened.push(one));
  await context.exposeFunction("noteClose", () => closed++);
  // This function is sent to the browser as source and cannot reach the variables of the test; the
  // two exposed functions are its way back.
  await context.addInitScript(() => {
    const test = globalThis as unknown as { noteWindow(one: object): void; noteClose(): void };
    // Data and options are merged into one flat object, which puts title, body and style side by
    // side. Messages on other channels are dropped.
    const send = (channel: string, { data, opts }: { data: object; opts: object }) =>
      channel === "qzOpenPrintWindow" && test.noteWindow({ ...data, ...opts });
    // Subscribing gives back a function that does nothing. Closing is merely counted, so the page
    // stays open for the checks.
    Object.assign(window, { olvaDesktop: { send, on: () => () => {} }, close: () => test.noteClose() });
  });
});
// The context is undefined if opening the printer failed, and the optional calls keep that first
// error from being followed by a second.
afterAll(() => context?.browser()?.close());
beforeEach(() => {
  opened = [];
  closed = 0;
});

/**
 * The markup in the name has to come out as visible text.
 */
const party = {
  name: "Ambulancia <b>Lipa</b>",
  address: "Lipová 4",
  city: "Zvolen",
  psc: "96001",
  ico: "90001020",
};
/**
 * The given header fields are spread last and so replace the defaults. Sent on 28 January with 14
 * days to pay, the invoice is due on 11 February.
 */
const invoice = (cisloFa: string, rows: object[] = [], header: object = {}) => ({
  type: "fa0",
  header: {
    cisloFa,
    datumOdoslania: "2018-01-28T12:00:00",
    dniSplatnosti: "14",
    from: { ...party, bank: "Banka", iban: "SK00", swift: "XX" },
    to: { ...party, name: "Poisťovňa" },
    message: "Fakturujem<br/><img src=x onerror=alert(1)>za január",
    ...header,
  },
  rows,
  footer: { total: "1234.5" },
});
/**
 * Opens a report, prints it and gives the words of each sheet in reading order. The page stays
 * open for further checks, so the caller closes it.
 */
const printed = async (src: string, data: object) => {
  const page = await openReport(context, { src, data });
  const { pages, words } = wordsOf(await toPdf(page));
  // Line by line, as one reads it.
  const inOrder = words.toSorted((a, b) => (Math.abs(a.top - b.top) < 0.7 ? a.left - b.left : a.top - b.top));
  // The sorting above mixes the sheets, so words are picked by page here. Pages count from 1,
  // hence the index + 1 below.
  const textOf = (number: number) =>
    inOrder.flatMap(({ page, text }) => (page === number ? [text] : [])).join(" ");
  return { page, pages, words, texts: pages.map((_, index) => textOf(index + 1)) };
};
const sheetsOf = (page: Page) => page.locator(".sheet").count();

it("an invoice has its sums on the first sheet, and its items on as many as they need", async () => {
  // The tags in the labels must survive as text, and they let the pattern below find each item's
  // number. The sum with a decimal comma is expected as 12.30.
  const items = Array.from({ length: 60 }, (_, index) => ({ label: `výkon <i>${index}</i>`, sum: "12,3" }));
  const rows = [{ sectionLabel: "MUDr. Lipa" }, ...items, { label: "spolu", desc: "100 x 1" }];
  const { page, pages, words, texts } = await printed("doklady", { items: [invoice("2018/0012", rows)] });
  expect(pages).toHaveLength(3);
  expect(pages[0]?.width).toBeCloseTo(210, 0);
  expect(texts[0]).toContain("Variabilný symbol: 20180012");
  expect(texts[0]).toContain("Ambulancia <b>Lipa</b>");
  expect(texts[0]).toContain("Dátum splatnosti: 11.2.2018");
  expect(texts[0]).toContain("Dodávateľ nie je platca DPH");
  for (const text of texts) expect(text).toMatch(/Faktúra: 2018\/0012.*CELKOM: 1234.50 EUR/);
  // Collects the item numbers over all sheets in order. Equality with 0 to 59 shows that no item
  // is lost, doubled or moved at a page break.
  const numbers = [...texts.join(" ").matchAll(/<i>(\d+)<\/i>( 12\.30 EUR)/g)].map(([, number]) =>
    Number(number),
  );
  expect(numbers).toEqual(items.map((_, index) => index));
  // Nothing shrank the sheets, and no item runs into the foot.
  const [sign] = placesOf(words, "Variabilný symbol:");
  // Six CSS pixels are 25.4 / 96 * 6 = 1.59 mm, so the text should begin at 19.59 mm, give or take
  // half a millimetre. A scaled sheet would shift it.
  expect(sign?.left).toBeCloseTo(18 + (25.4 / 96) * 6, 0);
  const last = words.filter(({ page, text }) => page === 2 && text.startsWith("<i>")).at(-1);
  // The last item on the second sheet has to end above 297 - 22 - 15 - 22 = 238 mm.
  expect(last?.bottom).toBeLessThan(297 - 22 - 15 - 22);
  // The image tag in the message must not become an element.
  expect(await page.locator("img").count()).toBe(0);
  await page.close();
});

it("copies follow their own invoice, and separate ones go to windows with their names", async () => {
  const items = [
    invoice("1", [{ label: "a", sum: 1 }]),
    invoice("2"),
    { type: "fv1", header: { cisloFa: "3" } },
  ];
  const { page, texts } = await printed("doklady", { copiesCount: 2, items });
  // Invoice 1 has a row and takes two sheets, invoice 2 has none and takes one; with two copies
  // that makes four and two. The item of type fv1 is not printed.
  expect(texts.map((text) => /Faktúra: (\d)/.exec(text)?.[1])).toEqual(["1", "1", "1", "1", "2", "2"]);
  expect(closed).toBe(0);
  await page.close();

  const separate = await openReport(context, { src: "doklady", data: { separate: 1, items } });
  // The page hands its invoices over and closes itself after loading, so the count is polled.
  await expect.poll(() => closed).toBe(1);
  expect(opened.map(({ title }) => title)).toEqual(["fa-1.pdf", "fa-2.pdf"]);
  expect(await sheetsOf(separate)).toBe(0);
  // Body and style as handed over must be enough to print the invoice by themselves: again two
  // sheets for invoice 1.
  await separate.setContent(`<style>${opened[0]?.style}</style>${opened[0]?.body}`);
  expect(wordsOf(await toPdf(separate)).pages).toHaveLength(2);
  await separate.close();
});

/**
 * The first row alone has the long name whose width is measured below. The third decimal of the
 * sum makes the moment of rounding visible.
 */
const row = (index: number) => ({
  rc: "7602161237",
  name: index ? "Novák, Ján" : "Hviezdoslavová-Országhová, Maximiliána Alexandra",
  skratka: "DPN",
  ppn: "A1234567",
  date: "03012026",
  dRequested: "",
  lekar: "",
  vv: "71",
  body: "50",
  hodnotaBodu: "0.0231",
  suma: "10.004",
  sn: "S",
});
/**
 * The practice is to be found by its ico, which is a string in the header and a number under P2.
 * The other entries must not be taken for it.
 */
const socPoist = (count: number) => ({
  davka: {
    allRows: Array.from({ length: count }, (_, index) => row(index)),
    header: {
      month: "2026/01",
      datumOdoslania: "2026-02-01T12:00:00",
      datumSplatnosti: "2026-02-15T12:00:00",
      from: { ico: "90002008" },
    },
  },
  "config-pzs": {
    "A1@P1": { name: "MUDr." },
    P1: { name: "Cudzia", ico: "90001020" },
    P2: {
      name: "Vlastná",
      ico: 90002008,
      posudkovyLekar: { pobocka: "Zvolen", meno: "MUDr. Dub", kod: "77" },
    },
  },
});

it("the social insurance gets 30 examinations a sheet, with the sum of all on the last", async () => {
  const { page, words, texts } = await printed("davka-soc-poist", socPoist(65));
  expect(texts).toHaveLength(3);
  // 65 rows make sheets of 30, 30 and 5. Each repeats the practice and the assessing doctor, while
  // the grand total stands on the last one.
  for (const [index, text] of texts.entries()) {
    expect(text).toMatch(new RegExp(`List číslo ${index + 1} .*Počet listov spolu 3`));
    expect(text).toContain("Vlastná");
    expect(text).toContain("MUDr. Dub / 77");
    expect(text.includes("Suma celkom:")).toBe(index === 2);
  }
  // 30 * 10.004 = 300.12; rows rounded to 10.00 beforehand would give 300.00.
  expect(texts[0]).toMatch(/Spolu 300\.12/);
  // Rounded once, not sheet by sheet.
  expect(texts[2]).toMatch(/Spolu 50\.02.*Suma celkom: 650\.26/);
  // Rows are numbered on across the sheets: 65 stands at the left edge of the third, where a fresh
  // count would end at 5.
  expect(placesOf(words, "65").some(({ page, left }) => page === 3 && left < 25)).toBe(true);
  // A long name ends before the next value.
  const [surname, next] = [placesOf(words, "Hviezdoslavová-Országhová,")[0], placesOf(words, "DPN")[0]];
  // Words whose tops differ by less than a millimetre count as the same line as the surname.
  const line = words.filter(({ page, top }) => page === 1 && Math.abs(top - (surname?.top ?? 0)) < 1);
  expect(
    Math.max(...line.filter(({ left }) => left < (next?.left ?? 0)).map(({ right }) => right)),
  ).toBeLessThan(next?.left ?? 0);
  await page.close();
  // With no rows there is nothing to print, and the window is expected to close.
  const empty = await openReport(context, { src: "davka-soc-poist", data: socPoist(0) });
  await expect.poll(() => closed).toBe(1);
  await empty.close();
});
