/**
 * All printed forms side by side on paper, one picture for each way to fill them: `npm run gallery [-- form ...]`.
 * Needs Debian's poppler-utils.
 */
import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { BrowserContext } from "playwright-core";
import { filledVisit, printJob, variants } from "../client/ui/dev/form-jobs.ts";
import { demoPrintData } from "../demo/print-data.ts";
import { escapeHtml } from "../shared/html-text.ts";
import type { PrintPatient, PrintRecord } from "../shared/types/print.ts";
import type { DekurzJSON, SectionEntry } from "../shared/types/record.ts";
import { formPages, openPrinter, openReport, toPdf } from "../test/report-window.ts";

const target = join(import.meta.dirname, "../dist/gallery");
// As the browser that prints.
process.env.TZ = "Europe/Bratislava";
/**
 * One moment for the demo data and the filled visits alike.
 */
const time = new Date();
const { u, patients, forms } = demoPrintData(time);
/**
 * The name has to be that of a demo patient: the cast hides the undefined that `find` gives for
 * others.
 */
const called = (lastName: string) => patients.find((one) => one.lastName === lastName) as PrintPatient;
const anybody = called("Breza");

/**
 * Forms without demo data of their own get a filled visit of the same ordinary patient.
 */
const visitOf = (src: string) => forms[src] ?? { p: anybody, s: filledVisit(anybody, time) };
/**
 * Keeps the form's visit but exchanges the patient. `code` and `billTo` are copied into the record
 * as well, and a patient without them gets empty strings, so nothing of the former patient's
 * remains there.
 */
const visitFor = (p: PrintPatient) => (src: string) => {
  const { code = "", billTo = "" } = p;
  return { p, s: { ...visitOf(src).s, code, billTo } };
};

/**
 * Keeps the names of the fields and drops what they hold: `{ sys: { value: "130" } }` becomes `{
 * sys: { value: "", props: {} } }`. A section without a value gets an empty object.
 */
function emptied({ value, ...section }: SectionEntry): SectionEntry {
  const fields = Object.keys(value ?? {}).map((name) => [name, { value: "", props: {} }]);
  return { ...section, value: Object.fromEntries(fields) };
}
function empty(src: string): { p: PrintPatient; s: PrintRecord } {
  const { p, s } = visitOf(src);
  // `_` is taken out because the rest is handled as lists of sections; the emptied record goes
  // without it. The number of sections stays, so three drugs become three blank ones.
  const { _, ...sections } = s.data ?? {};
  const data = Object.fromEntries(
    Object.entries(sections as { [code: string]: SectionEntry[] }).map(([code, list]) => [
      code,
      list.map(emptied),
    ]),
  ) as DekurzJSON;
  return { p, s: { ...s, data } };
}

/**
 * The keys serve as file names, too: `demo` ends up in `demo.png`.
 */
const fillings = {
  demo: visitOf,
  longest: visitFor(called("Krížovničková-Ďurďovičová")),
  shortest: visitFor(called("Neznámy")),
  empty,
};

/** The pages of a PDF as pictures. */
function picturesOf(pdf: Buffer): string[] {
  // A folder for each PDF keeps the pages of different forms apart.
  const folder = mkdtempSync(join(tmpdir(), "olva-gallery-"));
  writeFileSync(join(folder, "form.pdf"), new Uint8Array(pdf));
  execFileSync("pdftoppm", ["-r", "75", "-png", join(folder, "form.pdf"), join(folder, "page")]);
  const names = readdirSync(folder).filter((name) => name.endsWith(".png"));
  // Sorting as text gives the order of the pages, since pdftoppm pads their numbers with zeros to
  // equal width.
  const pictures = names.sort().map((name) => readFileSync(join(folder, name)).toString("base64"));
  rmSync(folder, { recursive: true });
  return pictures;
}

async function printed(
  context: BrowserContext,
  src: string,
  filling: keyof typeof fillings,
): Promise<string> {
  const { p, s } = fillings[filling](src);
  // A form without variants is printed once, with no options. Variants are started together, but
  // `Promise.all` returns them in the order of their list.
  const parts = (variants[src] ?? [{}]).map(async (options) => {
    const page = await openReport(context, printJob(src, u, p, s, options));
    const pictures = picturesOf(await toPdf(page));
    await page.close();
    // Form `a` with the options `{ copies: 2 }` is titled "a, copies 2".
    const title = [src, ...Object.entries(options).map((option) => option.join(" "))].join(", ");
    const images = pictures.map((picture) => `<img src="data:image/png;base64,${picture}">`);
    return `<figure><figcaption>${escapeHtml(title)}</figcaption>${images.join("")}</figure>`;
  });
  return (await Promise.all(parts)).join("");
}

const style = `body { display: flex; flex-wrap: wrap; gap: 12px; margin: 12px; background: #999; font: 14px sans-serif }
  figure { margin: 0 } figcaption { margin: 2px } img { margin-right: 4px; background: #fff }`;

const wanted = process.argv.slice(2);
/**
 * Without arguments all forms are taken. The order is that of `formPages`, whatever the order of
 * the arguments.
 */
const pages = formPages.filter((src) => !wanted.length || wanted.includes(src));
mkdirSync(target, { recursive: true });
const context = await openPrinter();
for (const filling of Object.keys(fillings) as (keyof typeof fillings)[]) {
  const figures: string[] = [];
  // One form after the other, so that only the variants of a single form have pages open at the
  // same time.
  for (const src of pages) figures.push(await printed(context, src, filling));
  const page = await context.newPage();
  // The width decides how many forms fit side by side before they wrap; the height is only a
  // minimum, as the screenshot takes the full page.
  await page.setViewportSize({ width: 3840, height: 800 });
  await page.setContent(`<style>${style}</style>${figures.join("")}`);
  const path = join(target, `${filling}.png`);
  await page.screenshot({ path, fullPage: true });
  await page.close();
  console.log(path);
}
await context.browser()?.close();
