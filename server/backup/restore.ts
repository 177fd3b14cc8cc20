/** The way back: a data root made of one backup. Needs an empty folder. */
import { existsSync } from "node:fs";
import { mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { createStorage } from "../../lib/db/pouch.ts";
import { createLogger } from "../../lib/logger.ts";
import { copyTree } from "./copy.ts";
import { ExitError } from "./exit-error.ts";
import { BackupNative } from "./export.ts";
import { flush } from "./files.ts";
import { databaseFolder, exportFolder, kindIn } from "./folders.ts";
import { isHalfRestored, isOfRestore, markHalf, removeHalf, unmarkHalf } from "./half-restored.ts";
import { entriesPast, kindOf, restoredSettings, settingsWith, strayFiles } from "./settings.ts";

const practiceFolder = "config-pzs";

const log = createLogger("olva-backup");

export type BackupType = typeof databaseFolder | typeof exportFolder;

/** In what form a backup holds its databases; nothing when the folder is no backup. */
export const typeOf = (backup: string): BackupType | undefined =>
  ([databaseFolder, exportFolder] as const).find((name) => existsSync(join(backup, name)));

export async function restore(backup: string, root: string): Promise<void> {
  const type = typeOf(backup);
  if (!type) throw new ExitError(`adresár '${backup}' so zálohou neexistuje`, 301);
  const copied = (await readdir(backup)).filter((name) => name !== exportFolder);
  const placed = new Set([...copied, databaseFolder, exportFolder, practiceFolder]);
  const isHalf = isHalfRestored(root);
  if (isHalf) await removeHalf(root);
  // A server that refused to start on a half has left its log.
  const isInTheWay = (name: string) => (isHalf ? placed.has(name) : !isOfRestore(name));
  if ((await readdir(root)).some(isInTheWay))
    throw new ExitError(`dátový adresár '${root}' existuje, z dôvodu nebezpečnosti nepokračujem`, 303);

  await markHalf(root, [...placed]);
  for (const name of copied) await copyTree(join(backup, name), join(root, name));

  const settingsFiles = await restoredSettings(root);
  const settings = await settingsWith(settingsFiles);
  const databases = join(root, databaseFolder);
  const kind = kindOf(settings);
  if (type === databaseFolder && (await kindIn(databases, kind)) === kind)
    log.info("databáza bola súčasťou zálohy");
  else await importExport(backup, root, kind);

  await leavePatches(join(root, practiceFolder));
  await flush(root);
  await unmarkHalf(root);

  for (const advice of strayFiles(settingsFiles)) log.warn("nastavenie servera %s", advice);
  const past = entriesPast(settings, root);
  if (past.length > 0)
    log.warn("server nenájde obnovené dáta, kým v jeho nastavení nebude v olvaPathMap %s", past.join(", "));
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
}

/**
 * For the next start of the server. What is known of each patient was copied at another moment than his records: without
 * it, the claims would miss whoever was capitated in between.
 */
async function leavePatches(folder: string): Promise<void> {
  const patches = [{ cmd: "rebuild-index-patient" }, { cmd: "rebuild-info", params: { rebuildView: false } }];
  const file = join(folder, "patch.json");
  await mkdir(folder, { recursive: true });
  // Others may have been waiting for a start when the backup was made.
  const waiting: typeof patches = await readFile(file, "utf8")
    .then((text) => JSON.parse(text).patches ?? [])
    .catch(() => []);
  const others = waiting.filter(({ cmd }) => !patches.some((own) => own.cmd === cmd));
  await writeFile(file, JSON.stringify({ patches: [...others, ...patches] }));
}
