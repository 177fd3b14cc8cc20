/*
 * Drives the built interface in a real browser against a server process of its own. The tests
 * share one server, one browser context and mostly one page, and they depend on their order: the
 * first login serves the tests up to logout, and the agreement test starts from the login page
 * that logout leaves. Two tests restart the server on the same port and data folder. The last one
 * takes a role away in the practice's file, which is why nothing may follow it that needs that
 * role.
 */
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Browser, BrowserContext, Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { leaveDocument, openBrowser, openContext } from "../../test/browser.ts";
import { installDesktop } from "../../test/desktop.ts";
import { freePort } from "../../test/server.ts";
import { type ServerProcess, startServerProcess } from "../../test/server-process.ts";
import { exposeModules, serveSources } from "../../test/ui-sources.ts";

// biome-ignore lint/suspicious/noExplicitAny: exports of several modules of the page
type Ui = { [name: string]: any };

/** A server that comes back stands at the same address. */
let port: number;
/**
 * Tests that restart the server assign the new process here, so that the clean-up removes the one
 * that runs last.
 */
let server: ServerProcess;
let browser: Browser;
let context: BrowserContext;
let page: Page;
/**
 * Uncaught errors of the windows opened by `openWindow`. The list is never emptied, so a check for
 * [] also covers the tests before it.
 */
const faults: string[] = [];

/**
 * The listener is attached before the address is opened; errors thrown while the page loads would
 * be missed otherwise.
 */
async function openWindow(url: string): Promise<Page> {
  const opened = await context.newPage();
  opened.on("pageerror", (error) => faults.push(error.message));
  await opened.goto(url);
  return opened;
}

/**
 * Doesn't wait for the outcome, since some callers expect a refusal. Those who expect success go
 * on with `isConnected`.
 */
async function logIn(window: Page, userName: string, password = "heslo"): Promise<void> {
  await window.getByLabel("Meno").fill(userName);
  await window.getByLabel("Heslo").fill(password);
  await window.keyboard.press("Enter");
}
const isConnected = (window: Page) => window.locator(".top-bar.topBarNormal").waitFor();

beforeAll(async () => {
  // Chosen here and not by the server, because a restarted one has to listen where the open
  // windows look for it.
  port = await freePort();
  // Subscribed to the message HELLO, which a later test sends to see which window gets the answer.
  const ozvena = { subscribeTo: { HELLO: null }, data: ["text"] };
  const starting = startServerProcess({ plugins: { ozvena }, settings: { port } });
  [server, browser] = await Promise.all([starting, openBrowser()]);
  context = await openContext(browser);
  page = await openWindow(server.url);
});
afterAll(async () => {
  // If the set-up failed, either may be undefined, and the clean-up must not hide the first error
  // behind another.
  await browser?.close();
  await server?.remove();
});

