/** The portals as the doctor sees them: real windows of the desktop, and sites that behave as portals do. */
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, expect, it } from "vitest";
import type { DesktopBridge, LaboratoryPortalTask } from "../../shared/types/desktop.ts";
import { type DesktopHost, startDesktop } from "../../test/desktop-host.ts";
import { logIn } from "../../test/login.ts";
import { type PortalSites, startPortalSites } from "../../test/portal-sites.ts";
import { type Screen, startScreen } from "../../test/screen.ts";
import { type ServerProcess, startServerProcess } from "../../test/server-process.ts";

declare const olvaDesktop: DesktopBridge;

let sites: PortalSites;
let server: ServerProcess;
let screen: Screen;
let desktop: DesktopHost;
let main: Page;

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
  await logIn(main);
});
afterAll(async () => {
  await desktop?.stop();
  await Promise.all([screen?.stop(), server?.remove()]);
  sites.close();
});

const pages = (): Page[] => desktop.browser.contexts()[0]?.pages() ?? [];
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
      [...document.querySelectorAll<HTMLInputElement>("input[id], textarea, select")]
        .filter(({ type }) => type !== "radio" && type !== "checkbox")
        .map(({ id, value }) => [id, value]),
    ),
  );
const texts = (page: Page, selector: string) => page.locator(selector).allTextContents();
const logins = () => sites.requests.filter((request) => /POST \/(login|Account)/.test(request)).length;

it("fills a request of AlphaLAB with all diagnoses behind the wait dialog, and leaves what follows to the doctor", async () => {
  await send("alphalab", { templateId: 9 });
  expect(await (await desktop.page("Vydržte")).title()).toBe("Vydržte prosím...");
  const page = await desktop.page("nová žiadanka");
  await expect.poll(() => texts(page, "li")).toEqual(["I10", "E119", "J450", "M545", "K219"]);
  await expect.poll(active).toMatch(/^AlphaLAB - nová žiadanka/);
  expect(await texts(page, ".list")).toEqual([
    "P90001020101 Ambulancia",
    "A90001020 MUDr. Katarína Lipová",
    "25 - Všeobecná zdravotná poisťovňa",
  ]);
  expect(await fields(page)).toEqual({
    code: "760216/1237",
    surname: "Novák",
    name: "Ján",
    street: "Lipová 4",
    zip: "94901",
    city: "Nitra",
  });
  expect(pages()).toHaveLength(2);

  // Saved by hand.
  await page.getByText("Uložiť").click();
  await page.getByText("Žiadanka je uložená.").waitFor();
  await send("alphalab", { list: true });
  const dialog = await desktop.dialog();
  expect(dialog.options).toContain(
    "--text=Pred novým použitím Alphalab funkcií zatvorte už existujúce okno AlphaLab aplikácie.",
  );
  dialog.answer("yes");
  expect(page.url()).toBe("http://alphalab.test/ulozit");
});

it("leaves the page alone once it has begun to fill a request with a diagnosis that AlphaLAB doesn't take", async () => {
  await send("alphalab", { templateId: 9, data: { ...data, code: "AB123-CZ", dgs: ["I10", "X99", "E11"] } });
  const page = await desktop.page("nová žiadanka");
  await expect.poll(() => page.locator("[placeholder]").inputValue()).toBe("X99");
  expect(await fields(page)).toMatchObject({ code: "AB123-CZ", country: "CZ", surname: "Novák" });
  await expect.poll(active).toMatch(/^Vydržte prosím/);
  await expect.poll(active, { timeout: 45_000 }).toMatch(/^AlphaLAB - nová žiadanka/);
  await page.getByText("Uložiť").click();
  await page.getByText("Žiadanka je uložená.").waitFor();
  await page.reload();
  await page.waitForTimeout(500);
  expect(page.url()).toBe("http://alphalab.test/ulozit");
});

it("shows the patient's results in AlphaLAB, from which the doctor may go on", async () => {
  await send("alphalab", { list: true });
  const page = await desktop.page("AlphaLAB - výsledky");
  await expect.poll(() => page.locator("input").inputValue()).toBe("7602161237");
  await expect.poll(active).toMatch(/^AlphaLAB - výsledky/);
  await page.getByText("Domov").click();
  await page.getByText("Vitajte.").waitFor();
});

