/** The grid viewer with small tables: what it shows, and whom it opens in the main window. */
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import type { BrowserContext, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import { copiedBy } from "../../../test/keyboard.ts";
import { openPrinter, openReport } from "../../../test/report-window.ts";

/**
 * Drives the viewer in a browser against a small local HTTP server that stands for the data
 * server. The setup plants a false opener in the pages, whose calls travel through the exposed
 * function ask into the array asked, while the texts of dialogs gather in alerts. Both arrays are
 * emptied before each test, so a test sees just its own calls. The tests open a page with a job,
 * press keys or click, and compare what is shown and what was asked.
 */
let context: BrowserContext;
let server: Server;
let baseUrl: string;
const asked: unknown[][] = [];
const alerts: string[] = [];

/**
 * The given values are spread last, so they override the defaults yet leave RČ and Meno as the
 * first two columns.
 */
const row = (values: object) => ({ RČ: "8155031234", Meno: "Eva", ...values });
/**
 * The row count shown in the list comes from here and not from the tables, which is why FOB claims
 * 2 rows and delivers 50,000.
 */
const sheets = ["Preventívky", "FOB"].map((id) => ({
  id,
  label: id,
  rowCount: 2,
  filepath: "/data/olva.xlsx",
  ts: "2020-03-05T13:05:00.000Z",
  def: { label: id },
}));
/**
 * The second row has no birth number, other key order, a date without milliseconds and a name that
 * looks like a number. The first test expects that date and that name to stay as written, while
 * 0.1 + 0.2 is shown as 0,3.
 */
const tables: { [sheet: string]: object[] } = {
  Preventívky: [
    row({ Termín: "2020-03-05T00:00:00.000Z", Vek: 45.5, Email: "eva@priklad.sk" }),
    { Email: "jan@priklad.sk", Vek: 0.1 + 0.2, Termín: "2020-03-05T00:00:00Z", Meno: "12.5" },
  ],
  FOB: Array.from({ length: 50_000 }, (_, place) => row({ Meno: `Eva ${place + 1}` })),
};

/**
 * While it is true, a request for a sheet is refused even with a valid token; the list of sheets
 * is still given.
 */
let isBusy = false;
/** Answers as the data server does, but only to whoever has logged in. */
function answer(path: string, query: URLSearchParams): object {
  if (path === "/api/dashboard/list-grids") return sheets;
  const sheet = query.get("sheet") ?? "";
  const data = tables[sheet];
  if (isBusy) return { error: { message: "server je zaneprázdnený" } };
  if (!data) return { error: { message: `V súbore nie je hárok '${sheet}'` } };
  // The set keeps the order in which names are first met. For Preventívky that is RČ, Meno,
  // Termín, Vek, Email, and the second row adds nothing to it.
  const names = [...new Set(data.slice(0, 2).flatMap((one) => Object.keys(one)))];
  return { currentSheet: sheet, sheets, data: { data, schema: names.map((name) => ({ name })) } };
}

beforeAll(async () => {
  server = createServer((request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? "", "http://server");
    const headers = { "access-control-allow-origin": "*", "access-control-allow-headers": "authorization" };
    // The authorization header makes the browser send a preflight request first, and that one
    // carries no token, so it has to be answered before the token is checked.
    if (request.method === "OPTIONS") return response.writeHead(204, headers).end();
    const body =
      request.headers.authorization === "token"
        ? answer(pathname, searchParams)
        : { error: { message: "neprihlásený" } };
    response.writeHead("error" in body ? 401 : 200, headers).end(JSON.stringify(body));
  });
  // Port 0 lets the system pick a free port, so the address can be put together only once the
  // server listens.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  baseUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}/api`;

  context = await openPrinter();
  // With a listener in place a dialog stays open until it is handled, and an open alert would hold
  // up the page and the test.
  context.on("dialog", (dialog) => {
    alerts.push(dialog.message());
    void dialog.accept();
  });
  // The exposed function and the init script take effect in pages as they load, so both are set up
  // before the first test opens one.
  await context.exposeFunction("ask", (call: unknown[]) => asked.push(call));
  await context.addInitScript(() => {
    const { ask } = globalThis as unknown as { ask(call: unknown[]): void };
    // Each false function passes its own name as the first member of the call, so an entry in
    // asked reads like ["qzOpenDocById", "h1", "demographics"].
    const main = ["qzOpenDocById", "qzDispatchSearch"].map((name) => [
      name,
      (...args: unknown[]) => ask([name, ...args]),
    ]);
    const templates = [{ id: "v1", doc: { _id: "v1", title: "Žiadosť <b>" } }];
    const qzGetTemplates = async (tags: unknown) => (String(tags) === "pacient-poziadavka" ? templates : []);
    // A page without an address has none.
    const kept: { [key: string]: string } = {};
    Object.defineProperty(window, "localStorage", {
      value: {
        getItem: (key: string) => kept[key],
        setItem: (key: string, value: string) => {
          kept[key] = value;
        },
      },
    });
    Object.defineProperty(window, "opener", {
      value: { ...Object.fromEntries(main), qzGetTemplates, focus: () => {} },
    });
  });
});
beforeEach(() => {
  // Setting the length empties the arrays in place, so the callbacks from the setup keep pushing
  // into the same ones.
  asked.length = alerts.length = 0;
});
afterAll(async () => {
  // The optional calls keep a failed setup from causing a second error here, when the server or
  // the context was never assigned.
  server?.close();
  await context?.browser()?.close();
});

