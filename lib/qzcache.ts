import { mkdir, readFile, rename, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { createLogger } from "./logger.ts";

const saveEvery = 4000;

declare module "./application.ts" {
  interface Settings {
    qzcache: QzCache;
  }
}

/** A small lookup cache that outlives the process: collections of values by key, in one file. */
export class QzCache {
  readonly #folder: string;
  #collections = new Map<string, Map<string, unknown>>();
  #changed = false;
  #timer: NodeJS.Timeout | undefined;

  constructor(folder: string) {
    this.#folder = folder;
  }

  get #file(): string {
    return join(this.#folder, "cache.json");
  }

  /** Loads the file. What can't be read starts empty: everything in it can be asked for again. */
  async init(autosave = true): Promise<void> {
    await mkdir(this.#folder, { recursive: true });
    try {
      const stored: { [name: string]: { __pk: string; v: unknown }[] } = JSON.parse(
        await readFile(this.#file, "utf8"),
      );
      this.#collections = new Map(
        Object.entries(stored).map(([name, docs]) => [name, new Map(docs.map(({ __pk, v }) => [__pk, v]))]),
      );
    } catch {
      this.#collections = new Map();
    }
    if (!autosave) return;
    this.#timer = setInterval(() => {
      this.save().catch((error: unknown) => createLogger("qzcache").warn(error, "the cache can't be saved"));
    }, saveEvery);
    this.#timer.unref();
  }

  async save(): Promise<void> {
    if (!this.#changed) return;
    this.#changed = false;
    const stored = Object.fromEntries(
      [...this.#collections].map(([name, docs]) => [name, [...docs].map(([__pk, v]) => ({ __pk, v }))]),
    );
    try {
      await writeFile(`${this.#file}.new`, JSON.stringify(stored));
      await rename(`${this.#file}.new`, this.#file);
    } catch (error) {
      this.#changed = true;
      throw error;
    }
  }

  /** Ends the saving in the background, after a last save. */
  async close(): Promise<void> {
    clearInterval(this.#timer);
    await this.save();
  }

  /** The cached value, or what `fn` gives, kept for the next time; null (not kept) when `fn` fails. */
  async getNczi<T>(oid: string, key: string, fn: () => Promise<T>, refreshCache = false): Promise<T | null> {
    const name = `nczi-${oid}`;
    const known = this.#collections.get(name);
    if (!refreshCache && known?.has(key)) return known.get(key) as T;
    let value: T;
    try {
      value = await fn();
    } catch (error) {
      console.error(error);
      return null;
    }
    const collection = this.#collections.get(name) ?? new Map<string, unknown>();
    this.#collections.set(name, collection.set(key, value));
    this.#changed = true;
    return value;
  }
}
