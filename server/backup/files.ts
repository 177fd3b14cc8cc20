/** What is done with all files of a folder, of which an export has hundreds of thousands. */
import { execFile } from "node:child_process";
import { open, readdir } from "node:fs/promises";
import { join } from "node:path";
import { promisify } from "node:util";

export const FILES_AT_A_TIME = 50;

/** All files below a folder. Node's own recursive listing takes ten times as long for such deep trees. */
export async function filesBelow(folder: string): Promise<string[]> {
  const files: string[] = [];
  const open = [folder];
  while (open.length > 0) {
    await Promise.all(
      open.splice(-FILES_AT_A_TIME).map(async (path) => {
        for (const entry of await readdir(path, { withFileTypes: true }))
          (entry.isDirectory() ? open : files).push(join(path, entry.name));
      }),
    );
  }
  return files;
}

async function flushFile(path: string): Promise<void> {
  // Windows flushes only what may be written.
  const file = await open(path, "r+");
  try {
    await file.sync();
  } finally {
    await file.close();
  }
}

/**
 * Ends when a file, or all that lies below a folder, is on the disk for certain: after a power cut, whole names and
 * markers would stand on empty files.
 */
export async function flush(path: string): Promise<void> {
  // The whole file system in one go.
  if (process.platform === "linux") return void (await promisify(execFile)("sync", ["-f", path]));
  const files = await filesBelow(path);
  while (files.length > 0) {
    await Promise.all(
      files.splice(-FILES_AT_A_TIME).map((file) =>
        flushFile(file).catch((error) => {
          // Nothing can be done for a write-protected one.
          if (!["EPERM", "EACCES"].includes(error.code)) throw error;
        }),
      ),
    );
  }
}
