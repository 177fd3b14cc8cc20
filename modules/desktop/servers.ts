/** Which data server the main window shows, and what it shows until there is one. */
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { toServerAddress } from "../../shared/server-address.ts";
import { log } from "../shell/log.ts";
import { readOwnPage } from "../shell/own-page.ts";
import { changeSettings, readSettings } from "../shell/settings.ts";
import type { DesktopWindow, WindowOptions } from "../shell/window.ts";
import { windows } from "../shell/windows.ts";

const ownComputer = "http://127.0.0.1:3000/";
const page = readOwnPage(join(import.meta.dirname, "servers.html"));

/** Only a data server gets the bridge, not whatever else answers at a mistyped address. */
async function isDataServer(address: string): Promise<boolean> {
  try {
    const response = await fetch(`${address}api/hello`, { signal: AbortSignal.timeout(2000) });
    const greeting = (await response.json()) as { serverVersion?: string };
    return typeof greeting.serverVersion === "string";
  } catch {
    return false;
  }
}

let choices = 0;

/**
 * The window shows the server as soon as it answers, unless the user has chosen one by then: also the same, which would
 * open twice, and take away what he types into the first page.
 */
async function showWhenUp(window: DesktopWindow, address: string): Promise<void> {
  const own = ++choices;
  let isGone = false;
  void window.closed.then(() => {
    isGone = true;
  });
  while (choices === own && !isGone) {
    if (await isDataServer(address)) {
      if (choices !== own || isGone) return;
      changeSettings({ server: address });
      await window.show({ url: address });
      return;
    }
    await pause(1000);
  }
}

const waitingPage = (address: string) => ({
  page: page.replace("{address}", () => address.replaceAll("&", "&amp;").replaceAll("<", "&lt;")),
});

/** The user chose it, here or on a login page. */
export async function openServer(text: string, window: DesktopWindow): Promise<void> {
  const address = toServerAddress(text);
  if (!address) return;
  if (!(await isDataServer(address))) await window.show(waitingPage(address));
  await showWhenUp(window, address);
}

/** The server used last, else the one on this computer. */
export async function openMain(options: WindowOptions): Promise<DesktopWindow> {
  const { server: address = ownComputer } = readSettings();
  const isUp = await isDataServer(address);
  const window = await windows.open("main", {
    ...options,
    ...(isUp ? { url: address } : waitingPage(address)),
  });
  if (isUp) changeSettings({ server: address });
  else log.info("waiting for the data server %s", address);
  const wait = (address: string) =>
    showWhenUp(window, address).catch((error) => log.error("the data server %s: %s", address, error));
  if (!isUp) void wait(address);
  // Somebody has loaded the page again while the server was away.
  window.onFailure(async () => {
    const { url } = window;
    await window.show(waitingPage(url));
    await wait(url);
  });
  return window;
}
