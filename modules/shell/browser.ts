/**
 * A Chromium of our own, driven through its DevTools pipe: no port is open to other programs, and the browser ends
 * with the process that started it.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { rm } from "node:fs/promises";
import { join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { temporaryFolder } from "./temporary.ts";

/** Where the systems put a Chromium, Chrome or Edge; `OLVA_CHROMIUM` names another. */
export function findBrowser(): string {
  const { OLVA_CHROMIUM, PROGRAMFILES, "PROGRAMFILES(X86)": programFiles86, LOCALAPPDATA } = process.env;
  const windows = [PROGRAMFILES, programFiles86, LOCALAPPDATA].flatMap((folder) =>
    folder
      ? [
          join(folder, "Google/Chrome/Application/chrome.exe"),
          join(folder, "Microsoft/Edge/Application/msedge.exe"),
        ]
      : [],
  );
  const found = [
    OLVA_CHROMIUM,
    "/usr/bin/chromium",
    "/usr/bin/chromium-browser",
    "/usr/bin/google-chrome",
    "/usr/bin/microsoft-edge",
    "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
    "/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge",
    ...windows,
  ].find((path) => path && existsSync(path));
  if (!found) throw new Error("Nenašiel sa prehliadač Chromium, Chrome ani Edge.");
  return found;
}

interface Message {
  id?: number;
  method?: string;
  sessionId?: string;
  params?: { [name: string]: unknown };
  result?: unknown;
  error?: { message: string };
}

interface Call {
  sessionId: string | undefined;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

interface Start {
  program: string;
  profile: string;
  options: string[];
  env: NodeJS.ProcessEnv;
  /** The profile goes with the browser. */
  isTemporary: boolean;
}

const commonOptions = (profile: string): string[] => [
  `--user-data-dir=${profile}`,
  "--no-first-run",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-sync",
  // Chromium refuses to start for root otherwise, and warns in each window. Everybody else keeps its protection.
  ...(process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : []),
];

export class Browser {
  private readonly calls = new Map<number, Call>();
  private readonly listeners = new Set<(message: Message) => void>();
  private readonly child: ChildProcess;
  private readonly start: Start;
  private lastId = 0;
  private rest = "";
  /** Of the process. */
  readonly ended: Promise<void>;

  private constructor(start: Start, options: string[]) {
    this.start = start;
    const child = spawn(start.program, [...start.options, "--remote-debugging-pipe", ...options], {
      stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
      env: start.env,
      // Ctrl+C in a terminal is for this process alone, which lets each page ask first.
      detached: true,
    });
    this.child = child;
    this.ended = new Promise((resolve) => {
      child.once("error", () => resolve());
      child.once("exit", () => resolve());
    });
    const answers = child.stdio[4] as Readable;
    answers.setEncoding("utf8");
    answers.on("data", (text: string) => this.read(text));
    child.once("error", (error) => this.end(error));
    child.once("exit", () => this.end(new Error("Prehliadač sa ukončil.")));
    // Writing to a browser that has gone is told by its exit.
    (child.stdio[3] as Writable).on("error", () => {});
  }

  /** One that shows nothing, with a profile that goes with it. */
  static async startHidden(): Promise<Browser> {
    const program = findBrowser();
    const profile = await temporaryFolder("olva-browser");
    // What it leaves lying about goes with the profile.
    const env = { ...process.env, TMPDIR: profile };
    const start = { program, profile, options: commonOptions(profile), env, isTemporary: true };
    return new Browser(start, ["--headless", "--disable-gpu"]);
  }

  /** One for windows of the desktop. It has none yet, and outlives the last one. */
  static startVisible(profile: string, options: string[] = []): Browser {
    // Its own questions follow the language of the system, and no option.
    const env = { ...process.env, LANGUAGE: "sk" };
    const all = [...commonOptions(profile), ...options];
    const start = { program: findBrowser(), profile, options: all, env, isTemporary: false };
    return new Browser(start, ["--no-startup-window"]);
  }

  /** A window without tabs and address bar: a second start hands it over to this browser. */
  openWindow(address: string): void {
    const { program, options, env } = this.start;
    const child = spawn(program, [...options, `--app=${address}`], { stdio: "ignore", env });
    // Without an answer from the browser no window comes, and that is told by whoever waits for it.
    child.on("error", () => {});
  }

  get isRunning(): boolean {
    const { pid, exitCode, signalCode } = this.child;
    return pid !== undefined && exitCode === null && signalCode === null;
  }

  private read(text: string): void {
    const messages = (this.rest + text).split("\0");
    this.rest = messages.pop() ?? "";
    for (const message of messages) this.take(JSON.parse(message));
  }

  private take(message: Message): void {
    const { id, result, error } = message;
    const call = id === undefined ? undefined : this.calls.get(id);
    if (id !== undefined && call) {
      this.calls.delete(id);
      if (error) call.reject(new Error(error.message));
      else call.resolve(result);
    }
    for (const listener of [...this.listeners]) listener(message);
    if (message.method === "Target.detachedFromTarget") this.endSession(message.params?.["sessionId"]);
  }

  /** The browser answers nothing more about a page that was closed: whoever waits for it would wait forever. */
  private endSession(sessionId: unknown): void {
    for (const [id, call] of this.calls) {
      if (call.sessionId !== sessionId) continue;
      this.calls.delete(id);
      call.reject(new Error("Okno sa zatvorilo."));
    }
  }

  private end(error: Error): void {
    for (const { reject } of this.calls.values()) reject(error);
    this.calls.clear();
    this.listeners.clear();
  }

  call<Result>(method: string, params: object = {}, sessionId?: string): Promise<Result> {
    return new Promise((resolve, reject) => {
      if (!this.isRunning) return reject(new Error("Prehliadač sa ukončil."));
      const id = ++this.lastId;
      this.calls.set(id, { sessionId, resolve: resolve as (result: unknown) => void, reject });
      (this.child.stdio[3] as Writable).write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  /** What the browser itself says, and none of its pages. */
  onBrowser(listener: (method: string, params: { [name: string]: unknown }) => void): void {
    this.listeners.add(({ sessionId, method, params }) => {
      if (!sessionId && method) listener(method, params ?? {});
    });
  }

  /** Listens until the function that comes back is called. */
  on(sessionId: string, listener: (method: string, params: { [name: string]: unknown }) => void): () => void {
    const heard = (message: Message): void => {
      if (message.sessionId === sessionId && message.method) listener(message.method, message.params ?? {});
    };
    this.listeners.add(heard);
    return () => this.listeners.delete(heard);
  }

  async close(): Promise<void> {
    if (this.isRunning) {
      this.child.kill();
      await this.ended;
    }
    const { profile, isTemporary } = this.start;
    if (isTemporary) await rm(profile, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
  }
}
