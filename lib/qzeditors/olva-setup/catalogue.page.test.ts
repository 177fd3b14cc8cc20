import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { bundleForPage, openBrowser, openContext } from "../../../test/browser.ts";

let browser: Browser;
let page: Page;
let bundle: string;
declare const catalogue: typeof import("./filled-record.cases.ts");

beforeAll(async () => {
  [bundle, browser] = await Promise.all([
    bundleForPage(`${import.meta.dirname}/filled-record.cases.ts`, "catalogue"),
    openBrowser(),
  ]);
  page = await (await openContext(browser)).newPage();
  await page.addScriptTag({ content: bundle });
});
afterAll(() => browser?.close());

it("keeps two filled sections of every kind through record HTML, with typed values", async () => {
  const [before, after] = await page.evaluate(() => catalogue.thereAndBack(catalogue.getOlvaSections()));
  expect(Object.keys(before)).toHaveLength(85);
  expect(after).toEqual(before);
  // Codes stay texts, measured values become numbers.
  expect(before["vd"]![0]!.value["id"]!.props).toMatchObject({ id: "00", propDpl: 1.25 });
});

it("renders the same in a page and in a worker, but for what needs measuring", async () => {
  const inPage = await page.evaluate(() => catalogue.renderAll());
  const inWorker = await page.evaluate<string[], string>(
    (code) =>
      new Promise((resolve, reject) => {
        const worker = new Worker(URL.createObjectURL(new Blob([code], { type: "text/javascript" })));
        worker.onmessage = ({ data }) => resolve(data);
        worker.onerror = ({ message }) => reject(new Error(message));
      }),
    `${bundle};postMessage(catalogue.renderAll())`,
  );
  const measured =
    / title="[^"]*"(?= style="width: \d+ch)| style="width: \d+ch(?:; overflow: visible)?"| truncate(?=")/g;
  expect(inPage.join()).toMatch(measured);
  expect(inWorker.join()).not.toContain("truncate");
  expect(inPage.map((html) => html.replace(measured, ""))).toEqual(inWorker);
});
