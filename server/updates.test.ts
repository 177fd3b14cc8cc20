import { createHash } from "node:crypto";
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import type { Mood, OfferedFile, UpdateDeeds } from "../demo/services/aktualizacie/index.ts";
import { type StandIn, startStandIn } from "../demo/services/start.ts";
import { startLimit, startServer } from "../test/server.ts";
import { hashOf, QzUpdater } from "./updates.ts";

// The second test may wait a whole `startLimit` for the updates after its server has started, so a
// single limit would be too short.
vi.setConfig({ testTimeout: 2 * startLimit, hookTimeout: startLimit });

let root: string;
let service: StandIn<UpdateDeeds>;
let update: { server: string; key: string };
beforeAll(async () => {
  root = mkdtempSync(join(tmpdir(), "olva-updates-"));
  service = await startStandIn<UpdateDeeds>("aktualizacie", root);
  update = (service.settings["qz"] as { update: typeof update }).update;
});
afterAll(async () => {
  await service.stop();
  rmSync(root, { recursive: true });
});

const sha256 = (text: string) => createHash("sha256").update(text).digest("hex");
/**
 * `filesOf` looks only for the keys, whatever their values; together these two give the target
 * "ui-win".
 */
const ui = { "for-ui": 1, "os-win": 1 };
/**
 * The name matters: `entryOf` takes type and version from before its first two hyphens, here
 * "nsis" and `ver`.
 */
const setup = (ver: string, content: string): OfferedFile => ({
  name: `nsis-${ver}-olvaui-setup.exe`,
  hasSum: true,
  content,
  definition: ui,
});

it("workstations find whole files, or the old ones, whatever the service does", async () => {
  const folder = join(root, "channel");
  // From an earlier try.
  rmSync(folder, { recursive: true, force: true });
  await service.deeds.behave();
  const updater = QzUpdater.for("demo", update.server, folder);
  updater.setInfo({ i: "12345", z: "demo", m: "1.0.0", h: 1, p: "linux", r: "6" }, update.key);
  const sync = () => updater.updateChannel(["win"], ["win"], true);
  // Reads names with "__" too, so a half-made download or a manifest left behind would break the
  // comparisons with `old`.
  const found = () =>
    Object.fromEntries(readdirSync(folder).map((name) => [name, readFileSync(join(folder, name), "utf8")]));

  // Three of the six arrive. The 0 of "for-hx" still counts as present, "iba-linux" has no
  // "os-win", "../von" is no file name, and 9.9.9 is disabled.
  await service.deeds.offer([
    setup("1.0.0", "old installer"),
    { name: "zoznam.json", definition: { ...ui, data: { a: 1 } } },
    { name: "bez-sumy", content: "first", definition: { "for-hx": 0, "os-win": 0 } },
    { name: "iba-linux", content: "x", definition: { "for-hx": 1, "os-linux": 1 } },
    { name: "../von", content: "x", definition: ui },
    { ...setup("9.9.9", "x"), definition: { ...ui, disable: true } },
  ]);
  expect(await sync()).toBe(true);
  const old = {
    "nsis-1.0.0-olvaui-setup.exe": "old installer",
    "zoznam.json": '{"a":1}',
    "bez-sumy": "first",
  };
  const { "__manifest.json": _, ...files } = found();
  expect(files).toEqual(old);
  // With the copy in root/channel, "../von" would have landed directly in root.
  expect(readdirSync(root)).not.toContain("von");
  // "bez-sumy" has one hyphen, too few for a type and a version, so its entry is the bare hash.
  expect(await updater.readUpdateInfo()).toEqual({
    "hx-win": { "bez-sumy": { sha256: sha256("first") } },
    "ui-win": {
      "nsis-1.0.0-olvaui-setup.exe": { type: "nsis", ver: "1.0.0", sha256: sha256("old installer") },
      "zoznam.json": { sha256: sha256('{"a":1}') },
    },
  });

  // The same name with another content, and a new one.
  const next = [setup("1.0.0", "mended installer"), setup("1.1.0", "new installer")];
  await service.deeds.offer(next);
  const moods: Mood[] = [{ cuts: true }, { spoils: true }, { hasNoBase: true }, { status: 500 }];
  for (const mood of moods) {
    await service.deeds.behave(mood);
    await expect(sync(), JSON.stringify(mood)).rejects.toThrow();
    // No manifest is left, since a sync deletes it before it asks the service. Files that are no
    // longer offered remain, because removals come after the downloads.
    expect(found()).toEqual(old);
  }
  await service.deeds.behave();
  // Without `doSync` the difference is reported, but the folder stays as it is.
  expect(await updater.updateChannel(["win"], ["win"], false)).toBe(true);
  expect(found()).toEqual(old);
  expect(await sync()).toBe(true);
  expect(Object.keys(found()).sort()).toEqual(["__manifest.json", ...next.map(({ name }) => name)]);
  expect(found()[next[0]!.name]).toBe("mended installer");
  // Both files have a sum that now matches. One without a sum would stay among the changes and
  // make this true again.
  expect(await sync()).toBe(false);
  expect((await service.deeds.seen()).asked[0]).toMatchObject({ i: "12345", p: "linux" });
  // From the last letter: 5381 * 33 ^ 99 is 177606, that * 33 ^ 98 is 5861092, and that * 33 ^ 97
  // is the result.
  expect(hashOf("abc")).toBe(193415941);
});

it("the server tells windows what the channel has, and gives them its files", async () => {
  const content = "installer";
  await service.deeds.behave();
  await service.deeds.offer([setup("2.0.0", content)]);
  const upgrade = join(root, "upgrade");
  mkdirSync(join(upgrade, "demo"), { recursive: true });
  // Named as `#fetch` names an unfinished download. The updater passes over such names, and the
  // server must answer 404 for this one.
  writeFileSync(join(upgrade, "demo/__nsis-half.exe"), "ha");
  const settings = service.settings as { qz: object };
  const server = await startServer({
    settings: { qz: { ...settings.qz, olvaPathMap: { root: join(root, "data"), upgrade } } },
  });
  try {
    const updates = async () => (await (await fetch(`${server.url}/api/hello`)).json()).updates;
    // The server may answer before the channel is copied, so it is asked again until "ui-win"
    // appears.
    await vi.waitFor(async () => expect(await updates()).toHaveProperty("ui-win"), startLimit);
    const [name = ""] = Object.keys((await updates())["ui-win"]);
    const answer = await fetch(`${server.url}/updates/${name}`);
    expect([await answer.text(), answer.headers.get("content-disposition")]).toEqual([
      content,
      expect.stringContaining(`attachment; filename="${name}"`),
    ]);
    const statuses = ["", "__nsis-half.exe"].map(
      async (path) => (await fetch(`${server.url}/updates/${path}`)).status,
    );
    expect(await Promise.all(statuses)).toEqual([404, 404]);
  } finally {
    await server.remove();
  }
});
