/** The two commands, from their first line in the log to the last message to the parent process. */
import { existsSync, readdirSync } from "node:fs";
import { mkdir } from "node:fs/promises";
import { constants, setPriority } from "node:os";
import { join } from "node:path";
import { createLogger } from "../../lib/logger.ts";
import { takeSingleInstance } from "../../modules/shell/single-instance.ts";
import { runScript } from "../run-script.ts";
import { Backup } from "./backup.ts";
import { DiskAwayError, DiskWatch, expectDisk, isOfMissingDisk, noteDisk, Room } from "./disk.ts";
import { BusyError, ExitError, isDiskFull } from "./exit-error.ts";
import { databaseFolder, removeUnfinished } from "./folders.ts";
import { halfRestored, isHalfRestored, restoreLog } from "./half-restored.ts";
import { noteBackup } from "./last-backup.ts";
import type { Counts } from "./rotation.ts";
import { foldersElsewhere, readSettings } from "./settings.ts";

/** What the tool tells the process that started it. */
export type ToolMessage =
  | { type: "safe"; path: string }
  /**
   * `isBusy`: another tool is making a backup into the same folder. `isDiskAway`: the disk for it isn't there, or has no
   * room: `isDiskFull`.
   */
  | { type: "end"; exitCode?: number; err?: string; isBusy?: true; isDiskAway?: true; isDiskFull?: true };

/**
 * The target may be missing here, but `runRestore` then fails with the code for unknown errors.
 */
export interface RestoreOptions {
  source: string;
  target?: string | undefined;
  verbose: boolean;
}

/**
 * The four counts take effect only with `gfs`. With `maintainOnly` no new copy is made, so
 * `runAfter` isn't run either. `encryption` leads to nothing but a warning in the log.
 */
export interface BackupOptions extends Counts {
  source: string;
  target: string;
  verbose: boolean;
  compression?: number | undefined;
  encryption?: string | undefined;
  runAfter?: string | undefined;
  maintainOnly: boolean;
  gfs: boolean;
}

/**
 * The exit code for whatever isn't an `ExitError`. A system that keeps the low eight bits shows
 * 154.
 */
const UNKNOWN = 666;
const log = createLogger("olva-backup");

/** The parent may have ended long ago. */
function tell(message: ToolMessage): void {
  // The channel can close between the check and the sending; the empty callback takes that error,
  // which would otherwise be emitted on the process.
  if (process.connected) process.send?.(message, () => {});
}

function openLog(path: string | undefined, verbose: boolean): void {
  const level = verbose ? "debug" : "info";
  createLogger({ initialStreams: path ? [{ type: "file", path, level }] : [], prettyPrint: level }, true);
}

/** The first patients come: the practice's server goes first, on every core. */
function stepBack(): void {
  const lowest = constants.priority.PRIORITY_LOW;
  setPriority(lowest);
  // On Linux each thread has its own.
  if (process.platform === "linux")
    for (const thread of readdirSync("/proc/self/task")) setPriority(Number(thread), lowest);
}

/**
 * Picks the counts out of the larger options. Spreading those whole into the logged parameters
 * would put the real `encryption` back over its asterisks.
 */
const countsOf = ({ days, weeks, months, years }: Counts): Counts => ({ days, weeks, months, years });

/**
 * Turns the outcome of a command into one "end" message and an exit code. An error from the work
 * is not thrown on, so callers have to look at the number.
 */
async function reporting(words: { ofWhat: string }, work: () => Promise<void>): Promise<number> {
  try {
    await work();
    log.info("oznámenie o úspešnom ukončení %s", words.ofWhat);
    tell({ type: "end" });
    return 0;
  } catch (error) {
    const exitCode = error instanceof ExitError ? error.exitCode : UNKNOWN;
    const cause = exitCode === UNKNOWN ? " pri neznámej chybe" : "";
    log.info(`oznámenie o neúspešnom ukončení %s${cause}`, words.ofWhat);
    const isBusy = error instanceof BusyError;
    const isDiskAway = error instanceof DiskAwayError;
    const isFull = isDiskFull(error);
    // Spreading `false` adds nothing, so a flag is either true or absent from the message.
    const why = {
      ...(isBusy && { isBusy }),
      ...(isDiskAway && { isDiskAway }),
      ...(isFull && { isDiskFull: isFull }),
    };
    const text = isFull ? "disk je plný" : String((error as Error).message);
    tell({ type: "end", exitCode, err: text, ...why });
    log.error({ err: error }, "%s", text);
    return exitCode;
  }
}

/**
 * The order matters: the disk first, then the folder, the log in it, the lock on the target, and
 * only then the work. As the log opens before the lock is taken, a run refused as busy still
 * leaves its lines there.
 */
