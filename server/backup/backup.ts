import { existsSync } from "node:fs";
import { join } from "node:path";
import { createLogger } from "../../lib/logger.ts";
import { compress } from "./archive.ts";
import { BackupQuick } from "./copy.ts";
import type { Room } from "./disk.ts";
import { BackupNative } from "./export.ts";
import { backupsOf, databaseFolder, exportFolder, nameAt, removeUnfinished, timeOf } from "./folders.ts";
import { type BackupType, restore, typeOf } from "./restore.ts";
import { type Counts, cleanHistory } from "./rotation.ts";
import { type DataSettings, kindOf } from "./settings.ts";
import { removeUnneeded } from "./trim.ts";

const log = createLogger("olva-backup");

/** A folder of backups, or one of them: `restore` and `getBackupType`. */
export class Backup {
  static readonly EXPORT_PATH_NAME = exportFolder;

  readonly #path: string;
  readonly #room: Room | undefined;

  constructor(path: string, room?: Room) {
    this.#path = path;
    this.#room = room;
  }

  /**
   * Gives the folder of the new backup.
   *
   * @param onCopied gets it as soon as the data root is no longer read
   */
  async createQuick(
    root: string,
    settings: DataSettings,
    onCopied: (folder: string) => void = () => {},
  ): Promise<string> {
    const quick = new BackupQuick(join(this.#path, nameAt(new Date())), this.#room);
    await quick.createFrom(root, settings, () => onCopied(quick.getTargetFolder()));
    return quick.getTargetFolder();
  }

  async createNative(folder: string, settings: DataSettings): Promise<void> {
    await new BackupNative(folder, this.#room).createFrom(kindOf(settings));
  }

  /** Whole copies without a whole export, which their own run had no time or room for. */
  async #unexported(): Promise<string[]> {
    const found: string[] = [];
    for (const name of await backupsOf(this.#path)) {
      const folder = join(this.#path, name);
      if (!timeOf(name) || !existsSync(join(folder, databaseFolder))) continue;
      const isOpen = !(await new BackupNative(folder).isDone());
      if (isOpen && (await new BackupQuick(folder).isDone())) found.push(folder);
    }
    return found;
  }

  /** Half an export is worth nothing beside its copy. */
  async removeHalfExports(): Promise<void> {
    for (const folder of await this.#unexported())
      await new BackupNative(folder)
        .remove()
        .catch((error) => log.error({ err: error }, "nepodarilo sa zmazať export v %s", folder));
  }

  /** Removes on a full disk what a run would remove once it has its copy. */
  async makeRoom(counts: Counts | undefined): Promise<void> {
    await removeUnfinished(this.#path);
    await this.removeHalfExports();
    if (counts && Object.values(counts).some((count) => count > 0))
      await cleanHistory(this.#path, counts, true);
  }

  async finishExports(settings: DataSettings): Promise<void> {
    for (const folder of await this.#unexported()) {
      // The newest backup is whole already, and this one can still be restored from its copy.
      await this.createNative(folder, settings).catch((error) =>
        log.error({ err: error }, "neúspešný export zálohy %s", folder),
      );
    }
  }

  cleanHistory(counts: Counts): Promise<void> {
    return cleanHistory(this.#path, counts);
  }

  compress(level: number): Promise<void> {
    return compress(this.#path, level, this.#room);
  }

  removeUnneeded(): Promise<void> {
    return removeUnneeded(this.#path);
  }

  restore(root: string): Promise<void> {
    return restore(this.#path, root);
  }

  getBackupType(): BackupType | undefined {
    return typeOf(this.#path);
  }
}
