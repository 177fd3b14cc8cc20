/** The desktop: the user interface in a window of its own, with this computer's printers, folders and devices. */
import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { Browser } from "../shell/browser.ts";
import { log, logInto } from "../shell/log.ts";
import { dataFolder } from "../shell/settings.ts";
import { takeSingleInstance } from "../shell/single-instance.ts";
import { windows } from "../shell/windows.ts";

const signals = ["SIGINT", "SIGTERM", "SIGHUP"];
/** Behind the last window. A question that nobody answers ends with it. */
const longestWork = 10 * 60_000;

/** Chromium would keep passwords and patients' addresses, and send records away to be translated. */
const preferences = {
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
};

/** True when there was none yet. */
function prepareProfile(folder: string): boolean {
  const file = join(folder, "Default/Preferences");
  if (existsSync(file)) return false;
  mkdirSync(join(folder, "Default"), { recursive: true, mode: 0o700 });
  writeFileSync(file, JSON.stringify(preferences));
  return true;
}

/** Each page asks first when something would be lost. */
async function closeAll(): Promise<void> {
  await Promise.all(windows.all().map((window) => window.close()));
}

async function main(browserOptions: string[]): Promise<void> {
  const folder = dataFolder();
  const raise = () => void windows.find("main")?.focus();
  const instance = await takeSingleInstance(folder, [], raise);
  if (!instance) return;
  logInto(folder);
  const profile = join(folder, "browser");
  const isFirstStart = prepareProfile(profile);
  const browser = Browser.startVisible(profile, browserOptions);
  // The modules load while the browser starts, and hear their channels before the first page speaks.
  const { closeUnseen, connectChannels, messages, openMain, startMenu, startModules } = await import(
    "./parts.ts"
  );
  connectChannels();
  startModules();
  startMenu();
  await windows.start(browser);
  const window = await openMain(isFirstStart ? { isMaximized: true } : {});
  for (const signal of signals) process.on(signal, () => void closeAll());
  await Promise.race([window.closed, browser.ended]);
  // A portal may hold something that was not sent yet.
  await closeAll().catch(() => {});
  await Promise.race([Promise.all(windows.all().map(({ closed }) => closed)), browser.ended]);
  await browser.close();
  // Scans on their way into a folder, or the files of a closing, are not left half there. The next start need not wait.
  instance.release();
  for (const signal of signals) process.removeAllListeners(signal);
  await Promise.race([messages.finish(), pause(longestWork)]);
  await closeUnseen();
}

// The browser ends with this process, in the middle of a sentence: what goes wrong is written down.
process.on("uncaughtException", (error) => log.error("%s", error));
process.on("unhandledRejection", (error) => log.error("%s", error));
try {
  await main(process.argv.slice(2));
  process.exit();
} catch (error) {
  log.error("%s", error);
  process.exit(1);
}
