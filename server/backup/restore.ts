/** The way back: a data root made of one backup. Needs an empty folder. */
import { existsSync } from "node:fs";
import { mkdir, readdir, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { createStorage } from "../../lib/db/pouch.ts";
import { createLogger } from "../../lib/logger.ts";
import { copyTree } from "./copy.ts";
import { ExitError } from "./exit-error.ts";
import { BackupNative } from "./export.ts";
import { databaseFolder, exportFolder, kindIn } from "./folders.ts";
import { entriesPast, kindOf, readSettings } from "./settings.ts";

export const restoreLog = "restore.log";

const log = createLogger("olva-backup");

export type BackupType = typeof databaseFolder | typeof exportFolder;

/** In what form a backup holds its databases; nothing when the folder is no backup. */
export const typeOf = (backup: string): BackupType | undefined =>
  ([databaseFolder, exportFolder] as const).find((name) => existsSync(join(backup, name)));

export async function restore(backup: string, root: string): Promise<void> {
  const type = typeOf(backup);
  if (!type) throw new ExitError(`adresár '${backup}' so zálohou neexistuje`, 301);
  if ((await readdir(root)).some((name) => name !== restoreLog))
    throw new ExitError(`dátový adresár '${root}' existuje, z dôvodu nebezpečnosti nepokračujem`, 303);

  for (const name of await readdir(backup))
    if (name !== exportFolder) await copyTree(join(backup, name), join(root, name));

  // The server's settings may have come back just now.
  const settings = await readSettings();
  const databases = join(root, databaseFolder);
  const kind = kindOf(settings);
  if (type === databaseFolder && (await kindIn(databases, kind)) === kind)
    log.info("databáza bola súčasťou zálohy");
  else await importExport(backup, root, kind);

  const past = entriesPast(settings, root);
  if (past.length > 0)
    log.warn("server nenájde obnovené dáta, kým nezmeníte olvaPathMap v jeho nastavení: %s", past.join(", "));
}

/** Databases in the form that the server's settings name: it would open an empty practice over the other one. */
async function importExport(backup: string, root: string, kind: ReturnType<typeof kindOf>): Promise<void> {
  const databases = join(root, databaseFolder);
  let source = new BackupNative(backup);
  const isWhole = await source.isDone();
  if (!isWhole && existsSync(databases)) {
    source = new BackupNative(root);
    await source.exportAllDbs(databases, kind);
  } else if (!isWhole) log.warn("neúspešne dokončená native záloha v %s.", join(backup, exportFolder));
  await rm(databases, { recursive: true, force: true });
  await mkdir(databases);
  const Storage = createStorage(databases, kind);
  await source.importAllDbs(Storage);
  await source.rebuildAllDbViews(Storage);
  await rm(join(root, exportFolder), { recursive: true, force: true });

  // The next start of the server reads it.
  await mkdir(join(root, "config-pzs"), { recursive: true });
  const patches = [{ cmd: "rebuild-index-patient" }];
  await writeFile(join(root, "config-pzs", "patch.json"), JSON.stringify({ patches }));
}
