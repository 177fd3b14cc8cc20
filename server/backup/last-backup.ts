/** The file in the data root that says when the last backup was made. */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { replaceFile } from "../../lib/flush.ts";

const fileIn = (root: string): string => join(root, "backup-ts.dat");

export const noteBackup = (root: string): Promise<void> => replaceFile(fileIn(root), String(new Date()));

/** Nothing when there was none, or its date can't be read. */
export async function lastBackup(root: string): Promise<Date | undefined> {
  const text = await readFile(fileIn(root), "utf8").catch(() => "");
  const date = new Date(text);
  return Number.isNaN(date.getTime()) ? undefined : date;
}
