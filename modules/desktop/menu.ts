/** The menu of the tray's icon. Many desktops show none: the about window has the same items. */
import { join } from "node:path";
import about from "../about/index.ts";
import autolaunch from "../autolaunch/index.ts";
import { Platform } from "../platform.ts";
import { log } from "../shell/log.ts";
import { NoDesktop, showTray, type Tray, type TrayItem } from "../shell/tray.ts";
import { windows } from "../shell/windows.ts";
import support from "../support/index.ts";
import { userInfo } from "./user.ts";

const icon = join(import.meta.dirname, "../..", Platform.getIcon("olva").tray);
let tray: Tray | undefined;

const items: TrayItem[] = [
  ...support(userInfo),
  autolaunch(log),
  // Asks when something would be lost, and takes the other windows with it.
  { label: "Ukončiť", action: () => void windows.find("main")?.close() },
];

function openAbout(): void {
  about(items, () => tray?.update(all)).catch((error) => log.error("about: %s", error));
}
const all: TrayItem[] = [{ label: "O aplikácii", accelerator: "CmdOrCtrl+F10", action: openAbout }, ...items];

/** Before there is a window: its keys are known from its beginning. */
export function startMenu(): void {
  windows.onKey("ctrl+F10", openAbout);
  showTray({ icon, tooltip: "Olva", items: all }).then(
    (shown) => {
      tray = shown;
    },
    (error) => {
      if (error instanceof NoDesktop) log.info("no icon in the tray: %s", error.message);
      else log.error("tray: %s", error);
    },
  );
}
