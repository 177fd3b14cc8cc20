/** One window of the desktop: its page, what the page says, and what can be done with it. */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import type { Browser } from "./browser.ts";
import { log } from "./log.ts";
import { a4 } from "./pdf.ts";
import { fromBase64, fromText, toText } from "./wire.ts";

export interface WindowOptions {
  /** The address that it shows; without one it is a page of the host's own. */
  url?: string | undefined;
  /** Markup that it shows there, in place of what the server has. */
  page?: string | undefined;
  /** What the page finds as globals, before any of its scripts runs. */
  globals?: { [name: string]: unknown };
  /** Runs in each page before the page's own scripts. Its functions can be called (`call`). */
  script?: string;
  /** After each page that has loaded, the first one too. */
  onLoad?: (window: DesktopWindow) => void;
  /** Pixels. Without it the window opens as it was left the last time. */
  size?: readonly [width: number, height: number];
  /** Without it, too. */
  isMaximized?: boolean;
  /** The window in front of which it stays until it is closed. */
  parent?: string;
  portal?: Portal;
}

/** Somebody else's pages. They reach nothing of ours; our script, in a world of its own, reaches the named channels. */
export interface Portal {
  channels: readonly string[];
  /** Links to other hosts open in the system's browser. */
  staysOnHost?: boolean;
}

/** What a page says: on a channel, with an id when it wants an answer. */
export interface PageMessage {
  channel: string;
  payload: unknown;
  id?: string;
  /** The page goes on meanwhile, so the answer may take its time. */
  mayTake?: boolean;
}

/** What the bridge itself says, whatever the page is. */
export type Wish =
  { wish: "close" | "front" } | { wish: "open"; address: string } | { wish: "key"; key: string };

/** Who hears a window. */
export interface Surroundings {
  browser: Browser;
  keys: readonly string[];
  hear(from: DesktopWindow, message: PageMessage): Promise<unknown>;
  wish(from: DesktopWindow, wish: Wish): void;
}

interface Context {
  id: number;
  /** In all processes of the browser: the next page may have a context of the same `id`. */
  uniqueId: string;
  origin: string;
  name: string;
  auxData: { isDefault: boolean; frameId: string };
}
interface Evaluated {
  result: { value?: unknown; objectId?: string };
  exceptionDetails?: { text: string; exception?: { description?: string } };
}
interface Deferred<Value> {
  promise: Promise<Value>;
  resolve(value: Value): void;
}
function defer<Value>(): Deferred<Value> {
  let resolve!: (value: Value) => void;
  const promise = new Promise<Value>((done) => {
    resolve = done;
  });
  return { promise, resolve };
}

/** Pages of the host's own have an address that no server answers. */
const ownAddress = (name: string): string => `https://desktop.invalid/${name}`;
/**
 * The empty page with which a window begins. It comes from no server, or a busy computer shows the browser's own page
 * about that. The browser remembers by it where the user has put the window, but only when there is no dot in it.
 */
export const emptyPage = (name: string): string =>
  `data:text/html,${encodeURIComponent(`<title>Olva</title><${name}>`)}`;
const binding = "olvaBridge";
const world = "olva";
const bridge = readFileSync(join(import.meta.dirname, "bridge.js"), "utf8");
const questionPath = "/.olva-desktop/";

export class DesktopWindow {
  readonly name: string;
  readonly options: WindowOptions;
  readonly closed: Promise<void>;
  /** Where it began. The bridge belongs to the documents of that server. */
  url: string;
  private readonly around: Surroundings;
  private readonly sessionId: string;
  private readonly targetId: string;
  private readonly contexts = new Map<number, Context>();
  /** Answers for which the page waits: question and request come in either order. */
  private readonly answers = new Map<string, Deferred<unknown>>();
  private readonly loadListeners = new Set<() => void>();
  private readonly failureListeners = new Set<() => void>();
  private readonly ready = defer<void>();
  private readonly gone = defer<void>();
  private scriptId: string | undefined;
  private begun: Promise<unknown> | undefined;

  constructor(
    name: string,
    options: WindowOptions,
    target: { sessionId: string; targetId: string },
    around: Surroundings,
  ) {
    this.name = name;
    this.options = { ...options };
    this.around = around;
    this.sessionId = target.sessionId;
    this.targetId = target.targetId;
    this.url = options.url ?? ownAddress(name);
    this.closed = this.gone.promise;
    const stop = around.browser.on(this.sessionId, (method, params) => this.take(method, params));
    void this.closed.then(stop);
    const { onLoad } = options;
    if (onLoad) this.onLoad(() => onLoad(this));
  }

  private async ask<Result>(method: string, params: object = {}): Promise<Result> {
    for (const end = Date.now() + 10_000; ; await pause(50)) {
      try {
        return await this.around.browser.call<Result>(method, params, this.sessionId);
      } catch (error) {
        // For a moment a window whose page has just changed can't be asked.
        if (!/active page/.test((error as Error).message) || Date.now() > end) throw error;
      }
    }
  }

