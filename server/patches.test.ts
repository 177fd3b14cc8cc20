/*
 * Runs the upgrade and patch commands against a stub application whose model functions are mocks,
 * with a temporary folder as its data folder. The mocks share one variable as the database's
 * counter, so each test sets what is already applied, calls a function of patches.ts, and reads
 * back the counter, the commands that ran and the texts for the user. Folder, texts, counter and
 * recorded calls start afresh before each test.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { ServerApp } from "../lib/application.ts";
import { applyOnce, applyPatch, applyUpgrades, type Patch, readUpgrades } from "./patches.ts";

let root: string;
let said: string[];
/**
 * Place in history of the last applied upgrade, counted from 0. Null stands for a database that
 * has no counter yet, and -1 for one that has a counter but no upgrade.
 */
let counter: number | null;
const custom = {
  getPatchLastApplied: vi.fn(async () => counter),
  setPatchLastApplied: vi.fn(async (value: number | null) => {
    counter = value;
  }),
  runMaintenance: vi.fn(async (_command: string): Promise<void> => {}),
};
const testHrs = vi.fn(async (..._args: unknown[]) => {});
const app = {
  models: { custom, hr: { testHrs } },
  olvaPath: (...names: string[]) => join(root, ...names),
  forUI: (text: string) => said.push(text),
} as unknown as ServerApp;

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "olva-patches-"));
  mkdirSync(join(root, "config-pzs"));
  said = [];
  counter = null;
  vi.clearAllMocks();
});
afterEach(() => {
  vi.restoreAllMocks();
  rmSync(root, { recursive: true });
});

const views: Patch = { cmd: "rebuild-views" };
/**
 * Commands in the order of their calls, including those that threw.
 */
const ran = () => custom.runMaintenance.mock.calls.map(([command]) => command);

// Columns: removed, length of the list, counter before, counter after, number of runs. With
// removed 2 and 3 patches the last place is 2 + 3 - 1 = 4, so a counter of 3 leaves only place 4
// to run.
it.each<[string, number, number, number | null, number, number]>([
  ["a new database gets none", 2, 3, null, 4, 0],
  ["one of the version before gets the last", 2, 3, 3, 4, 1],
  ["one that began with an empty list gets the first", 0, 1, -1, 0, 1],
  ["one that has all gets none", 2, 3, 4, 4, 0],
  ["one of a later version keeps what it has", 0, 1, 5, 5, 0],
])("%s", async (_, removed, length, before, after, runs) => {
  counter = before;
  await applyUpgrades(app, { removed, patches: Array(length).fill(views) });
  expect([counter, ran().length]).toEqual([after, runs]);
  // The first text counts places from 0 and the second from 1, so both mean the same upgrade.
  if (runs && removed)
    expect(said).toEqual(expect.arrayContaining(["aplikujem zmenu #4...", "patch #5 done."]));
});

it("a failed upgrade ends the start, and the next one goes on with it", async () => {
  const patches = [{ cmd: "rebuild-index-patient" }, views, { cmd: "unknown" }];
  counter = -1;
  custom.runMaintenance.mockImplementation(async (command) => {
    if (command === "rebuild-views") throw new Error("disk");
  });
  await expect(applyUpgrades(app, { removed: 0, patches })).rejects.toMatchObject({ exitCode: 676 });
  // Place 0 was stored before place 1 failed, which is why the next start doesn't repeat it.
  expect(counter).toBe(0);
  custom.runMaintenance.mockImplementation(async () => {});
  await applyUpgrades(app, { removed: 0, patches });
  expect(counter).toBe(2);
  // The views appear twice, as the failed attempt counts too. The unknown command runs nothing,
  // yet moves the counter to 2.
  expect(ran()).toEqual(["rebuild-index-patient", "rebuild-views", "rebuild-views"]);
});

it("what can't be known or is no longer in the list ends the start, too", async () => {
  custom.getPatchLastApplied.mockRejectedValueOnce(new Error("locked"));
  await expect(applyUpgrades(app, { removed: 0, patches: [views] })).rejects.toMatchObject({ exitCode: 676 });
  expect(custom.setPatchLastApplied).not.toHaveBeenCalled();
  // Place 2 would be next, but the list begins at place 3.
  counter = 1;
  await expect(applyUpgrades(app, { removed: 3, patches: [views] })).rejects.toMatchObject({ exitCode: 676 });
  expect([counter, ran()]).toEqual([1, []]);
});

it("applies patches of the practice's folder once, and those that fail stop no other", async () => {
  const path = join(root, "config-pzs/patch.json");
  const patches: Patch[] = [
    { cmd: "patchHrPropProp" },
    { cmd: "patchPlPayoffNull", params: { dFrom: "2020-01-01", dUntil: "2020-02-01" } },
    { cmd: "rebuild-info" },
    { cmd: "upgrade-set", params: { lastApplied: 3 } },
  ];
  writeFileSync(path, JSON.stringify({ patches }));
  await applyOnce(app, { removed: 0, patches: [] });
  const query = { examinedFrom: "2020-01-01", examinedUntil: "2020-02-01" };
  // patchHrPropProp lacks dFrom and fails before it reaches testHrs.
  expect(testHrs.mock.calls).toEqual([[query, "patchPlPayoffNull", true]]);
  expect([ran(), counter, existsSync(path)]).toEqual([["rebuild-info", "rebuild-views"], 2, false]);

  writeFileSync(path, "{");
  await applyOnce(app, { removed: 0, patches: [] });
  // A file that can't be parsed stays where it is.
  expect([said.at(-1), readFileSync(path, "utf8")]).toEqual(["chyba jednorázového patchu", "{"]);
});

it.each([
  [undefined, 4],
  [0, null],
  [null, null],
  [1, 0],
])("upgrade-set with %s stores %s", async (lastApplied, stored) => {
  const params = lastApplied === undefined ? {} : { lastApplied };
  await applyPatch(app, { cmd: "upgrade-set", params }, { removed: 2, patches: [views, views, views] });
  expect(counter).toBe(stored);
});

it("the shipped list can be read", () => {
  const { removed, patches } = readUpgrades(join(import.meta.dirname, "upgrade.yml"));
  // A missing number would make the sum NaN, which fails here, while an empty list passes.
  expect(removed + patches.length).toBeGreaterThanOrEqual(0);
});
