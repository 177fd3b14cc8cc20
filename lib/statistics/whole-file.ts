import { closeSync, fsyncSync, openSync, readdirSync, renameSync, rmSync } from "node:fs";
import { basename, join } from "node:path";

/** Overviews count as made once their file is there: until a file is whole, it has another name. */
const ENDING = ".part";

/** Each process has its own: one whose server was killed may still be writing. */
export const unfinished = (path: string): string => `${path}.${process.pid}${ENDING}`;

export function discard(path: string): void {
  for (const name of [unfinished(path), `${unfinished(path)}-journal`]) rmSync(name, { force: true });
}

/** Puts the whole file in the place of the one of last time. */
export function finish(path: string): void {
  // A power cut right afterwards must not leave an empty file under the right name.
  const file = openSync(unfinished(path), "r+");
  fsyncSync(file);
  closeSync(file);
  try {
    renameSync(unfinished(path), path);
  } catch (error) {
    discard(path);
    // Windows replaces no file that a program has open.
    if (!["EPERM", "EACCES", "EBUSY"].includes((error as NodeJS.ErrnoException).code ?? "")) throw error;
    throw new Error(
      `Súbor ${basename(path)} je otvorený v inom programe. Zatvorte ho a vytvorte prehľady znova.`,
    );
  }
}

/** Removes what a process left that was killed. */
export function removeUnfinished(folder: string): void {
  for (const name of readdirSync(folder)) {
    if (name.endsWith(ENDING) || name.endsWith(`${ENDING}-journal`))
      rmSync(join(folder, name), { force: true });
  }
}
