import { statfsSync } from "node:fs";

/** Bytes that the disk of a folder still takes. Some network drives don't say how large they are. */
export function freeSpace(folder: string): number {
  const { bavail, blocks, bsize } = statfsSync(folder);
  return blocks === 0 ? Number.POSITIVE_INFINITY : bavail * bsize;
}
