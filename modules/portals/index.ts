/** The portals of laboratories: each opens logged in, behind a wait dialog, and its script does the rest there. */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { type LaboratoryPortalTask, portalDeeds } from "../../shared/types/desktop.ts";
import { dialogs } from "../shell/dialogs.ts";
import { log } from "../shell/log.ts";
import { messages } from "../shell/messages.ts";
import { readOwnPage } from "../shell/own-page.ts";
import type { DesktopWindow } from "../shell/window.ts";
import { templates, windows } from "../shell/windows.ts";

type PortalName = "alphalab" | "synlab";

export interface Portal {
  name: PortalName;
  /** What its window function does for this task, and where that begins. */
  plan(task: LaboratoryPortalTask): { call: string; path: string };
  script: string;
  /** The user asks for a second window. */
  busy: string;
}

interface Opening {
  mayLogIn: boolean;
  /** How many pages may still get the window function: none once it has done, or begun, what it was called for. */
  calls: number;
  endWaiting(): void;
}

const PATIENCE = 30_000;
/** A login leads over a few pages. A portal that always leads elsewhere must not keep the window busy for ever. */
const MOST_CALLS = 20;

const openings = new Map<string, Opening>();
const page = readOwnPage(join(import.meta.dirname, "wait.html"));
const fields = readFileSync(join(import.meta.dirname, "fields.js"), "utf8");

/** The portal's own script stands in the module's folder. */
export const scriptOf = (folder: string): string =>
  `${fields}\n${readFileSync(join(folder, "portal.js"), "utf8")}`;

/** Whoever opens it closes it. */
export const waitForDlg = (parent = "main"): Promise<DesktopWindow> =>
  windows.open("wait", { page, size: [150, 100], parent });

export async function openPortal(
  { name, plan, script, busy }: Portal,
  address: string,
  task: LaboratoryPortalTask,
): Promise<void> {
  if (openings.has(name)) {
    await windows.find(name)?.focus();
    return dialogs.message(busy, "Informácia", "info");
  }
  const opening: Opening = { mayLogIn: true, calls: MOST_CALLS, endWaiting: () => {} };
  const waited = new Promise<void>((resolve) => {
    opening.endWaiting = resolve;
  });
  openings.set(name, opening);
  const timer = setTimeout(opening.endWaiting, PATIENCE);
  const { call, path } = plan(task);
  const onLoad = (window: DesktopWindow) => {
    if (opening.calls-- <= 0) return;
    // It ends with its page, or never when the page lacks what it waits for.
    window.call(call, task).catch((error) => log.info("%s: %s", name, (error as Error).message));
  };

  const dialog = await waitForDlg();
  try {
    const opened = windows.open(name, {
      ...templates.externalWeb,
      url: new URL(path, address).href,
      script,
      onLoad,
      portal: { channels: [`${name}-done`, `${name}-first-login`, "portal-fills"] },
    });
    // The window comes to the front, and is still empty.
    while (!windows.find(name) && (await Promise.race([opened, pause(50, "waits")])) === "waits");
    await dialog.focus();
    await opened;
    await dialog.focus();
  } catch (error) {
    // Why, says the browser in the window.
    log.error("%s: %s", name, (error as Error).message);
    opening.endWaiting();
  }
  const window = windows.find(name);
  const forget = () => {
    openings.delete(name);
    opening.endWaiting();
  };
  if (window) void window.closed.then(forget);
  else forget();

  await waited;
  clearTimeout(timer);
  await dialog.close().catch(() => {});
  if (!openings.has(name)) return;
  await window?.maximize();
  await window?.focus();
}

const stopCalls = (from: DesktopWindow): void => {
  const opening = openings.get(from.name);
  if (opening) opening.calls = 0;
};

async function take(from: DesktopWindow, deed: number): Promise<void> {
  // After a refused login the user may log in himself, and finds what he asked for.
  if (deed !== portalDeeds.loginRefused) stopCalls(from);
  // Its templates are all that was asked for.
  if (from.name === "alphalab" && deed === portalDeeds.opened) await from.close();
  else openings.get(from.name)?.endWaiting();
}

messages.on("portal-fills", (_, from) => stopCalls(from));
for (const name of ["alphalab", "synlab"] as const) {
  messages.on(`${name}-done`, ({ a }, from) => take(from, a));
  messages.answer(`${name}-first-login`, (isUsed, from) => {
    const opening = openings.get(from.name);
    if (opening && isUsed) opening.mayLogIn = false;
    return opening?.mayLogIn ?? false;
  });
}
