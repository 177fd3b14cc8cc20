import type { Browser, BrowserContext, Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { openBrowser, openContext } from "../../test/browser.ts";
import { freePort, startServer, type TestServer } from "../../test/server.ts";
import { exposeModules, serveSources } from "../../test/ui-sources.ts";

// biome-ignore lint/suspicious/noExplicitAny: exports of several modules of the page
type Ui = { [name: string]: any };

/** A server that comes back stands at the same address. */
let port: number;
let server: TestServer;
let browser: Browser;
let context: BrowserContext;
let page: Page;
const faults: string[] = [];

async function openWindow(url: string): Promise<Page> {
  const opened = await context.newPage();
  opened.on("pageerror", (error) => faults.push(error.message));
  await opened.goto(url);
  return opened;
}

async function logIn(window: Page, userName: string, password = "heslo"): Promise<void> {
  await window.getByLabel("Meno").fill(userName);
  await window.getByLabel("Heslo").fill(password);
  await window.keyboard.press("Enter");
}
const isConnected = (window: Page) => window.locator(".top-bar.topBarNormal").waitFor();

beforeAll(async () => {
  port = await freePort();
  [server, browser] = await Promise.all([startServer({ demo: true, settings: { port } }), openBrowser()]);
  context = await openContext(browser);
  page = await openWindow(server.url);
});
afterAll(async () => {
  await browser?.close();
  await server?.remove();
});

describe("a day at the desk", () => {
  it("begins with a login that a wrong password does not pass", async () => {
    await logIn(page, "sestra", "zle");
    await page.getByText("Nesprávne meno alebo heslo.").waitFor();
    await logIn(page, "sestra");
    await isConnected(page);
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

describe("when the server goes away", () => {
  it("keeps what is typed, says so, and saves it once when the server is back", async () => {
    const sources = await serveSources(server.url);
    const window = await openWindow(sources.url);
    await logIn(window, "doktor");
    await isConnected(window);

    // Until the patient card stands, the test edits through the form model as a form does.
    await exposeModules(window, [
      "/sagas/apis/hx-patient.ts",
      "/features/store-adaptor.ts",
      "/reducers/patient.ts",
      "/models/index.ts",
    ]);
    const patientId = await window.evaluate(async () => {
      const { Store, sessionDataModel, ...ui } = (globalThis as unknown as { ui: Ui }).ui;
      const { id } = await ui.hxPostPatient({ code: "7602161234", firstName: "Ján", lastName: "Skúšobný" });
      const { patient, sessions, reportings } = await ui.hxFetchPatient(id);
      Store.instance.dispatch(ui.redSwitchCurrentPatient({ patientId: id }));
      Store.instance.dispatch(ui.redUpsertPatient({ id, data: patient, sessions, reportings }));
      Store.instance.dispatch(ui.redPrepareNewHr({ switch: true }));
      const state = Store.instance.getState();
      const key = ui.selCurrentPatientSessionId(state);
      sessionDataModel.pullFromStore(ui.selSession(state, id, key), id, key);
      return id as string;
    });
    await server.stop("SIGKILL");
    await window.locator(".top-bar.topBarCritical").waitFor();
    await window.evaluate(() => {
      const { sessionDataModel } = (globalThis as unknown as { ui: Ui }).ui;
      sessionDataModel.summary = "písané počas výpadku";
      sessionDataModel.signalPushModelToHX(true);
    });
    await window.getByText("spojenie so serverom prerušené...").waitFor();

    server = await startServer({ root: server.root, settings: { port } });
    await isConnected(window);
    await window.getByText("spojenie so serverom prerušené...").waitFor({ state: "detached" });
    const { id: token } = await server.login("doktor");
    const answer = await fetch(`${server.url}/api/patients/${patientId}/hrs`, {
      headers: { authorization: token },
    });
    expect(await answer.json()).toMatchObject([{ summary: "písané počas výpadku" }]);
    await window.close();
    await sources.close();
  });
});
