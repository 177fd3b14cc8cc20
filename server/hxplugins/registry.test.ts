/*
 * Tries the building of the registry, the loading of plugins and the cache of results on real
 * files. Each test gets a temporary folder of its own, which is removed afterwards with all that
 * was written there. Plugins are written as source text and then truly imported, so their
 * factories run as they would in the server. Just the application around them is replaced by a
 * small object.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, it } from "vitest";
import type { ServerApp } from "../../lib/application.ts";
import type { PzsConfig } from "../../lib/practice/types.ts";
import { loadPlugins } from "./load.ts";
import { createMemoize } from "./memoize.ts";
import { buildRegistry } from "./registry.ts";

let folder: string;
// A new folder also gives the plugins new paths, so no import can meet a module that an earlier
// test has loaded.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "olva-plugins-"));
});
afterEach(() => rmSync(folder, { recursive: true }));

const write = (files: { [name: string]: string }) => {
  for (const [name, text] of Object.entries(files)) writeFileSync(join(folder, name), text);
};

describe("the registry", () => {
  // Lists merge place by place: b's [b] over the shared [x, y] gives [b, y], while a's [b, c]
  // covers both places. `first` is 1 for both, as the first shared entry goes before the second;
  // `second` comes from the second entry, which names b alone.
  const base = `
plugins:
  a: { where: [b, c], title: A }
  b: { where: [b] }
configs:
  - { plugins: [a, b], config: { where: [x, y], first: 1 } }
  - { plugins: [b], config: { first: 2, second: 2 } }`;

  // Each row holds its title, the files besides the base, the configuration, the environment and
  // the expected plugins. In the second row `p` shows that the production file is read when the
  // environment is empty, and [l] over [b, c] gives [l, c]. The title goes from A over P and L to
  // C, so the configuration has the last word, and it can also add a plugin, c.
  it.each<[string, { [name: string]: string }, unknown, NodeJS.ProcessEnv, object]>([
    [
      "lets a plugin's own settings win over shared ones, the first of them over the next",
      {},
      undefined,
      {},
      { a: { where: ["b", "c"], first: 1, title: "A" }, b: { where: ["b", "y"], first: 1, second: 2 } },
    ],
    [
      "lays the files of environment and computer and the configuration over it",
      {
        "plugins.production.yml": "plugins: { a: { title: P, p: 1 } }",
        "plugins.test.yml": "plugins: { a: { title: T } }",
        "plugins.local.yml": "plugins: { a: { title: L, where: [l] } }",
      },
      { plugins: { a: { title: "C" }, c: {} } },
      {},
      { a: { title: "C", p: 1, where: ["l", "c"] }, c: {} },
    ],
    [
      "passes over a file that is switched off",
      { "plugins.local.yml": "{ dontLoad: true, plugins: { a: { title: L } } }" },
      undefined,
      {},
      { a: { title: "A" } },
    ],
    [
      "loads the named plugins alone",
      {},
      undefined,
      { HXPLUGINS: "b, a" },
      { a: { load: false }, b: { load: true } },
    ],
    [
      "loads none when none is named",
      {},
      undefined,
      { HXPLUGINS: "" },
      { a: { load: false }, b: { load: false } },
    ],
  ])("%s", (_what, files, configured, env, plugins) => {
    write({ "plugins.yml": base, ...files });
    // Compares just the members named in the row; others may be there, but a list has to match in
    // full.
    expect(buildRegistry(folder, configured, env).plugins).toMatchObject(plugins);
  });

  it.each([
    ["an empty file", { "plugins.yml": base, "plugins.local.yml": "# nothing" }, "plugins.local.yml"],
    ["broken YAML", { "plugins.yml": "plugins: [" }, "plugins.yml"],
    ["a registry without plugins", { "plugins.yml": "plugins:\nconfigs: []" }, "needs plugins"],
    ["no registry", {}, "ENOENT"],
  ])("fails for %s", (_what, files, complaint) => {
    write(files as { [name: string]: string });
    // A string given to `toThrow` has to occur in the error's message, so a bad file must be named
    // there.
    expect(() => buildRegistry(folder, undefined, {})).toThrow(complaint);
  });
});

describe("loading", () => {
  // What `app.get` answers. P1 has no "@" and is therefore no identity for `userConfigs`; the
  // slash at the end of the url must not be doubled in the login's address.
  const settings: { [key: string]: unknown } = {
    systemAccounts: { plugin: "heslo" },
    url: "http://127.0.0.1:3000/",
    pzsConfig: {
      P1: {},
      "A@P1": {},
      "B@P1": {},
      // A@P1 has two settings and B@P1 none, so B@P1 must be missing from the users' settings.
      getSafeIdentity: (key: string) => ({ config: key === "A@P1" ? { lab: { n: 1 }, old: 0 } : {} }),
    } as unknown as PzsConfig,
  };
  const app = {
    get: (key: string) => settings[key],
    olvaPath: (...path: string[]) => join(folder, ...path),
  } as unknown as ServerApp;
  // Writes each code as the default export of its own plugin folder and gives all of them the same
  // extra settings. A key can be used just once in a test, since making an existing folder fails.
  const load = (plugins: { [key: string]: string }, config: object = {}, disablePlugins = false) => {
    for (const [key, code] of Object.entries(plugins)) {
      mkdirSync(join(folder, key));
      writeFileSync(join(folder, key, "index.ts"), `export default ${code};`);
    }
    const registered = Object.fromEntries(
      Object.keys(plugins).map((key) => [key, { subscribeTo: { GO: null }, ...config }]),
    );
    return loadPlugins(app, { plugins: registered, configs: [], disablePlugins }, [folder]);
  };

  it("leaves out a plugin that does not want to load or whose promise fails, and goes on", async () => {
    // The order matters: `late` has to set `wake` before the factory of `ready` hands it to the
    // timer.
    const { plugins, subscriptions } = await load({
      late: "() => new Promise((go) => { globalThis.wake = () => go(() => 1) })",
      unwilling: "() => false",
      failing: "async () => { throw new Error('offline') }",
      ready: "() => { setTimeout(globalThis.wake); return () => 1 }",
    });
    // `late` is registered first but delivers last, which shows that the order of delivery counts.
    expect(Object.keys(plugins)).toEqual(["ready", "late"]);
    expect(subscriptions).toEqual({
      GO: [
        { key: "ready", config: {} },
        { key: "late", config: {} },
      ],
    });
  });

  it("fails with a plugin that fails at once, and loads none when plugins are disabled", async () => {
    // The factory throws as soon as it is called, so an empty result further down proves that it
    // was never called.
    const broken = { broken: "() => { throw new Error('slip') }" };
    await expect(load(broken)).rejects.toThrow("slip");
    expect((await load({ other: broken.broken }, {}, true)).plugins).toEqual({});
    expect((await load({ third: broken.broken }, { load: 0 })).plugins).toEqual({});
  });

  it("gives each plugin its login, the settings of its users and its own", async () => {
    const users = ["config.old", "config.lab", "config.none"];
    const { plugins } = await load(
      {
        one: "(config) => () => ({ login: config.hxLogin(), users: config.userConfigs(), own: config.own })",
      },
      { users, own: "x" },
    );
    // Of the three paths, `old` gives 0, `lab` gives { n: 1 } and `none` nothing, so `lab` wins as
    // the last with a value.
    expect(plugins["one"]?.fn("", {}, undefined as never)).toEqual({
      login: { login: "plugin", password: "heslo", url: "http://127.0.0.1:3000/api/" },
      users: { "A@P1": { n: 1 } },
      own: "x",
    });
  });
});

it("remembers results over a restart until they expire, and no failures", async () => {
  const calls: unknown[] = [];
  const look = async (code: string, options: object) => {
    calls.push(code);
    if (code === "bad") throw new Error("offline");
    // The date comes back as text even from the first call, because fresh results take the way
    // through JSON too.
    return { code, options, at: new Date(0) };
  };
  const first = await createMemoize(folder).fn(look);
  const result = { code: "a", options: { x: 1 }, at: "1970-01-01T00:00:00.000Z" };
  // Two equal calls at the same time share one run, so "a" stands in `calls` once.
  expect(await Promise.all([first("a", { x: 1 }), first("a", { x: 1 })])).toEqual([result, result]);
  await expect(first("bad", {})).rejects.toThrow("offline");
  await expect(first("bad", {})).rejects.toThrow("offline");
  expect(calls).toEqual(["a", "bad", "bad"]);

  // A new cache knows of no running calls, so the result can come from the file alone. It has to
  // be the same function, as its name and text are part of the key.
  const second = await createMemoize(folder, 60_000).fn(look);
  expect(await second("a", { x: 1 })).toEqual(result);
  expect(calls).toHaveLength(3);

  // The second one was stored before the clock was set back.
  for (const hours of [-1, 24]) {
    // Both times make the file count as expired under the limit of one minute: an hour old, and a
    // day ahead. Each round therefore asks the function again and stores a new file, which takes
    // the calls from 3 to 5.
    const time = new Date(Date.now() + hours * 3_600_000);
    for (const name of readdirSync(folder)) utimesSync(join(folder, name), time, time);
    await second("a", { x: 1 });
  }
  expect(calls).toHaveLength(5);
});
