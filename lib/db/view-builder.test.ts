/*
 * Holds the indexes that quickViewBuilder makes against those that the library builds itself when
 * a view is queried. The same documents go into two databases, and either the stored entries or
 * the answers to a fixed list of queries must agree. Two further tests break a build halfway, by a
 * failing page of documents and by an index that won't open, and then expect full answers.
 */
import { mkdtemp, readdir, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import leveldown from "leveldown";
import { afterAll, expect, it, vi } from "vitest";
import { createConnector } from "./connector.ts";
import { storeAt } from "./level.ts";
import { createStorage, type Database, type StorageKind } from "./pouch.ts";
import type { DesignDoc } from "./types.ts";
import { quickViewBuilder } from "./view-builder.ts";

const designs: { [name: string]: DesignDoc } = {
  hr: {
    views: {
      byPatient: { map: "function (doc) { if (doc.patient) emit(doc.patient, null); }" },
      byTag: { map: "function (doc) { doc.tags.forEach(function (tag) { emit([tag, 1], doc.size); }); }" },
    },
  },
  count: { views: { all: { map: "function (doc) { emit(doc.size % 3); }", reduce: "_count" } } },
};
/**
 * The answers keep this order, and the tests pick them by position: 1 is the one for "p7". The
 * range from ["b"] to ["b", {}] takes in every key that begins with "b", such as ["b", 1], because
 * objects sort after numbers.
 */
const queries: [string, object][] = [
  ["hr/byPatient", {}],
  ["hr/byPatient", { key: "p7", include_docs: true }],
  ["hr/byTag", {}],
  ["hr/byTag", { startkey: ["b"], endkey: ["b", {}], descending: false, limit: 30 }],
  ["count/all", { group: true }],
];
const read = (db: Database) => Promise.all(queries.map(([view, options]) => db.query(view, { ...options })));

const folders: string[] = [];
afterAll(() => Promise.all(folders.map((folder) => rm(folder, { recursive: true, force: true }))));

/** All that the store of an index holds; the numbers of the changes follow the order of writing. */
async function storedIn(index: string): Promise<string[]> {
  const iterator = storeAt(index)!.iterator({ keyAsBuffer: false, valueAsBuffer: false });
  const found: string[] = [];
  for (;;) {
    const [key, value] = await new Promise<(string | undefined)[]>((resolve, reject) => {
      iterator.next((error, ...entry) => (error ? reject(error) : resolve(entry)));
    });
    if (key === undefined) return found.sort();
    if (key.endsWith("_local_uuid")) continue;
    // Two builds may write the same rows in another order, so the numbers are blanked: the key of
    // a change becomes "change", and "seq":12 becomes "seq":n. Sorting at the end then makes the
    // lists comparable.
    const change = /^\xffby-sequence\xff\d+$/.test(key) ? "change" : key;
    found.push(`${change} ${value?.replace(/(?<="rev_map":\{"[^"]+":|"seq":)\d+/g, "n")}`);
  }
}

it("writes indexes as the library does, into which it goes on writing", async () => {
  const folder = await mkdtemp(join(tmpdir(), "olva-views-"));
  folders.push(folder);
  const docs = ["a", "č", "x/1"].map((_id, size) => ({
    _id,
    patient: size ? "p" : undefined,
    size,
    tags: ["ž", "ž"],
  }));
  const [quick, slow] = await Promise.all(
    ["quick", "slow"].map(async (name) => {
      const db = new (createStorage(folder, "leveldb"))(name);
      db.on("error", () => {});
      await db.bulkDocs(docs);
      if (name === "quick") await quickViewBuilder(db, designs);
      else
        for (const [id, design] of Object.entries(designs)) await db.put({ _id: `_design/${id}`, ...design });
      // The library builds an index only when its view is queried, so the slow database has no
      // index folders to list before this.
      await read(db);
      return (await readdir(folder)).filter((one) => one.startsWith(`${name}-mrview-`)).sort();
    }),
  );
  expect(quick).toHaveLength(3);
  // Pairs the indexes by their place in the sorted lists. This works only while the part of the
  // name after "-mrview-" depends on the view and not on the database.
  for (const [place, index] of quick!.entries())
    expect(await storedIn(join(folder, index))).toEqual(await storedIn(join(folder, slow![place]!)));
});

it("goes on with a new start when the server was stopped in the middle", async () => {
  const folder = await mkdtemp(join(tmpdir(), "olva-views-"));
  folders.push(folder);
  const open = () => {
    const db = new (createStorage(folder, "leveldb"))("ambdata");
    db.on("error", () => {});
    return db;
  };
  // Must be enough documents for at least three pages, or the stop below never happens.
  const docs = Array.from({ length: 3500 }, (_, i) => ({
    _id: `doc${i}`,
    patient: "p",
    size: i,
    tags: ["a"],
  }));
  const first = open();
  await first.bulkDocs(docs);
  const { allDocs } = first;
  let pages = 0;
  // Only calls with a limit count as pages: two get through and the third throws. The original
  // method was taken out beforehand, since calling it through the object would end in this mock
  // again.
  vi.spyOn(first, "allDocs").mockImplementation((...args) => {
    const isPage = (args[0] as { limit?: number } | undefined)?.limit !== undefined;
    if (isPage && ++pages === 3) throw new Error("stopped");
    return allDocs.apply(first, args);
  });
  const model = { name: "all", database: "ambdata", designDocs: designs };
  await expect(createConnector(() => first).autoupdate([model])).rejects.toThrow("stopped");
  vi.restoreAllMocks();
  // LevelDB locks its folder, so the second object could not open the database while the first
  // holds it.
  await first.close();

  const second = open();
  await createConnector(() => second).autoupdate([model]);
  // With stale "ok" the query doesn't bring the index up to date first, so the full number of rows
  // proves that autoupdate had finished it.
  expect((await second.query("hr/byPatient", { stale: "ok" })).rows).toHaveLength(docs.length);
  expect((await second.query("count/all")).rows[0]?.value).toBe(docs.length);
  await second.close();
});

it("locks no view when the index of another one can't be opened", async () => {
  const folder = await mkdtemp(join(tmpdir(), "olva-views-"));
  folders.push(folder);
  const db = new (createStorage(folder, "leveldb"))("ambdata");
  db.on("error", () => {});
  await db.put({ _id: "a", patient: "p", size: 1, tags: ["b"] });
  const { _open: open } = leveldown.prototype;
  let opened = 0;
  vi.spyOn(leveldown.prototype, "_open").mockImplementation(function (this: unknown, ...args: unknown[]) {
    const [options, callback] = args as [{ createIfMissing: boolean }, (error: Error) => void];
    // Fails just the second opening of a store that must already exist; all others go through.
    if (!options.createIfMissing && ++opened === 2) callback(new Error("Too many open files"));
    else open.apply(this, args);
  });
  await expect(quickViewBuilder(db, designs)).rejects.toThrow("Too many open files");
  vi.restoreAllMocks();
  // The one document has patient "p" and tag "b": a row in each answer except the one for "p7". A
  // lock left behind by the failed build would keep these queries waiting.
  expect((await read(db)).map(({ rows }) => rows.length)).toEqual([1, 0, 1, 1, 1]);
});

it.each<StorageKind>(["leveldb", "sqlite"])(
  "builds the same views as the library over %s, and they go on living",
  async (kind) => {
    const folder = await mkdtemp(join(tmpdir(), "olva-views-"));
    folders.push(folder);
    const Storage = createStorage(folder, kind);
    // Every fifth document has no patient, which leaves 1680 rows in byPatient. Where i % 3 is 2
    // the tag "a" comes twice, as in doc2, and every seventh document makes byTag fail.
    const docs = Array.from({ length: 2100 }, (_, i) => ({
      _id: `doc${i}`,
      patient: i % 5 ? `p${i % 50}` : undefined,
      size: i,
      // Without tags the map function fails; the same tag twice gives two rows.
      tags: i % 7 ? ["a", ["b", "č", "a"][i % 3]] : undefined,
    }));
    const [quick, slow] = [new Storage("quick"), new Storage("slow")];
    for (const db of [quick, slow]) {
      // An "error" event without a listener would be thrown.
      db.on("error", () => {});
      await db.bulkDocs([
        ...docs,
        ...Object.entries(designs).map(([name, design]) => ({ _id: `_design/${name}`, ...design })),
      ]);
    }
    const expected = await read(slow);
    // Two empty answers would be equal as well, so this makes sure that there is something to
    // compare.
    expect(expected[0]!.rows.length).toBeGreaterThan(1000);

    await quickViewBuilder(quick, designs);
    expect(await read(quick)).toEqual(expected);
    await quickViewBuilder(quick, true);
    await quick.close();

    const reopened = new Storage("quick");
    reopened.on("error", () => {});
    expect(await read(reopened)).toEqual(expected);
    for (const db of [reopened, slow]) {
      // Both documents belong to "p7", which has 42 rows at first. One moves to "p8", one is
      // removed and a new one joins, so 41 remain. The old doc7 had no tags and gets its first row
      // in byTag.
      const { _rev: moved } = await db.get("doc7");
      const { _rev: gone } = await db.get("doc57");
      await db.bulkDocs([
        { _id: "doc7", _rev: moved, patient: "p8", size: 1, tags: ["c"] },
        { _id: "doc57", _rev: gone, _deleted: true },
        { _id: "new", patient: "p7", size: 2, tags: [] },
      ]);
    }
    const [later, laterExpected] = [await read(reopened), await read(slow)];
    expect(later).toEqual(laterExpected);
    // Guards against both databases agreeing only because neither index took in the writes.
    expect(later[1]).not.toEqual(expected[1]);
  },
);
