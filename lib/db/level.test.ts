/*
 * Tests reading and opening LevelDB databases when something comes in between: a failing read, a
 * removal during a listing, a folder without its file CURRENT. The first two tests share one
 * database with the documents a to d, and b is gone after the second; the third has a database of
 * its own.
 */
import { mkdtemp, rename, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import leveldown from "leveldown";
import { afterAll, afterEach, beforeAll, expect, it, vi } from "vitest";
import { createConnector } from "./connector.ts";
import { createStorage, type Database } from "./pouch.ts";
import { openStorage } from "./server.ts";

let folder: string;
let db: Database;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "olva-level-"));
  const Storage = createStorage(folder, "leveldb");
  db = new Storage("ambdata");
  await db.bulkDocs(["a", "b", "c", "d"].map((_id) => ({ _id })));
});
afterEach(() => vi.restoreAllMocks());
afterAll(() => rm(folder, { recursive: true, force: true }));

it("takes no document for missing that can't be read", async () => {
  const broken = (...args: unknown[]) =>
    (args.at(-1) as (error: Error) => void)(new Error("IO error: Too many open files"));
  // On the prototype, because the database is open already and its store still finds this method
  // there.
  vi.spyOn(leveldown.prototype, "_getMany").mockImplementation(broken);
  // Two keys, since a single read would go through _get, which is not replaced.
  await expect(db.allDocs({ keys: ["a", "b"] })).rejects.toThrow("Too many open files");
  await expect(db.allDocs({ include_docs: true })).rejects.toThrow("Too many open files");
  const store = createConnector(() => db);
  const both = ["a", "b"].map((id) => store.findById({ name: "hr", database: "ambdata" }, id));
  await expect(Promise.all(both)).rejects.toThrow("Too many open files");
});

it("gives a whole page though a document on it is removed while it is read", async () => {
  const { _rev = "" } = await db.get("b");
  // When b is listed but can't be read any more, the range is listed again and gives a and c. A
  // page with a alone would pass for the last.
  const [page] = await Promise.all([db.allDocs({ limit: 2, include_docs: true }), db.remove("b", _rev)]);
  // As it was before or after.
  expect(["a,b", "a,c"]).toContain(page.rows.map((row) => row.doc?._id).join());
});

it("opens no folder that has lost its file CURRENT, and deletes nothing there", async () => {
  const Storage = createStorage(folder, "leveldb");
  const first = new Storage("incomplete");
  await first.put({ _id: "a" });
  await first.close();
  // What was written goes into a table when it is opened again.
  await new Storage("incomplete").close();
  const path = join(folder, "incomplete");
  await rename(join(path, "CURRENT"), join(path, "elsewhere"));
  // Only a folder with an .ldb table is refused, hence the second opening above.
  expect(() => new Storage("incomplete")).toThrow(path);
  await expect(openStorage({ folder })).rejects.toThrow(path);
  await rename(join(path, "elsewhere"), join(path, "CURRENT"));
  expect(await new Storage("incomplete").get("a")).toMatchObject({ _id: "a" });
});
