/** The desktop as the user starts it, in real windows. The test answers the questions of its dialogs. */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { delimiter, join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { type Browser, chromium, type Page } from "playwright-core";
import { temporaryFolder } from "../modules/shell/temporary.ts";
import { serverFlags } from "./server.ts";

const entry = join(import.meta.dirname, "../modules/desktop/main.ts");

/** In the places of system programs. Dialogs tell what they were asked, and wait for the test or the end of the desktop. */
const programs = {
  zenity: `name=$(mktemp "$HOME/dialogs/XXXXXX")
printf '%s\\n' "$@" > "$name"
mv "$name" "$name.asked"
while [ ! -e "$name.answer" ] && kill -0 $PPID; do sleep 0.05; done 2> /dev/null
cat "$name.answer"
[ -s "$name.answer" ]`,
  "xdg-open": `echo "$1" >> "$HOME/opened"`,
};

export interface Dialog {
  /** Each as "--title=…". */
  options: string[];
  /** A path, or "yes" to its first button; without one it is cancelled. */
  answer(text?: string): void;
}

export interface DesktopHost {
  process: ChildProcess;
  browser: Browser;
  /** Its home folder, with all that it keeps. */
  home: string;
  output(): string;
  /** The window whose address or title has this in it. */
  page(text: string): Promise<Page>;
  /** The next one that it shows. */
  dialog(): Promise<Dialog>;
  /** What it has given to the programs that the system has for it. */
  opened(): string[];
  /** Another start by the same user. Ends with its exit code. */
  startAgain(): Promise<number>;
  /** Ends it as a power cut would. */
  stop(): Promise<void>;
}

async function until<Value>(what: string, look: () => Value | undefined | Promise<Value | undefined>) {
  for (const end = Date.now() + 60_000; Date.now() < end; await wait(50)) {
    const found = await look();
    if (found !== undefined) return found;
  }
  throw new Error(`${what} did not come`);
}

/** Another start may go on with it. What earlier tests have left goes with the next one. */
export const newHome = (): Promise<string> => temporaryFolder("olva-desktop");

/** Links to all programs of this computer but some. */
function linkPrograms(folder: string, missing: readonly string[]): void {
  mkdirSync(folder, { recursive: true });
  for (const place of (process.env["PATH"] ?? "").split(delimiter).filter(existsSync)) {
    for (const name of readdirSync(place)) {
      const link = join(folder, name);
      if (!missing.includes(name) && !existsSync(link)) symlinkSync(join(place, name), link);
    }
  }
}

/** `home` may be that of an earlier run. Without a `server` it looks for the one that was used last. */
export async function startDesktop({
  env: more = {},
  home: known,
  server,
  browserOptions = [],
  missing = [],
}: {
  env?: { [name: string]: string };
  home?: string;
  server?: string;
  browserOptions?: string[];
  /** Programs that can't be started there, such as "zenity". */
  missing?: string[];
}): Promise<DesktopHost> {
  const home = known ?? (await newHome());
  const [bin, asked, data] = ["bin", "dialogs", ".config/olva"].map((folder) => join(home, folder)) as [
    string,
    string,
    string,
  ];
  for (const folder of [bin, asked, data]) mkdirSync(folder, { recursive: true });
  for (const [name, script] of Object.entries(programs)) {
    if (missing.includes(name)) continue;
    writeFileSync(join(bin, name), `#!/bin/sh\n${script}\n`);
    chmodSync(join(bin, name), 0o755);
  }
  const others = missing.length ? join(home, "programs") : process.env["PATH"];
  if (others && missing.length) linkPrograms(others, missing);
  if (server) writeFileSync(join(data, "settings.json"), JSON.stringify({ server }));
  const portFile = join(data, "browser/DevToolsActivePort");
  rmSync(portFile, { force: true });

  const { XDG_CONFIG_HOME: _, ...inherited } = process.env;
  const env = { ...inherited, HOME: home, ...more, PATH: `${bin}${delimiter}${others}` };
  const start = () =>
    spawn(process.execPath, [...serverFlags, entry, "--remote-debugging-port=0", ...browserOptions], {
      env,
      stdio: ["ignore", "pipe", "pipe"],
    });
  const child = start();
  let output = "";
  for (const stream of [child.stdout, child.stderr])
    stream.on("data", (text) => {
      output += text;
    });
  const ended = once(child, "close");
  const port = await until("the browser", () => {
    if (child.exitCode !== null) throw new Error(`the desktop ended with ${child.exitCode}\n${output}`);
    // The file is there a moment before what it says.
    return existsSync(portFile) ? /^\d+(?=\n)/.exec(readFileSync(portFile, "utf8"))?.[0] : undefined;
  });
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  // Playwright would answer the browser's own questions; they are for the user.
  for (const context of browser.contexts()) context.on("dialog", () => {});
  const pages = () => browser.contexts().flatMap((context) => context.pages());
  return {
    process: child,
    browser,
    home,
    output: () => output,
    page: (text) =>
      until(`the window ${text}`, async () => {
        for (const page of pages()) {
          const title = await page.title().catch(() => "");
          if (`${page.url()} ${title}`.includes(text)) return page;
        }
        return undefined;
      }),
    async dialog() {
      const name = await until("a dialog", () => readdirSync(asked).find((file) => file.endsWith(".asked")));
      const path = join(asked, name.replace(/\.asked$/, ""));
      const options = readFileSync(`${path}.asked`, "utf8").trimEnd().split("\n");
      rmSync(`${path}.asked`);
      return {
        options,
        answer(text = "") {
          writeFileSync(`${path}.new`, text);
          renameSync(`${path}.new`, `${path}.answer`);
        },
      };
    },
    opened: () =>
      existsSync(join(home, "opened"))
        ? readFileSync(join(home, "opened"), "utf8").trimEnd().split("\n")
        : [],
    async startAgain() {
      const [code] = await once(start(), "exit");
      return code as number;
    },
    async stop() {
      if (child.exitCode === null && child.signalCode === null) child.kill("SIGKILL");
      await ended;
      await browser.close().catch(() => {});
    },
  };
}
