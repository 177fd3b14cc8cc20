/*
 * Runs the bundled conversions inside a real browser page. The setup opens one browser and one
 * page and injects the bundle of index.ts under the global name data, which the callbacks given to
 * evaluate then use.
 */
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { bundleForPage, openBrowser } from "../../../test/browser.ts";
import { ATTRIBUTE_CASES, RECORD_HTML, recordContent } from "./read.cases.ts";

let browser: Browser;
let page: Page;
declare const data: typeof import("./index.ts");

beforeAll(async () => {
  browser = await openBrowser();
  page = await browser.newPage();
  await page.addScriptTag({ content: await bundleForPage(`${import.meta.dirname}/index.ts`, "data") });
});
afterAll(() => browser?.close());

it("reads record HTML in a page into typed record content", async () => {
  // Number builds the expected content because values come back typed in a page; data.test.ts
  // passes the identity for the same HTML.
  expect(await page.evaluate((html) => data.dekurzToJSON(html), RECORD_HTML)).toEqual(recordContent(Number));
});

it("types attribute values and writes them back as the same texts", async () => {
  const texts = ATTRIBUTE_CASES.map(({ text }) => text);
  const read = await page.evaluate(
    (all) =>
      all.map(
        (text) =>
          data.parseValue(`<div data-name="a" data-prop-a="${data.quoteattr(text)}"></div>`)["a"]!.props![
            "a"
          ],
      ),
    texts,
  );
  expect(read).toEqual(ATTRIBUTE_CASES.map((one) => one.page));
});

it("reads hostile markup without loading or running it", async () => {
  const requests: string[] = [];
  page.on("request", (request) => requests.push(request.url()));
  await page.evaluate(
    (html) => data.dekurzToJSON(html),
    '<section data-type="t"><div data-name="t"><img src="http://127.0.0.1:9/x.png" onerror="window.ran = 1"></div></section>',
  );
  // Loading an image and its error handler come after evaluate has returned, so an immediate check
  // would pass without proving anything.
  await page.waitForTimeout(100);
  expect(requests).toEqual([]);
  expect(await page.evaluate(() => "ran" in window)).toBe(false);
});
