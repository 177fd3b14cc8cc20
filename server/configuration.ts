import { readFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import JSON5 from "json5";
import type { OlvaPathMap } from "../lib/config-path.ts";
import { expandHome } from "../lib/config-path.ts";
import type { EzdravieSettings } from "../lib/ezdravie/client.ts";
import { createLogger, initLogger, type LogStream } from "../lib/logger.ts";
import { forUI } from "../lib/progress.ts";
import { readJson5 } from "../lib/read-json5.ts";
import { decodeText } from "../shared/decode-text.ts";
import type { HelpDesk } from "../shared/types/desktop.ts";
import { merge } from "./merge.ts";

/** The program's own settings. */
export interface QzSettings {
  olvaPathMap: OlvaPathMap;
  server_name?: string;
  logQueryPerf?: boolean | string;
  initialStreams?: LogStream[];
  /** Up to five digits; empty or all zeros means none. */
  installId?: string;
  /** How the maker calls the customer. */
  customer?: string;
  /** Where workstations send their tickets. */
  helpDesk?: HelpDesk;
  /** The laboratory tables are loaded when the practice has this identity. */
  labDefIdentity?: string;
  updateDataOnBoot?: boolean;
  forkDbServer?: boolean;
  db_drop?: boolean;
  patientImport?: { when?: number | boolean; source?: string };
  /** Addresses of the published configuration tables. */
  remoteTables?: { sumar?: string; labdef?: string; labmap?: string };
  /** Addresses of the hosting services from which price lists and templates come. */
  gitHosts?: { github?: string; githubApi?: string; gitlab?: string; bitbucket?: string };
  /** E-mail, first password and name of the accounts with which a practice without a list of its own starts. */
  builtinAccounts?: { [username: string]: { email: string; password: string; display: string } };
  [key: string]: unknown;
}

export interface Configuration {
  host?: string;
  port?: number;
  olvaPublicPath?: string;
  qz: QzSettings;
  pouchdb: { port: number; adapter?: string };
  ezdravie?: EzdravieSettings & { disable?: boolean };
  [key: string]: unknown;
}

declare module "../lib/application.ts" {
  interface Settings {
    qz: QzSettings;
    pouchdb: Configuration["pouchdb"];
    ezdravie: Configuration["ezdravie"];
  }
}

const fileName = "olva-hx.config";

function programFolder(): string {
  const { programdata } = process.env;
  if (programdata) return join(programdata, "olva");
  return process.platform === "darwin" ? join(homedir(), "Library/Preferences/olva") : "/var/lib/olva";
}

function readConfigFile(path: string): unknown {
  forUI(`konfigurácia: ${path}`);
  let text: string;
  try {
    text = decodeText(readFileSync(path));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
    createLogger("config").debug("not found: %s", path);
    return undefined;
  }
  try {
    const configuration: unknown = JSON5.parse(text);
    forUI("... nahrané");
    return configuration;
  } catch (error) {
    throw new Error(`${path}: ${(error as Error).message}`, { cause: error });
  }
}

/** The files that hold the settings of this computer, each over the one before; the last one only those of plugins. */
export const settingsPlaces = {
  program: () => join(programFolder(), fileName),
  user: () => join(homedir(), ".olva", fileName),
  override: () => process.env["OLVA_CONFIG_OVERRIDE"],
  plugins: () => join(import.meta.dirname, "plugins.local.yml"),
};
export type SettingsPlace = keyof typeof settingsPlaces;
export type SettingsFiles = { [place in SettingsPlace]?: string };

type LocalConfiguration = Partial<Configuration> & { qz: QzSettings };

/**
 * The settings of this computer: the program's file, the user's file over it, the overrides over both. Names the
 * data root when nobody else did.
 *
 * @param files read in place of those that lie here
 */
export function readLocal(overrides?: unknown, files: SettingsFiles = {}): LocalConfiguration {
  const ofUser = readConfigFile(files.user ?? settingsPlaces.user());
  const ofProgram = readConfigFile(files.program ?? settingsPlaces.program());
  const merged = merge(merge(ofProgram, ofUser), overrides) as Partial<Configuration> | undefined;
  const olvaPathMap: OlvaPathMap = { ...merged?.qz?.olvaPathMap };
  olvaPathMap.root ||= productionRoot(process.env) ?? programFolder();
  return {
    ...merged,
    qz: { ...merged?.qz, olvaPathMap },
    olvaPublicPath: join(expandHome(olvaPathMap.root), "public"),
  };
}

/** The same, and starts the logger by them. */
export function loader(overrides?: unknown): LocalConfiguration {
  const configuration = readLocal(overrides);
  initLogger(configuration);
  return configuration;
}

/** The file that the environment names, which lets several servers run from one program; else one beside the server. */
async function loadOverrides(folder: string, named = settingsPlaces.override()): Promise<unknown> {
  if (named) return readJson5(named);
  for (const extension of ["ts", "js", "json"]) {
    const path = join(folder, `config.local.override.${extension}`);
    try {
      if (extension === "json") return JSON.parse(readFileSync(path, "utf8"));
      return ((await import(pathToFileURL(path).href)) as { default: unknown }).default;
    } catch (error) {
      const { code, message } = error as NodeJS.ErrnoException;
      const isMissing = code === "ENOENT" || (code === "ERR_MODULE_NOT_FOUND" && message.includes(path));
      if (!isMissing) throw error;
    }
  }
  return undefined;
}

function productionRoot(env: NodeJS.ProcessEnv): string | undefined {
  return env["NODE_ENV"] === "production" ? env["OLVA_PATH_ROOT"] || "~/.olva" : undefined;
}

/** What a production server takes from its environment; no other environment has a layer of its own. */
export function environmentLayer(env: NodeJS.ProcessEnv): unknown {
  const root = productionRoot(env);
  if (!root) return undefined;
  return {
    host: env["SERVER_HOST"] || "0.0.0.0",
    port: Number(env["SERVER_PORT"] || 3000),
    qz: {
      server_name: env["OLVA_SERVER_NAME"],
      olvaPathMap: { root },
      logQueryPerf: env["OLVA_LOG_QUERY_PERF"] || true,
    },
  };
}

/**
 * All layers: the base file beside the server, this computer's settings, the environment.
 *
 * @param read `readLocal` where a log of the server's own must not be opened
 * @param files read in place of those that lie here; an empty name stands for none
 */
export async function loadConfiguration(
  folder: string,
  overrides?: unknown,
  read: typeof readLocal = loader,
  files: SettingsFiles = {},
): Promise<Configuration> {
  const base: unknown = JSON.parse(readFileSync(join(folder, "config.json"), "utf8"));
  const local = read(merge(await loadOverrides(folder, files.override), overrides), files);
  return merge(merge(base, local), environmentLayer(process.env)) as Configuration;
}
