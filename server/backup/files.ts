/** What is done with all files of a folder, of which an export has hundreds of thousands. */
import { execFile } from "node:child_process";
import { promisify } from "node:util";
import { filesBelow } from "../../lib/files-below.ts";
import { flushFile } from "../../lib/flush.ts";

export const FILES_AT_A_TIME = 50;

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
