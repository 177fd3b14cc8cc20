/** Room for the morning after: on a disk without any, the databases don't open, and nobody can read his records. */
import { randomBytes } from "node:crypto";
import { open, rename, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { LEAST_FREE_FOR_READING } from "../lib/db/full-disk.ts";
import { freeSpace } from "../lib/free-space.ts";
import { createLogger } from "../lib/logger.ts";

const MB = 2 ** 20;
const SIZE = 64 * MB;
/** With less, the file would soon be what fills the disk. */
const LEAST_FREE_TO_KEEP = 500 * MB;

const log = createLogger("start");

const unfinishedOf = (path: string): string => `${path}.new`;

/** What is not written takes no room, and what is all alike is packed by some disks. */
async function write(path: string): Promise<void> {
  const unfinished = unfinishedOf(path);
  try {
    const file = await open(unfinished, "w");
    try {
      const block = new Uint8Array(randomBytes(MB));
      for (let size = 0; size < SIZE; size += MB) await file.write(block);
    } finally {
      await file.close();
    }
    await rename(unfinished, path);
  } catch (error) {
    log.warn({ err: error }, "no reserve on the disk");
    await rm(unfinished, { force: true });
  }
}

/** @param isWanted makes the file anew where it is missing */
export async function keepReserve(root: string, isWanted: boolean): Promise<void> {
  const path = join(root, "rezerva-miesta.bin");
  const free = freeSpace(root);
  if (free < LEAST_FREE_FOR_READING) {
    log.warn("the disk is full, its reserve is given up");
    // A start that was cut off may have left half a one.
    for (const one of [path, unfinishedOf(path)]) await rm(one, { force: true });
    return;
  }
  const isThere = await stat(path).then(
    () => true,
    () => false,
  );
  if (isWanted && !isThere && free >= LEAST_FREE_TO_KEEP) await write(path);
}
