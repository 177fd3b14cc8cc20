/** The folders in which the documents of patients lie. Each is named by its patient's code. */
import { cp, link, lstat, mkdir, open, readdir, rename, rm } from "node:fs/promises";
import { basename, join, resolve } from "node:path";
import type { FolderInfo } from "../../shared/types/desktop.ts";
import { below } from "../shell/below.ts";
import { isUnfinished, writeWhole } from "../shell/files.ts";
import { log } from "../shell/log.ts";
import { reading } from "./roads.ts";

const codeOf = (error: unknown): string | undefined => (error as NodeJS.ErrnoException).code;

/** Fails for a code that leads elsewhere, or to the folder of them all. */
export function patientFolder(root: string, code: string): string {
  const folder = below(root, code);
  if (resolve(folder) === resolve(root)) throw new Error(`Kód „${code}“ neoznačuje adresár pacienta.`);
  return folder;
}

/** The patient's folder, made when it is missing. */
export async function makeFolder(root: string, code: string): Promise<string> {
  const folder = patientFolder(root, code);
  await reading(() => mkdir(folder, { recursive: true }));
  return folder;
}

/** Where a file of this name lies in the folder. */
export function targetIn(folder: string, name: string): string {
  if (!name || name === ".") throw new Error("chýba názov súboru");
  return below(folder, name);
}

interface Entry {
  path: string;
  time: number;
}

/** What lies directly in a folder, in the system's order. */
async function entriesOf(folder: string): Promise<Entry[]> {
  const entries: Entry[] = [];
  for (const name of await reading(() => readdir(folder))) {
    if (isUnfinished(name)) continue;
    const path = join(folder, name);
    // Somebody may have taken it away meanwhile.
    const found = await reading(() => lstat(path)).catch(() => undefined);
    if (found) entries.push({ path, time: found.ctimeMs });
  }
  return entries;
}

const newestOf = (entries: Entry[]): Entry | undefined =>
  entries.reduce<Entry | undefined>(
    (newest, entry) => (newest && newest.time >= entry.time ? newest : entry),
    undefined,
  );

export const newestIn = async (folder: string): Promise<string | undefined> =>
  newestOf(await entriesOf(folder))?.path;

/** A patient without a folder has no documents; a folder that can't be read fails. */
export async function folderInfo(folder: string): Promise<FolderInfo> {
  try {
    const entries = await entriesOf(folder);
    return { count: entries.length, lastFile: newestOf(entries)?.time ?? null };
  } catch (error) {
    if (codeOf(error) === "ENOENT") return { count: 0 };
    throw error;
  }
}

/** What has reached the disk stays there, even when the computer loses its power now. */
async function flush(path: string): Promise<void> {
  if ((await lstat(path)).isDirectory()) return;
  const file = await open(path);
  try {
    await file.sync();
  } catch (error) {
    // Windows refuses it for a file that was opened for reading.
    if (codeOf(error) !== "EPERM") throw error;
  } finally {
    await file.close();
  }
}

/** A file keeps its times; of a folder all that is in it comes along. */
export const copy = (source: string, target: string): Promise<void> =>
  writeWhole(target, async (temporary) => {
    await cp(source, temporary, { recursive: true, preserveTimestamps: true, dereference: true });
    await flush(temporary);
  });

/** On the same drive a second name is enough; the first one goes afterwards. */
async function canLink(source: string, target: string): Promise<boolean> {
  if (!(await lstat(source)).isFile()) return false;
  try {
    await link(source, target);
    return true;
  } catch (error) {
    if (codeOf(error) === "EEXIST") throw error;
    return false;
  }
}

/** Nothing leaves its old place, perhaps on another drive, before it is whole in the new one. */
export async function move(source: string, target: string): Promise<void> {
  if (!(await canLink(source, target))) await copy(source, target);
  await rm(source, { recursive: true });
}

/**
 * The folder of a patient whose code was `old`. Several computers may do it on one drive, and what hits an existing name
 * stays where it was.
 */
export async function followCode(root: string, old: string, code: string): Promise<void> {
  const [from, to] = [patientFolder(root, old), patientFolder(root, code)];
  const isMoved = await reading(() => rename(from, to)).then(
    () => true,
    () => false,
  );
  if (isMoved || !(await folderInfo(from)).count) return;
  await makeFolder(root, code);
  for (const { path } of await entriesOf(from)) {
    await move(path, targetIn(to, basename(path))).catch((error) => log.error("%s stays: %s", path, error));
  }
}

/** Names in addresses are encoded; one that is not UTF-8 stays as it stands there. */
function decoded(name: string): string {
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}

/** The name that a file has in an address. */
export function nameInAddress(address: string): string {
  if (!URL.canParse(address)) throw new Error(`neplatné URL: ${address}`);
  const name = decoded(new URL(address).pathname.split("/").at(-1) ?? "");
  if (!name.includes(".") || /[/\\]/.test(name)) throw new Error(`neznámy názov súboru z URL: ${address}`);
  return name;
}
