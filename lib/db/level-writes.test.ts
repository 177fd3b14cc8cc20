/*
 * Checks what a database still holds after writes that failed: refused for want of space, broken
 * off by a limit on the size of files, or held back because no new log could begin. Each try has a
 * folder of its own. The tests of broken writes read the ids from a reopened database, since a
 * torn log does its harm only when it is read again.
 */
import fs, { existsSync, mkdirSync, mkdtempSync, rmdirSync, rmSync } from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { withFilesUpTo } from "../../test/small-files.ts";
import { createStorage, type Database, type PouchConstructor } from "./pouch.ts";

const all = mkdtempSync(join(tmpdir(), "olva-writes-"));
/** Of one try. */
let folder: string;
let Storage: PouchConstructor;

beforeEach(() => {
  folder = mkdtempSync(join(all, "try-"));
  Storage = createStorage(folder, "leveldb");
});
afterEach(() => {
  vi.restoreAllMocks();
  // After the restoring, not before: this copies the present functions of node:fs into its named
  // exports, and a faked disk would otherwise reach the next test.
  syncBuiltinESMExports();
});
afterAll(() => rmSync(all, { recursive: true, force: true }));

const idsOf = async (db: Database) => (await db.allDocs()).rows.map((row) => row.id);

it.each(["leveldb", "sqlite"] as const)("saves nothing on a nearly full disk, with %s", async (kind) => {
  const Storage = createStorage(folder, kind);
  const db = new Storage("nearly-full");
  await db.put({ _id: "before" });
  const stats = fs.statfsSync(folder);
  // With blocks of 4096 bytes, 49 MiB are 12544 free blocks. The other figures stay those of the
  // real disk.
  vi.spyOn(fs, "statfsSync").mockReturnValue({ ...stats, bavail: Math.floor((49 * 2 ** 20) / stats.bsize) });
  syncBuiltinESMExports();
  await expect(db.put({ _id: "refused" })).rejects.toMatchObject({
    status: 507,
    message: expect.stringContaining("voľných len 4"),
  });
  // A login is stored: without it nobody could read what is there.
  await new Storage("amb-users").put({ _id: "token" });
  vi.restoreAllMocks();
  syncBuiltinESMExports();
  await db.put({ _id: "after" });
  expect(await idsOf(db)).toEqual(["after", "before"]);
});

describe.runIf(process.platform === "linux")("after a write that broke off", () => {
  // Longer than the 4000 bytes allowed below, so that its entry breaks off inside the log.
  const broken = { _id: "broken", text: "x".repeat(10_000) };

  it("loses nothing that is saved later", async () => {
    const db = new Storage("torn");
    await db.put({ _id: "before" });
    await expect(withFilesUpTo(4000, () => db.put(broken))).rejects.toThrow("File too large");
    // The first has to begin a new log, the second finds the guard at rest again.
    for (const _id of ["after1", "after2"]) await db.put({ _id });
    await db.close();
    expect(await idsOf(new Storage("torn"))).toEqual(["after1", "after2", "before"]);
  });

  it("saves nothing as long as the engine can't begin a new log", async () => {
    const db = new Storage("no-new-log");
    await db.put({ _id: "before" });
    await expect(withFilesUpTo(4000, () => db.put(broken))).rejects.toThrow("File too large");
    // The engine numbers its logs, as in 000005.log. Folders under the free names keep it from
    // creating the next one, and currentLog counts files only, so they don't pass for a new log.
    const obstacles = Array.from({ length: 99 }, (_, index) =>
      join(folder, "no-new-log", `${String(index + 1).padStart(6, "0")}.log`),
    ).filter((path) => !existsSync(path));
    for (const path of obstacles) mkdirSync(path);
    await expect(db.put({ _id: "refused" })).rejects.toMatchObject({ status: 507, name: "DiskFailure" });
    for (const path of obstacles) rmdirSync(path);
    // The refusal left the log marked as torn, so this write tries once more to begin a new one.
    await db.put({ _id: "after" });
    await db.close();
    expect(await idsOf(new Storage("no-new-log"))).toEqual(["after", "before"]);
  });

  it("asks for a restart when the engine gave up, and goes on after it", async () => {
    const db = new Storage("stuck");
    await db.put({ _id: "before" });
    // The first failure passes on the engine's own error and marks the log; only a second in a row
    // becomes the DiskFailure that asks for a restart.
    const twice = () => db.put(broken).catch(() => db.put(broken));
    await expect(withFilesUpTo(0, twice)).rejects.toThrow("reštartujte server");
    await expect(db.put({ _id: "refused" })).rejects.toMatchObject({ status: 507, name: "DiskFailure" });
    await db.close();
    const reopened = new Storage("stuck");
    await reopened.put({ _id: "after" });
    expect(await idsOf(reopened)).toEqual(["after", "before"]);
  });
});
