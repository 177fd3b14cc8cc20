/**
 * The folders of a laboratory: `<root>/<host>/<user>` holds what was fetched and waits for its import. Beside it lie
 * `_archive/<user>` with what was imported, and `_transfer/<user>` with what the transfers have to remember.
 */
import { existsSync, readFileSync, statSync } from "node:fs";
import { open, readdir, readFile, rename } from "node:fs/promises";
import { basename, dirname, extname, join } from "node:path";

/** Of the folder of waiting files, what is none: the practice's corrections, the known values, the last failures. */
export const ownFiles = { fixes: "oprava.txt", values: "dedup.sqlite", failures: "error.log" } as const;

/** Also what the database lays beside itself. */
export const isOwnFile = (name: string): boolean =>
  name === ownFiles.fixes || name === ownFiles.failures || name.startsWith(ownFiles.values);

/** Can a name that came from outside stand in a path, and mean a file of that very folder? */
export const isPlainName = (name: string): boolean =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are looked for
  name !== "" && name !== "." && name !== ".." && !/[/\\\u0000-\u001f\u007f]/.test(name);

export const serviceFolder = (root: string, { host, user }: { host: string; user: string }): string =>
  join(root, host, user);

const besides = (kind: string, folder: string): string => join(dirname(folder), kind, basename(folder));
export const archiveOf = (folder: string): string => besides("_archive", folder);
export const transferOf = (folder: string): string => besides("_transfer", folder);

/** The paths of all files that wait in the folder and below it. */
export async function waitingFiles(folder: string): Promise<string[]> {
  if (!existsSync(folder)) return [];
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  return entries
    .filter((entry) => !entry.isDirectory() && !isOwnFile(entry.name))
    .map((entry) => join(entry.parentPath, entry.name));
}

/** Whose results wait in the folder, and why: a line for each. */
export async function failuresIn(folder: string): Promise<string[]> {
  const list = join(folder, ownFiles.failures);
  return existsSync(list) ? (await readFile(list, "utf8")).split("\n") : [];
}

/** The paths of all results in an archive, day by day. */
export async function archivedFiles(archive: string): Promise<string[]> {
  const entries = await readdir(archive, { recursive: true, withFileTypes: true });
  return entries
    .filter(({ name, parentPath }) => /\.xml$/i.test(name) && basename(parentPath).includes("-"))
    .map(({ name, parentPath }) => join(parentPath, name))
    .sort((a, b) => (dirname(a) < dirname(b) ? -1 : Number(dirname(a) > dirname(b))));
}

async function flush(path: string, mode: "r" | "r+"): Promise<void> {
  const file = await open(path, mode);
  await file.sync().finally(() => file.close());
}

/** Ends when the content is on the disk for certain. */
export const flushFile = (path: string): Promise<void> => flush(path, "r+");

/** The same for the names in a folder, which Windows does by itself. */
export const flushNames = async (folder: string): Promise<void> =>
  process.platform === "win32" ? undefined : flush(folder, "r");

/** The first place for a file of this name that can be had: its own, or one with a number. */
export function placeIn(folder: string, name: string, canHave = (path: string) => !existsSync(path)): string {
  const extension = extname(name);
  const stem = basename(name, extension);
  let path = join(folder, name);
  for (let number = 2; isOwnFile(basename(path)) || !canHave(path); number++)
    path = join(folder, `${stem}-${number}${extension}`);
  return path;
}

/** Moves a file under this name, or with a number where the name is taken: nothing is ever replaced. */
export const moveInto = (folder: string, name: string, from: string): Promise<void> =>
  rename(from, placeIn(folder, name));

/**
 * Moves a file that has come to those that wait, and gives its path: that of one which it repeats, or of which only
 * the beginning had come, and otherwise one of its own.
 */
export async function receiveInto(folder: string, name: string, from: string): Promise<string> {
  const isHeldBy = (path: string) =>
    statSync(path).isFile() && readFileSync(from, "latin1").startsWith(readFileSync(path, "latin1"));
  const path = placeIn(folder, name, (path) => !existsSync(path) || isHeldBy(path));
  await rename(from, path);
  return path;
}
