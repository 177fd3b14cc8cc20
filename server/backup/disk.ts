/** The disk of the backups, which may have been pulled: what is written then ends on the system's own. */
import { readdir, readFile, realpath, rm, rmdir, stat, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { replaceFile } from "../../lib/flush.ts";
import { freeSpace } from "../../lib/free-space.ts";
import { diskOf, isUnplugged, nearestFolder, systemDisks } from "../../modules/shell/plugged.ts";
import { timeOf, unfinishedName } from "./folders.ts";

export class DiskAwayError extends Error {
  constructor(target: string) {
    super(`Disk so zálohami nie je pripojený: ${target}`);
  }
}

/** What systems say of a pulled disk, and of a share whose computer is off. */
const ofMissing = [
  "EIO",
  "ENODEV",
  "ENXIO",
  "EROFS",
  "EHOSTDOWN",
  "EHOSTUNREACH",
  "ENOTCONN",
  "ESTALE",
  "ETIMEDOUT",
];
export const isOfMissingDisk = (error: unknown): boolean =>
  ofMissing.includes((error as NodeJS.ErrnoException).code ?? "");

/** In the data root: where the last backup went. Systems number disks anew each time, so no more is kept of it. */
interface DiskNote {
  target: string;
  isOnOwnDisk: boolean;
  /** The data root itself, which may move, as onto the disk of the backups. Earlier versions didn't name it. */
  root?: string;
}
const noteIn = (root: string): string => join(root, "backup-disk.json");

/** Neither with the system nor with the data. */
async function isOnOwnDisk(folder: string, root: string): Promise<boolean> {
  const others = [...(await systemDisks()), await diskOf(root).catch(() => undefined)];
  return !others.includes(await diskOf(folder));
}

/** A share that is mounted on first access shows its own disk only after a backup was written. */
export async function noteDisk(target: string, root: string): Promise<void> {
  const note: DiskNote = {
    target,
    isOnOwnDisk: await isOnOwnDisk(target, root),
    root: await realpath(root),
  };
  await replaceFile(noteIn(root), JSON.stringify(note));
}

/** Fails when the disk isn't there. Many practices have none on purpose: for them nothing is missing. */
export async function expectDisk(target: string, root: string): Promise<void> {
  const note: Partial<DiskNote> = await readFile(noteIn(root), "utf8")
    .then(JSON.parse)
    .catch(() => ({}));
  const isOfRoot = note.root === undefined || note.root === (await realpath(root).catch(() => root));
  const wasOnOwnDisk = isOfRoot && note.target === target && note.isOnOwnDisk;
  const nearest = await nearestFolder(target);
  if ((await isUnplugged(target)) || !nearest || (wasOnOwnDisk && !(await isOnOwnDisk(nearest, root))))
    throw new DiskAwayError(target);
}

/** Below 50 MB the databases save nothing, and a working day brings some. */
const LEFT_FOR_DATABASES = 200 * 2 ** 20;

/** The room that backups may take: beside the databases, they leave some for these. */
export class Room {
  readonly #folder: string;
  readonly #left: number;

  private constructor(folder: string, left: number) {
    this.#folder = folder;
    this.#left = left;
  }

  static async of(target: string, databases: string): Promise<Room> {
    const isShared = (await diskOf(target)) === (await diskOf(databases).catch(() => undefined));
    return new Room(target, isShared ? LEFT_FOR_DATABASES : 0);
  }

  get isShared(): boolean {
    return this.#left > 0;
  }

  /** Before so many bytes are written, and while nobody knows how many. Too little counts as a full disk. */
  check(bytes = 0): void {
    if (!this.isShared || freeSpace(this.#folder) - bytes >= this.#left) return;
    const text = `na disku databáz musí ostať ${this.#left / 2 ** 20} MB`;
    throw Object.assign(new Error(text), { code: "ENOSPC" });
  }
}

/** A folder that has to stay on its disk while somebody works in it. */
export class DiskWatch {
  readonly #folder: string;
  readonly #disk: number;
  readonly #since = Date.now();

  private constructor(folder: string, disk: number) {
    this.#folder = folder;
    this.#disk = disk;
  }

  static async of(folder: string): Promise<DiskWatch> {
    return new DiskWatch(folder, await diskOf(folder));
  }

  async isThere(): Promise<boolean> {
    return (await diskOf(this.#folder).catch(() => undefined)) === this.#disk;
  }

  /** A pulled disk may look as if it were there, if only to be read, but takes nothing any more. */
  async isWritable(): Promise<boolean> {
    const probe = join(this.#folder, unfinishedName("skuska"));
    try {
      await writeFile(probe, "", { flush: true });
      await rm(probe);
    } catch (error) {
      return !isOfMissingDisk(error);
    }
    return true;
  }

  /** Removes what was made in the folder's place since its disk is gone: backups of this run, and the folder itself. */
  async removeStrays(root: string): Promise<void> {
    // Plugged in again already: what lies there is on the right disk.
    if (await isOnOwnDisk(this.#folder, root).catch(() => false)) return;
    const isStray = (name: string) =>
      name.startsWith(unfinishedName("")) || Number(timeOf(name)) >= this.#since - 1000;
    for (const name of await readdir(this.#folder).catch(() => []))
      if (isStray(name)) await rm(join(this.#folder, name), { recursive: true, force: true });
    for (let folder = this.#folder; ; folder = dirname(folder)) {
      // One that was there before is the place where the disk is shown.
      const isNew = await stat(folder).then(
        ({ birthtimeMs }) => birthtimeMs >= this.#since,
        () => false,
      );
      if (!isNew) return;
      await rmdir(folder);
    }
  }
}
