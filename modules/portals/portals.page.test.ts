/** The portals as the doctor sees them: real windows of the desktop, and sites that behave as portals do. */
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, expect, it } from "vitest";
import { buildCast } from "../../demo/cast.ts";
import type { DesktopBridge, LaboratoryPortalTask } from "../../shared/types/desktop.ts";
import type { MainWindow } from "../../shared/types/print.ts";
import { content, section, vd } from "../../test/builders.ts";
import { type DesktopHost, startDesktop } from "../../test/desktop-host.ts";
import { logIn } from "../../test/login.ts";
import { type PortalSites, startPortalSites } from "../../test/portal-sites.ts";
import { type Screen, startScreen } from "../../test/screen.ts";
import { type ServerProcess, startServerProcess } from "../../test/server-process.ts";

declare const olvaDesktop: DesktopBridge;
declare const qzDispatchSearch: MainWindow["qzDispatchSearch"];

let sites: PortalSites;
let server: ServerProcess;
let screen: Screen;
let desktop: DesktopHost;
let main: Page;
/** Milan Breza's, with five diagnoses and a request to a laboratory. */
let visit: { patientId: string; id: string };

// The order matters: the server's settings and the browser's option both come from the sites, and
// the desktop needs the address of the server and the screen's environment. The doctor's settings
// and the visit are stored before the main window logs in.
beforeAll(async () => {
  sites = await startPortalSites();
  const settings = { qz: { installation: sites.installation } };
  [server, screen] = await Promise.all([startServerProcess({ settings }), startScreen()]);
  desktop = await startDesktop({
    env: screen.env,
    server: `${server.url}/`,
    browserOptions: [sites.browserOption],
  });
  main = await desktop.page(server.url);
  await prepareDoctor();
  await logIn(main);
});
// A start that failed half-way leaves some of these undefined, which `?.` passes over. The desktop
// stops before the screen and the server that it uses.
afterAll(async () => {
  await desktop?.stop();
  await Promise.all([screen?.stop(), server?.remove()]);
  sites.close();
});

/** Her login to AlphaLAB stands in her settings. */
async function prepareDoctor(): Promise<void> {
  const { user, call } = await server.openWindow("doktor");
  const login = section(`${user.ci}alphalab`, {
    enable: ["áno", { propValue: 1 }],
    username: "lipa",
    password: "tajne heslo",
  });
  await call("POST", `/accounts/${user.id}/settings`, content(section(`g-${user.ci}`), login));
  const patients = await call("GET", "/patients");
  const { id, code, billTo } = patients.find(({ lastName }: { lastName: string }) => lastName === "Breza");
  // Six codes, of which I10 stands twice: the portal has to get five, without their dots.
  const codes = ["I10", "E11.9", "I10", "J45.0", "M54.5", "K21.9"];
  // The "9" of "alphalab-9" comes back as `templateId=9` in the address that the first test
  // expects.
  visit = await call("POST", `/patients/${id}/hrs`, {
    patientId: id,
    code,
    billTo,
    time: new Date().toISOString(),
    type: "examination",
    state: 0,
    ownerId: user.ci,
    data: content(...codes.map((one) => vd(one)), section("z-lab", { code: "alphalab-9" })),
  });
}

const pages = (): Page[] => desktop.browser.contexts()[0]?.pages() ?? [];
// A portal whose window stayed open would answer the next task with its busy message, and a kept
// cookie would spare the next test its login. The list of requests is emptied in place, as the
// sites go on writing to the same array.
afterEach(async () => {
  for (const page of pages()) if (page !== main) await page.close();
  await desktop.browser.contexts()[0]?.clearCookies();
  sites.requests.length = 0;
});

const data = {
  pzs: "P90001020101",
  lekar: "A90001020",
  rc: "760216/1237",
  code: "760216/1237",
  priezvisko: "Novák",
  meno: "Ján",
  ulica: "Lipová 4",
  mesto: "Nitra",
  psc: "94901",
  zp: "25",
  dgs: ["I10", "E11.9", "I10", "J45.0", "M54.5", "K21.9"],
};
/**
 * What the task names replaces the defaults as a whole. A test that changes one field of `data`
 * must therefore spread the rest itself, or the patient loses his other fields.
 */
const send = (portal: "alphalab" | "synlab", task: Partial<LaboratoryPortalTask>) =>
  main.evaluate(
    ([channel, task]) => olvaDesktop.send(channel as "ui-alphalab-fill", task as LaboratoryPortalTask),
    [`ui-${portal}-fill`, { username: "lipa", password: "tajne heslo", data, ...task }] as const,
  );
