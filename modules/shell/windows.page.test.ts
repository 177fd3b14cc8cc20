/** Real windows of a browser that this process drives: who reaches whom, and what stays in front. */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { type Screen, startScreen } from "../../test/screen.ts";
import { Browser } from "./browser.ts";
import { choosePath } from "./choose-path.ts";
import { messageBox } from "./message-box.ts";
import { messages } from "./messages.ts";
import * as system from "./system.ts";
import type { DesktopWindow } from "./window.ts";
import { windows } from "./windows.ts";

/**
 * One profile serves every test here: the browser keeps in it where a window was left, and the
 * file chooser's test puts its folders under it.
 */
const profile = mkdtempSync(join(tmpdir(), "olva-windows-"));
/** Somebody else's site, which would like to know who drives the window, and links away. */
const site = createServer((_request, response) => {
  response.writeHead(200, { "content-type": "text/html", "content-security-policy": "connect-src 'none'" });
  // The title is set by the site's own script, so it tells what that script can see:
  // "undefinedundefined" when neither name exists for it.
  response.end(`<title>Portal</title><script>document.title = typeof olvaDesktop + typeof olvaBridge</script>
    <a href="https://example.invalid/">away</a><input id="name">`);
});
let address: string;
let screen: Screen;
let browser: Browser;

beforeAll(async () => {
  screen = await startScreen();
  // Before the browser starts, so that its windows come up on the screen just made, where xdotool
  // looks for them.
  vi.stubEnv("DISPLAY", screen.env.DISPLAY);
  // Port 0 lets the system pick a free one, so the address can only be put together once the
  // server listens.
  await new Promise<void>((resolve) => site.listen(0, "127.0.0.1", resolve));
  address = `http://127.0.0.1:${(site.address() as AddressInfo).port}/`;
  browser = Browser.startVisible(profile);
  await windows.start(browser);
  await windows.open("main", { page: "<title>Hlavné</title><input autofocus>" });
});
afterAll(async () => {
  // The question marks count when `beforeAll` failed halfway: what did start is still cleaned up.
  await browser?.close();
  site.close();
  await screen?.stop();
  vi.unstubAllEnvs();
  rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
});

const activeWindow = () => screen.run("xdotool", "getactivewindow", "getwindowname").trim();

it("keeps a question in front of its window until it is answered", async () => {
  const answer = messageBox("Otázka", "Otočte <papier>.", ["Pokračovať", "Zrušiť"]);
  await expect.poll(activeWindow).toBe("Otázka");
  const main = windows.find("main")!;
  // The new title proves that the main window really got the focus. Its coming to the front then
  // makes `follow` focus the window that has it as `parent`.
  await main.run(`addEventListener("focus", () => { document.title = "Bolo vpredu"; })`);
  await main.focus();
  // Not before: the question is still in front when its window only begins to come.
  await expect.poll(() => main.run("document.title")).toBe("Bolo vpredu");
  await expect.poll(activeWindow).toBe("Otázka");
  // Tab goes from the first button to the second, so Return gives index 1, "Zrušiť".
  screen.run("xdotool", "key", "Tab", "Return");
  expect(await answer).toBe(1);

  const closed = messageBox("Druhá", "", ["Ok"]);
  await expect.poll(activeWindow).toBe("Druhá");
  screen.run("xdotool", "key", "Escape");
  expect(await closed).toBeUndefined();
});

it("asks for the name of a file by keys alone, and before it replaces one", async () => {
  const root = join(profile, "disk");
  mkdirSync(join(root, "Faktury"), { recursive: true });
  writeFileSync(join(root, "Faktury/fa-1.pdf"), "");
  // Neither `missing` nor `too` exists, so the chooser has to begin in `root`, the nearest folder
  // above that does.
  const answer = choosePath("Uložiť", join(root, "missing/too"), "fa-1.pdf");
  await expect.poll(activeWindow).toBe("Uložiť");
  // `windows.all()` keeps the order of opening, so the last one is the chooser.
  const [page] = windows.all().slice(-1) as [DesktopWindow];
  const seen = () => page.run(`[opened.path, file.value, document.activeElement.name, replace.open]`);
  const press = (...keys: string[]) => screen.run("xdotool", "key", ...keys);
  await expect.poll(seen).toEqual([root, "fa-1.pdf", "file", false]);
  // Back from the name to the folders, then into "Faktury"; the name typed before has to survive
  // the move.
  press("shift+Tab", "Down", "Return");
  const folder = join(root, "Faktury");
  await expect.poll(seen).toEqual([folder, "fa-1.pdf", "folders", false]);
  // "Faktury" already holds fa-1.pdf, so the chooser asks first. The focused button has no name,
  // hence the empty string.
  press("Return");
  await expect.poll(seen).toEqual([folder, "fa-1.pdf", "", true]);
  // The button that replaces nothing has the keyboard.
  press("Return");
  await expect.poll(seen).toEqual([folder, "fa-1.pdf", "file", false]);
  // Makes the name "/fa-1.pdf", which is refused with a message and leaves the chooser open.
  press("Home", "slash", "Return");
  await expect
    .poll(() => page.run(`document.querySelector("[role=alert]").textContent`))
    .toContain("bez znakov");
  press("Home", "Delete", "Return");
  await expect.poll(seen).toEqual([folder, "fa-1.pdf", "", true]);
  // One step back from the button that has the keyboard is the one that replaces.
  press("shift+Tab", "Return");
  expect(await answer).toBe(join(folder, "fa-1.pdf"));

  const cancelled = choosePath("Adresár", root);
  await expect.poll(activeWindow).toBe("Adresár");
  press("Escape");
  expect(await cancelled).toBeUndefined();
});

