import { mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { HelpDesk } from "../../shared/types/desktop.ts";
import { log } from "./log.ts";
import { userDataFolder } from "./system.ts";

/** What the desktop remembers by itself. Whatever belongs to the user interface stands in the page's storage. */
export interface Settings {
  /** Address of the data server used last. */
  server?: string;
  /** Who has trouble with logging in may need it, too. */
  helpDesk?: HelpDesk;
}

/** Of the desktop's settings, log and browser profile. `OLVA_DESKTOP_DATA` names another one. */
export const dataFolder = (): string => process.env["OLVA_DESKTOP_DATA"] || userDataFolder("olva");
const path = (): string => join(dataFolder(), "settings.json");

export function readSettings(): Settings {
  try {
    return JSON.parse(readFileSync(path(), "utf8")) as Settings;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") log.warn("settings: %s", error);
    return {};
  }
}

export function changeSettings(changes: Settings): void {
  const text = JSON.stringify({ ...readSettings(), ...changes }, null, 2);
  try {
    mkdirSync(dataFolder(), { recursive: true, mode: 0o700 });
    // A power cut leaves the old ones whole.
    writeFileSync(`${path()}.new`, text, { mode: 0o600 });
    renameSync(`${path()}.new`, path());
  } catch (error) {
    log.warn("settings: %s", error);
  }
}