/** The title of the window with which the user works. */
const active = () => screen.run("xdotool", "getactivewindow", "getwindowname").trim();
/** What stands in the fields, by their ids. */
const fields = (page: Page) =>
  page.evaluate(() =>
    Object.fromEntries(
      [...document.querySelectorAll<HTMLInputElement>("input[id], textarea, select[id]")]
        .filter(({ type }) => type !== "radio" && type !== "checkbox")
        .map(({ id, value }) => [id, value]),
    ),
  );
const texts = (page: Page, selector: string) => page.locator(selector).allTextContents();
/**
 * Counts from the start of the current test, since `requests` is emptied after each one. Attempts
 * that were refused count as well.
 */
const logins = () => sites.requests.filter((request) => /POST \/(login|Account)/.test(request)).length;

/** What was picked from the three lists. */
const picked = (page: Page) => texts(page, "#lists output, #lists button");
const practice = ["P90001020101 Ambulancia", "A90001020 MUDr. Katarína Lipová"];

it("fills a request of AlphaLAB from the record behind the wait dialog, and leaves what follows to the doctor", async () => {
  const { patientId, id: sessionId } = visit;
  await main.evaluate((opened) => qzDispatchSearch(opened), { patientId, sessionId, mode: "session" });
  // K21.9 is the last code of the visit. Once it shows, the record is there for the request to be
  // made from.
  await main.locator(".session .dekurz", { hasText: "K21.9" }).waitFor();
  await main.keyboard.press("Control+p");
  await main.keyboard.type("alphalab");
  await main.getByText("alphalab.test - Žiadanka").dblclick();
  expect(await (await desktop.page("Vydržte")).title()).toBe("Vydržte prosím...");
  const page = await desktop.page("nová žiadanka");
  expect(page.url()).toBe("http://alphalab.test/ziadanky/nova?templateId=9");
  // The second I10 is dropped and the dots are gone: E11.9 became E119.
  await expect.poll(() => texts(page, "#diagnoses li")).toEqual(["I10", "E119", "J450", "M545", "K219"]);
  // The portal's window gets the focus for good only when the wait dialog has closed, so this also
  // waits for the script to report that it is done.
  await expect.poll(active).toMatch(/^AlphaLAB - nová žiadanka/);
  expect(await picked(page)).toEqual([...practice, "24 - Dôvera"]);
  expect(await fields(page)).toEqual({
    code: buildCast().find(({ lastName }) => lastName === "Breza")?.code,
    surname: "Breza",
    name: "Milan",
    street: "Cvičná 9",
    zip: "97401",
    city: "Banská Bystrica",
  });
  // The main window and the portal: the wait dialog is gone.
  expect(pages()).toHaveLength(2);

  // Saved by hand.
  await page.getByText("Uložiť").click();
  await page.getByText("Žiadanka je uložená.").waitFor();
  // The window is still open, so this task must be turned down by a message, and the saved page
  // must stay where it is.
  await send("alphalab", { list: true });
  const dialog = await desktop.dialog();
  expect(dialog.options).toContain(
    "--text=Pred novým použitím Alphalab funkcií zatvorte už existujúce okno AlphaLab aplikácie.",
  );
  dialog.answer("yes");
  expect(page.url()).toBe("http://alphalab.test/ulozit");
});

// X99 stays in the search field, so the script never reports that it is done. The wait dialog then
// closes only when the host's 30 seconds are over, hence the 45 seconds allowed below. Filling had
// begun, though, which sets the remaining calls to none: neither the page after saving nor the
// reloaded one gets the window function again.
it("leaves the page alone once it has begun to fill a request with a diagnosis that AlphaLAB doesn't take", async () => {
  await send("alphalab", { templateId: 7, data: { ...data, code: "AB123-CZ", dgs: ["I10", "X99", "E11"] } });
  const page = await desktop.page("nová žiadanka");
  await expect.poll(() => page.locator("[placeholder]").inputValue()).toBe("X99");
  expect(await picked(page)).toEqual([...practice, "25 - Všeobecná zdravotná poisťovňa"]);
  // The country is read from the end of the code: "AB123-CZ" gives CZ.
  expect(await fields(page)).toMatchObject({ code: "AB123-CZ", country: "CZ", surname: "Novák" });
  await expect.poll(active, { timeout: 45_000 }).toMatch(/^AlphaLAB - nová žiadanka/);
  await page.getByText("Uložiť").click();
  await page.getByText("Žiadanka je uložená.").waitFor();
  await page.reload();
  // Nothing is expected to happen, so there is no event to wait for: the pause gives a script time
  // to lead the page away.
  await page.waitForTimeout(500);
  expect(page.url()).toBe("http://alphalab.test/ulozit");
});

