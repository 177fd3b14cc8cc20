/** The file in the data root that says when the last backup was made. */
import { readFile, rename, writeFile } from "node:fs/promises";
import { join } from "node:path";

const fileIn = (root: string): string => join(root, "backup-ts.dat");

/** Under another name first: half a date would be none. */
export async function noteBackup(root: string): Promise<void> {
  const path = fileIn(root);
  await writeFile(`${path}.new`, String(new Date()), { flush: true });
  await rename(`${path}.new`, path);
}

/** Nothing when there was none, or its date can't be read. */
export async function lastBackup(root: string): Promise<Date | undefined> {
  const text = await readFile(fileIn(root), "utf8").catch(() => "");
  const date = new Date(text);
  return Number.isNaN(date.getTime()) ? undefined : date;
}
