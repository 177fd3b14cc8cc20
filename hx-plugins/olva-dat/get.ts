/** The code lists by plain downloads: a list of MD5 sums says which files are missing or old. */
import { createHash } from "node:crypto";
import { createReadStream, createWriteStream, type Dirent } from "node:fs";
import { mkdir, readdir, rename, rm, writeFile } from "node:fs/promises";
import { availableParallelism } from "node:os";
import { dirname, join } from "node:path";
import { text } from "node:stream/consumers";
import { pipeline } from "node:stream/promises";
import PQueue from "p-queue";
import type { Logger } from "../../lib/logger.ts";
import { receive } from "../../lib/receive.ts";
import { indexName, type ListedFile, listedFiles } from "../../lib/sources/bundle-index.ts";

export async function sumOf(path: string): Promise<string> {
  const hash = createHash("md5");
  await pipeline(createReadStream(path), hash);
  return hash.digest("hex");
}

/** False when the file has to be fetched. */
async function isCurrent({ path, name, sum }: ListedFile, log: Logger): Promise<boolean> {
  try {
    if ((await sumOf(path)) === sum) return true;
    log.info(`replacing file: ${name}`);
    return false;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return false;
    log.error({ err: error }, "checksum calculation error");
    return true;
  }
}

/** Below the base, whatever signs the name has. */
const addressOf = (name: string, base: string): URL =>
  new URL(`./${name.split("/").map(encodeURIComponent).join("/")}`, base);

/** The file gets its name when it is whole, and the one that the list means. */
async function fetchFile({ path, name, sum }: ListedFile, base: string, patience?: number): Promise<void> {
  const half = `${path}.part`;
  await mkdir(dirname(path), { recursive: true });
  await pipeline(receive(addressOf(name, base), patience), createWriteStream(half));
  if ((await sumOf(half)) !== sum) throw new Error(`${name} is not the file that the index lists`);
  await rename(half, path);
}

async function remove(folder: string, which: (entry: Dirent, path: string) => boolean): Promise<void> {
  for (const entry of await readdir(folder, { recursive: true, withFileTypes: true })) {
    const path = join(entry.parentPath, entry.name);
    if (!entry.isDirectory() && which(entry, path)) await rm(path);
  }
}

export async function get(
  folder: string,
  base: string | undefined,
  log: Logger,
  patience?: number,
): Promise<void> {
  if (!base) throw new Error("there is no getUrl");
  const index = await text(receive(new URL(indexName, base), patience) as never);
  const files = listedFiles(folder, index, log);
  // An error page lists nothing either, and the whole folder would go.
  if (files.length === 0) throw new Error("the index lists no files");
  // A link could lead what comes out of the folder.
  await remove(folder, (entry) => entry.isSymbolicLink());

  const queue = new PQueue({ concurrency: availableParallelism() });
  const failures: unknown[] = [];
  const fetchOld = async (file: ListedFile) => {
    // On a dead line, each further file would take the whole patience.
    if (failures.length > 0 || (await isCurrent(file, log))) return;
    await fetchFile(file, base, patience).catch((error) => failures.push(error));
  };
  await queue.addAll(files.map((file) => () => fetchOld(file)));
  if (failures.length > 0) throw failures[0];

  await writeFile(join(folder, indexName), index);
  const known = new Set([join(folder, indexName), ...files.map(({ path }) => path)]);
  await remove(folder, (_, path) => !known.has(path));
}
