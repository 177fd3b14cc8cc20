/**
 * The first stage: a copy of the data root, made while the server works or before it does.
 * Needs a data root. `_quick-done.json` marks it done, and only then the folder gets its name.
 */
import { existsSync } from "node:fs";
import { mkdir, readdir, rename, rm, stat } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { copyDatabases, copyUnlessGone, unlessGone } from "../../lib/db/copy.ts";
import { filesBelow } from "../../lib/files-below.ts";
import { slices } from "../../lib/lists.ts";
import { createLogger } from "../../lib/logger.ts";
import { DiskAwayError, DiskWatch, type Room } from "./disk.ts";
import { ExitError } from "./exit-error.ts";
import { FILES_AT_A_TIME } from "./files.ts";
import { databaseFolder, isMarked, mark, quickMarker, unfinishedName } from "./folders.ts";
import { copyLaboratories, laboratoryFolder } from "./laboratories.ts";
import {
  type DataSettings,
  foldersElsewhere,
  isElsewhere,
  isSettingsFile,
  notePlaces,
  settingsInForce,
} from "./settings.ts";

const log = createLogger("olva-backup");

/** Closings as well: made anew, a closed month would get other invoice numbers. */
const isCopied = (name: string): boolean =>
  /^(pouchdb|config-pzs|binstore-files|uzavierka|\w+-recovery)/.test(name) ||
  isSettingsFile(name) ||
  ["dbserver.config.json", laboratoryFolder].includes(name);

/** A file or a folder with all that lies in it. What the server removes meanwhile stays out. */
export async function copyTree(source: string, target: string): Promise<void> {
  const found = await unlessGone(stat(source));
  if (found?.isFile()) await copyUnlessGone(source, target);
  if (!found?.isDirectory()) return;
  await mkdir(target, { recursive: true });
  for (const name of (await unlessGone(readdir(source))) ?? [])
    await copyTree(join(source, name), join(target, name));
}

/** What the laboratories have archived counts, too, although it stays out: these files are small. */
async function sizeOf(path: string): Promise<number> {
  const files = (await stat(path)).isDirectory() ? await filesBelow(path) : [path];
  let size = 0;
  for (const some of slices(files, FILES_AT_A_TIME))
    for (const found of await Promise.all(some.map((file) => unlessGone(stat(file)))))
      size += found?.size ?? 0;
  return size;
}

export class BackupQuick {
  readonly #folder: string;
  readonly #room: Room | undefined;

  /** @param folder the new backup */
  constructor(folder: string, room?: Room) {
    this.#folder = folder;
    this.#room = room;
  }

  getTargetFolder(): string {
    return this.#folder;
  }

  isDone(): Promise<boolean> {
    return isMarked(join(this.#folder, quickMarker));
  }

  markAsDone(folder: string): Promise<void> {
    return mark(folder, quickMarker);
  }

  /** @param onCopied the data root is no longer read, but a slow disk may still be writing */
  async createFrom(root: string, settings: DataSettings, onCopied: () => void): Promise<void> {
    if (existsSync(this.#folder)) {
      log.error("cieľový adresár pre zálohu už existuje");
      throw new ExitError("backup folder already exists", 201);
    }
    const began = Date.now();
    log.info("kopírujem súbory z %s", root);
    const folder = join(dirname(this.#folder), unfinishedName(basename(this.#folder)));
    try {
      await mkdir(folder);
      const disk = await DiskWatch.of(folder);
      await this.#copy(root, folder, settings);
      if (!(await disk.isThere())) throw new DiskAwayError(dirname(folder));
      onCopied();
      await this.markAsDone(folder);
      await rename(folder, this.#folder);
    } catch (error) {
      // On a full disk the half copy would leave no room for the next one.
      await rm(folder, { recursive: true, force: true });
      throw error;
    }
    log.info({ cas: Date.now() - began }, "kopírovanie ukončené");
  }

  async #copy(root: string, folder: string, settings: DataSettings): Promise<void> {
    const places = new Map((await readdir(root)).map((name) => [name, join(root, name)]));
    for (const [name, path] of Object.entries(foldersElsewhere(settings, root))) places.set(name, path);
    if (isElsewhere(settings)) {
      log.warn("databázy sú na inom serveri, záloha obsahuje iba súbory a nastavenia");
      places.delete(databaseFolder);
    }
    const settingsFiles = settingsInForce(settings, root);
    // An earlier restore may have left others in the data root, which nobody reads.
    if (settingsFiles.some(({ place }) => place !== "plugins"))
      for (const name of places.keys()) if (isSettingsFile(name)) places.delete(name);
    // What is known of results has been recorded before, and the files that records name are there afterwards. A month
    // that is closed meanwhile comes back open, and its numbers are given out already.
    const first = [databaseFolder, "uzavierka", laboratoryFolder];
    const ordered = [...places].sort(([a], [b]) => first.indexOf(b) - first.indexOf(a));
    const copied = ordered.filter(([name, path]) => isCopied(name) && existsSync(path));
    if (this.#room?.isShared) {
      const sizes = await Promise.all(copied.map(([, path]) => sizeOf(path)));
      this.#room.check(sizes.reduce((sum, size) => sum + size, 0));
    }
    for (const [name, path] of copied) {
      if (name === databaseFolder) await copyDatabases(path, join(folder, name));
      else if (name === laboratoryFolder) await copyLaboratories(path, join(folder, name));
      else await copyTree(path, join(folder, name));
    }
    for (const { name, path } of settingsFiles) await copyTree(path, join(folder, name));
    if (settingsFiles.length > 0) await notePlaces(folder, settingsFiles);
  }
}