  private get origin(): string {
    return new URL(this.url).origin;
  }

  /** Before the window loads anything. `place` is that of its left upper corner. */
  async start(place: { left?: number; top?: number } = {}): Promise<void> {
    const { portal, script, size, isMaximized } = this.options;
    const staysHere = !portal || portal.staysOnHost;
    const patterns = [
      { urlPattern: `*${questionPath}*` },
      ...(staysHere ? [{ urlPattern: "*", resourceType: "Document" }] : []),
    ];
    await Promise.all([
      this.ask("Page.enable"),
      this.ask("Runtime.enable"),
      this.ask("Runtime.addBinding", { name: binding, ...(portal && { executionContextName: world }) }),
      this.ask("Fetch.enable", { patterns }),
      this.ask("Runtime.runIfWaitingForDebugger"),
    ]);
    // The last one of that name may have been maximised.
    if (size || isMaximized === false) await this.setBounds({ windowState: "normal" });
    if (size) await this.setBounds({ ...place, width: size[0], height: size[1] });
    if (isMaximized) await this.setBounds({ windowState: "maximized" });
    // The empty page needs no scripts.
    await Promise.all([this.installBridge(), script && this.addScript(script)]);
    await this.load();
  }

  /** No way back leads to the empty page. Who goes back before this has ended would stay there. */
  private begin(): Promise<unknown> {
    this.begun ??= this.ask("Page.resetNavigationHistory").catch(() => {});
    return this.begun;
  }

  private async addScript(source: string): Promise<string> {
    const { portal } = this.options;
    const { identifier } = await this.ask<{ identifier: string }>("Page.addScriptToEvaluateOnNewDocument", {
      source,
      ...(portal && { worldName: world }),
    });
    return identifier;
  }

  private async installBridge(): Promise<void> {
    const { portal, globals = {} } = this.options;
    const config = toText({
      // Whoever stays on his host may move within it.
      origin: portal?.staysOnHost ? null : this.origin,
      binding,
      keys: this.around.keys,
      isPortal: portal !== undefined,
      globals,
    });
    const former = this.scriptId;
    if (former) await this.ask("Page.removeScriptToEvaluateOnNewDocument", { identifier: former });
    this.scriptId = await this.addScript(`{ ${bridge}\ninstallBridge(${config}); }`);
  }

  private async load(): Promise<void> {
    const { errorText } = await this.ask<{ errorText?: string }>("Page.navigate", { url: this.url });
    if (errorText) throw new Error(`${this.url}: ${errorText}`);
    await this.begin();
  }

  /** Whether this address belongs to the window. A portal may move to its safe address, or to that with "www." */
  private mayShow(address: string): boolean {
    if (new URL(address).origin === this.origin) return true;
    const hostOf = (url: string) => new URL(url).hostname.replace(/^www\./, "");
    if (!this.options.portal || hostOf(address) !== hostOf(this.url)) return false;
    this.url = address;
    return true;
  }

  /** Shows another address, or another page of the host's own. */
  async show(next: Pick<WindowOptions, "url" | "page">): Promise<void> {
    this.options.url = next.url;
    this.options.page = next.page;
    this.url = next.url ?? ownAddress(this.name);
    await this.installBridge();
    await this.load();
  }

  /** Ours, in the window's own page: neither a frame nor a page to which a link has led. */
  private isTrusted({ origin, name, auxData }: Context): boolean {
    if (auxData.frameId !== this.targetId || origin !== this.origin) return false;
    return this.options.portal ? name === world : auxData.isDefault;
  }

  private take(method: string, params: { [name: string]: unknown }): void {
    if (method === "Runtime.executionContextCreated") {
      const context = params["context"] as Context;
      this.contexts.set(context.id, context);
      if (this.isTrusted(context)) this.ready.resolve();
    } else if (method === "Runtime.executionContextDestroyed") {
      this.contexts.delete(params["executionContextId"] as number);
    } else if (method === "Runtime.executionContextsCleared") {
      this.contexts.clear();
    } else if (method === "Runtime.bindingCalled") {
      const context = this.contexts.get(params["executionContextId"] as number);
      if (context && this.isTrusted(context)) this.hear(fromText(params["payload"] as string));
      else log.warn("a page without the right to speak was not heard in the window %s", this.name);
    } else if (method === "Fetch.requestPaused") {
      this.answerRequest(params as unknown as PausedRequest).catch((error) => {
        log.warn("a request of the window %s was not answered: %s", this.name, (error as Error).message);
      });
    } else if (method === "Page.loadEventFired") {
      for (const listener of this.loadListeners) listener();
    } else if (method === "Page.frameNavigated") {
      const { id, url, unreachableUrl } = params["frame"] as {
        id: string;
        url: string;
        unreachableUrl?: string;
      };
      if (id !== this.targetId) return;
      if (unreachableUrl?.startsWith(this.origin)) for (const listener of this.failureListeners) listener();
      if (url !== emptyPage(this.name)) void this.begin();
    }
  }

