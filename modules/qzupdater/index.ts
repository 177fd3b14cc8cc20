/** Brings new versions of this program and of the data server, which the server keeps for its workstations. */
import { spawn } from "node:child_process";
import { createHash } from "node:crypto";
import { once } from "node:events";
import { createReadStream } from "node:fs";
import { chmod, rm } from "node:fs/promises";
import { homedir } from "node:os";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import type { UpdateManifest } from "../../shared/types/updates.ts";
import { dialogs } from "../shell/dialogs.ts";
import { download } from "../shell/files.ts";
import type { Logger } from "../shell/log.ts";
import { userFolder } from "../shell/system.ts";
import type { DesktopWindow } from "../shell/window.ts";
import { type Installer, installedVersions, neededInstallers, platformCodes } from "./installers.ts";

/**
 * Two levels above this module: the folder with the program's package.json, and the one where
 * elevate.exe is looked for.
 */
const usualFolder = join(import.meta.dirname, "../..");

/**
 * Reads the file as a stream, so a large installer never lies in memory whole. The digest comes in
 * small letters, while the manifest may use capitals.
 */
async function check(path: string, { fileName, sha256 }: Installer): Promise<void> {
  const hash = createHash("sha256");
  await pipeline(createReadStream(path), hash);
  if (hash.digest("hex") === sha256.toLowerCase()) return;
  throw new Error(`Súbor ${fileName} sa nezhoduje s kontrolným súčtom a nebude spustený.`);
}

/** Where the installer lies now: whole, and the very one of the manifest. */
async function bring(installer: Installer, baseUrl: string): Promise<string> {
  const { fileName } = installer;
  if (!/^\w{2,}:/.test(baseUrl)) {
    // From a folder the installer is used where it lies: it is neither copied nor made executable,
    // and a wrong sum leaves it in place.
    const path = join(baseUrl, fileName.trim());
    await check(path, installer);
    return path;
  }
  const path = join(userFolder("downloads") ?? homedir(), fileName.trim());
  // The name is encoded as one segment of the address, so "a b.exe" is asked for as "a%20b.exe".
  await download(`${baseUrl}/${encodeURIComponent(fileName.trim())}`, path, { replaces: true });
  try {
    await check(path, installer);
    // Windows knows programs by their names.
    if (process.platform !== "win32") await chmod(path, 0o755);
    return path;
  } catch (error) {
    // Nobody shall start it by hand either.
    await rm(path, { force: true });
    throw error;
  }
}

/**
 * Ends as soon as the program runs, not when it has finished, and rejects if it can't be started.
 * Detached, without shared streams and unreferenced, the child can outlive this process.
 */
async function start(program: string, words: string[]): Promise<void> {
  const child = spawn(program, words, { detached: true, stdio: "ignore" });
  await once(child, "spawn");
  child.unref();
}

async function install(path: string, folder: string, logger: Logger): Promise<void> {
  try {
    await start(path, ["--updated"]);
  } catch (error) {
    // Only these two codes lead to the second attempt. Any other, such as ENOENT for a file that
    // has vanished, goes to the caller.
    if (!["EACCES", "UNKNOWN"].includes((error as NodeJS.ErrnoException).code ?? "")) throw error;
    logger.warn("Access denied or UNKNOWN error code on spawn, will be executed again using elevate");
    await start(join(folder, "elevate.exe"), [path, "--updated"]);
  }
}

const mayUpdate = (versions: readonly (string | undefined)[]): Promise<boolean> =>
  dialogs.ask(
    `Sú dostupné nové aktualizácie. (${versions.join(", ")})\nChcete reštartovať a aktualizovať aplikáciu teraz ?`,
    "Olva",
    "Áno, chcem novú verziu teraz!",
    "Nie, pripomeň mi neskôr.",
  );

/** Gives the operation that updates; it ends when there is nothing to do, or with the program itself. */
export default function qzupdater(logger: Logger, window: DesktopWindow, folder = usualFolder) {
  return async (baseUrl: string, manifest: UpdateManifest, confirm = false): Promise<void> => {
    const codes = platformCodes();
    if (!codes.length) return logger.error("platform not supported by updater");
    const { installers, versions } = neededInstallers(manifest, codes, installedVersions(folder), logger);
    if (!installers.length) return;
    // Nothing has been fetched at this point, so a refusal leaves no file behind.
    if (confirm) {
      logger.info("Update downloaded, asking user if they want to upgrade.");
      if (!(await mayUpdate(versions))) return logger.info("Upgrade canceled by user.");
    }
    const paths = new Map<Installer, string>();
    try {
      // All are brought and checked before the first one starts: with two installers, a wrong sum
      // in the second keeps the first from running too. The map keeps the order of the list, so
      // they also start in it.
      for (const installer of installers) paths.set(installer, await bring(installer, baseUrl));
    } catch (error) {
      logger.error("the update can't be downloaded: %s", error);
      return dialogs.message((error as Error).message, "Problém stiahnutia aktualizácie");
    }
    try {
      for (const [{ type, fileName }, path] of paths) {
        // Another kind stays where bring() left it, for the user to open, and the window is closed
        // afterwards all the same.
        if (type === "nsis") await install(path, folder, logger);
        else logger.warn("%s is no installer that can be started here: %s", fileName, type);
      }
    } catch (error) {
      // Returns before the window is closed, so the user keeps a running program. An installer
      // that was started earlier in the loop runs on.
      return logger.error("the installer can't be started: %s", error);
    }
    // It asks its user when something would be lost, and the program ends with its last window.
    await window.close();
  };
}
