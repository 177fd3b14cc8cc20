/** Which installers of the update channel this workstation needs. */
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { UpdateEntry, UpdateManifest } from "../../shared/types/updates.ts";
import type { Logger } from "../shell/log.ts";

/** "hx" is the data server, "ui" the user interface; a program that is not installed has no version. */
export interface Versions {
  hx?: string | undefined;
  ui?: string | undefined;
}

const versionIn = (folder: string): string | undefined => {
  const description = join(folder, "package.json");
  return existsSync(description) ? JSON.parse(readFileSync(description, "utf8")).version : undefined;
};

/** Where the server has no package of its own, it has the application's version. */
export function installedVersions(applicationFolder: string): Versions {
  const ui = versionIn(applicationFolder);
  const server = join(applicationFolder, "server");
  return { ui, hx: existsSync(server) ? (versionIn(server) ?? ui) : undefined };
}

/** As the manifest names this system; none for one that has no installers. */
export function platformCodes(
  platform: string = process.platform,
  processor: string = process.arch,
): string[] {
  if (platform === "win32") return ["win", `win${processor}`];
  return platform === "linux" || platform === "darwin" ? [platform] : [];
}

const programs = [
  { ending: "olvaui-setup.exe", program: "ui" },
  { ending: "olvahx-setup.exe", program: "hx" },
] as const;

/** Any other version counts: a channel may also lead back to an older one. */
export function isUpgradeNeeded(
  fileName: string,
  { ver }: UpdateEntry,
  installed: Versions,
  logger: Logger,
): boolean {
  const found = programs.find(({ ending }) => fileName.endsWith(ending));
  if (!found) {
    logger.warn("can't detect version for %s", fileName);
    return false;
  }
  const own = installed[found.program];
  return own !== undefined && own !== ver;
}

/** A name that leads into another folder, or a file that nobody can check, is not even offered. */
function isSafe(fileName: string, { sha256 }: UpdateEntry, logger: Logger): boolean {
  const reason = /[/\\]/.test(fileName)
    ? "its name has a separator"
    : !/^[\da-f]{64}$/i.test(sha256 ?? "") && "the manifest has no sha256 for it";
  if (reason) logger.warn("%s is skipped: %s", fileName, reason);
  return !reason;
}

export interface Installer extends UpdateEntry {
  fileName: string;
}

/** Each file once, with the versions by which it was found. */
export function neededInstallers(
  manifest: UpdateManifest,
  codes: readonly string[],
  installed: Versions,
  logger: Logger,
): { installers: Installer[]; versions: (string | undefined)[] } {
  const installers = new Map<string, Installer>();
  const versions: (string | undefined)[] = [];
  for (const program of installed.hx === undefined ? ["ui"] : ["hx", "ui"]) {
    for (const code of codes) {
      for (const [fileName, entry] of Object.entries(manifest[`${program}-${code}`] ?? {})) {
        if (!isUpgradeNeeded(fileName, entry, installed, logger)) continue;
        if (!isSafe(fileName, entry, logger)) continue;
        installers.set(fileName, { fileName, ...entry });
        versions.push(entry.ver);
      }
    }
  }
  return { installers: [...installers.values()], versions };
}