  private hear(message: unknown): void {
    const said = message as PageMessage | Wish | { file: string };
    if ("file" in said) void this.findFile(said.file);
    else if ("wish" in said) this.around.wish(this, said);
    else {
      const { portal } = this.options;
      const isAllowed = !portal || portal.channels.includes(said.channel);
      if (!isAllowed) log.warn("the window %s may not use the channel %s", this.name, said.channel);
      const answer = isAllowed ? this.around.hear(this, said) : Promise.resolve(null);
      const { id, mayTake } = said;
      // The page may go on with it to the next one, and the way back has to lead to this one.
      if (mayTake)
        void Promise.all([answer, this.begin()]).then(([value]) =>
          this.run(`olvaDesktop.answer(${toText(id)}, ${toText(toText(value))})`),
        );
      else if (id) void answer.then((value) => this.answerFor(id).resolve(value));
    }
  }

  private answerFor(id: string): Deferred<unknown> {
    const answer = this.answers.get(id) ?? defer<unknown>();
    this.answers.set(id, answer);
    return answer;
  }

  private async answerRequest({ requestId, request, frameId }: PausedRequest): Promise<void> {
    const fulfil = (body: string, type: string) =>
      this.ask("Fetch.fulfillRequest", {
        requestId,
        responseCode: 200,
        responseHeaders: [
          { name: "content-type", value: `${type}; charset=utf-8` },
          { name: "cache-control", value: "no-store" },
        ],
        body: Buffer.from(body).toString("base64"),
      });
    const { origin, pathname } = new URL(request.url);
    const { page, portal } = this.options;
    if (origin === this.origin && pathname.startsWith(questionPath)) {
      const id = pathname.slice(questionPath.length);
      const value = await this.answerFor(id).promise;
      this.answers.delete(id);
      await fulfil(toText(value), "application/json");
    } else if (frameId !== this.targetId || (portal && !portal.staysOnHost)) {
      await this.ask("Fetch.continueRequest", { requestId });
    } else if (!this.mayShow(request.url)) {
      await this.ask("Fetch.failRequest", { requestId, errorReason: "Aborted" });
      this.around.wish(this, { wish: "open", address: request.url });
    } else if (page !== undefined) {
      // Also when it is loaded again.
      await fulfil(page, "text/html");
    } else await this.ask("Fetch.continueRequest", { requestId });
  }

  private async evaluate(expression: string, more: object = {}): Promise<Evaluated["result"]> {
    const { portal } = this.options;
    const own = portal && [...this.contexts.values()].find((context) => this.isTrusted(context));
    if (!portal) await Promise.race([this.ready.promise, this.closed]);
    // A link or a redirect may have led elsewhere, where nobody may learn what is said here.
    else if (!own) throw new Error(`the window ${this.name} shows no page of ${this.origin}`);
    const { result, exceptionDetails } = await this.ask<Evaluated>("Runtime.evaluate", {
      expression,
      awaitPromise: true,
      returnByValue: true,
      ...(own && { uniqueContextId: own.uniqueId }),
      ...more,
    });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result;
  }

  /** Runs an expression in the page, and gives its value. Never wait for it while the page waits for an answer. */
  async run<Value>(expression: string, more?: { userGesture?: boolean }): Promise<Value> {
    return (await this.evaluate(expression, more)).value as Value;
  }

  /** Calls a function of the page or of the portal's script; false when the page has none of that name. */
  call(name: string, ...args: unknown[]): Promise<boolean> {
    const list = args.map((argument) => toText(argument)).join(", ");
    return this.run(
      `(async () => typeof globalThis.${name} === "function" && (await ${name}(${list}), true))()`,
    );
  }

  /** Reaches the listeners that the page has by then. */
  send(channel: string, payload: unknown): void {
    const text = toText(toText(payload));
    this.run(`globalThis.olvaDesktop?.receive(${toText(channel)}, ${text})`).catch((error) => {
      log.warn("the window %s did not get %s: %s", this.name, channel, (error as Error).message);
    });
  }

  private async findFile(id: string): Promise<void> {
    const { objectId } = await this.evaluate(`olvaDesktop.take(${toText(id)})`, { returnByValue: false });
    // One that another program made only for the drop lies nowhere. The page waits for an answer all the same.
    const { path } = await this.ask<{ path: string }>("DOM.getFileInfo", { objectId }).catch(() => ({
      path: "",
    }));
    await this.run(`olvaDesktop.answer(${toText(id)}, ${toText(toText(path))})`);
  }

