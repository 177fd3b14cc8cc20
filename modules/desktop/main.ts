/** The desktop: the user interface in a window of its own, with this computer's printers, folders and devices. */
import { join } from "node:path";
import { Browser } from "../shell/browser.ts";
import { log, logInto } from "../shell/log.ts";
import { dataFolder, readSettings } from "../shell/settings.ts";
import { takeSingleInstance } from "../shell/single-instance.ts";
import { windows } from "../shell/windows.ts";
import { connectChannels } from "./channels.ts";
import { startModules } from "./modules.ts";

async function main(): Promise<void> {
  const folder = dataFolder();
  const raise = () => void windows.find("main")?.focus();
  if (!(await takeSingleInstance(folder, [], raise))) return;
  logInto(folder);
  connectChannels();
  startModules();
  const browser = Browser.startVisible(join(folder, "browser"), process.argv.slice(2));
  await windows.start(browser);
  const { server = "http://127.0.0.1:3000/" } = readSettings();
  const window = await windows.open("main", { url: server });
  await Promise.race([window.closed, browser.ended]);
  await browser.close();
}

process.on("uncaughtException", (error) => log.error("%s", error));
process.on("unhandledRejection", (error) => log.error("%s", error));
try {
  await main();
  process.exit();
} catch (error) {
  log.error("%s", error);
  process.exit(1);
}
