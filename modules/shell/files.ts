import { createWriteStream } from "node:fs";
import { constants, copyFile, link, mkdir, rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";

let last = 0;

/**
 * Lets `write` fill a file, which gets its name only when it is whole. One that is there already is never replaced:
 * then it fails with the code EEXIST.
 */
export async function writeWhole(path: string, write: (temporary: string) => Promise<void>): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  const temporary = join(dirname(path), `.${basename(path)}.${process.pid}-${++last}.part`);
  try {
    await write(temporary);
    try {
      await link(temporary, path);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === "EEXIST") throw error;
      // Some network drives and memory sticks know no links.
      await copyFile(temporary, path, constants.COPYFILE_EXCL);
    }
  } finally {
    await rm(temporary, { force: true });
  }
}

/** Into a file that is not there yet. */
export const download = (url: string, path: string): Promise<void> =>
  writeWhole(path, async (temporary) => {
    const response = await fetch(url);
    if (!response.ok || !response.body) throw new Error(`server odpovedal ${response.status}`);
    await pipeline(Readable.fromWeb(response.body as never), createWriteStream(temporary));
  });
