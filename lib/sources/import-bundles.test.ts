/*
 * Runs the import against one started test app and looks at what the search, the databases and the
 * folders hold afterwards. Each test gets a new bundle folder, filled by makeBundles and then
 * damaged or extended by hand, while the app and what was imported into it are shared. The last
 * test uses child processes instead, because it kills the import.
 */
import { spawnSync } from "node:child_process";
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { role } from "../../common/models/role/model.ts";
import { makeBundles } from "../../scripts/make-bundles.ts";
import { startRestApp, type TestRestApp } from "../../test/rest-app.ts";
import { openDatabase, pAllDocs } from "../db/client.ts";
import { sevenZipPath } from "../seven-zip.ts";
import { bundleTurns } from "./bundle-index.ts";
import { importOlvaBundles } from "./import-bundles.ts";
import { Sources } from "./index.ts";

let rest: TestRestApp;
let folder: string;
/**
 * Gives each test its own folder, so no ready mark or index is left from the test before.
 */
let count = 0;
/**
 * The messages for the user interface, in the order they were sent.
 */
const told: string[] = [];
beforeAll(async () => {
  rest = await startRestApp({ models: [role] });
  // The import looks up its code lists under this key, and the searches below use the same object.
  rest.app.set("qzSources", new Sources(rest.app));
  rest.app.set("olvaPublicPath", rest.app.olvaPath("served"));
  rest.app.forUI = (text) => void told.push(text);
});
afterAll(() => rest.close());
beforeEach(() => {
  // Emptied in place, as forUI keeps pushing into this very array.
  told.length = 0;
  folder = join(rest.app.olvaPath(), `bundles-${count++}`);
});

const rows = (...ids: string[]) => ids.map((id) => ({ id, displayName: `Položka ${id}` }));
const run = (forceAll = false, sourceId?: string) => importOlvaBundles(rest.app, forceAll, folder, sourceId);
const idsOf = async (database: string) =>
  (await pAllDocs(database, { endkey: "\ufffe" })).rows.map(({ id }) => id);
const found = async (line: string) => {
  const { items } = await rest.app.get("qzSources").search([line]);
  return items.map(({ displayCode1 }) => displayCode1);
};
const put = (path: string, content: string) => writeFileSync(join(folder, path), content);

const ended = async (work: Promise<unknown>): Promise<unknown> => {
  const exit = vi.spyOn(process, "exit").mockImplementation((code) => {
    throw new Error(`exit ${code}`);
  });
  try {
    // Awaited inside the try, so that the real exit is put back only after the work has ended.
    return await work.then(
      () => "went on",
      (error) => error.message,
    );
  } finally {
    exit.mockRestore();
  }
};

it("imports what is new, and the search follows", async () => {
  makeBundles({ atc: rows("A1", "A2"), stat: rows("SK"), unknown: rows("1") }, folder);
  const [first] = await run();
  expect(first?.map((bundle) => bundle?.bundleId)).toEqual(["atc", "stat", undefined]);
  expect(await found("@atc polozka")).toEqual(["A1", "A2"]);

  // A1 disappears, A2 stays and A3 is new, so "atc" is imported again; "stat" is unchanged and
  // skipped.
  makeBundles({ atc: rows("A2", "A3"), stat: rows("SK") }, folder);
  const [second] = await run();
  expect(second?.map((bundle) => [bundle?.bundleId, bundle?._skip])).toEqual([
    ["atc", undefined],
    ["stat", true],
    // Its old meta file is left, its data is listed no more.
  ]);
  expect(await found("@atc polozka")).toEqual(["A2", "A3"]);
  expect(await idsOf("codesystem-atc")).toEqual(["atc/A2", "atc/A3"]);
  // Forced and limited to one list: "stat" is imported although its checksum is known, and "atc"
  // is not touched.
  expect((await run(true, "stat"))[0]?.map((bundle) => [bundle?.bundleId, bundle?._skip])).toEqual([
    ["stat", undefined],
  ]);
  // A bundle that no list belongs to is only logged as a warning; it is no failure to tell the
  // user of.
  expect(told).not.toContain("chyba aktualizácie číselníkov ... reštartujete alebo kontaktujte podporu");
});

