/**
 * The last stage: without the copied databases, which the export or the archive holds, too.
 * Needs whole backups alone below the root; a missing `pouchdb` marks it done.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { createLogger } from "../../lib/logger.ts";
import { ExitError } from "./exit-error.ts";
import {
  archiveOf,
  backupsOf,
  databaseFolder,
  exportFolder,
  isMarked,
  nativeMarker,
  quickMarker,
  removeAtOnce,
} from "./folders.ts";

const log = createLogger("olva-backup");

export type Fault = "native" | "quick";

/** What was never finished of a backup; nothing when it is whole. */
export async function faultOf(root: string, name: string): Promise<Fault | undefined> {
  const folder = join(root, name);
  const native = join(folder, exportFolder);
  if (existsSync(native)) return (await isMarked(join(native, nativeMarker))) ? undefined : "native";
  if (existsSync(archiveOf(folder, name)) || (await isMarked(join(folder, quickMarker)))) return undefined;
  return "quick";
}

export async function removeUnneeded(root: string): Promise<void> {
  log.info("mažem nepotrebné súbory v zálohách pod %s", root);
  const names = await backupsOf(root);
  let faults = 0;
  for (const name of names) {
    const fault = await faultOf(root, name);
    if (!fault) continue;
    faults++;
    const place = fault === "native" ? join(root, name, exportFolder) : join(root, name);
    log.error("neúspešne dokončená %s záloha v %s.", fault, place);
  }
  if (faults > 0) {
    const text = `Z dôvodu bezpečnosti nemôžem pokračovať. Bolo nájdených ${faults} chybných záloh. Detaily v logu vyššíe.`;
    log.fatal(text);
    throw new ExitError(text, 203);
  }
  for (const name of names) {
    const folder = join(root, name);
    const databases = join(folder, databaseFolder);
    const isExported = await isMarked(join(folder, exportFolder, nativeMarker));
    // Of a backup of ours without its export, these are all that a restore could take.
    const isPacked = existsSync(archiveOf(folder, name)) && !(await isMarked(join(folder, quickMarker)));
    if (!existsSync(databases) || !(isExported || isPacked)) continue;
    log.info("mažem pouchdb adresár v %s", folder);
    // Half of them would pass for the whole practice in a restore.
    await removeAtOnce(root, name, databaseFolder);
  }
  log.info("adresáre záloh boli úspešne prečistené");
}
