/** A small window about this program. Where no tray is shown, it offers the items of the tray's menu. */
import { join } from "node:path";
import { messages } from "../shell/messages.ts";
import { readOwnPage } from "../shell/own-page.ts";
import type { TrayItem } from "../shell/tray.ts";
import type { DesktopWindow } from "../shell/window.ts";
import { windows } from "../shell/windows.ts";
import { facts } from "./facts.ts";

const page = readOwnPage(join(import.meta.dirname, "about.html"));
let offered: readonly TrayItem[] = [];
let onChange = (): void => {};
const shown = () => offered.map(({ label, checked }) => ({ label, checked }));

/** `changed` is called when a check mark has. */
export default function about(
  items: readonly TrayItem[] = [],
  changed: () => void = () => {},
): Promise<DesktopWindow> {
  offered = items;
  onChange = changed;
  return windows.open("about", {
    page,
    globals: { about: { ...facts(), items: shown() } },
    size: [650, 350],
    parent: "main",
  });
}

messages.on("about-pick", async ({ place }, from) => {
  const item = offered[place];
  if (!item) return;
  if (item.checked === undefined) {
    // What it does concerns the window behind this one.
    await from.close();
    await from.closed;
  }
  item.action();
  if (item.checked === undefined) return;
  from.send("about-items", shown());
  onChange();
});
