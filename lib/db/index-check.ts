import { readdir } from "node:fs/promises";
import { basename, dirname } from "node:path";
import { createLogger } from "../logger.ts";
import type { Database } from "./pouch.ts";

type Opened = (error: unknown, adapter?: unknown) => void;

interface Opening extends Database {
  readonly __opts: object;
  readonly constructor: new (name: string, options: object) => Database;
  _info(callback: (error: unknown, info: { update_seq: number }) => void): void;
}

/** Of each open database, by its path. */
const checks = new Map<string, Promise<void>>();

export const isIndex = (path: string): boolean => path.includes("-mrview-");

/**
 * Wraps the callback by which a storage says that it has opened a database: before anybody writes to it, indexes that
 * are ahead of it are removed, and build themselves anew. An index goes on after the last change that it has seen. When
 * an older copy of the database was put back, the next changes bear numbers that it believes to know, and it would hide
 * them for ever.
 */
export function afterIndexCheck(db: object, path: string, opened: Opened): Opened {
  if (isIndex(path)) return opened;
  const database = db as Opening;
  return (error, adapter) => {
    if (error) {
      opened(error);
      return;
    }
    let check = checks.get(path);
    if (!check) {
      check = removeIndexesAhead(database, path);
      checks.set(path, check);
    }
    for (const event of ["closed", "destroyed"]) database.once(event, () => checks.delete(path));
    check.then(() => opened(null, adapter), opened);
  };
}

async function removeIndexesAhead(database: Opening, path: string): Promise<void> {
  const log = createLogger("dbserver");
  const file = basename(path);
  const files = await readdir(dirname(path));
  const indexes = files.filter((name) => name.startsWith(`${file}-mrview-`) && !/-(wal|shm)$/.test(name));
  if (indexes.length === 0) return;
  const update_seq = await new Promise<number>((resolve, reject) => {
    database._info((error, info) => (error ? reject(error) : resolve(info.update_seq)));
  });
  await Promise.all(
    indexes.map(async (name) => {
      const index = new database.constructor(database.name + name.slice(file.length), database.__opts);
      // One that was never finished, or is damaged, has none: its first query tells.
      const last = await index.get("_local/lastSeq").catch(() => undefined);
      const isAhead = Number(last?.["seq"]) > update_seq;
      if (isAhead) log.warn("%s knows more changes than its database has, it is made anew", name);
      await (isAhead ? index.destroy() : index.close()).catch(() => {});
    }),
  );
}
