/**
 * A workstation with a screen and a keyboard of its own. Its keys go to the window that has them, as a doctor's do: a
 * driver would give them to a page in the background, and make each page believe that it has the focus.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { chromium, type Page } from "playwright-core";
import { Browser } from "../modules/shell/browser.ts";
import { startPrinter } from "./cups.ts";
import { newHome, startDesktop } from "./desktop-host.ts";
import { logIn } from "./login.ts";
import { type Screen, startScreen } from "./screen.ts";
import { type ServerProcess, startServerProcess } from "./server-process.ts";

export type WorkstationKind = "browser" | "desktop";

export interface Workstation {
  server: ServerProcess;
  /** `rhythm` milliseconds from key to key. Names as xdotool has them ("alt+h", "Return"), signs as they are written. */
  strike(rhythm: number, ...keys: string[]): Promise<void>;
  /** The main window has the keys. */
  isInMain(): boolean;
  /** How often the keys went to another window: a report that closes by itself may have them for some milliseconds. */
  focusChanges(): number;
  /** With a driver, for what needs no real keys. */
  drive<Result>(work: (page: Page) => Promise<Result>): Promise<Result>;
  stop(): Promise<void>;
}

interface Program {
  /** Of the browser, with all that it keeps. */
  profile: string;
  stop(): Promise<void>;
}

/** One that prints without asking, into its own folder. */
async function startBrowser(url: string, { env }: Screen): Promise<Program> {
  const profile = await newHome();
  const destination = { id: "Save as PDF", origin: "local", account: "", displayName: "Save as PDF" };
  const appState = JSON.stringify({
    version: 2,
    recentDestinations: [destination],
    selectedDestinationId: destination.id,
  });
  mkdirSync(join(profile, "Default"));
  writeFileSync(
    join(profile, "Default/Preferences"),
    JSON.stringify({
      credentials_enable_service: false,
      profile: { password_manager_enabled: false },
      printing: { print_preview_sticky_settings: { appState } },
      savefile: { default_directory: profile },
      download: { default_directory: profile },
    }),
  );
  const options = ["--kiosk-printing", "--remote-debugging-port=0", `--display=${env.DISPLAY}`];
  const browser = Browser.startVisible(profile, options);
  // Started too early, the window's own start would take the place of this browser, which then ends.
  await browser.call("Browser.getVersion");
  browser.openWindow(url);
  return { profile, stop: () => browser.close() };
}

async function startHost(url: string, { env }: Screen): Promise<Program> {
  const printer = await startPrinter("Kancelaria");
  const desktop = await startDesktop({ server: `${url}/`, env: { ...env, ...printer.env } });
  await desktop.browser.close();
  const stop = async () => {
    await desktop.stop();
    await printer.stop();
  };
  return { profile: join(desktop.home, ".config/olva/browser"), stop };
}

const signs: { [sign: string]: string } = { " ": "space", ".": "period", ",": "comma", "-": "minus" };

/** With the interface as it was built, and "doktor" logged in. */
export async function startWorkstation(kind: WorkstationKind): Promise<Workstation> {
  const [server, screen] = await Promise.all([startServerProcess(), startScreen()]);
  const program = await (kind === "browser" ? startBrowser : startHost)(server.url, screen);
  const drive: Workstation["drive"] = async (work) => {
    const portFile = join(program.profile, "DevToolsActivePort");
    const port = () => existsSync(portFile) && /^\d+(?=\n)/.exec(readFileSync(portFile, "utf8"))?.[0];
    while (!port()) await wait(50);
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port()}`);
    const pages = () => browser.contexts().flatMap((context) => context.pages());
    const main = () => pages().find((page) => page.url().startsWith(server.url));
    while (!main()) await wait(50);
    try {
      return await work(main() as Page);
    } finally {
      await browser.close();
    }
  };
  await drive((page) => logIn(page));
  let changes = 0;
  const focus = spawn("xprop", ["-spy", "-root", "_NET_ACTIVE_WINDOW"], {
    env: { ...process.env, ...screen.env },
    stdio: ["ignore", "pipe", "ignore"],
  });
  focus.stdout.on("data", () => changes++);
  // The first line says who has them now.
  await once(focus.stdout, "data");
  return {
    server,
    drive,
    focusChanges: () => changes,
    async strike(rhythm, ...keys) {
      const names = keys.map((key) => signs[key] ?? key);
      const options = ["key", "--delay", `${rhythm}`, ...names];
      await once(spawn("xdotool", options, { env: { ...process.env, ...screen.env } }), "exit");
    },
    isInMain() {
      try {
        return / – Olva\n$/.test(screen.run("xdotool", "getactivewindow", "getwindowname"));
      } catch {
        // Between two windows there is none.
        return false;
      }
    },
    async stop() {
      focus.kill();
      await program.stop();
      await screen.stop();
      await server.remove();
    },
  };
}