it("shows the patient's results in AlphaLAB, from which the doctor may go on", async () => {
  await send("alphalab", { list: true });
  const page = await desktop.page("AlphaLAB - výsledky");
  // The birth number is looked up without its slash: 760216/1237 becomes 7602161237.
  await expect.poll(() => page.locator("input").inputValue()).toBe("7602161237");
  await expect.poll(active).toMatch(/^AlphaLAB - výsledky/);
  // The results were the end of the task, so the script must not bring the doctor back to them
  // from the next page.
  await page.getByText("Domov").click();
  await page.getByText("Vitajte.").waitFor();
});

it("shows what synlab has of the patient, by his birth number or else his code", async () => {
  await send("synlab", { listVysledky: true });
  const results = await desktop.page("synlab - zoznam");
  await expect.poll(() => results.url()).toBe("http://synlab.test/Vysledek?stav=2&rc=7602161237");
  // Frees the portal for the second task, which would otherwise meet the busy message.
  await results.close();
  // With an empty `rc` the code takes its place, and keeps its dash and country.
  await send("synlab", { listZiadanky: true, data: { ...data, rc: "", code: "AB123-CZ" } });
  const requests = await desktop.page("synlab - zoznam");
  await expect.poll(() => requests.url()).toBe("http://synlab.test/Zadanka?stav=2&searchRC=AB123-CZ");
});

it("fills a request of synlab, and says which profile it has not", async () => {
  // Two profiles, parted by a semicolon. The form has the first; the name of the second contains
  // markup, to show that it is reported as plain text. Were it read as HTML, the text found below
  // would lack its `<b>`.
  await send("synlab", { templateId: "Krvný obraz; <b>Moč</b>" });
  const page = await desktop.page("synlab - žiadanka");
  await expect.poll(active).toMatch(/^synlab - žiadanka/);
  // The form has four fields for diagnoses, so K21.9, the fifth different one, is left out.
  expect(await fields(page)).toEqual({
    pojistovna: "25",
    kodlekar: "7",
    rodne_cislo_pacienta: "760216/1237",
    datum_narozeni_pacienta: "",
    prijmeni_pacienta: "Novák",
    jmeno_pacienta: "Ján",
    adresa_pacienta: "Lipová 4\n94901 Nitra",
    zaklDiag: "I10",
    zaklDiag2: "E119",
    zaklDiag3: "J450",
    zaklDiag4: "M545",
  });
  expect(await page.locator("#krv").isChecked()).toBe(true);
  expect(await texts(page, "#zadanka_telo > div:first-child")).toEqual([
    "<b>Moč</b> - šablóna nebola nájdená",
  ]);
});

it.each(["alphalab", "synlab"] as const)(
  "tries a refused login of %s once, tells the doctor, and goes on when he logs in himself",
  async (portal) => {
    await send(portal, { templateId: 8, password: "zle" });
    const page = await desktop.page(portal === "synlab" ? "LogOn" : "login");
    // The script's alert comes half a second after it has reported the refusal, and the page
    // stands still until it is accepted.
    const alert = await page.waitForEvent("dialog");
    expect(alert.message()).toContain("heslo je neplatné. Opravte ho v nastaveniach.");
    await expect.poll(active).toMatch(new RegExp(`^${portal}`, "i"));
    await alert.accept();
    // The host lets the script log in once in an opening, so the login page that came back after
    // the refusal was not sent again.
    expect(logins()).toBe(1);
    await page.locator("[type=password]").fill("tajne heslo");
    // A refusal leaves the remaining calls as they were. The pages after the doctor's own login
    // therefore still get the window function, and lead to the request he asked for.
    await page.locator("[type=password]").press("Enter");
    await expect.poll(() => page.title()).toMatch(/žiadanka/);
    if (portal === "alphalab") await expect.poll(() => picked(page)).toContain(practice[1]);
    expect(logins()).toBe(2);
  },
);

