import { readdir } from "node:fs/promises";
import { join } from "node:path";

const FOLDERS_AT_A_TIME = 50;

/**
 * The paths of all files of a folder and its subfolders. Node's own recursive listing takes five times as long for an
 * export, which has a folder for each patient.
 */
export async function filesBelow(folder: string): Promise<string[]> {
  const files: string[] = [];
  const open = [folder];
  while (open.length > 0) {
    await Promise.all(
      open.splice(-FOLDERS_AT_A_TIME).map(async (path) => {
        for (const entry of await readdir(path, { withFileTypes: true }))
          (entry.isDirectory() ? open : files).push(join(path, entry.name));
      }),
    );
  }
  return files;
}
