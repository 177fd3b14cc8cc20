/** The desktop: the user interface in a window of its own, with this computer's printers, folders and devices. */
import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { Browser } from "../shell/browser.ts";
import { log, logInto } from "../shell/log.ts";
import { dataFolder } from "../shell/settings.ts";
import { takeSingleInstance } from "../shell/single-instance.ts";
import { windows } from "../shell/windows.ts";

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
  if (!(await takeSingleInstance(folder, [], raise))) return;
  logInto(folder);
  const profile = join(folder, "browser");
  const isFirstStart = prepareProfile(profile);
  const browser = Browser.startVisible(profile, browserOptions);
  // The modules load while the browser starts, and hear their channels before the first page speaks.
  const { closeUnseen, connectChannels, openMain, startMenu, startModules } = await import("./parts.ts");
  connectChannels();
  startModules();
  startMenu();
  await windows.start(browser);
  const window = await openMain({ isMaximized: isFirstStart });
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, () => void closeAll());
  await Promise.race([window.closed, browser.ended]);
  // A portal may hold something that was not sent yet.
  await closeAll().catch(() => {});
  await Promise.race([Promise.all(windows.all().map(({ closed }) => closed)), browser.ended]);
  await Promise.all([browser.close(), closeUnseen()]);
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
