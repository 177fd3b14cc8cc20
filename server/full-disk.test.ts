/*
 * Plays a disk that fills up and gets room again, and checks what a start does with its reserve
 * and with new views. Files and databases are real and lie in a temporary folder; just the free
 * space that the system reports is made up, by `leaveFree`. That replaces a function of `node:fs`
 * for the whole process, so `afterEach` puts it back before the next test.
 */
import fs, { mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { ServerApp } from "../lib/application.ts";
import { useDatabases } from "../lib/db/client.ts";
import { cached, createStorage } from "../lib/db/pouch.ts";
import autoupdate from "./boot/dbserver_autoupdate.ts";
import { keepReserve } from "./disk-reserve.ts";

const MB = 2 ** 20;
let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "olva-full-"));
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
  syncBuiltinESMExports();
  rmSync(folder, { recursive: true });
});

/**
 * The system counts free space in blocks: 500 MB are 128000 blocks of 4096 bytes. Modules that
 * import `statfsSync` by name see the replacement only after the sync, and the real one again only
 * after another.
 */
function leaveFree(megabytes: number): void {
  const stats = fs.statfsSync(folder);
  const bavail = Math.ceil((megabytes * MB) / stats.bsize);
  vi.spyOn(fs, "statfsSync").mockReturnValue({ ...stats, bavail });
  syncBuiltinESMExports();
}

it("a reserve takes real room, is given up on a full disk, and comes back", async () => {
  const reserve = join(folder, "rezerva-miesta.bin");
  // The rows build on each other, as each finds the folder as the last one left it. 25 MB keep a
  // reserve that is there, but 60 MB don't bring back one that was given up: that takes 500.
  for (const [free, isThere] of [
    [499, false],
    [500, true],
    [25, true],
    [24, false],
    [60, false],
    [500, true],
  ] as const) {
    vi.restoreAllMocks();
    leaveFree(free);
    // Half a file from a start that was cut off has to go too; the listing below would show it.
    if (free === 24) writeFileSync(`${reserve}.new`, "cut off");
    await keepReserve(folder, true);
    // `free` is compared along with the files so that a failure names its row.
    expect([free, readdirSync(folder)]).toEqual([free, isThere ? ["rezerva-miesta.bin"] : []]);
  }
  // Systems count blocks of 512 bytes.
  if (process.platform !== "win32") expect(statSync(reserve).blocks * 512).toBeGreaterThanOrEqual(64 * MB);
});

it("a new version starts with the old views where there is no room for its own", async () => {
  const Storage = createStorage(folder, "leveldb");
  const open = cached((name) => new Storage(name));
  useDatabases(open);
  vi.stubEnv("NODE_ENV", "");
  const view = (map: string) => ({ things: { views: { all: { map } } } });
  const update = (map: string) => {
    const definition = { name: "thing", database: "things", designDocs: view(map) };
    return autoupdate({ models: { thing: { definition } } } as unknown as ServerApp);
  };
  const keys = async () => (await open("things").query("things/all")).rows.map(({ key }) => key);
  try {
    await update("function (doc) { emit('old'); }");
    await open("things").put({ _id: "a" });
    expect(await keys()).toEqual(["old"]);
    // Enough to open and read the databases, as 25 MB were above, yet the update leaves the old
    // view in place and does not throw.
    leaveFree(40);
    await update("function (doc) { emit('new'); }");
    expect(await keys()).toEqual(["old"]);
    vi.restoreAllMocks();
    syncBuiltinESMExports();
    // The same call as before now takes effect: the update that was put off is made up for by a
    // later start.
    await update("function (doc) { emit('new'); }");
    expect(await keys()).toEqual(["new"]);
  } finally {
    // Closed before `afterEach` removes the folder under it.
    await open("things").close();
    useDatabases(undefined);
  }
});