it("shows what synlab has of the patient, by his birth number or else his code", async () => {
  await send("synlab", { listVysledky: true });
  const results = await desktop.page("synlab - zoznam");
  await expect.poll(() => results.url()).toBe("http://synlab.test/Vysledek?stav=2&rc=7602161237");
  await results.close();
  await send("synlab", { listZiadanky: true, data: { ...data, rc: "", code: "AB123-CZ" } });
  const requests = await desktop.page("synlab - zoznam");
  await expect.poll(() => requests.url()).toBe("http://synlab.test/Zadanka?stav=2&searchRC=AB123-CZ");
});

it("fills a request of synlab, and says which profile it has not", async () => {
  await send("synlab", { templateId: "Krvný obraz; <b>Moč</b>" });
  const page = await desktop.page("synlab - žiadanka");
  await expect.poll(active).toMatch(/^synlab - žiadanka/);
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
    await send(portal, { templateId: 9, password: "zle" });
    const page = await desktop.page(portal === "synlab" ? "LogOn" : "login");
    const alert = await page.waitForEvent("dialog");
    expect(alert.message()).toContain("heslo je neplatné. Opravte ho v nastaveniach.");
    await expect.poll(active).toMatch(new RegExp(`^${portal}`, "i"));
    await alert.accept();
    expect(logins()).toBe(1);
    await page.locator("[type=password]").fill("tajne heslo");
    await page.locator("button").click();
    await expect.poll(() => page.title()).toMatch(/žiadanka/);
    expect(logins()).toBe(2);
  },
);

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
const openDrugs = (path: string, host = "www.lieky.test") =>
  main.evaluate((url) => void window.open(url, "_blank", "noopener"), `http://${host}${path}`);
const panel = (page: Page) => page.locator("#olvaHelpDlg").textContent();
const pick = (page: Page, row: number) =>
  page
    .locator(`tr:nth-child(${row}) td`)
    .first()
    .dblclick({ position: { x: 5, y: 5 } });
/** What the search line of the main window looks for. */
const searched = () =>
  main.locator(".top-bar .ProseMirror, .top-bar [contenteditable], .top-bar input").first().textContent();

it("opens a drug's page at once when there is one, and searches what is sent from there", async () => {
  await openDrugs("/hladaj?q=12345&w=1&p=1");
  const page = await desktop.page("liekov - detail");
  expect(await panel(page)).toBe("<-kliknutím odoslať produkt do Olva");
  await page.locator("#olvaHelpDlg button").click();
  await expect.poll(() => page.url()).toContain("/hladaj");

  await openDrugs("/hladaj?q=vsetko&w=1&p=1");
  await expect.poll(() => page.url()).toContain("vsetko");
  expect(pages()).toHaveLength(2);
  expect(await panel(page)).toBe("<-Dvoj-klikom na 1. stĺpci odošlete produkt do Olva.");
  const asked = page.waitForEvent("dialog");
  const picked = pick(page, 3);
  const alert = await asked;
  expect(alert.message()).toBe("Nerozpoznaný produkt.");
  await alert.accept();
  await picked;
  await pick(page, 2);
  await expect.poll(searched).toContain("@pomocka @potravina A6789");
  expect(pages()).toEqual([main]);
});

it("searches a drug also from a page to which the user has gone back", async () => {
  await openDrugs("/hladaj?q=12345&w=1&p=1");
  const page = await desktop.page("liekov - detail");
  await page.locator("#olvaHelpDlg button").click();
  await expect.poll(() => page.url()).toContain("/hladaj");
  await page.waitForTimeout(500);
  expect(page.url()).toContain("/hladaj");
  await pick(page, 1);
  await expect.poll(searched).toContain("@liek 12345");
});

it("gives links to other sites to the system's browser, and a host with a similar name, too", async () => {
  await openDrugs("/databazy/produkty/detail/777");
  const page = await desktop.page("liekov - detail");
  await page.locator("#away").click();
  await openDrugs("/x", "mojelieky.test");
  await expect.poll(desktop.opened).toEqual(["http://cudzi.test/clanok", "http://mojelieky.test/x"]);
  expect(page.url()).toContain("/detail/777");
  await page.locator("#olvaSend").click();
  await expect.poll(searched).toContain("@liek 777");
});