it("closes a window that has only just opened, and keeps nobody waiting for it", async () => {
  const window = await windows.open("short", { page: "<title>Krátke" });
  // This promise never settles in the page, so only the closing can end the call.
  const answer = window.run("new Promise(() => {})");
  await Promise.all([expect(answer).rejects.toThrow("Okno sa zatvorilo."), window.close()]);
  await expect(window.run("1")).rejects.toThrow();
});

it("opens a window where the user has left it, and leads back to no empty page", async () => {
  const open = () => windows.open("moved", { page: "<title>Posunuté</title>" });
  const sizeOf = (window: DesktopWindow) => window.run("[outerWidth, outerHeight]");
  const first = await open();
  await expect.poll(activeWindow).toBe("Posunuté");
  screen.run("xdotool", "getactivewindow", "windowsize", "640", "480");
  await expect.poll(() => sizeOf(first)).toEqual([640, 480]);
  // `closed` resolves after the name has left `opened`; before that, `open` would only focus the
  // old window.
  await Promise.all([first.closed, first.close()]);
  const second = await open();
  expect(await sizeOf(second)).toEqual([640, 480]);
  await second.run("history.back()");
  // Nothing is meant to happen, so there is nothing to poll for: a wrong step back gets half a
  // second to show itself.
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect(await second.title()).toBe("Posunuté");
  await second.close();
});

it("knows where the user is when the page hangs", async () => {
  const window = await windows.open("hanging", { page: "<title>Visí</title>" });
  await window.run(`location.hash = "#/patient/session"`);
  // The alert blocks the page until the window closes, yet `address` answers, because it asks the
  // browser and not the page.
  const hanging = window.run("alert()").catch(() => {});
  expect(await window.address()).toBe("https://desktop.invalid/hanging#/patient/session");
  await Promise.all([hanging, window.close()]);
});

it("lets a portal's script speak on its channels alone, and the portal's own pages on none", async () => {
  const heard = vi.fn();
  // Both channels have a listener, so only the portal's list of channels can keep a message back.
  messages.on("ui-open-address", heard);
  messages.on("ui-show-message", heard);
  const open = vi.spyOn(system, "openAddress").mockResolvedValue(true);
  const portal = await windows.open("portal", {
    url: address,
    script: `var olvaFill = async (name) => {
      document.querySelector("#name").value = name;
      olvaDesktop.send("ui-show-message", { message: "no" });
      olvaDesktop.send("ui-open-address", { url: name });
    };`,
    portal: { channels: ["ui-open-address"], staysOnHost: true },
  });
  await expect.poll(() => portal.title()).toBe("undefinedundefined");
  expect(await portal.call("olvaFill", "Breza")).toBe(true);
  expect(await portal.call("olvaNothing")).toBe(false);
  expect(await portal.run(`document.querySelector("#name").value`)).toBe("Breza");
  // The forbidden message was sent first, so it would stand in this list had it been let through.
  await expect.poll(() => heard.mock.calls.map(([payload]) => payload)).toEqual([{ url: "Breza" }]);

  // Another host: the request is aborted, the address goes to `openAddress`, and the portal stays
  // where it was.
  await portal.run(`document.querySelector("a").click()`);
  await expect.poll(() => open.mock.calls).toEqual([["https://example.invalid/"]]);
  expect(await portal.address()).toBe(address);
});

it("still says what went wrong behind the last window", async () => {
  // This has to stay the last test, since the others share this browser.
  await browser.close();
  const told = messageBox("Neskoro", "Nepodarilo sa.", ["Ok"]);
  await expect.poll(activeWindow).toBe("Neskoro");
  screen.run("xdotool", "key", "Return");
  expect(await told).toBe(0);
});