it("keeps others from changing its folder meanwhile", async () => {
  makeBundles({ smer: rows("1") }, folder);
  const order: string[] = [];
  // The import asks for its turn before the first await, so it stands ahead of the change
  // requested on the next line.
  const importing = run().then(() => order.push("imported"));
  await bundleTurns.run(folder, () => order.push("changed"));
  await importing;
  expect(order).toEqual(["imported", "changed"]);
});

it("imports nothing from a folder whose download has not ended", async () => {
  makeBundles({ psc: rows("1") }, folder);
  renameSync(join(folder, "_ready"), join(folder, "_not-ready"));
  // No list at all, not even an empty one for "pouchdb", since the import returns before it reads
  // the index.
  expect(await run()).toEqual([]);
  expect(told).toEqual(["aktualizácia číselníkov", "aktualizácia číselníkov ukončená"]);
});

it.each([
  ["half a file", '{"_id":"vykon/3","displayName":"x","payloadSlim":{"ids":{}}}\n{"_id":"vykon/4","disp'],
  ["an empty file", ""],
])("%s leaves the list usable and the other bundles their import", async (_what, data) => {
  makeBundles({ vykon: rows("1", "2"), zameranie: rows("1") }, folder);
  await run(true);
  makeBundles({ vykon: rows("3"), zameranie: rows("2") }, folder);
  // Only the data is replaced; the meta file still announces a new bundle. Half a file fails at
  // its cut line, before the first part is written, and an empty one fails because it holds no
  // documents. Neither gets as far as deleting old items.
  put("pouchdb/vykon.str", data);
  expect((await run())[0]?.map((bundle) => bundle?.bundleId)).toEqual([undefined, "zameranie"]);
  expect(told.at(-1)).toBe("chyba aktualizácie číselníkov ... reštartujete alebo kontaktujte podporu");
  expect(await found("@vykon polozka")).toEqual(["1", "2"]);

  // The failed import stored no checksum, so a whole file is taken without force.
  makeBundles({ vykon: rows("3") }, folder);
  await run();
  expect(await found("@vykon polozka")).toEqual(["3"]);
});

it("a damaged download ends the server once; the next start goes without it", async () => {
  makeBundles({ pzs: rows("1") }, folder);
  // Lists a file that does not exist. As its path is known, only that path and the ready mark are
  // removed, which is why the other data is still there below.
  put("index.md5", `${readFileSync(join(folder, "index.md5"), "utf8")}0  pouchdb/missing.str\n`);
  expect(await ended(run())).toBe("exit 1");
  expect(told.at(-1)).toBe("problém dát číselníkov ... je nutný REŠTART aplikácie");
  expect(existsSync(join(folder, "pouchdb/pzs.str"))).toBe(true);
  // Without the ready mark the import returns at once.
  expect(await ended(run())).toBe("went on");

  put("_ready", "");
  // With no index it can't be told which files are whole, so the entire folder is emptied.
  renameSync(join(folder, "index.md5"), join(folder, "other"));
  expect(await ended(run())).toBe("exit 1");
  expect(readdirSync(folder)).toEqual([]);
});

it("stays within its folder and out of the practice's own data", async () => {
  const outside = join(folder, "../outside.str");
  makeBundles({ pzs: rows("1") }, folder);
  writeFileSync(outside, '{"_id":"x/1"}\n');
  await openDatabase("ambdata").put({ _id: "patient" });
  const dump = (bundleId: string, more: object) =>
    put(
      `pouchdb/meta.${bundleId}`,
      JSON.stringify({ type: "dbdump", bundleId, dataFile: "pzs.str", ...more }),
    );
  dump("away", { dataFile: "../../outside.str" });
  // Each name is refused by mayBeReplaced: four begin like a database of the practice, where
  // capitals make no difference, and "../x" does not begin with a letter.
  for (const [place, destinationDbName] of [
    "ambdata",
    "amb-users",
    "AmbData",
    "col-termIndex-pacient-default",
    "../x",
  ].entries())
    dump(`own${place}`, { destinationDbName });
  // Names no destination, so the dump goes into the database called like the bundle.
  dump("interactions", {});
  const index = readFileSync(join(folder, "index.md5"), "utf8");
  // If the missing paths among these were taken up, the check of the listed files would end the
  // process. The run returning results shows that they are passed over.
  put("index.md5", `${index}0 ../outside.str\n0 ../missing.str\n0 /etc/none\n0 ..\\missing.str\n`);

  const [results] = (await run()) ?? [];
  expect(results?.flatMap((bundle) => bundle?.bundleId ?? []).sort()).toEqual(["interactions", "pzs"]);
  expect(await idsOf("interactions")).toEqual(["pzs/1"]);
  expect(await idsOf("ambdata")).toContain("patient");
  expect(existsSync(outside)).toBe(true);
});

