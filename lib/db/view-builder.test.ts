import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, it } from "vitest";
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

it.each<StorageKind>(["leveldb", "sqlite"])(
  "builds the same views as the library over %s, and they go on living",
  async (kind) => {
    const folder = await mkdtemp(join(tmpdir(), "olva-views-"));
    folders.push(folder);
    const Storage = createStorage(folder, kind);
    const docs = Array.from({ length: 2100 }, (_, i) => ({
      _id: `doc${i}`,
      patient: i % 5 ? `p${i % 50}` : undefined,
      size: i,
      // Without tags the map function fails; the same tag twice gives two rows.
      tags: i % 7 ? ["a", ["b", "č", "a"][i % 3]] : undefined,
    }));
    const [quick, slow] = [new Storage("quick"), new Storage("slow")];
    for (const db of [quick, slow]) {
      db.on("error", () => {});
      await db.bulkDocs([
        ...docs,
        ...Object.entries(designs).map(([name, design]) => ({ _id: `_design/${name}`, ...design })),
      ]);
    }
    const expected = await read(slow);
    expect(expected[0]!.rows.length).toBeGreaterThan(1000);

    await quickViewBuilder(quick, designs);
    expect(await read(quick)).toEqual(expected);
    await quickViewBuilder(quick, true);
    await quick.close();

    const reopened = new Storage("quick");
    reopened.on("error", () => {});
    expect(await read(reopened)).toEqual(expected);
    for (const db of [reopened, slow]) {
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
    expect(later[1]).not.toEqual(expected[1]);
  },
);
