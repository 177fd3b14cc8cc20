import type { BrowserContext } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { hr, type SectionDraft, section } from "../../../test/builders.ts";
import { openPrinter, openReport, wordsOf } from "../../../test/report-window.ts";

let context: BrowserContext;
let pdf: Buffer | undefined;
beforeAll(async () => {
  context = await openPrinter();
  // The bytes cross from the page as a plain array of numbers and become a buffer again here.
  await context.exposeFunction("keep", (bytes: number[]) => {
    pdf = Buffer.from(bytes);
  });
  await context.addInitScript(() => {
    const { keep } = globalThis as unknown as { keep(bytes: number[]): void };
    const sendSync = (_: string, { pdf }: { pdf: Uint8Array }) => keep([...pdf]);
    // Closing does nothing, so that the page cannot vanish before the test closes it.
    Object.assign(window, { olvaDesktop: { sendSync, send: () => {}, on: () => () => {} }, close: () => {} });
  });
});
afterAll(() => context?.browser()?.close());

const pzs = {
  reg_name: "Ľubica Šťastná s. r. o.",
  ico: "123",
  dic: "2020",
  icdph: "SK2020",
  swift: "CVICSKBX",
};
async function print(...sections: SectionDraft[]): Promise<string> {
  // Cleared first, or the poll below would be content with the PDF of the previous test.
  pdf = undefined;
  const s = { ...hr(...sections), type: "accounting-document", time: "2018-01-28T09:00:00.000Z" };
  const page = await openReport(context, { src: "doklad-fa", data: { u: { identity: { pzs } }, s } });
  await expect.poll(() => pdf).toBeDefined();
  await page.close();
  return wordsOf(pdf as Buffer)
    .words.map(({ text }) => text)
    .join(" ");
}
/**
 * Price and sum carry a shown text and a machine value, here the same.
 */
const line = (text: string, spolu: string) =>
  section("riadok", {
    text,
    ks: "1",
    mj: "ks",
    cenaj: [spolu, { propValue: spolu }],
    spolu: [spolu, { propValue: spolu }],
  });

it("bills what the record lists, in Slovak letters and without markup", async () => {
  const text = await print(
    section("doklad", { cs: "2018/0007", dni: "14" }),
    section("subjekt", { nazov: "Žltý &amp; syn", mesto: "Košice", ico: "9" }),
    section("t", { t: "Za&nbsp;prehliadky<br><b>vodičov</b>" }),
    line("Prehliadka", "10.00"),
    line("Výpis", "2.50"),
    line("Poštovné", "0.10"),
    section("riadok", { ks: "1", mj: "ks", cenaj: "", spolu: ["0", { propValue: 0 }] }),
  );
  expect(text).toMatch(/Faktúra 2018\/0007/);
  expect(text).toContain("Ľubica Šťastná s. r. o.");
  expect(text).not.toContain("zapísaná");
  expect(text).toContain("Žltý & syn");
  // With no dates of its own, the document takes issue and supply from the record's time, and the
  // due day is 28 January + 14 days.
  expect(text).toMatch(/28\.1\.2018 28\.1\.2018 11\.2\.2018/);
  // The payment symbol is the document number without its slash, and 10.00 + 2.50 + 0.10 = 12.60.
  expect(text).toMatch(/CVICSKBX 20180007 12\.60/);
  expect(text).toContain("Za prehliadky vodičov");
  // Nothing was written into the line behind it.
  expect(text).toMatch(/3\. Poštovné 1 ks 0\.10 0\.10 Celkom EUR 12\.60/);
  // The supplier has a VAT number and the customer has none, so the sentence belongs to the
  // customer alone.
  expect(text.match(/Nie je platiteľ DPH/g)).toHaveLength(1);
});

it("has no table without items", async () => {
  const text = await print(section("doklad", { cs: "1", vs: "77-5" }));
  expect(text).toMatch(/775 0\.00/);
  expect(text).not.toContain("Celkom EUR");
});
