import { existsSync } from "node:fs";
import { join } from "node:path";
import { createLogger } from "../../lib/logger.ts";
import { compress } from "./archive.ts";
import { BackupQuick } from "./copy.ts";
import { BackupNative } from "./export.ts";
import { backupsOf, databaseFolder, exportFolder, nameAt, timeOf } from "./folders.ts";
import { type BackupType, restore, typeOf } from "./restore.ts";
import { type Counts, cleanHistory } from "./rotation.ts";
import { type DataSettings, kindOf } from "./settings.ts";
import { removeUnneeded } from "./trim.ts";

/** A folder of backups, or one of them: `restore` and `getBackupType`. */
export class Backup {
  static readonly EXPORT_PATH_NAME = exportFolder;

  readonly #path: string;

  constructor(path: string) {
    this.#path = path;
  }

  /** Gives the folder of the new backup. */
  async createQuick(root: string, settings: DataSettings): Promise<string> {
    const quick = new BackupQuick(join(this.#path, nameAt(new Date())));
    await quick.createFrom(root, settings);
    return quick.getTargetFolder();
  }

  async createNative(folder: string, settings: DataSettings): Promise<void> {
    await new BackupNative(folder).createFrom(kindOf(settings));
  }

  /** Exports the copies whose own run was cut off before it had ended. */
  async finishNative(settings: DataSettings, except?: string): Promise<void> {
    for (const name of await backupsOf(this.#path)) {
      const folder = join(this.#path, name);
      const isOwn = timeOf(name) && (await new BackupQuick(folder).isDone());
      if (folder === except || !isOwn || !existsSync(join(folder, databaseFolder))) continue;
      if (await new BackupNative(folder).isDone()) continue;
      // One that can't be read must not stop the backups that follow.
      await this.createNative(folder, settings).catch((error) =>
        createLogger("olva-backup").error({ err: error }, "neúspešný export zálohy %s", folder),
      );
    }
  }

  cleanHistory(counts: Counts): Promise<void> {
    return cleanHistory(this.#path, counts);
  }

  compress(level: number): Promise<void> {
    return compress(this.#path, level);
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
