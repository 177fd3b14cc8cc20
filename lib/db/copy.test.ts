/*
 * Copies the databases of a running server again and again and looks in each copy for the
 * documents confirmed before it began. Three writers fill `confirmed` until `isOver` is set or
 * their requests fail; each of two rounds starts a server on the same folder, takes four copies
 * and kills the server during the last. Ids absent from a copy gather in `missing`, which must end
 * empty.
 */
import { type ChildProcess, fork } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { freePort, serverFlags } from "../../test/server.ts";
import { copyDatabases } from "./copy.ts";
import { createStorage, type Database, remoteDatabases, type StorageKind } from "./pouch.ts";

const children: ChildProcess[] = [];
let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "olva-copy-"));
});
afterAll(async () => {
  for (const child of children) child.kill("SIGKILL");
  await rm(folder, { recursive: true, force: true });
});

const design = { views: { byText: { map: "function (doc) { emit(doc.text.length, null); }" } } };

it.each<StorageKind>(["leveldb", "sqlite"])(
  "a copy with %s has every document confirmed before it, though the server writes and is killed",
  async (kind) => {
    const source = join(folder, kind);
    const port = await freePort();
    const [db, counters] = ["ambdata", "amb-info"].map((name) =>
      remoteDatabases(`http://127.0.0.1:${port}`)(name),
    ) as [Database, Database];
    const confirmed: string[] = [];
    let isOver = false;
    const write = async (writer: number) => {
      // The number of children started so far leads each id, so a restarted server gets no id
      // twice.
      for (let n = 0; !isOver; n++) {
        // A number is drawn before the record that bears it is stored.
        await counters.put({ _id: `${children.length}-${writer}-${n}` });
        const docs = Array.from({ length: 50 }, (_, i) => ({
          _id: `${children.length}-${writer}-${n}-${i}`,
          text: "x".repeat(n % 2 ? 3000 : 500),
        }));
        const results = await db.bulkDocs(docs);
        confirmed.push(...results.flatMap(({ id, error }) => (error ? [] : id)));
        // Queries make the server build its index while copies are taken.
        if (n % 5 === 0) await db.query("all/byText", { limit: 1 });
      }
    };
    const start = async () => {
      const program = join(import.meta.dirname, "../../server/forks/dbserver.ts");
      const child = fork(program, ["--db-path", source, "--port", String(port), "--adapter", kind], {
        execArgv: [...serverFlags],
        silent: true,
      });
      children.push(child);
      await new Promise<void>((resolve) => {
        child.on("message", ({ type }: { type: string }) => type === "connected" && resolve());
      });
      for (const one of [db, counters]) await one.fetch?.("", { method: "PUT" });
      // From the second start on it is there.
      await db.put({ _id: "_design/all", ...design }).catch(() => {});
      // Wrapped in an object, the promise of the writers isn't awaited along with `start`. It
      // waits for them to settle, not to succeed: a killed server makes their requests fail, which
      // is no failure of the test.
      return { child, writing: Promise.allSettled([0, 1, 2].map(write)) };
    };

    const missing: string[] = [];
    const check = async (copy: string, expected: string[]) => {
      const opened: Database = new (createStorage(copy, kind))("ambdata");
      const stored = new Set((await opened.allDocs()).rows.map(({ id }) => id));
      missing.push(...expected.filter((id) => !stored.has(id)));
      await opened.close();
      const drawn: Database = new (createStorage(copy, kind))("amb-info");
      const numbers = new Set((await drawn.allDocs()).rows.map(({ id }) => id));
      // One id per batch: 1-2-7-0 was stored after its number 1-2-7, so a copy with the record
      // must have the number too.
      const borne = [...stored].filter((id) => id.endsWith("-0")).map((id) => id.slice(0, -2));
      missing.push(...borne.filter((number) => !numbers.has(number)));
      await drawn.close();
    };
    for (let round = 0; round < 2; round++) {
      isOver = false;
      const { child, writing } = await start();
      for (let n = 0; n < 4; n++) {
        const target = confirmed.length + 300;
        while (confirmed.length < target) await new Promise((resolve) => setTimeout(resolve, 5));
        const before = [...confirmed];
        const copy = `${source}-${round}-${n}`;
        const copying = copyDatabases(source, copy);
        // The copy has begun and isn't awaited yet, so the kill falls into it.
        if (n === 3) child.kill("SIGKILL");
        await copying;
        await check(copy, before);
      }
      isOver = true;
      // Once the child is gone its exit event won't come again, and waiting for it would never
      // end.
      if (child.exitCode === null && child.signalCode === null) await once(child, "exit");
      await writing;
    }
    expect(missing).toEqual([]);
    // Eight copies each wait for 300 more, so at least 2,400 are confirmed by now.
    expect(confirmed.length).toBeGreaterThan(2000);
  },
  120_000,
);
