import { mkdir } from "node:fs/promises";
import { dirname, join, relative, sep } from "node:path";
import BetterSqlite from "better-sqlite3";
import { copyUnlessGone } from "../../lib/db/copy.ts";
import { filesBelow } from "../../lib/files-below.ts";

/**
 * Results that wait for their patient, of which there may be no other copy, and what is known of all others: without
 * it, whatever the laboratories keep would be recorded a second time.
 */
export const laboratoryFolder = "lab-results";

/** What was recorded stands in the databases, and SQLite needs its own notes for an unfinished change alone. */
const isNeeded = (path: string): boolean =>
  !path.split(sep).includes("_archive") && !/\.sqlite-\w+$/.test(path);
const isOfTransfers = (path: string): boolean => path.split(sep).includes("_transfer");

/** Page by page, so that an import that writes meanwhile need not wait. */
async function copySqlite(source: string, target: string): Promise<void> {
  // Not only to read: what a power cut has left half written is taken back first.
  const db = new BetterSqlite(source, { fileMustExist: true });
  try {
    await db.backup(target);
  } finally {
    db.close();
  }
}

export async function copyLaboratories(source: string, target: string): Promise<void> {
  const files = (await filesBelow(source)).map((path) => relative(source, path)).filter(isNeeded);
  // What these remember as fetched is among the files that are copied later, or recorded.
  files.sort((a, b) => Number(isOfTransfers(b)) - Number(isOfTransfers(a)));
  for (const file of files) {
    const [from, to] = [join(source, file), join(target, file)];
    await mkdir(dirname(to), { recursive: true });
    const copy = () => copyUnlessGone(from, to);
    // A damaged one stays as it is: the laboratory's results wait until somebody mends it.
    await (file.endsWith(".sqlite") ? copySqlite(from, to).catch(copy) : copy());
  }
}
