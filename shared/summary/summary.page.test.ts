/*
 * Runs two tables of cases as bundled script inside a real browser page and compares what each
 * case got there with what it expects. Both runs share one browser, opened before them and closed
 * after.
 */
import { fileURLToPath } from "node:url";
import type { Browser } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { bundleForPage, openBrowser, openContext } from "../../test/browser.ts";
import type { Outcome } from "./summary.cases.ts";

let browser: Browser;
beforeAll(async () => {
  browser = await openBrowser();
});
afterAll(() => browser?.close());

it.each(["../price-rules.cases.ts", "./summary.cases.ts"])("gives the same in a page: %s", async (cases) => {
  const page = await (await openContext(browser)).newPage();
  // Fixed before the script is added, because the summary cases make their records with the clock
  // while they load.
  await page.clock.setFixedTime(new Date("2024-06-12T10:00:00"));
  const code = await bundleForPage(fileURLToPath(new URL(cases, import.meta.url)), "cases");
  await page.addScriptTag({ content: code });
  const outcomes = (await page.evaluate("cases.runCases()")) as Outcome[];
  // With an empty list the loop below would pass without comparing anything.
  expect(outcomes.length).toBeGreaterThan(0);
  for (const { name, expected, got } of outcomes) expect({ name, got }).toEqual({ name, got: expected });
});