  /** After each page that has loaded, until the function that comes back is called. */
  onLoad(listener: () => void): () => void {
    this.loadListeners.add(listener);
    return () => this.loadListeners.delete(listener);
  }

  /** The server did not answer: the window shows the browser's own page about that. */
  onFailure(listener: () => void): void {
    this.failureListeners.add(listener);
  }

  title(): Promise<string> {
    return this.run("document.title");
  }

  /** The address, as far as the page has come. The browser knows it also of a page that hangs. */
  async address(): Promise<string> {
    const { targetId } = this;
    const { targetInfo } = await this.around.browser.call<{ targetInfo: { url: string } }>(
      "Target.getTargetInfo",
      { targetId },
    );
    return targetInfo.url;
  }

  private async setBounds(bounds: object): Promise<void> {
    const { windowId } = await this.ask<{ windowId: number }>("Browser.getWindowForTarget");
    await this.ask("Browser.setWindowBounds", { windowId, bounds });
  }

  private async bounds(): Promise<Bounds> {
    return (await this.ask<{ bounds: Bounds }>("Browser.getWindowForTarget")).bounds;
  }

  private async isMinimized(): Promise<boolean> {
    return (await this.bounds()).windowState === "minimized";
  }

  /** Where a window of that size stands in the middle of this one. */
  async placeFor([ownWidth, ownHeight]: readonly [number, number]): Promise<{ left: number; top: number }> {
    const { left, top, width, height } = await this.bounds();
    return {
      left: Math.round(left + Math.max(0, width - ownWidth) / 2),
      top: Math.round(top + Math.max(0, height - ownHeight) / 3),
    };
  }

  /** In front, with the keyboard. */
  async focus(): Promise<void> {
    if (await this.isMinimized()) await this.setBounds({ windowState: "normal" });
    await this.ask("Page.bringToFront");
  }

  maximize(): Promise<void> {
    return this.setBounds({ windowState: "maximized" });
  }

  /** Onto the clipboard, by way of the page: one that came over plain http has no other means. */
  async copy(text: string): Promise<void> {
    await this.run(
      `(() => {
        const put = (event) => {
          event.clipboardData.setData("text/plain", ${toText(text)});
          event.preventDefault();
          event.stopImmediatePropagation();
        };
        addEventListener("copy", put, { capture: true, once: true });
        document.execCommand("copy");
        removeEventListener("copy", put, true);
      })()`,
      { userGesture: true },
    );
  }

  /** What the browser would send along to this address: its windows may be logged in there. */
  async cookiesFor(address: string): Promise<string> {
    const { cookies } = await this.ask<{ cookies: { name: string; value: string }[] }>("Network.getCookies", {
      urls: [address],
    });
    return cookies.map(({ name, value }) => `${name}=${value}`).join("; ");
  }

  /** As a JPEG, that many pixels wide. A minimised window has no picture. */
  async screenshot(pixels = 1280): Promise<Uint8Array<ArrayBuffer>> {
    if (await this.isMinimized()) await this.setBounds({ windowState: "normal" });
    const { visualViewport: shown } = await this.ask<{
      visualViewport: { clientWidth: number; clientHeight: number; zoom: number };
    }>("Page.getLayoutMetrics");
    // The part is measured in points of the screen's own scale, whatever the page's zoom is.
    const density = (await this.run<number>("devicePixelRatio")) / shown.zoom;
    const { data } = await this.ask<{ data: string }>("Page.captureScreenshot", {
      format: "jpeg",
      quality: 60,
      clip: {
        x: 0,
        y: 0,
        width: shown.clientWidth / density,
        height: shown.clientHeight / density,
        scale: pixels / shown.clientWidth,
      },
    });
    return fromBase64(data);
  }

  /** As the browser's own key does it. */
  async paste(): Promise<void> {
    await this.ask("Input.dispatchKeyEvent", { type: "keyDown", commands: ["paste"] });
  }

  /** As it would be printed. */
  async pdf(): Promise<Uint8Array<ArrayBuffer>> {
    const { data } = await this.ask<{ data: string }>("Page.printToPDF", a4);
    return fromBase64(data);
  }

  /** Asks the page, which asks its user when something would be lost; so it may stay open. */
  async close(): Promise<void> {
    await Promise.race([this.ask("Page.close"), this.closed]);
  }

  isSession(sessionId: string): boolean {
    return sessionId === this.sessionId;
  }

  isTarget(targetId: string | undefined): boolean {
    return targetId === this.targetId;
  }

  /** The browser has told that it is closed. */
  end(): void {
    this.gone.resolve();
  }
}

interface Bounds {
  left: number;
  top: number;
  width: number;
  height: number;
  windowState: string;
}

interface PausedRequest {
  requestId: string;
  frameId: string;
  request: { url: string };
}
