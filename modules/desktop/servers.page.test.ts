/** The desktop while its data server comes and goes, and what becomes of the doctor's words. */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { type DesktopHost, startDesktop } from "../../test/desktop-host.ts";
import { Keyboard } from "../../test/keyboard.ts";
import { logIn } from "../../test/login.ts";
import { type Screen, startScreen } from "../../test/screen.ts";
import { freePort } from "../../test/server.ts";
import { type ServerProcess, startServerProcess } from "../../test/server-process.ts";

let screen: Screen;
let desktop: DesktopHost;
/**
 * Undefined until the first test starts it. The tests build on one another: server, visit and text
 * go over from each to the next.
 */
let server: ServerProcess | undefined;
let address: string;
let main: Page;

beforeAll(async () => {
  // The port is chosen before any server listens there, so the desktop starts with an address that
  // doesn't answer yet.
  const port = await freePort();
  address = `http://127.0.0.1:${port}/`;
  screen = await startScreen();
  desktop = await startDesktop({ env: screen.env, server: address });
});
afterAll(async () => {
  await desktop?.stop();
  await server?.remove();
  await screen?.stop();
});

/**
 * A later start takes over the root of the former server, and with it the records, and listens on
 * the same port, where the open page looks for it. The first start has no root to pass on.
 */
async function startServer(): Promise<void> {
  const { root } = server ?? {};
  const port = Number(new URL(address).port);
  server = await startServerProcess({ ...(root && { root }), settings: { port } });
}

/** As a doctor does after a start: his name, a patient, his visit. */
async function openVisit(): Promise<void> {
  main = await desktop.page(address);
  await logIn(main);
  await new Keyboard(main).press("Alt+h").pause(500).type("Breza");
  await main.getByText("Breza Milan").first().waitFor();
  await main.keyboard.press("Enter");
  // The tests type without clicking first, so the focus has to be in the text of the visit by now.
  await main.waitForFunction(() => document.activeElement?.matches(".session .dekurz"));
}
const written = () => main.locator(".session .dekurz").innerText();
/** In one of the patient's records, as the server has them. */
async function isStored(text: string): Promise<boolean> {
  // Asks the server with a login of its own, so text that is only in the page doesn't count as
  // stored.
  const { id = "" } = (await server?.login("doktor")) ?? {};
  const ask = async (path: string) =>
    (await fetch(`${address}api/${path}`, { headers: { authorization: id } })).json();
  const patients = (await ask("patients")) as { id: string; lastName: string }[];
  const patient = patients.find(({ lastName }) => lastName === "Breza");
  return JSON.stringify(await ask(`patients/${patient?.id}/hrs`)).includes(text);
}

it("waits for a data server, and opens its page as soon as it answers", async () => {
  const page = await desktop.page("desktop.invalid");
  await page.getByText("Dátový server neodpovedá.").waitFor();
  expect(await page.locator("main").innerText()).toContain(address);
  // Nobody clicks anything after this: the host asks the address again about once a second and
  // then shows it.
  await startServer();
  await openVisit();
});

it("loses no word while the server is away, and asks before it closes", async () => {
  await new Keyboard(main).type("Kasel");
  // Once this is stored, the words typed after the stop are the only ones that the server lacks.
  await expect.poll(() => isStored("Kasel")).toBe(true);
  await server?.stop();
  await new Keyboard(main).type(" a teplota");
  // The wait begins before the key is pressed, or the dialog could come and go unnoticed.
  const asked = main.waitForEvent("dialog");
  screen.run("xdotool", "key", "alt+F4");
  expect((await asked).type()).toBe("beforeunload");
  // Escape declines to leave, so the window and its text must still be there.
  screen.run("xdotool", "key", "Escape");
  expect(await written()).toContain("Kasel a teplota");
  await startServer();
  await expect.poll(() => isStored("Kasel a teplota")).toBe(true);
});

it("has what was written when it was killed and started again", async () => {
  await new Keyboard(main).type(" od rana");
  await expect.poll(() => isStored("od rana")).toBe(true);
  // Nothing below expects this X: the stop follows at once, and only what was seen on the server
  // has to survive.
  await new Keyboard(main).type(" X");
  await desktop.stop();
  // The same home folder but no server named: the host has to find the address among the settings
  // it kept.
  desktop = await startDesktop({ env: screen.env, home: desktop.home });
  await openVisit();
  expect(await written()).toContain("Kasel a teplota od rana");
});
