/** Disks and shares that may not be there. */
import { readlink, realpath, stat } from "node:fs/promises";
import { basename, dirname, join, resolve, sep } from "node:path";

/** Below these, systems show disks that come and go. */
const places = ["/media", "/run/media", "/mnt", "/Volumes"];

export const diskOf = async (path: string): Promise<number> => (await stat(path)).dev;

/** A Mac keeps its own part apart from `/Volumes` and the users. Some Linuxes show disks below `/run`, which is memory. */
export const systemDisks = (): Promise<(number | undefined)[]> =>
  Promise.all(["/", "/run", "/Volumes"].map((path) => diskOf(path).catch(() => undefined)));

/** Where a path leads, also when nothing is there. */
async function destinationOf(path: string): Promise<string> {
  try {
    return await realpath(path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT" || dirname(path) === path) return path;
  }
  const link = await readlink(path).catch(() => undefined);
  if (link !== undefined) return destinationOf(resolve(dirname(path), link));
  return join(await destinationOf(dirname(path)), basename(path));
}

/** The path itself, or what exists of the folders above it. Nothing when a whole drive is missing. */
export async function nearestFolder(path: string): Promise<string | undefined> {
  for (let folder = await destinationOf(resolve(path)); ; folder = dirname(folder)) {
    if (await stat(folder).catch(() => undefined)) return folder;
    if (dirname(folder) === folder) return undefined;
  }
}

/** True for a missing folder on a disk that isn't plugged in: made now, it would lie on the system's own. */
export async function isUnplugged(path: string): Promise<boolean> {
  const wanted = await destinationOf(resolve(path));
  const nearest = await nearestFolder(wanted);
  if (nearest === undefined) return true;
  if (nearest === wanted || !places.some((place) => wanted.startsWith(place + sep))) return false;
  return (await systemDisks()).includes(await diskOf(nearest));
}
