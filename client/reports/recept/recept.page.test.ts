/*
 * Opens the prescription report in a browser and checks that long texts either fit on the blank or
 * are complained of. `print` builds a record, waits until the window has closed itself or shown an
 * alert, and returns what was asked together with sizes measured in the page. The pages share one
 * browser context, whose init script must be in place before the first report opens, since it
 * replaces the window functions that are listened to.
 */
import type { BrowserContext } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { hr, patient, type SectionDraft, section, vd } from "../../../test/builders.ts";
import { openPrinter, openReport } from "../../../test/report-window.ts";

let context: BrowserContext;
beforeAll(async () => {
  context = await openPrinter();
  // An init script runs in every new page before the page's own scripts, so the report finds the
  // replaced functions and each page starts with an empty list.
  await context.addInitScript(() => {
    const asked: string[] = [];
    // A call with a text leaves the text, one without leaves the function's name: `print()` adds
    // "print", an alert its message.
    const hear = (name: string) => (text?: string) => asked.push(text ?? name);
    Object.assign(window, { asked, print: hear("print"), alert: hear("alert"), close: hear("close") });
  });
});
// The question marks let this pass when `beforeAll` failed and there is no context to close.
afterAll(() => context?.browser()?.close());

/** What the window asked for, and how far down the blank its text area reaches, in millimetres. */
async function print(...sections: SectionDraft[]): Promise<{ asked: string[]; end: number; bars: number }> {
  const u = { identity: { code: "A1", pzs: { code: "P1" } } };
  const data = { u, p: patient(), s: hr(vd("I10"), ...sections), autoprint: "x" };
  const page = await openReport(context, { src: "recept", data });
  // It closes in the end, or says why it doesn't.
  await page.waitForFunction(
    () => ((window as unknown as { asked: string[] }).asked.at(-1) ?? "print") !== "print",
  );
  const found = await page.evaluate(async () => {
    await new Promise((resolve) => setTimeout(resolve, 100));
    // CSS counts 96 pixels to an inch of 25.4 mm, so dividing pixels by this gives millimetres.
    const mm = 96 / 25.4;
    // Among the places on the blank, only that of the drug's text has a `.text` as its direct
    // child. A missing element counts as 0 in the sums below.
    const area = document.querySelector(".place:has(> .text)")?.getBoundingClientRect();
    const blank = document.querySelector(".blank")?.getBoundingClientRect();
    const bars = document.querySelector(".bars svg")?.getBoundingClientRect().height ?? 0;
    const { asked } = window as unknown as { asked: string[] };
    return { asked, end: ((area?.bottom ?? 0) - (blank?.top ?? 0)) / mm, bars: bars / mm };
  });
  await page.close();
  return found;
}
const drug = (schedule: string, fields: Parameters<typeof section>[1] = {}): SectionDraft =>
  section("r", {
    id: ["[1] LIEK | tbl 90x5 mg", { id: "1", idAtc: "C09", propGp: 1, propAtcName: "Liečivo" }],
    schedule,
    qty: "1",
    ...fields,
  });

it("makes room for two long dosages, and lets none end without a word", async () => {
  const usual = drug("1-0-0-1, tableta(y) denne perorálne, po dobu 10 dní", { instruction: "po jedle" });
  const two = await print(usual, usual);
  expect(two.asked).toEqual(["print", "close"]);
  // The text begins at 59 and may be 45 high, which makes 104; the rest allows for rounding.
  expect(two.end).toBeLessThan(104.1);

  const tooLong = [expect.stringContaining("Na tlačivo sa nezmestí celý text: ")];
  const dosage = "podľa rozpisu ráno a večer ".repeat(15);
  const barcode = "ER27B0402512310000417";
  // The phrase has 27 characters, so 15 times 3 of it make 1215, too many for the area. The list
  // then holds the alert alone: neither print nor close may follow.
  const long = await print(drug(dosage.repeat(3), { barcode }));
  expect(long.asked).toEqual(tooLong);
  // Only the text gives way.
  expect(long.bars).toBeCloseTo(8, 1);
  expect(long.end).toBeLessThan(104.1);
  // These lines are short but many, so here the height runs out instead of the length.
  const lines = Array.from({ length: 24 }, (_, line) => `Zložka ${line + 1}`).join("<br>");
  expect((await print(section("r-ml", { title: "Ung.", instruction: lines }))).asked).toEqual(tooLong);
});
