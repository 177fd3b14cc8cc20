/*
 * Bundles the price cases for a browser page, runs them there and compares each result with its
 * expectation in the test process.
 */
import { join } from "node:path";
import type { Browser } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { bundleForPage, openBrowser, openContext } from "../test/browser.ts";
import type { Outcome } from "./price-rules.cases.ts";

let browser: Browser;
beforeAll(async () => {
  browser = await openBrowser();
});
afterAll(() => browser?.close());

it("gives the same prices in a page", async () => {
  const page = await (await openContext(browser)).newPage();
  // Comes before the script, so that code which reads the date on loading sees this day too.
  await page.clock.setFixedTime(new Date("2024-06-12T10:00:00"));
  const code = await bundleForPage(join(import.meta.dirname, "price-rules.cases.ts"), "cases");
  await page.addScriptTag({ content: code });
  const outcomes = (await page.evaluate("cases.runCases()")) as Outcome[];
  // An empty list would pass the loop below with nothing compared.
  expect(outcomes.length).toBeGreaterThan(0);
  for (const { name, expected, got } of outcomes) expect({ name, got }).toEqual({ name, got: expected });
});
