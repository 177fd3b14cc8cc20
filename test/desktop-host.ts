/** The desktop as the user starts it, in real windows. The test answers the questions of its dialogs. */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { type Browser, chromium, type Page } from "playwright-core";
import { serverFlags } from "./server.ts";

const entry = join(import.meta.dirname, "../modules/desktop/main.ts");

/** In the place of the program that shows dialogs: it tells what it was asked, and waits for the test. */
const dialogProgram = `#!/bin/sh
name=$(mktemp "$OLVA_TEST_DIALOGS/XXXXXX")
printf '%s\\n' "$@" > "$name"
mv "$name" "$name.asked"
while [ ! -e "$name.answer" ]; do sleep 0.05; done
cat "$name.answer"
[ -s "$name.answer" ]
`;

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
  /** The window whose address or title fits. */
  page(fits: string | RegExp): Promise<Page>;
  dialog(): Promise<Dialog>;
  /** Ends it, at once and without asking. */
  stop(): Promise<void>;
}

async function until<Value>(look: () => Value | undefined | Promise<Value | undefined>): Promise<Value> {
  for (const end = Date.now() + 60_000; Date.now() < end; await wait(50)) {
    const found = await look();
    if (found !== undefined) return found;
  }
  throw new Error(`it did not come: ${look}`);
}

/** `home` is that of an earlier run; else a new user starts it. */
export async function startDesktop(
  env: { [name: string]: string },
  home = mkdtempSync(join(tmpdir(), "olva-desktop-")),
): Promise<DesktopHost> {
  const programs = join(home, "bin");
  const asked = join(home, "dialogs");
  for (const folder of [programs, asked, join(home, "Documents")]) mkdirSync(folder, { recursive: true });
  writeFileSync(join(programs, "zenity"), dialogProgram);
  chmodSync(join(programs, "zenity"), 0o755);
  const data = join(home, ".config/olva");
  const portFile = join(data, "browser/DevToolsActivePort");
  rmSync(portFile, { force: true });

  const { XDG_CONFIG_HOME: _, ...inherited } = process.env;
  const child = spawn(process.execPath, [...serverFlags, entry, "--remote-debugging-port=0"], {
    env: {
      ...inherited,
      HOME: home,
      OLVA_TEST_DIALOGS: asked,
      ...env,
      PATH: `${programs}:${process.env["PATH"]}`,
    },
    stdio: ["ignore", "pipe", "pipe"],
  });
  let output = "";
  for (const stream of [child.stdout, child.stderr]) stream?.on("data", (text) => (output += text));
  const ended = once(child, "close");
  await until(() => {
    if (child.exitCode !== null) throw new Error(`the desktop ended with ${child.exitCode}\n${output}`);
    return existsSync(portFile) || undefined;
  });
  const port = readFileSync(portFile, "utf8").split("\n")[0];
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  return {
    process: child,
    browser,
    home,
    output: () => output,
    page: (fits) =>
      until(async () => {
        for (const page of browser.contexts().flatMap((context) => context.pages())) {
          const names = [page.url(), await page.title().catch(() => "")];
          if (names.some((name) => (typeof fits === "string" ? name.includes(fits) : fits.test(name))))
            return page;
        }
        return undefined;
      }),
    async dialog() {
      const name = await until(() => readdirSync(asked).find((file) => file.endsWith(".asked")));
      const path = join(asked, name.replace(".asked", ""));
      const options = readFileSync(`${path}.asked`, "utf8").trimEnd().split("\n");
      rmSync(`${path}.asked`);
      return {
        options,
        answer(text) {
          writeFileSync(`${path}.new`, text ?? "");
          renameSync(`${path}.new`, `${path}.answer`);
        },
      };
    },
    async stop() {
      if (child.exitCode === null && child.signalCode === null) child.kill("SIGKILL");
      await ended;
      await browser.close().catch(() => {});
    },
  };
}