// Template 66 leads to a foreign site with login fields of the same names. The reload loads that
// page once more, while the opening still has calls left, and the second of waiting gives a script
// time to type.
it("tells no password to the site to which a portal leads", async () => {
  await send("alphalab", { templateId: 66 });
  const page = await desktop.page("cudzi.test");
  await page.locator("h1").waitFor();
  await page.reload();
  await page.waitForTimeout(1000);
  expect(await fields(page)).toEqual({ username: "", password: "" });
  expect(sites.stolen).toEqual([]);
});

/** As the item of a search does. */
const openDrugs = (path: string, host = "lieky.test") =>
  main.evaluate((url) => void window.open(url, "_blank", "noopener"), `http://${host}${path}`);
const panel = (page: Page) => page.locator("#olvaHelpDlg").textContent();
/**
 * Rows count from 1. Only the first cell of a row sends its product, as the panel tells the user.
 */
const pick = (page: Page, row: number) =>
  page
    .locator(`tr:nth-child(${row}) td`)
    .first()
    .dblclick({ position: { x: 5, y: 5 } });
/** What the search line of the main window looks for. */
const searched = () =>
  main.locator(".top-bar .ProseMirror, .top-bar [contenteditable], .top-bar input").first().textContent();

it("opens a drug's page at once when there is one, and searches what is sent from there", async () => {
  // This search has a single hit, so the window goes on to the detail by itself. The button there
  // returns to the list.
  await openDrugs("/hladaj?q=12345&w=1&p=1");
  const page = await desktop.page("liekov - detail");
  expect(await panel(page)).toBe("<-kliknutím odoslať produkt do Olva");
  await page.locator("#olvaHelpDlg button").click();
  await expect.poll(() => page.url()).toContain("/hladaj");

  await openDrugs("/hladaj?q=vsetko&w=1&p=1");
  await expect.poll(() => page.url()).toContain("vsetko");
  // The second search took over the open window: there are still only the main one and this one.
  await expect.poll(() => pages().length).toBe(2);
  expect(await panel(page)).toBe("<-Dvoj-klikom na 1. stĺpci odošlete produkt do Olva.");
  const asked = page.waitForEvent("dialog");
  // Not awaited here, because the double click can't finish while the alert stands open. The
  // listener above is set first so that the alert isn't missed.
  const picked = pick(page, 3);
  const alert = await asked;
  expect(alert.message()).toBe("Nerozpoznaný produkt.");
  await alert.accept();
  await picked;
  await pick(page, 2);
  await expect.poll(searched).toContain("@pomocka @potravina A6789");
  // A product that was recognized closes the window of the drugs; the unknown one in row 3 left it
  // open.
  await expect.poll(() => pages().length).toBe(1);
});

it("searches a drug also from a page to which the user has gone back", async () => {
  await openDrugs("/hladaj?q=12345&w=1&p=1");
  const page = await desktop.page("liekov - detail");
  await page.locator("#olvaHelpDlg button").click();
  await expect.poll(() => page.url()).toContain("/hladaj");
  // Time for the list with its single hit to lead to the detail again, which it must not do after
  // the user has gone back.
  await page.waitForTimeout(500);
  expect(page.url()).toContain("/hladaj");
  await pick(page, 1);
  await expect.poll(searched).toContain("@liek 12345");
});

it("gives links to other sites to the system's browser, and a host with a similar name, too", async () => {
  await openDrugs("/databazy/produkty/detail/777");
  const page = await desktop.page("liekov - detail");
  // Addresses that were handed over earlier stay in the list, so only those after this point are
  // compared.
  const before = desktop.opened().length;
  const opened = () => desktop.opened().slice(before);
  await page.locator("#away").click();
  await expect.poll(opened).toEqual(["http://cudzi.test/clanok"]);
  await page.locator("#leaflet").click();
  await expect.poll(opened).toContain("http://cudzi.test/letak");
  // The name ends in "lieky.test" without being that host or one below it, so comparing only the
  // end of the text would let it in.
  await openDrugs("/x", "mojelieky.test");
  await expect.poll(opened).toContain("http://mojelieky.test/x");
  expect(page.url()).toContain("/detail/777");
  // A link within the site stays in the same window, and the product sent afterwards is the one
  // now shown, 888 and not 777.
  await page.locator("#other").click();
  await expect.poll(() => page.url()).toContain("/detail/888");
  await expect.poll(() => pages().length).toBe(2);
  await page.locator("#olvaSend").click();
  await expect.poll(searched).toContain("@liek 888");
});
