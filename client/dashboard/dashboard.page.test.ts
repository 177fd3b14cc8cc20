/** The statistics page as the build has it, in front of a server whose numbers the test chooses. */
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { statisticsData } from "../../common/models/dashboard/data.ts";
import { openBrowser } from "../../test/browser.ts";
import { serveSources } from "../../test/ui-sources.ts";

let server: Server;
let sources: Awaited<ReturnType<typeof serveSources>>;
let browser: Browser;
let page: Page;
/** Nothing: the server fails. */
let data: object | undefined = statisticsData;

beforeAll(async () => {
  // The handler reads `data` at the time of each request, so a test changes the answer by
  // assigning to it before it opens the page. An empty object is truthy and gets a 200; undefined,
  // like an unknown address, gets a 500.
  server = createServer(({ url }, response) => {
    const isKnown = url === "/api/dashboard/data" && data;
    response.writeHead(isKnown ? 200 : 500).end(JSON.stringify(data ?? {}));
  });
  // Port 0 lets the system pick a free port. It is known once the server listens, so this has to
  // finish before the next line reads it.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  sources = await serveSources(`http://127.0.0.1:${(server.address() as AddressInfo).port}`);
  browser = await openBrowser();
  page = await browser.newPage();
});
// Runs even when the setup has failed halfway, hence the optional calls.
afterAll(async () => {
  await browser?.close();
  await sources?.close();
  server?.close();
});

const open = async (path = "") => {
  // Going from one hash to another within the same document would not load the page again, nor ask
  // the server for new numbers. The blank page in between forces a full load.
  await page.goto("about:blank");
  await page.goto(`${sources.url}dashboard.html${path}`);
};
const texts = () => page.locator("figure text").allTextContents();

it("shows each indicator between its bounds", async () => {
  await open();
  // Reading the texts does not wait for anything, so the fourth figure has to be there first.
  await page.locator("figure").nth(3).waitFor();
  expect((await texts()).map((text) => text.trim())).toEqual([
    ...["Návštevy", "návšt./pac.", "2.02", "2.80", "3.00"],
    ...["Lieky do 60r.", "EUR/pac.", "11.97", "16.03", "16.33"],
    ...["Lieky nad 60r.", "EUR/pac.", "40.86", "50.76", "47.39"],
    ...["SVLZ", "EUR/pac.", "4.41", "6.93", "6.98"],
  ]);
  const colours = await page
    .locator("figure path[stroke-width='14']")
    .evaluateAll((bands) => bands.map((band) => band.getAttribute("stroke")));
  // Three bands to a gauge, so these are the first two: red comes first where `breakDown` is set,
  // blue where it is not.
  expect(colours.slice(0, 6)).toEqual(["#ff4500", "#228b22", "#4488bb", "#4488bb", "#228b22", "#ff4500"]);

  // Listening starts before the key is pressed, or the download could come too early to be
  // noticed.
  const saving = page.waitForEvent("download");
  await page.locator("figure button").first().press("Enter");
  expect((await saving).suggestedFilename()).toBe("Návštevy.png");
});

it("leads to its pages, which the address names", async () => {
  await open();
  await page.getByRole("button", { name: "Ponuka" }).press("Enter");
  await page.getByRole("link", { name: "Informácie o OLVA" }).press("Enter");
  await page.getByText("Táto stránka sa pripravuje").waitFor();
  expect(await page.getByRole("navigation").count()).toBe(0);
  await open("#/index");
  await page.locator("figure").first().waitFor();
  await open("#/inde");
  await page.locator("figure").first().waitFor();
  expect(new URL(page.url()).hash).toBe("#/");
});

it("says when there is nothing to show, and has no needle without patients", async () => {
  const missing = page.getByText("Nie sú k dispozícii žiadne údaje");
  for (const nothing of [undefined, {}]) {
    data = nothing;
    await open();
    await missing.waitFor();
  }
  // With a `value` of 0 `gaugeOf` does not divide and gives no point, hence the dash and the
  // missing circle.
  data = { vszp: { kef: [{ ...statisticsData.vszp.kef[0], value: 0 }] } };
  await open();
  await page.locator("figure").waitFor();
  expect((await texts()).at(-1)).toBe("–");
  expect(await page.locator("figure circle").count()).toBe(0);
});
