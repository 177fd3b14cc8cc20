/*
 * Walks a folder tree depth first and yields its files one by one; a symbolic link is yielded like
 * a file, not followed.
 */
import { readdir } from "node:fs/promises";
import { join } from "node:path";

/** All files of a folder and its subfolders. */
export async function* filesBelow(folder: string): AsyncGenerator<{ name: string; path: string }> {
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) yield* filesBelow(path);
    else yield { name: entry.name, path };
  }
}
