/*
 * Runs one scenario on both storage kinds: an index is built, its database is replaced by an
 * earlier copy, and what is saved afterwards must still be listed. Each step opens the database
 * and closes it again, so that its files can be copied or removed in between.
 */
import { cp, mkdir, mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { createStorage, type Database, type StorageKind } from "./pouch.ts";

let home: string;
beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), "olva-index-"));
});
afterAll(() => rm(home, { recursive: true, force: true }));

it.each<[StorageKind, string]>([
  ["leveldb", "ambdata"],
  ["sqlite", "db-ambdata"],
])("lists what is saved after an older copy was put back over %s", async (kind, file) => {
  const folder = join(home, kind);
  await mkdir(folder);
  const Storage = createStorage(folder, kind);
  const visit = async <T>(work: (db: Database) => Promise<T>): Promise<T> => {
    const db = new Storage("ambdata");
    const result = await work(db);
    await db.close();
    return result;
  };
  const save = (...ids: string[]) =>
    visit(async (db) => {
      for (const _id of ids) await db.put({ _id });
    });
  const list = () => visit(async (db) => (await db.query("hr/all")).rows.map((row) => row.id));

  await visit((db) =>
    db.put({ _id: "_design/hr", views: { all: { map: "function (doc) { emit(doc._id); }" } } }),
  );
  await save("a", "b");
  await cp(join(folder, file), join(home, `copy-${kind}`), { recursive: true });
  await save("c", "d", "e");
  expect(await list()).toEqual(["a", "b", "c", "d", "e"]);

  // The index lies beside the database under a longer name and stays, so it is now ahead.
  await rm(join(folder, file), { recursive: true });
  await cp(join(home, `copy-${kind}`), join(folder, file), { recursive: true });
  // Nobody asks for the list until the database has caught up with it.
  await save("f", "g", "h", "i");
  // The copy ends at change 3 and the index at 6, so f, g and h bear 4 to 6 again. An index that
  // went on after 6 would add only i.
  expect(await list()).toEqual(["a", "b", "f", "g", "h", "i"]);
});
