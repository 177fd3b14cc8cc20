/** Starts Olva when the user logs in to the computer, or no longer. */
import { join } from "node:path";
import type { Logger } from "../shell/log.ts";
import type { TrayItem } from "../shell/tray.ts";
import { isSwitchedOn, switchOff, switchOn } from "./entry.ts";

const application = "Olva";
const applicationFolder = join(import.meta.dirname, "../..");

/** As it runs now, without the words that were meant for this start alone. */
const command = (): string[] => [process.execPath, ...process.execArgv, ...process.argv.slice(1, 2)];

function change(isOn: boolean): void {
  if (isOn) switchOn(application, command(), applicationFolder);
  else switchOff(application);
}

function readState(logger: Logger): boolean {
  try {
    return isSwitchedOn(application);
  } catch (error) {
    logger.error("start at login: %s", error);
    return false;
  }
}

/** Switches it, or gives the menu item by which the user does. */
export default function autolaunch(logger: Logger): TrayItem;
export default function autolaunch(logger: Logger, isOn: boolean): undefined;
export default function autolaunch(logger: Logger, isOn?: boolean): TrayItem | undefined {
  if (isOn !== undefined) {
    change(isOn);
    return undefined;
  }
  return {
    label: "Zapni pri štarte",
    checked: readState(logger),
    action() {
      try {
        change(!this.checked);
        this.checked = !this.checked;
      } catch (error) {
        logger.error("start at login: %s", error);
      }
    },
  };
}
