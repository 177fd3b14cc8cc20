/*
 * Runs the command-line tools as processes of their own on a temporary data folder and judges them
 * by exit code and output. The first test is a chain: the update prepares the databases, the
 * import fills one, the rebuild indexes it, and the test then reads the index directly.
 */
import { execFile } from "node:child_process";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { createStorage } from "../lib/db/pouch.ts";
import { freePort } from "../test/server.ts";

let root: string;
let env: NodeJS.ProcessEnv;
beforeAll(async () => {
  root = mkdtempSync(join(tmpdir(), "olva-tools-"));
  const settings = { pouchdb: { port: await freePort() }, qz: { olvaPathMap: { root } } };
  writeFileSync(join(root, "settings.json"), JSON.stringify(settings));
  // An inherited address would lead the tools to another data server, perhaps one with real
  // records. The settings name a free port instead.
  const { OLVA_DB_REMOTE, ...inherited } = process.env;
  env = {
    ...inherited,
    NODE_ENV: "",
    HOME: root,
    programdata: root,
    OLVA_CONFIG_OVERRIDE: join(root, "settings.json"),
  };
});
afterAll(() => rmSync(root, { recursive: true, force: true }));

/**
 * Never rejects: a tool that fails with exit code 1 gives `code: 1`, and one without an error
 * gives 0. The output has all of stdout before stderr, whatever the order in time.
 */
function run(tool: string, ...args: string[]): Promise<{ code: number; output: string }> {
  const script = ["--import", import.meta.resolve("tsx"), join(import.meta.dirname, "..", tool), ...args];
  return new Promise((resolve) => {
    execFile(process.execPath, script, { env, cwd: root }, (error, stdout, stderr) =>
      resolve({ code: Number(error?.code ?? 0), output: stdout + stderr }),
    );
  });
}

/**
 * Each call overwrites the same file, so a tool has to be done with it before the next call.
 */
function file(content: unknown): string {
  const path = join(root, "import.json");
  writeFileSync(path, JSON.stringify(content));
  return path;
}

it("prepare, fill and index the databases of a data folder", async () => {
  const first = await run("server/ds_autoupdate.ts");
  expect(first.output).toMatch(/^Models \[.*patient.*\] have been updated in datasource `ambdata`\.$/m);
  expect(first.output).toMatch(/all done\.\n$/);
  const second = await run("server/ds_autoupdate.ts");
  expect(second.output).toContain("datasource ambdata is fine.");

  // Deliberately not in alphabetical order, so the sorted keys below have to come from the index.
  const items = [{ title: "Chrípka" }, { title: "Angína" }];
  expect(await run("server/ds_import.ts", file({ model: "template", items }))).toMatchObject({ code: 0 });
  const rebuilt = await run("lib/quick-view-rebuild.ts", join(root, "pouchdb/amb-templates"));
  expect(rebuilt.output).toMatch(/^Elapsed time: \d+\.\d+$/m);

  const Storage = createStorage(join(root, "pouchdb"), "leveldb");
  // With `stale: "ok"` the query takes the index as it is and doesn't bring it up to date. Rows
  // therefore prove that the rebuild did its work.
  const { rows } = await new Storage("amb-templates").query("template/byTitle", { stale: "ok" });
  expect(rows.map((row) => row.key)).toEqual(["Angína", "Chrípka"]);
}, 120_000);

it("say what they miss", async () => {
  // A text where a list belongs counts as nothing to import.
  const noList = file({ model: "template", items: "all" });
  const wrong: [string, string[], string][] = [
    ["server/ds_import.ts", [], "missing json filename to import"],
    ["server/ds_import.ts", [noList], "nothing to do"],
    ["lib/quick-view-rebuild.ts", [join(root, "none")], `neexistujúca databáza: ${join(root, "none")}`],
  ];
  const outcomes = await Promise.all(wrong.map(([tool, args]) => run(tool, ...args)));
  expect(outcomes).toEqual(
    wrong.map(([, , message]) => ({ code: 1, output: expect.stringContaining(message) })),
  );
}, 120_000);
