/** The code lists by plain downloads: a list of MD5 sums says which files are missing or old. */
import { createHash } from "node:crypto";
import { createReadStream, createWriteStream } from "node:fs";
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

async function removeOthers(folder: string, files: readonly ListedFile[]): Promise<void> {
  const known = new Set([join(folder, indexName), ...files.map(({ path }) => path)]);
  for (const entry of await readdir(folder, { recursive: true, withFileTypes: true })) {
    const path = join(entry.parentPath, entry.name);
    if (!entry.isDirectory() && !known.has(path)) await rm(path);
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
  const queue = new PQueue({ concurrency: availableParallelism() });
  const fetchOld = async (file: ListedFile) => {
    if (!(await isCurrent(file, log))) await fetchFile(file, base, patience);
  };
  const results = await Promise.allSettled(files.map((file) => queue.add(() => fetchOld(file))));
  const failed = results.find((result) => result.status === "rejected");
  if (failed) throw failed.reason;
  await writeFile(join(folder, indexName), index);
  await removeOthers(folder, files);
}