export function runBackup(options: BackupOptions): Promise<number> {
  return reporting({ ofWhat: "zálohovania" }, async () => {
    const { source, target, verbose, compression, encryption, runAfter, maintainOnly, gfs } = options;
    // A recursive `mkdir` would make the path even where the disk isn't mounted, so it has to wait
    // for `expectDisk`.
    await expectDisk(target, source)
      .then(() => mkdir(target, { recursive: true }))
      .catch((error) => {
        // Its own log would lie on the disk.
        openLog(undefined, verbose);
        throw isOfMissingDisk(error) ? new DiskAwayError(target) : error;
      });
    openLog(join(target, "backup.log"), verbose);
    log.info("--- Olva Záloha ---");
    log.debug(
      {
        source,
        target,
        compression,
        encryption: encryption && "***",
        runAfter,
        maintainOnly,
        gfs,
        ...countsOf(options),
      },
      "parametre vytvorenia zálohy",
    );
    if (encryption) log.warn("zálohy sa nešifrujú, zadané heslo alebo kľúč nemá účinok");
    // The lock belongs to the target folder, and is held through all the stages until `finally`
    // releases it.
    const instance = await takeSingleInstance(target);
    if (!instance) throw new BusyError(`do '${target}' práve zálohuje iný proces`);
    const disk = await DiskWatch.of(target);
    try {
      await backUp(options);
    } catch (error) {
      // A disk pulled out midway can surface as nearly any file error. The original one is passed
      // on only if the disk is still there and writable; otherwise the parent hears that the disk
      // is away.
      const isThere = await disk.isThere();
      if (!isThere) await disk.removeStrays(options.source);
      throw isThere && (await disk.isWritable()) ? error : new DiskAwayError(target);
    } finally {
      instance.release();
    }
  });
}

/**
 * Makes the quick copy first, then tidies up, exports, compresses and trims. With `maintainOnly`
 * there is no new folder, and only the upkeep of the older backups is done.
 */
async function backUp(options: BackupOptions): Promise<void> {
  const { source, target, compression, runAfter, maintainOnly, gfs } = options;
  log.info("začínam vykonávať zálohu z '%s' do '%s'", source, target);
  if (!existsSync(source)) throw new ExitError(`dátový adresár '${source}' neexistuje`, 100);
  if (isHalfRestored(source)) throw new Error(halfRestored);
  const settings = await readSettings();
  // `olvaPathMap` may keep the databases outside the data root, and the room needed is reckoned
  // from where they really lie.
  const databases = foldersElsewhere(settings, source)[databaseFolder] ?? join(source, databaseFolder);
  const backup = new Backup(target, await Room.of(target, databases));
  // A function, because a full disk leads to a second attempt.
  const copy = () =>
    backup.createQuick(source, settings, (path) => {
      log.info("oznámenie, že je možné bezpečne používať databázu");
      tell({ type: "safe", path });
    });

  let folder: string | undefined;
  if (!maintainOnly) {
    // Only a full disk earns another try, and a second failure ends the run. Without `gfs`,
    // `makeRoom` gets no counts.
    folder = await copy().catch(async (error) => {
      if (!isDiskFull(error)) throw error;
      log.warn({ err: error }, "disk je plný, mažem nepotrebné zálohy a skúšam znova");
      await backup.makeRoom(gfs ? countsOf(options) : undefined);
      return copy();
    });
  }
  // Not before the quick copy is done, which thus runs at normal priority. Nothing raises the
  // priority again later.
  stepBack();
  await removeUnfinished(target);
  await backup.removeHalfExports();
  // The rotation doesn't give up backups of the current day.
  if (gfs) await backup.cleanHistory(countsOf(options));
  if (folder) {
    // The date is noted only after the export has succeeded, so a failed one doesn't count as the
    // last backup.
    await backup.createNative(folder, settings);
    try {
      await noteBackup(source);
      await noteDisk(target, source);
    } catch (error) {
      // When the databases' own disk is full, people must not be told that the one of the backups is.
      throw new Error(`v '${source}' sa nedá poznačiť, že je záloha hotová`, { cause: error });
    }
  }
  await backup.finishExports(settings);
  // Compared with undefined because a level of 0 is also a request to compress.
  if (compression !== undefined) await backup.compress(compression);
  // Has to come last: it drops copied databases only where an export or archive replaces them, and
  // it throws when it finds an unfinished backup. The external script is then not run.
  await backup.removeUnneeded();
  log.info("zálohovanie ukončené");
  if (folder && runAfter) {
    log.info("spúšťam externý script '%s' v '%s'", runAfter, folder);
    // When the script fails, the run is reported as failed, although the backup has already been
    // noted as made.
    log.info(await runScript(runAfter, [folder]));
  } else log.info("nespúšťa sa žiadny externý script");
}

/**
 * Creates the target if need be and opens the log inside it, so the root is not quite empty when
 * the restore looks for things in its way.
 */
export async function runRestore(options: RestoreOptions): Promise<number> {
  const exitCode = await reporting({ ofWhat: "obnovy" }, async () => {
    const { source, target, verbose } = options;
    if (!target) throw new Error("chýba adresár, kde sa majú vytvoriť dáta");
    await mkdir(target, { recursive: true });
    openLog(join(target, restoreLog), verbose);
    log.info("--- Olva Obnova ---");
    log.debug({ source, target }, "parametre obnovy zo zálohy");
    log.info("začínam obnovovať zálohu z '%s' do '%s'", source, target);
    await new Backup(source).restore(target);
    log.info("záloha obnovovená");
  });
  // The restored data know nothing of documents issued after the backup. This is logged after the
  // parent has already had its "end" message, and only when the restore succeeded.
  if (exitCode === 0)
    log.warn(
      "Čísla dokladov vydané po tejto zálohe sa môžu zopakovať. Pred ďalším dokladom nastavte číselné rady.",
    );
  return exitCode;
}
