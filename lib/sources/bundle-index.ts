import { relative, resolve, sep } from "node:path";
import type { Logger } from "../logger.ts";
import { OneAfterAnother } from "../one-after-another.ts";

/** The file that lists those of a bundle folder. */
export const indexName = "index.md5";

/** By bundle folder: its files don't change while they are imported. */
export const bundleTurns = new OneAfterAnother();

export interface ListedFile {
  /** MD5, as hexadecimal digits. */
  sum: string;
  /** As the list names it, and on this computer. */
  name: string;
  path: string;
}

/** The absolute path, when it lies below the folder. */
export function inside(folder: string, path: string): string | undefined {
  const file = resolve(folder, path.replaceAll("\\", "/"));
  const way = relative(folder, file);
  return way && way !== ".." && !way.startsWith(`..${sep}`) && resolve(folder, way) === file
    ? file
    : undefined;
}

/**
 * What the list names, each file once; nobody may write or read outside of the folder by it. Lists made of the whole
 * folder name themselves, and marks such as `_ready`.
 */
export function listedFiles(folder: string, index: string, log: Logger): ListedFile[] {
  const files = new Map<string, ListedFile>();
  for (const line of index.split("\n")) {
    const [sum, name] = line.trim().split(/\s+/);
    if (!sum || !name) continue;
    const path = inside(folder, name);
    if (path && /^_|^index\.md5$/.test(relative(folder, path))) continue;
    if (path) files.set(path, { sum: sum.toLowerCase(), name, path });
    else log.warn("the index names '%s', which lies outside of the bundles", name);
  }
  return [...files.values()];
}