describe("a day at the desk", () => {
  it("begins with a login that a wrong password does not pass", async () => {
    await logIn(page, "sestra", "zle");
    await page.getByText("Nesprávne meno alebo heslo.").waitFor();
    // An account made by the administrator has the right password but no role yet, so its login
    // has to fail with a different message than the wrong password did.
    const admin = await server.openWindow("admin");
    await admin.call("POST", "/accounts", { username: "nova", email: "nova@example.com", password: "heslo" });
    await logIn(page, "nova");
    await page.getByText("Toto konto nemá v žiadnej ambulancii rolu.").waitFor();
    await page.getByText("Iný server…").click();
    await page.keyboard.press("Escape");
    // Once the choice of a server is closed, typing has to land in the password field, and the
    // question mark has to arrive there as a character. The field may still hold the earlier
    // password, hence `toContain`.
    await page.keyboard.type("?");
    expect(await page.getByLabel("Heslo").inputValue()).toContain("?");
    await logIn(page, "sestra");
    await isConnected(page);
  });

  it("finds the fields of the login where they were when another server shows up", async () => {
    const login = await context.newPage();
    // Installed before the page is opened, so that the page already finds the desktop when it
    // starts.
    const host = await installDesktop(login);
    await login.goto(server.url);
    await login.getByText("Iný server…").waitFor();
    const places = () => Promise.all(["Meno", "Heslo"].map((name) => login.getByLabel(name).boundingBox()));
    // Taken while only the link to another server is shown. The list that replaces or joins it
    // must not shift the fields under somebody's hands.
    const before = await places();
    await host.say("hx-discovery", { online: true, id: "http://192.168.1.9:3000/", text: "Skúšobný" });
    await login.getByRole("combobox").waitFor();
    expect(await places()).toEqual(before);
    await login.close();
  });

  it("soon has all parts of the interface: a newer server may have them no more", async () => {
    // Read from the build output, so the interface must have been built before this test runs.
    const scripts = readdirSync("dist/ui/assets").filter((name) => name.endsWith(".js"));
    // Names of built scripts that the page has not requested so far. It is polled, because the
    // shell starts loading ahead only a second after its first page.
    const missing = async () => {
      const loaded = await page.evaluate(() =>
        performance.getEntriesByType("resource").map(({ name }) => name),
      );
      const left = scripts.filter((name) => !loaded.some((address) => address.endsWith(name)));
      // Cuts off the hash of the build, which changes with the content: "hello-AbC12_x9.js"
      // becomes "hello".
      return left.map((name) => name.replace(/-[\w-]{8}\.js$/, "")).sort();
    };
    // The statistics are a page of their own; a tour and encrypted files are rarely asked for.
    await expect.poll(missing).toEqual(["dashboard", "hello", "open-pgp", "openpgp-worker"]);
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
    // With the dialog open, F7 must not lead to the waiting room behind it. The heading checked at
    // the end would show that it did.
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
    // Compared with the earlier title and not with a fixed text, so the test only asks that the
    // second choice is another identity.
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
  // Logout has to end the session itself: if only the view had changed, the reload would bring the
  // user back in.
  await page.reload();
  await page.getByLabel("Heslo").waitFor();
  expect(faults).toEqual([]);
});

it("asks for an agreement before login, however late the server says what has to be read", async () => {
  const podmienky = { v: 1, level: 2, summary: "Nové podmienky", content: "Text podmienok" };
  // Each greeting request takes the first entry: the news put into the answer, and how many
  // milliseconds it is held back. With the queue empty, there are no news and no delay.
  const answers: [news: object, delay: number][] = [];
  await page.route(/\/hello\?/, async (route) => {
    const [news, delay] = answers.shift() ?? [{}, 0];
    // The real answer is kept except for its news, so the rest of the login works as usual.
    const greeting = await (await route.fetch()).json();
    await new Promise((resolve) => setTimeout(resolve, delay));
    await route.fulfill({ json: { ...greeting, news } });
  });
  const agreement = page.getByRole("button", { name: podmienky.summary });
  // The password goes first, so that Enter can follow the name at once, while the answer about
  // that name is still held back for 1500 ms.
  await page.getByLabel("Heslo").fill("heslo");
  answers.push([{ podmienky }, 1500]);
  await page.getByLabel("Meno").fill("doktor");
  await page.keyboard.press("Enter");
  await agreement.waitFor();

  // An answer about another name comes last.
  answers.push([{}, 1500], [{ podmienky }, 0]);
  await page.getByLabel("Meno").fill("nikto");
  await page.keyboard.press("Tab");
  await page.getByLabel("Meno").fill("doktor");
  await page.keyboard.press("Tab");
  // Longer than the 1500 ms, so the late answer has certainly had its chance to do damage before
  // the agreement is clicked.
  await page.waitForTimeout(2000);
  await agreement.click();
  await page.getByRole("button", { name: "Súhlasím" }).click();
  // From here on greetings come from the server unchanged.
  await page.unrouteAll();
  await page.keyboard.press("Enter");
  await isConnected(page);
});

// Until the pages stand that do it, these tests edit and ask through the page's own modules.
describe("two windows", () => {
  let sources: Awaited<ReturnType<typeof serveSources>>;
  let window: Page;

  // Exports are exposed only after the connection stands. They gather in one global `ui`, from
  // which the tests take action creators, selectors and models by name.
  async function openWorkplace(userName: string): Promise<Page> {
    const opened = await openWindow(sources.url);
    await logIn(opened, userName);
    await isConnected(opened);
    await exposeModules(opened, [
      "/features/store-adaptor.ts",
      "/models/index.ts",
      "/reducers/app.ts",
      "/reducers/current-user.ts",
      "/reducers/patient.ts",
      "/reducers/stack.ts",
      "/reducers/redux-store-changes.ts",
      "/sagas/apis/hx-patient.ts",
    ]);
    return opened;
  }
  // Functions can't be passed into the page, so the creator goes by its name and is looked up
  // there; the payload has to be serializable.
  const dispatch = (opened: Page, creator: string, payload?: unknown) =>
    opened.evaluate(
      ([name, data]) => {
        const { ui } = globalThis as unknown as { ui: Ui };
        ui["Store"].instance.dispatch(ui[name as string](data));
      },
      [creator, payload],
    );

  beforeAll(async () => {
    sources = await serveSources(server.url);
    window = await openWorkplace("sestra");
  });
  afterAll(() => sources?.close());

  it("see one waiting room, and each its own answers, also under another identity", async () => {
    const other = await openWorkplace("doktor");
    // Three steps bring the patient to the server without waiting: the change itself, the forced
    // save that skips the pause of a second, and the processing of what is queued.
    await dispatch(window, "redStackAddPatient", { query: "@pacient kod=1", person: { lastName: "Prvý" } });
    await dispatch(window, "sagaStackForceSave");
    await dispatch(window, "sagaStoreForceProcessing");
    // The other window has dispatched nothing, so its count can reach 1 only through the server.
    await other.waitForFunction(() => {
      const { ui } = globalThis as unknown as { ui: Ui };
      return ui["selPatientsCount"](ui["Store"].instance.getState()) === 1;
    });

    await window.keyboard.press("Alt+i");
    await window.keyboard.press("2");
    await dispatch(window, "sagaRealtimeMessageSend", { msg: "HELLO", data: { text: "ahoj" } });
    for (const opened of [window, other]) await opened.keyboard.press("F7");
    // Waiting for the answer in the window that asked comes first. Counting at once in the other
    // one would find nothing even if the answer were on its way to both.
    await window.locator(".messages").getByText("ahoj ahoj").waitFor();
    expect(await other.locator(".messages").getByText("ahoj ahoj").count()).toBe(0);
    await other.close();
  });

  it("stay where they are when a link in a message is followed", async () => {
    const before = window.url();
    // Frames in a window behind another one take no clicks.
    await window.bringToFront();
    await window.evaluate(() => {
      const { qzDispatchUiMessage } = globalThis as unknown as Ui;
      qzDispatchUiMessage({
        id: "odkaz",
        text: "chyba",
        html: '<p>Služba <a href="stav.html">nefunguje</a></p>',
      });
    });
    await window.locator(".messages").getByText("chyba", { exact: true }).dblclick();
    // The wait begins before the click, or a page that opens quickly could be missed.
    const opened = context.waitForEvent("page");
    await window.frameLocator("[role=dialog] iframe").getByRole("link").click();
    // It stays open: closing a page that is only beginning to load can take for ever.
    await opened;
    expect(window.url()).toBe(before);
    await window.bringToFront();
    await leaveDocument(window);
  });

  it("keep what is typed while the server is away, say so, and save it once when it is back", async () => {
    // Beside the waiting room the messages can be read.
    await window.keyboard.press("F7");
    await window.locator(".page-stack").waitFor();
    // Creates a patient, loads him into the store as the current one, and opens a new record for
    // him in the editor's model. The key is read after `redPrepareNewHr`, since that action
    // switches to the new record. The id goes back to the test, which later asks the server about
    // it.
    const patientId = await window.evaluate(async () => {
      const { Store, sessionDataModel, ...ui } = (globalThis as unknown as { ui: Ui }).ui;
      const { id } = await ui["hxPostPatient"]({
        code: "7602161234",
        firstName: "Ján",
        lastName: "Skúšobný",
      });
      const { patient, sessions, reportings } = await ui["hxFetchPatient"](id);
      Store.instance.dispatch(ui["redSwitchCurrentPatient"]({ patientId: id }));
      Store.instance.dispatch(ui["redUpsertPatient"]({ id, data: patient, sessions, reportings }));
      Store.instance.dispatch(ui["redPrepareNewHr"]({ switch: true }));
      const state = Store.instance.getState();
      const key = ui["selCurrentPatientSessionId"](state);
      sessionDataModel.pullFromStore(ui["selSession"](state, id, key), id, key);
      return id as string;
    });
    await server.kill();
    // Only when the window itself has noticed the outage is anything written; an earlier edit
    // might still be tried on the old connection.
    await window.locator(".top-bar.topBarCritical").waitFor();
    await window.evaluate(() => {
      const { sessionDataModel } = (globalThis as unknown as { ui: Ui }).ui;
      sessionDataModel.summary = "písané počas výpadku";
      sessionDataModel.signalPushModelToHX(true);
    });
    const lost = window.locator(".messages").getByText("spojenie so serverom prerušené...");
    await lost.waitFor();

    // The same folder keeps the patient, the same port lets the window reconnect by itself.
    server = await startServerProcess({ root: server.root, settings: { port } });
    await isConnected(window);
    await lost.waitFor({ state: "detached" });
    const { call } = await server.openWindow("doktor");
    // An array in `toMatchObject` must also agree in length, so a record saved twice fails here.
    expect(await call("GET", `/patients/${patientId}/hrs`)).toMatchObject([
      { summary: "písané počas výpadku" },
    ]);
    expect(faults).toEqual([]);
  });
});

it("tells somebody who has lost his last role why his window can't go on", async () => {
  const nurse = await openWindow(server.url);
  await logIn(nurse, "sestra");
  await isConnected(nurse);
  // Stopped before the file is changed, so that the server reads the new roles when it starts.
  await server.stop();
  const file = join(server.root, "config-pzs/P90001020101.json");
  const { accounts, ...practice } = JSON.parse(readFileSync(file, "utf8"));
  // `JSON.stringify` leaves out keys whose value is undefined, so the nurse's entry disappears
  // while the other accounts stay.
  writeFileSync(file, JSON.stringify({ ...practice, accounts: { ...accounts, sestra: undefined } }));
  server = await startServerProcess({ root: server.root, settings: { port } });

  // The window that stayed open asks its user to log in again. The password is still right, so
  // what is refused is the missing role.
  const password = nurse.getByLabel("Heslo používateľa sestra");
  await password.fill("heslo");
  await nurse.keyboard.press("Enter");
  await nurse.getByRole("alert").getByText("Toto konto nemá v žiadnej ambulancii rolu.").waitFor();
  // Logging out is the way out of a dialog that can't succeed any more.
  await nurse.getByRole("button", { name: "Odhlásiť" }).click();
  await nurse.getByLabel("Meno").waitFor();
});