async function open(job: object): Promise<Page> {
  const page = await openReport(context, { src: "grid-view", ...job });
  return page;
}
const press = async (page: Page, ...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};
const rows = (page: Page) => page.locator(".grid-row").allInnerTexts();
const inline = (def: object, ...data: object[]) => open({ grid: { data, def } });
const menu = (page: Page) => page.locator(".grid-menu button").allInnerTexts();

it("the practice's overviews are leafed through and lead to a patient, by keyboard alone", async () => {
  const page = await open({ api: "hx", data: { baseUrl, accessToken: "token" } });
  await page.locator("#sheets:focus").waitFor();
  // The hour is left open between 10 and 19 because 13:05 UTC is shown in the time zone of the
  // machine that runs the test.
  expect(await page.locator("#sheets option").allInnerTexts()).toEqual([
    "",
    expect.stringMatching(/^olva\.xlsx - Preventívky \(2 riadkov, 5\.3\.2020 1\d:05\)$/),
    expect.stringMatching(/^olva\.xlsx - FOB/),
  ]);
  expect(await page.locator("#invitation").isVisible()).toBe(true);
  await press(page, "ArrowDown", "Enter");
  await page.locator(".grid:focus").waitFor();
  expect(await page.locator("h1").innerText()).toBe("Preventívky");
  expect(await page.locator("#invitation").isVisible()).toBe(false);
  expect(await rows(page)).toEqual([
    "1\n8155031234\nEva\n5.3.2020\n45,5\neva@priklad.sk",
    "2\n12.5\n2020-03-05T00:00:00Z\n0,3\njan@priklad.sk",
  ]);

  // The definition of this sheet names no default action, so Enter on a row must ask for nothing.
  await press(page, "Enter");
  expect(asked).toEqual([]);
  await press(page, "Shift+F10");
  expect(await menu(page)).toEqual(["Editácia údajov pacienta", "Vytvoriť nový dekurz", "Otvoriť históriu"]);
  // The menu opens with its first entry active, so two steps down reach the third, the history.
  await press(page, "ArrowDown", "ArrowDown", "Enter");
  await expect
    .poll(() => asked)
    .toEqual([["qzDispatchSearch", "8155031234", "open-history", false, false, false]]);
  // Without a birth number he is found by his address.
  await page.locator(".grid-row").nth(1).click({ button: "right" });
  await press(page, "Enter");
  await expect
    .poll(() => asked[1]?.slice(0, 3))
    .toEqual(["qzDispatchSearch", "@pacient email=jan@priklad.sk", "open-demographics"]);

  await page.locator("[data-format=csv]").click();
  expect(alerts).toEqual(["Export funguje len v desktopovej aplikácii."]);
  await page.locator("#sheets").focus();
  isBusy = true;
  await press(page, "ArrowDown", "Enter");
  await expect.poll(() => alerts.at(-1)).toBe("server je zaneprázdnený");
  isBusy = false;
  // The viewer forgets a sheet that failed just after it hides this notice. Pressed earlier, Enter
  // would find the sheet still marked as shown and would not load it again.
  await page.locator("#busy").waitFor({ state: "hidden" });
  await press(page, "Enter");
  await page.locator("h1", { hasText: "FOB" }).waitFor();
  await page.locator(".grid:focus").waitFor();
  await press(page, "End");
  expect((await rows(page)).at(-1)).toContain("Eva 50000");
  await page.locator("#sheets").focus();
  // No Enter follows, so the empty entry takes effect after the viewer's pause for arrow keys; the
  // next line waits for that.
  await press(page, "Home");
  await page.locator("#invitation:visible").waitFor();
  expect(await page.locator(".grid").isVisible()).toBe(false);
  await page.close();
});

