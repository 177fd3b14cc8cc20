/** What tells a restore that was cut off from a practice: until its last step, a marker lies in the new data root. */
import { existsSync } from "node:fs";
import { readFile, rm } from "node:fs/promises";
import { basename, join } from "node:path";
import { replaceFile } from "../../lib/flush.ts";

export const restoreLog = "restore.log";
const marker = "restore-unfinished.json";

export const halfRestored = "Obnova zo zálohy nebola dokončená. Spustite ju znova.";

export const isHalfRestored = (root: string): boolean => existsSync(join(root, marker));

/** Also what is left of a marker that the power cut. */
export const isOfRestore = (name: string): boolean => name === restoreLog || name.startsWith(marker);

/** `names`: all that the restore will put into the root. */
export const markHalf = (root: string, names: string[]): Promise<void> =>
  replaceFile(join(root, marker), JSON.stringify({ names }));

export const unmarkHalf = (root: string): Promise<void> => rm(join(root, marker));

/** Removes what the restore had put there, and nothing else. The marker stays. */
export async function removeHalf(root: string): Promise<void> {
  const { names } = JSON.parse(await readFile(join(root, marker), "utf8")) as { names: string[] };
  for (const name of names) await rm(join(root, basename(name)), { recursive: true, force: true });
}
