/**
 * The data server as a program of the desktop: an icon in the tray, and the server in the same process. Without a
 * desktop the server runs the same.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { format } from "node:util";
import yargs from "yargs";
import type { ServerApp } from "../lib/application.ts";
import { readJson5 } from "../lib/read-json5.ts";
import { RotatingFile } from "../lib/rotating-file.ts";
import { configureEnv } from "../modules/configure-env.ts";
import { Platform } from "../modules/platform.ts";
import { takeSingleInstance } from "../modules/shell/single-instance.ts";
import { showInFolder, userDataFolder } from "../modules/shell/system.ts";
import { NoDesktop, showTray } from "../modules/shell/tray.ts";
import { exitCodeOf } from "./backup/exit-error.ts";
import { quit } from "./quit.ts";

declare global {
  /** Set where the data server runs in this process. */
  var qzHxStarting: boolean | undefined;
}

type Settings = { [option: string]: unknown };

const applicationFolder = join(import.meta.dirname, "..");
const program = "olva-server";

/** The user's settings of this program, the lowest layer of its options. */
const readSettings = (path: string): Settings => (existsSync(path) ? (readJson5(path) as Settings) : {});

function parseOptions(words: string[], settings: Settings): Settings {
  const isDevelopment = process.env["NODE_ENV"] === "development";
  return yargs(words)
    .scriptName(program)
    .env("OLVA")
    .config(settings)
    .options({
      hidden: { describe: "start without an icon in the tray" },
      "updater.enable": {
        type: "boolean",
        default: true,
        describe: "enable/disable automatic application update",
      },
      "devtools.enable": { type: "boolean", default: isDevelopment, describe: "enable developer tools" },
      "devtools.show": { type: "boolean", describe: "open developer tools" },
      "log-pretty-print": {
        type: "boolean",
        default: false,
        describe: "write the server's log for the human eye",
      },
    })
    .version(false)
    .alias("h", "help")
    .parseSync();
}

function startLog(folder: string) {
  const file = new RotatingFile(join(folder, "log", "main.log"), { period: "1w", count: 3 });
  const write = (level: string, text: string, ...more: unknown[]) => {
    const line = `${new Date().toISOString()} [${level}] ${format(text, ...more)}\n`;
    process[level === "error" ? "stderr" : "stdout"].write(line);
    try {
      file.write(line);
    } catch {
      // A full disk must not keep the server from starting.
    }
  };
  return {
    info: (text: string, ...more: unknown[]) => write("info", text, ...more),
    error: (text: string, ...more: unknown[]) => write("error", text, ...more),
  };
}
type Log = ReturnType<typeof startLog>;

/** Its window needs a browser, which hardly anybody asks for. */
async function openAbout(folder: string): Promise<void> {
  const { showAbout } = await import("../modules/about/alone.ts");
  await showAbout(join(folder, "browser"));
}

/** An icon, unless nobody is there to see it. */
async function showIcon(folder: string, log: Log, app: () => ServerApp | undefined): Promise<void> {
  try {
    await showTray({
      icon: join(applicationFolder, Platform.getIcon("server").tray),
      tooltip: "OLVA Server",
      items: [
        {
          label: "O aplikácii",
          accelerator: "CmdOrCtrl+F10",
          action: () => void openAbout(folder).catch((error) => log.error("the about window: %s", error)),
        },
        {
          label: "Lokalita dátových súborov",
          action: () => {
            const folder = app()?.olvaPath("olva-data");
            if (folder) void showInFolder(folder);
          },
        },
        { label: "Ukončiť server", action: quit },
      ],
    });
  } catch (error) {
    if (!(error instanceof NoDesktop)) throw error;
    log.info("no icon in the tray: %s", error.message);
  }
}

async function hxStart(folder: string, log: Log, isHidden: boolean): Promise<void> {
  let app: ServerApp | undefined;
  if (!isHidden) await showIcon(folder, log, () => app);
  // Earlier installations have the server's files in "server", later ones its whole folder.
  const paths = ["server/server.ts", "server/server/server.ts"].map((path) => join(applicationFolder, path));
  const { loadServer } = (await import(
    pathToFileURL(paths.find(existsSync) ?? "").href
  )) as typeof import("./server.ts");
  const loaded = await loadServer({ listen: true });
  app = loaded.app;
  log.info("Local HX server started");
  await loaded.booted;
}

/** As long as a server that serves nobody lives, its databases are locked, and no other one can start. */
async function giveUp(error: unknown): Promise<never> {
  const { tellFailure } = await import("./failed-start.ts");
  tellFailure(error);
  process.exit(exitCodeOf(error));
}

async function main(words: string[]): Promise<void> {
  const folder = userDataFolder(program);
  const settingsPath = join(folder, "settings.json");
  const settings = readSettings(settingsPath);
  const { hidden } = parseOptions(words, settings);

  const log = startLog(folder);
  log.info("logging enabled");
  log.info("looked for configuration file: %s", settingsPath);
  for (const event of ["uncaughtException", "unhandledRejection"])
    process.on(event, (error) => log.error("%s", error));
  // Reporting a broken pipe would break it again, without end.
  for (const stream of [process.stdout, process.stderr]) stream.on("error", () => {});

  globalThis.qzHxStarting = true;
  if (!(await takeSingleInstance(folder))) {
    log.info("application is already running");
    console.log("dátový server už bol spustený samostatne [UI]");
    process.exit();
  }
  const isHidden = Boolean(hidden) && !["false", "0"].includes(String(hidden));
  await hxStart(folder, log, isHidden).catch((error) => {
    log.error("%s", error);
    return giveUp(error);
  });
}

const words = process.argv.slice(2);
configureEnv();
if (words.some((word) => word === "backup" || word === "restore")) {
  const { runCmd } = await import("./backup/command.ts");
  process.exit(await runCmd(words));
}
await main(words).catch((error) => {
  console.error(error);
  return giveUp(error);
});