it("copies each row as one line, with all digits of its codes", async () => {
  const page = await inline({}, { Kód: 8586000123457, Adresa: "Lipová 1\r\nZvolen" }, { Kód: 0.1 + 0.2 });
  const copied = await copiedBy(page, () => press(page, "Control+a", "Control+c"));
  // The line break inside the address becomes a space, and the missing address of the second row
  // still leaves its tab, so both lines have two cells.
  expect(copied).toBe("8586000123457\tLipová 1 Zvolen\n0,3\t");
  await page.close();
});

it("tells what the server refuses", async () => {
  // Without a token even the list is refused, so the viewer stops before it fills and reveals the
  // list of sheets.
  const page = await open({ data: { baseUrl } });
  await expect.poll(() => alerts).toEqual(["neprihlásený"]);
  expect(await page.locator("#sheets").isVisible()).toBe(false);
  await page.close();
});

it("a request of the waiting room becomes a new visit with its text, its link and a template", async () => {
  const def = {
    label: "Požiadavky",
    defaultAction: "createDekurz",
    rowToSectionsTransform: "ecasenkaRequest",
    templates: ["pacient-poziadavka"],
    sections: ["t", "link"],
    storeLastTemplate: "ecasenkaRequest",
    fields: { id: { hide: true }, text: { order: 0, label: "Žiada", align: "right" } },
  };
  // The id is hidden from the table but still serves as the reference of the link, and order 0
  // moves the text ahead of rc.
  const page = await inline(def, { id: 77, rc: "8155031234", text: "<Paralen> & voda" });
  await page.locator("#templates").waitFor();
  expect(await page.locator("#sheets").isVisible()).toBe(false);
  expect(await page.locator(".grid-head").innerText()).toBe("Žiada\nrc");
  expect(await page.locator(".grid-row span").nth(1).getAttribute("style")).toContain("right");
  const sections = {
    t: "rc: 8155031234\ntext: <Paralen> & voda",
    link: { label: "ecasenka", ref: "77" },
  };
  const visit = (more: object) => [
    "qzDispatchSearch",
    "8155031234",
    "open-session",
    false,
    "grid-view-patient",
    { sections, ...more },
  ];
  // Two quick presses must give one visit: a second call would take the place of asked[1], which
  // is compared further below.
  await press(page, "Enter", "Enter");
  await expect.poll(() => asked).toEqual([visit({})]);
  await page.locator("#templates").selectOption("v1");
  await page.locator(".grid-row").dblclick();
  await expect.poll(() => asked[1]).toEqual(visit({ template: { _id: "v1", title: "Žiadosť <b>" } }));
  await page.close();
});

// The cases follow the order in which a patient is looked up. The trimmed _idhr wins over _idp,
// either patient id wins over a birth number, and then a search by column follows. An empty rc
// finds nobody, so there is no menu and no call.
it.each([
  ["a known document", { _idp: "p1", _idhr: " h1 ", a: 1 }, ["qzOpenDocById", "h1", "demographics"]],
  ["a known patient", { _idp: "p1" }, ["qzOpenDocById", "p1", "demographics"]],
  ["a proposed birth number", { RČ: "530101/123", id_: "p1" }, ["qzOpenDocById", "p1", "demographics"]],
  ["a telephone", { Telefón: "0905" }, ["qzDispatchSearch", "@pacient tel=0905", "open-demographics"]],
  ["nobody", { Liek: "Paralen", rc: "" }, undefined],
])("a row with %s", async (_, data, call) => {
  const page = await inline({ rowHeaderNumbers: false, defaultAction: "openDemographics" }, data);
  expect(await page.locator(".grid-head").innerText()).not.toContain("_id");
  await press(page, "Shift+F10");
  expect((await menu(page)).length).toBe(call ? 3 : 0);
  // The menu has to be closed first, so that Enter reaches the row and runs its default action.
  if (call) await press(page, "Escape");
  await press(page, "Enter");
  await expect.poll(() => asked[0]?.slice(0, 3)).toEqual(call);
  await page.close();
});
