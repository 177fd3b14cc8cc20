/*
 * Checks in a real browser page what Node alone can't show: that the shared case tables give the
 * same results there, and that font shrinking follows the visible text. Modules are bundled and
 * injected as globals, then called by name through page.evaluate. Both tests share one page, and
 * the second replaces its content.
 */
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { bundleForPage, openBrowser, openContext } from "../test/browser.ts";
import { runVocabulary } from "./vocabulary.cases.ts";

let browser: Browser;
let page: Page;

beforeAll(async () => {
  browser = await openBrowser();
  page = await (await openContext(browser)).newPage();
});

// The browser is undefined if opening it failed; the optional call keeps that first error the only
// one.
afterAll(() => browser?.close());

it("gives in a page what it gives in Node", async () => {
  await page.addScriptTag({
    content: await bundleForPage(join(import.meta.dirname, "vocabulary.cases.ts"), "cases"),
  });
  const inPage = (await page.evaluate("cases.runVocabulary()")) as ReturnType<typeof runVocabulary>;
  const got = inPage.map(({ module, results }) => [module, results.map(({ title, got }) => [title, got])]);
  // The page is held against the wanted values, not against what Node got, so an error common to
  // both sides still fails.
  expect(got).toEqual(
    runVocabulary().map(({ module, results }) => [module, results.map(({ title, want }) => [title, want])]),
  );
});

it("shrinks long texts by what is seen of them", async () => {
  const chars = (n: number) => "a".repeat(n);
  // The expected class follows the highest position among the exceeded limits: 500 characters with
  // 700-550-450 exceed only the third, which gives 9.
  const boxes: [className: string, html: string, added: string][] = [
    ["fontAdjust-450-550-700 box", chars(450), ""],
    ["fontAdjust-450-550-700 box", chars(451), "smallerfont-11"],
    ["fontAdjust-450-550-700", chars(551), "smallerfont-10"],
    ["fontAdjust-450-550-700", chars(701), "smallerfont-9"],
    ["box fontAdjust-450-550-700", chars(701), ""],
    ["fontAdjust-100", chars(1000), "smallerfont-11"],
    ["fontAdjust-700-550-450", chars(500), "smallerfont-9"],
    ["fontAdjust", chars(1000), ""],
    // Hidden text, markup and the blanks of the source are not seen; line breaks are.
    ["fontAdjust-10", `${chars(5)}<i hidden>${chars(20)}</i>\n      <b></b>`, ""],
    ["fontAdjust-10", `${chars(5)}<br><br>${chars(4)}`, "smallerfont-11"],
  ];
  await page.setContent(boxes.map(([className, html]) => `<div class="${className}">${html}</div>`).join(""));
  await page.addScriptTag({
    content: await bundleForPage(join(import.meta.dirname, "formatter-helper.ts"), "formatter"),
  });
  // Called twice on purpose of the check: a second run must not add another class.
  await page.evaluate("formatter.adjustFontSize(); formatter.adjustFontSize()");
  const classes = await page.locator("body > div").evaluateAll((divs) => divs.map((div) => div.className));
  expect(classes).toEqual(boxes.map(([className, , added]) => `${className} ${added}`.trim()));
});
