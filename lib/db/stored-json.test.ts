/*
 * Checks that documents passed on as JSON text equal those that pAllDocs reads for the same keys,
 * once over LevelDB and once over SQLite.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, it } from "vitest";
import { pAllDocs, pAllJson, useDatabases } from "./client.ts";
import { cached, createStorage, type StorageKind } from "./pouch.ts";

const folders: string[] = [];
afterAll(async () => {
  useDatabases(undefined);
  for (const folder of folders) await rm(folder, { recursive: true, force: true });
});

it.each<StorageKind>(["leveldb", "sqlite"])(
  "documents are passed on as they are stored in %s",
  async (kind) => {
    folders.push(await mkdtemp(join(tmpdir(), "olva-json-")));
    const Storage = createStorage(folders.at(-1)!, kind);
    useDatabases(cached((name) => new Storage(name)));
    const db = new Storage("ambdata");
    const picture = { content_type: "text/plain", data: "eA==" };
    await db.bulkDocs([
      { _id: 'čiarka, "ľ"', text: 'riadok\n"úvodzovky" \u2028' },
      { _id: "twice", n: 1 },
      { _id: "gone" },
      { _id: "picture", _attachments: { a: picture } },
    ]);
    // A second revision leaves two contents of "twice" in the store, so the n of 2 expected below
    // shows that the winning one is passed on.
    await db.put({ ...(await db.get("twice")), n: 2 });
    await db.remove("gone", (await db.get("gone"))._rev!);

    const keys = ["twice", "missing", "picture", "gone", 'čiarka, "ľ"'];
    const { rows } = await pAllDocs("ambdata", { keys, include_docs: true });
    const passedOn = (await pAllJson("ambdata", keys)).map((json) => json && JSON.parse(json.toString()));
    expect(passedOn).toEqual(rows.map(({ doc }) => doc ?? undefined));
    expect(passedOn.map((doc) => doc?.n)).toEqual([2, undefined, undefined, undefined, undefined]);
    // Asked directly, LevelDB gives nothing for "picture", which has an attachment, though
    // pAllJson above still had to answer with that document. The removed and the missing one give
    // nothing either. SQLite has no such method, hence undefined for the whole list.
    const unread = (await db.storedJson?.(keys))?.map((json) => json !== undefined);
    expect(unread).toEqual(kind === "leveldb" ? [true, false, false, false, true] : undefined);
    await db.close();
  },
);
