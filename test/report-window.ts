/** A report page in a window of its own, and what stands where on its paper. */
import { execFileSync, spawnSync } from "node:child_process";
import type { BrowserContext, Page } from "playwright-core";
import { buildReportPage, formPages } from "../client/reports/pages.config.ts";
import type { PrintJob } from "../shared/types/print.ts";
import { openBrowser, openContext } from "./browser.ts";

export { formPages };

/** Millimetres from the paper's left and upper edge. */
export interface Word {
  page: number;
  text: string;
  left: number;
  top: number;
  right: number;
  bottom: number;
}

const MM = 25.4 / 72;

/** Needs Debian's poppler-utils. */
export function wordsOf(pdf: Buffer): { pages: { width: number; height: number }[]; words: Word[] } {
  const xml = execFileSync("pdftotext", ["-bbox", "-", "-"], {
    input: new Uint8Array(pdf),
    encoding: "utf8",
  });
  const pages: { width: number; height: number }[] = [];
  const words: Word[] = [];
  const numbers = (text: string) =>
    [...text.matchAll(/="([\d.-]+)"/g)].map(([, value]) => Number(value) * MM);
  for (const [, page, word, text = ""] of xml.matchAll(/<page( [^>]*)>|<word( [^>]*)>(.*?)<\/word>/g)) {
    if (page) {
      const [width = 0, height = 0] = numbers(page);
      pages.push({ width, height });
    }
    if (!word) continue;
    const [left = 0, top = 0, right = 0, bottom = 0] = numbers(word);
    const plain = text
      .replace(/&lt;/g, "<")
      .replace(/&gt;/g, ">")
      .replace(/&quot;/g, '"')
      .replace(/&amp;/g, "&");
    words.push({ page: pages.length, text: plain, left, top, right, bottom });
  }
  return { pages, words };
}

/** A browser of its own: `context.browser()?.close()` ends it. */
export const openPrinter = async (): Promise<BrowserContext> => openContext(await openBrowser());

const scripts = new Map<string, Promise<string>>();

/** Made once, however often it is opened. */
export function reportScript(src: string, entry?: string): Promise<string> {
  const script = scripts.get(src) ?? buildReportPage(src, entry);
  scripts.set(src, script);
  return script;
}

/** Opens report pages as the main window does, with a job that is whole before the page's script runs. */
export async function openReport(context: BrowserContext, job: PrintJob, entry?: string): Promise<Page> {
  const { src } = job;
  const page = await context.newPage();
  const data = JSON.stringify(job).replaceAll("<", "\\u003c");
  await page.setContent(
    `<!doctype html><html lang="sk"><body><div class="spinner"></div>
    <script>var qzprint = ${data};</script><script>${await reportScript(src, entry)}</script>`,
  );
  return page;
}

/** A list as it comes onto paper: the window lays out a row some time after it has come into sight. */
export async function textOfList(page: Page): Promise<string> {
  await page.emulateMedia({ media: "print" });
  const text = await page.locator(".list").innerText();
  await page.emulateMedia({ media: null });
  return text.replace(/\s+/g, " ").trim();
}

/** All parts at once, whatever other paper they need. */
export async function toPdf(page: Page): Promise<Buffer> {
  await page.evaluate(() => {
    for (const separator of document.querySelectorAll(".__print_wait")) separator.remove();
  });
  return page.pdf({ preferCSSPageSize: true });
}

/** What a scanner reads from each printed page. Needs Debian's zbar-tools, too. */
export function scannedCodes(pdf: Buffer): string[][] {
  return wordsOf(pdf).pages.map((_, index) => {
    const page = String(index + 1);
    const picture = execFileSync("pdftoppm", ["-r", "300", "-gray", "-f", page, "-l", page], {
      input: new Uint8Array(pdf),
      maxBuffer: 1 << 28,
    });
    const { stdout } = spawnSync("zbarimg", ["-q", "--raw", "-"], {
      input: new Uint8Array(picture),
      encoding: "utf8",
    });
    return stdout.split("\n").filter(Boolean);
  });
}

/** Where the text begins, each time that it is printed. It stands on one line, whatever gaps lie between its letters. */
export function placesOf(words: readonly Word[], text: string): Word[] {
  const wanted = text.replaceAll(" ", "");
  return words.filter((start) => {
    if (!wanted.startsWith(start.text)) return false;
    const behind = words
      .filter(
        ({ page, left, top }) => page === start.page && left >= start.left && Math.abs(top - start.top) < 0.7,
      )
      .sort((a, b) => a.left - b.left);
    let read = "";
    for (const word of behind) {
      read += word.text;
      if (read.length >= wanted.length || !wanted.startsWith(read)) break;
    }
    return read === wanted;
  });
}
