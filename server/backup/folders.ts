/** What lies in a folder of backups, and how far each of them has come. */
import { existsSync } from "node:fs";
import { readdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { StorageKind } from "../../lib/db/pouch.ts";
import { createLogger } from "../../lib/logger.ts";
import { flush } from "./files.ts";

export const exportFolder = "_export_";
export const databaseFolder = "pouchdb";
export const quickMarker = "_quick-done.json";
export const nativeMarker = "_native-done.json";

/** What bears such a name is the tool's own, and counts for nothing until it is renamed. */
const unfinished = ".nedokoncene-";
export const unfinishedName = (name: string): string => `${unfinished}${name}`;

const twoDigits = (value: number): string => String(value).padStart(2, "0");

/** "YY-MM-DD-HH-mm-ss" in local time. */
export const nameAt = (time: Date): string =>
  [
    time.getFullYear() % 100,
    time.getMonth() + 1,
    time.getDate(),
    time.getHours(),
    time.getMinutes(),
    time.getSeconds(),
  ]
    .map(twoDigits)
    .join("-");

/** The time that a name tells; nothing when it is no name of a backup. */
export function timeOf(name: string): Date | undefined {
  if (!/^\d\d(-\d\d){5}$/.test(name)) return undefined;
  const [year = 0, month = 0, day, hour, minute, second] = name.split("-").map(Number);
  const time = new Date(2000 + year, month - 1, day, hour, minute, second);
  // An hour that the clocks left out has no name of its own; a 13th month has none either.
  return nameAt(time).slice(0, 8) === name.slice(0, 8) ? time : undefined;
}

/** A practice may well name a whole drive: what systems put there is no backup. */
const isOfSystem = (name: string): boolean =>
  /^[.$]/.test(name) || ["lost+found", "System Volume Information"].includes(name);

/** The names of all backups below a folder, the oldest first. */
export async function backupsOf(root: string): Promise<string[]> {
  const entries = await readdir(root, { withFileTypes: true });
  return entries
    .filter((entry) => entry.isDirectory() && !isOfSystem(entry.name))
    .map((entry) => entry.name)
    .sort();
}

export const archiveOf = (folder: string, name: string): string => join(folder, `${name}.7z`);

/** What can't be removed, such as a file that another program has open, is left to the next run. */
async function removeLeftover(path: string): Promise<void> {
  await rm(path, { recursive: true, force: true }).catch((error) =>
    createLogger("olva-backup").error({ err: error }, "nepodarilo sa zmazať %s", path),
  );
}

/** Removes what earlier runs left behind when they were cut off. */
export async function removeUnfinished(root: string): Promise<void> {
  for (const name of await readdir(root))
    if (name.startsWith(unfinished)) await removeLeftover(join(root, name));
}

/**
 * Removes a backup, or a part of one, so that nobody takes what is left of it for a whole one, should that be cut off.
 */
export async function removeAtOnce(root: string, ...names: string[]): Promise<void> {
  const doomed = join(root, unfinishedName(names.join("-")));
  await rename(join(root, ...names), doomed);
  await removeLeftover(doomed);
}

/** Says that all in a folder is whole, once it is on the disk. */
export async function mark(folder: string, marker: string): Promise<void> {
  await flush(folder);
  await writeFile(join(folder, marker), JSON.stringify({ endTime: Date.now() }), { flush: true });
}

/** A marker that a power cut left empty marks nothing. */
export async function isMarked(path: string): Promise<boolean> {
  const text = await readFile(path, "utf8").catch(() => "");
  return text.includes("endTime");
}

/** Of what kind the databases of a folder are. The usual kind wins where a practice has changed it. */
export async function kindIn(folder: string, usual: StorageKind): Promise<StorageKind> {
  const entries = existsSync(folder) ? await readdir(folder, { withFileTypes: true }) : [];
  const isSqlite = entries.some((entry) => entry.isFile() && entry.name.startsWith("db-"));
  const isLevel = entries.some((entry) => entry.isDirectory());
  if (usual === "sqlite") return isLevel && !isSqlite ? "leveldb" : "sqlite";
  return isSqlite && !isLevel ? "sqlite" : "leveldb";
}
