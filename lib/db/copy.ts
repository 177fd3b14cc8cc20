/** Copies databases while a server works on them. */
import { copyFile, mkdir, readdir, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import BetterSqlite from "better-sqlite3";
import { isIndex } from "./index-check.ts";

/** File names and sizes. */
type Listing = Map<string, number>;

/** Its counters follow the records that bear their numbers: copied before, they would give these out once more. */
const COUNTERS = "amb-info";
/** An index that lags behind its database catches up, one that is ahead would have to be made anew. */
const turnOf = (name: string): number => (isIndex(name) ? 0 : name.replace(/^db-/, "") === COUNTERS ? 2 : 1);

/** Never changed once they are complete. */
const isTable = (name: string): boolean => name.endsWith(".ldb");
const isWriteLog = (name: string): boolean => name.endsWith(".log");
/** Windows lets nobody read `LOCK`, and the notes of the engine belong to no data. */
const isNeeded = (name: string): boolean => !["LOCK", "LOG", "LOG.old"].includes(name);

/** Undefined when the file or folder is gone: a server drops indexes and tables while it works. */
export async function unlessGone<T>(work: Promise<T>): Promise<T | undefined> {
  return work.catch((error) => {
    if (error.code === "ENOENT") return undefined;
    throw error;
  });
}

/** Copies a file unless it is gone. A folder to copy into that is gone, as with its disk, is a failure. */
export async function copyUnlessGone(source: string, target: string): Promise<boolean> {
  try {
    await copyFile(source, target);
    return true;
  } catch (error) {
    const isGone = (error as NodeJS.ErrnoException).code === "ENOENT" && !(await unlessGone(stat(source)));
    if (!isGone) throw error;
    return false;
  }
}

/**
 * Copies the databases of a folder, and the files beside them. Every document that was confirmed before is in the
 * copy. With SQLite the process does nothing else meanwhile, so a server leaves this to a child.
 *
 * @param isWanted by the name of a folder or file; everything when absent
 */
export async function copyDatabases(
  source: string,
  target: string,
  isWanted: (name: string) => boolean = () => true,
): Promise<void> {
  await mkdir(target, { recursive: true });
  const names = (await readdir(source)).filter((name) => isWanted(name) && !/-(wal|shm|journal)$/.test(name));
  names.sort((a, b) => turnOf(a) - turnOf(b));
  for (const name of names) {
    const [from, to] = [join(source, name), join(target, name)];
    const found = await unlessGone(stat(from));
    if (found?.isDirectory()) await copyLevel(from, to);
    else if (found && name.startsWith("db-")) await copySqlite(from, to);
    else if (found) await copyUnlessGone(from, to);
  }
}

async function copySqlite(source: string, target: string): Promise<void> {
  try {
    const db = new BetterSqlite(source, { readonly: true, fileMustExist: true });
    try {
      db.prepare("VACUUM INTO ?").run(target);
    } finally {
      db.close();
    }
  } catch (error) {
    if (await unlessGone(stat(source))) throw error;
  }
}

async function listing(folder: string): Promise<Listing> {
  const sizes: Listing = new Map();
  for (const name of (await readdir(folder)).filter(isNeeded)) {
    const found = await unlessGone(stat(join(folder, name)));
    if (found) sizes.set(name, found.size);
  }
  return sizes;
}

/** Only a log may have grown since: what was added to it came after the copy. */
const isWhole = (copied: Listing, now: Listing): boolean =>
  copied.size === now.size &&
  [...now].every(([name, size]) => {
    const own = copied.get(name) ?? Number.POSITIVE_INFINITY;
    return own === size || (isWriteLog(name) && own < size);
  });

/** Copies the tables first, then what says which of them count, until nothing has changed in between. */
async function copyLevel(source: string, target: string): Promise<void> {
  await mkdir(target, { recursive: true });
  const copied: Listing = new Map();
  for (;;) {
    const found = await unlessGone(listing(source));
    if (!found) return rm(target, { recursive: true });
    for (const name of copied.keys()) {
      if (found.has(name)) continue;
      await rm(join(target, name));
      copied.delete(name);
    }
    const names = [...found.keys()].sort((a, b) => Number(isTable(b)) - Number(isTable(a)));
    for (const name of names) {
      if (isTable(name) && copied.get(name) === found.get(name)) continue;
      const copy = join(target, name);
      if (await copyUnlessGone(join(source, name), copy)) copied.set(name, (await stat(copy)).size);
      else {
        await rm(copy, { force: true });
        copied.delete(name);
      }
    }
    if (isWhole(copied, (await unlessGone(listing(source))) ?? new Map())) return;
  }
}
