import { createHash } from "node:crypto";
import type { Stats } from "node:fs";
import { mkdir, readdir, readFile, rename, rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { ageOf } from "../../lib/file-age.ts";

/** A plugin's cache, which outlives the run of the server. */
export interface Memoize {
  /**
   * Gives `f` with a memory: equal arguments get the stored result until it expires. Arguments and results are
   * plain JSON; failures are not remembered.
   */
  fn<A extends unknown[], R>(f: (...args: A) => R): Promise<(...args: A) => Promise<Awaited<R>>>;
}

/** Keeps one file for each result; without `expireAfter` (milliseconds) for good. */
export function createMemoize(folder: string, expireAfter = -1): Memoize {
  const running = new Map<string, Promise<unknown>>();
  const isFresh = (stored: Stats) => expireAfter < 0 || ageOf(stored) < expireAfter;

  async function dropExpired(): Promise<void> {
    await mkdir(folder, { recursive: true });
    for (const name of await readdir(folder)) {
      const path = join(folder, name);
      // Another function's result may just be getting its final name.
      const found = await stat(path).catch(() => undefined);
      if (found && !isFresh(found)) await rm(path, { force: true });
    }
  }

  async function read(path: string): Promise<{ value?: unknown } | undefined> {
    try {
      if (!isFresh(await stat(path))) return undefined;
      return JSON.parse(await readFile(path, "utf8"));
    } catch {
      // Missing, or cut off by a crash: the function is asked again.
      return undefined;
    }
  }

  async function store(path: string, value: unknown): Promise<{ value?: unknown }> {
    const text = JSON.stringify({ value });
    await writeFile(`${path}.new`, text, { mode: 0o600 });
    await rename(`${path}.new`, path);
    return JSON.parse(text);
  }

  return {
    async fn<A extends unknown[], R>(f: (...args: A) => R) {
      await dropExpired();
      return (...args: A) => {
        // The function's text belongs to the key: a new version of it may give other results.
        const key = createHash("sha256")
          .update(JSON.stringify([f.name, String(f), args]))
          .digest("hex");
        let result = running.get(key);
        if (!result) {
          const path = join(folder, key);
          result = (async () => (await read(path)) ?? store(path, await f(...args)))().finally(() =>
            running.delete(key),
          );
          running.set(key, result);
        }
        return result.then((stored) => (stored as { value: Awaited<R> }).value);
      };
    },
  };
}
