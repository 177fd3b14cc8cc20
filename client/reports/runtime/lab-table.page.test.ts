/** Whoever reads a culture on paper has to see which finding is whose. */
import type { BrowserContext } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { ProcessorDasta } from "../../../hx-plugins/lab-sync/import/dasta.ts";
import { buildHr } from "../../../hx-plugins/lab-sync/import/record.ts";
import { JSONToDekurz } from "../../../lib/qzeditors/data/index.ts";
import { getOlvaSections } from "../../../lib/qzeditors/olva-setup/index.ts";
import { cleanHtml } from "../../../shared/clean-html.ts";
import { lvToText } from "../../../shared/dekurz-to-text.ts";
import type { PrintRecord } from "../../../shared/types/print.ts";
import type { Hr } from "../../../shared/types/record.ts";
import { hr, patient, section } from "../../../test/builders.ts";
import { openPrinter, openReport, toPdf, wordsOf } from "../../../test/report-window.ts";

let context: BrowserContext;
// The script runs in each page before the page's own ones, so it is added before any report opens.
// Without it `print` and `confirm` would open dialogs.
beforeAll(async () => {
  context = await openPrinter();
  await context.addInitScript(() => Object.assign(window, { print: () => {}, confirm: () => false }));
});
afterAll(() => context?.browser()?.close());

const germs = ["Escherichia", "Enterococcus", "Proteus"];
/** As laboratories set it. The first antibiotic works on the second germ alone. */
function culture(count: number): string {
  // Columns start at 40, 64 and 88. The heading has no name and so begins with 40 blanks; those at
  // the end of a line are cut off.
  const row = (name: string, cells: string[]) =>
    (name.padEnd(40) + cells.map((cell) => cell.padEnd(24)).join("")).trimEnd();
  // Each finding carries the name of its germ, as in "cit-Proteus", so the test can tell from the
  // paper alone where it belongs.
  const all = (finding: string) => germs.slice(0, count).map((germ) => `${finding}-${germ}`);
  return [
    row("", germs.slice(0, count)),
    row("Vankomycín", ["", "len-Enterococcus"]),
    row("Amoxicilín s kyselinou klavulánovou", all("cit")),
    row("Ampicilín", all("rez")),
  ].join("\n");
}

const sections = getOlvaSections();
const shown = (record: Hr): PrintRecord => ({
  ...record,
  time: "2026-03-12T08:05:00.000Z",
  content: cleanHtml(JSONToDekurz(record.data ?? {}, sections, "view")),
});
function labRecord(text: string): Hr {
  const [results] =
    new ProcessorDasta().processXmlString(`<dasta><pm sr_lekar="A1" sr_kod="P1"/><is sr_kod="L"><as><vnitrni>Údolie</vnitrni></as>
    <ip><rodcis>7602161237</rodcis><v dat_vb="2026-03-12"><vr typpol_fh="B" klic_nclp="1"><nazev_lclp>Moč</nazev_lclp>
    <dat_du>2026-03-12</dat_du><vrb><text><ptext>${text}</ptext></text></vrb></vr></v></ip></is></dasta>`);
  return (buildHr(results!, "a.xml", {}) || undefined)!.hr;
}

/**
 * The voucher prints the visit, the other forms the laboratory's record, and both records are
 * among the sessions. `times` is the number of tables expected; the last of them has to be there
 * before the PDF is made.
 */
async function print(src: string, lab: PrintRecord, visit: PrintRecord, times: number) {
  const isVisit = src === "vymenny-poukaz";
  const card = { sessions: [lab, visit], posTop: 0, fontSize: 10, lastTime: lab.time };
  const data = { u: { identity: {} }, p: patient(), s: isVisit ? visit : lab, isPoukaz: true, ...card };
  const page = await openReport(context, { src, data });
  await page
    .locator(".lab-table")
    .nth(times - 1)
    .waitFor();
  const { words } = wordsOf(await toPdf(page));
  await page.close();
  return words;
}

/**
 * Turns the lines within a span into paragraphs: "a\nb" becomes "<p>a</p><p>b</p>". The lookahead
 * leaves the closing tag in place, and a text without a span comes back unchanged.
 */
const asBlocks = (html: string): string =>
  html.replace(/(<span[^>]*>)([\s\S]*)(?=<\/span>)/, (_, start: string, lines: string) => {
    const blocks = lines.split(/\n|<br>/).map((line) => `<p>${line}</p>`);
    return start + blocks.join("");
  });

it.each<[src: string, count: number, times: number, ofOlderProgram?: boolean]>([
  ["zaznam-vysetrenia", 2, 2],
  ["zaznam-vysetrenia", 3, 2],
  ["zaznam-vysetrenia", 3, 2, true],
  ["nalez", 2, 2],
  ["nalez", 3, 2],
  ["vymenny-poukaz", 2, 1],
  ["vymenny-poukaz", 3, 1],
  ["vymenny-poukaz", 3, 1, true],
])("on %s each finding stands under its own one of %i germs", async (src, count, times, ofOlderProgram) => {
  const lab = shown(labRecord(culture(count)));
  // As results are inserted into a text.
  const text = lvToText(lab.data ?? {});
  // Only the text of the visit takes the older form; the laboratory's own record stays as it was
  // built.
  const o = ofOlderProgram ? asBlocks(text) : text;
  const visit = shown(hr(section("o", { o }), section("vl", { text: "Prosím" })));
  const words = await print(src, lab, visit, times);

  for (const germ of germs.slice(0, count)) {
    const heads = words.filter(({ text }) => text === germ);
    expect(heads).toHaveLength(times);
    const findings = words.filter(({ text }) => text.endsWith(`-${germ}`));
    // Each table has a "cit-" and a "rez-" finding for every germ, and a "len-" one for
    // Enterococcus: in two tables that makes six for it and four for the others.
    expect(findings).toHaveLength(times * (germ === "Enterococcus" ? 3 : 2));
    for (const finding of findings) {
      // With two tables a germ has two headings. The last one above the finding is taken, so that
      // the second table is not measured against the first.
      const head = heads.findLast(({ top }) => top < finding.top);
      expect(Math.abs(finding.left - head!.left)).toBeLessThan(0.2);
    }
  }
  // All "rez-" findings of a table share one line. A row that wrapped would add another height to
  // the set.
  const inLine = words.filter(({ text }) => text.startsWith("rez-"));
  expect(new Set(inLine.map(({ top }) => Math.round(top))).size).toBe(times);
});

it("sets a table between long sentences in letters as large as without them", async () => {
  // Three times the sentence makes 221 letters, above the 200 up to which a line can set the
  // table's width. The widest row has 99 before narrowing, and lines beyond 1.25 times the width
  // don't count for the size of the letters.
  const comment = "Zachytené zmiešané baktérie, prosíme o zopakovanie odberu po dezinfekcii. ".repeat(3);
  const heightIn = async (text: string) => {
    const lab = shown(labRecord(text));
    const visit = shown(hr(section("o", { o: lvToText(lab.data ?? {}) }), section("vl", { text: "Prosím" })));
    const words = await print("vymenny-poukaz", lab, visit, 1);
    const { top = 0, bottom = 0 } = words.find((word) => word.text === "Vankomycín") ?? {};
    return bottom - top;
  };
  const alone = await heightIn(culture(3));
  // A word that is not found has the height 0, and two of those would be equal. This makes sure
  // that there is something to compare.
  expect(alone).toBeGreaterThan(1);
  expect(await heightIn(`${comment}\n${culture(3)}\n${comment}`)).toBeCloseTo(alone, 1);
});
