import type { Browser, BrowserContext, Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { openBrowser, openContext } from "../../test/browser.ts";
import { startServer, type TestServer } from "../../test/server.ts";

let server: TestServer;
let browser: Browser;
let context: BrowserContext;
let page: Page;
const faults: string[] = [];

async function openWindow(): Promise<Page> {
  const opened = await context.newPage();
  opened.on("pageerror", (error) => faults.push(error.message));
  await opened.goto(server.url);
  return opened;
}

async function logIn(window: Page, password = "heslo"): Promise<void> {
  await window.getByLabel("Meno").fill("doktor");
  await window.getByLabel("Heslo").fill(password);
  await window.keyboard.press("Enter");
}

beforeAll(async () => {
  [server, browser] = await Promise.all([startServer({ demo: true }), openBrowser()]);
  context = await openContext(browser);
  page = await openWindow();
});
afterAll(async () => {
  await browser?.close();
  await server?.remove();
});

describe("a day at the desk", () => {
  it("begins with a login that a wrong password does not pass", async () => {
    await logIn(page, "zle");
    await page.getByText("Nesprávne meno alebo heslo.").waitFor();
    await logIn(page);
    await page.locator(".top-bar.topBarNormal").waitFor();
  });

  it("goes from page to page by keyboard", async () => {
    await page.keyboard.press("F7");
    await page.locator(".top-bar h1", { hasText: "Čakáreň" }).waitFor();
    await page.keyboard.press("Alt+o");
    await page.keyboard.press("Alt+k");
    await page.locator(".top-bar h1", { hasText: "Kalendár" }).waitFor();
    await page.keyboard.press("Alt+m");
    await page.keyboard.press("ArrowDown");
    await page.keyboard.press("Enter");
    await page.locator(".top-bar h1", { hasText: "Nastavenia" }).waitFor();
    await page.keyboard.press("Alt+Shift+n");
    await page.getByRole("dialog").waitFor();
    await page.keyboard.press("F7");
    await page.keyboard.press("Escape");
    await page.getByRole("dialog").waitFor({ state: "detached" });
    expect(await page.locator(".top-bar h1").textContent()).toBe("Nastavenia");
  });

  it("changes the identity, and remembers it", async () => {
    const avatar = page.getByLabel("Vybrať identitu");
    const before = await avatar.getAttribute("title");
    await page.keyboard.press("Alt+i");
    await page.keyboard.press("2");
    await expect.poll(() => avatar.getAttribute("title")).not.toBe(before);
    const after = await avatar.getAttribute("title");
    await page.reload();
    await expect.poll(() => avatar.getAttribute("title")).toBe(after);
  });
});

it("ends at logout: a reload shows the login page", async () => {
  await page.keyboard.press("Alt+m");
  await page.getByRole("button", { name: "Odhlásiť" }).click();
  await page.getByLabel("Heslo").waitFor();
  await page.reload();
  await page.getByLabel("Heslo").waitFor();
  expect(faults).toEqual([]);
});
