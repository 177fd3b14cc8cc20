/** The desktop's windows, each under its name; the one with the user interface is `main`. */
import type { Browser } from "./browser.ts";
import { log } from "./log.ts";
import { openAddress } from "./system.ts";
import { DesktopWindow, emptyPage, type Surroundings, type WindowOptions, type Wish } from "./window.ts";

/** A busy computer takes its time. */
const patience = 60_000;

/** Ready-made options, by name. */
export const templates = {
  /** Somebody else's site. */
  externalWeb: { portal: { channels: [] } },
} as const satisfies { [name: string]: WindowOptions };

interface Attached {
  sessionId: string;
  targetInfo: { targetId: string; type: string; url: string; openerId?: string };
}

let browser: Browser | undefined;
let hear: Surroundings["hear"] = async () => null;
let current: DesktopWindow | undefined;
const opened = new Map<string, DesktopWindow>();
const opening = new Map<string, Promise<DesktopWindow>>();
/** Windows that were asked for and have not come yet, by their first address. */
const expected = new Map<string, (target: { sessionId: string; targetId: string }) => void>();
const keys = new Map<string, () => void>();
const takers: ((url: string) => boolean)[] = [];

function openElsewhere(address: string): void {
  if (!takers.some((take) => take(address))) void openAddress(address);
}

function follow(from: DesktopWindow, said: Wish): void {
  if (said.wish === "close") void from.close();
  else if (said.wish === "key") keys.get(said.key)?.();
  else if (said.wish === "open") openElsewhere(said.address);
  else {
    current = from;
    // No window is really modal: this one comes back to the front.
    const child = [...opened.values()].find(({ options }) => options.parent === from.name);
    child?.focus().catch(() => {});
  }
}

async function attach({ sessionId, targetInfo }: Attached, owner: Browser): Promise<void> {
  const { targetId, type, url } = targetInfo;
  const arrived = expected.get(url);
  if (arrived) {
    expected.delete(url);
    arrived({ sessionId, targetId });
    return;
  }
  // A portal may open windows, unless it has to stay on its host. In one of our own pages somebody else's frame does:
  // links in a message, for instance.
  const mayNot = [...opened.values()].some(
    (window) =>
      window.isTarget(targetInfo.openerId) && (!window.options.portal || window.options.portal.staysOnHost),
  );
  if (type === "page" && mayNot) {
    const address = await firstAddress(owner, sessionId);
    await owner.call("Target.closeTarget", { targetId });
    if (address) openElsewhere(address);
    return;
  }
  await owner.call("Runtime.runIfWaitingForDebugger", {}, sessionId);
  await owner.call("Target.detachFromTarget", { sessionId });
}

/** Where a new window wants to go. It never gets there. */
function firstAddress(owner: Browser, sessionId: string): Promise<string | undefined> {
  return new Promise((resolve) => {
    const stop = owner.on(sessionId, (method, { url }) => {
      if (method === "Page.frameStartedNavigating") finish(url as string);
    });
    const timer = setTimeout(() => finish(undefined), 3000);
    const finish = (address: string | undefined): void => {
      clearTimeout(timer);
      stop();
      resolve(address);
    };
    // Answered only when the window may go on, which it never may.
    owner.call("Page.enable", {}, sessionId).catch(() => {});
  });
}

async function expectTarget(address: string): Promise<{ sessionId: string; targetId: string }> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      expected.delete(address);
      reject(new Error("Prehliadač neotvoril okno."));
    }, patience);
    expected.set(address, (target) => {
      clearTimeout(timer);
      resolve(target);
    });
  });
}

async function openNew(name: string, options: WindowOptions): Promise<DesktopWindow> {
  if (!browser) throw new Error("no browser was started");
  const address = emptyPage(name);
  const target = expectTarget(address);
  browser.openWindow(address);
  const window = new DesktopWindow(name, options, await target, {
    browser,
    keys: [...keys.keys()],
    hear: (from, message) => hear(from, message),
    wish: follow,
  });
  opened.set(name, window);
  current = window;
  const { parent = "", size } = options;
  await window.start(size && (await opened.get(parent)?.placeFor(size)));
  return window;
}

/** An object, so that a test can put other windows in their place. */
export const windows = {
  /** Takes over a browser that has no windows yet. Give the keys first (`onKey`). */
  async start(owner: Browser): Promise<void> {
    browser = owner;
    // Those of a browser that has ended are gone with it.
    opened.clear();
    current = undefined;
    owner.onBrowser((method, params) => {
      if (method === "Target.attachedToTarget")
        attach(params as unknown as Attached, owner).catch((error) => log.warn("%s", error));
      else if (method === "Target.detachedFromTarget") {
        const { sessionId } = params as { sessionId: string };
        const window = [...opened.values()].find((window) => window.isSession(sessionId));
        if (!window) return;
        opened.delete(window.name);
        if (current === window) current = undefined;
        window.end();
      }
    });
    await owner.call("Target.setAutoAttach", {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
    });
  },

  /** Without a browser no window opens. */
  hasBrowser: (): boolean => browser?.isRunning === true,

  /** Opens a window, or brings the one of that name to the front as it is. */
  async open(name: string, options: WindowOptions = {}): Promise<DesktopWindow> {
    const known = opened.get(name);
    if (known) {
      await known.focus();
      return known;
    }
    // A key that is held down asks for it again and again.
    const window = opening.get(name) ?? openNew(name, options).finally(() => opening.delete(name));
    opening.set(name, window);
    return window;
  },

  find: (name: string): DesktopWindow | undefined => opened.get(name),

  /** The one with which the user works, or did last. */
  current: (): DesktopWindow | undefined => current ?? opened.get("main"),

  all: (): DesktopWindow[] => [...opened.values()],

  /** A key that works in each window of ours, such as "ctrl+alt+KeyP"; other programs keep it. */
  onKey(key: string, action: () => void): void {
    keys.set(key, action);
  },

  /** Who takes an address that a page wants to open in a new window, answers true; else the system's browser does. */
  onOpen(take: (url: string) => boolean): void {
    takers.push(take);
  },

  /** For `messages.ts`. */
  onMessage(hearer: Surroundings["hear"]): void {
    hear = hearer;
  },
};