it("takes compressed files, and unpacks public folders once", async () => {
  makeBundles({ cinnost: rows("7") }, folder);
  const pack = (cwd: string, name: string) => {
    spawnSync(sevenZipPath(), ["a", "-tbzip2", `${name}.bz2`, name], { cwd });
    // Hidden under a dot, the plain file is neither found as data nor read as a meta file, so the
    // compressed one has to be used.
    renameSync(join(cwd, name), join(cwd, `.${name}`));
  };
  pack(join(folder, "pouchdb"), "cinnost.str");
  pack(join(folder, "pouchdb"), "meta.cinnost.json");
  const published = join(folder, "public");
  mkdirSync(join(published, "letaky"), { recursive: true });
  writeFileSync(join(published, "letaky/1.txt"), "leták");
  spawnSync("tar", ["cjf", "letaky.tar.bz2", "letaky"], { cwd: published });
  const meta = { type: "public-folder", bundleId: "letaky", dataFile: "letaky.tar.bz2", checksum: "1" };
  writeFileSync(join(published, "meta.letaky.json"), JSON.stringify(meta));
  // The index names the compressed files while the meta file says "cinnost.str"; the beginning of
  // the name is enough to match them.
  put("index.md5", "0  pouchdb/cinnost.str.bz2\n0  public/letaky.tar.bz2\n");

  expect((await run()).flat().map((bundle) => bundle?.bundleId)).toEqual(["cinnost", "letaky"]);
  expect(await found("@cinnost polozka")).toEqual(["7"]);
  expect(readFileSync(rest.app.olvaPath("served", "letaky/1.txt"), "utf8")).toBe("leták");
  // The list's checksum is found in its database, that of the folder in the meta copy beside the
  // unpacked files.
  expect((await run()).flat().map((bundle) => bundle?._skip)).toEqual([true, true]);
});

it("killed in the middle, leaves the old list to search and is finished by the next start", () => {
  const root = folder;
  // The range includes "from" but not "to".
  const list = (from: number, to: number, name: string) => {
    const ids = Array.from({ length: to - from }, (_, place) => String(from + place));
    makeBundles({ labvys: ids.map((id) => ({ id, displayName: `${name} ${id}` })) }, join(root, "olva-data"));
  };
  // A process of its own, since SIGKILL would otherwise end the test run too.
  const start = (...command: string[]) => {
    const script = join(import.meta.dirname, "../../test/import-process.ts");
    const { stdout, signal, stderr } = spawnSync(
      process.execPath,
      ["--import", import.meta.resolve("tsx"), script, root, ...command],
      { encoding: "utf8" },
    );
    return signal ?? JSON.parse(stdout.trim().split("\n").at(-1) || `"${stderr}"`);
  };
  mkdirSync(join(root, "pouchdb"), { recursive: true });
  list(0, 3000, "stará");
  expect(start()).toMatchObject({ after: { count: 3000, versions: ["stará"] } });
  // Codes 0 to 999 are gone, 1000 to 2999 get a new name, and 3000 to 8999 are added.
  list(1000, 9000, "nová");
  expect(start("kill")).toBe("SIGKILL");
  const { before, after, written } = start();
  expect(written).toBeGreaterThan(3001);
  expect(before).toEqual({ count: 3000, versions: ["stará"] });
  // 9000 less 1000 leaves 8000, and no item keeps its old name.
  expect(after).toEqual({ count: 8000, versions: ["nová"] });
});
