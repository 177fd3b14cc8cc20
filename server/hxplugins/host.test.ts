import { cpSync, mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, it } from "vitest";
import type { ServerApp } from "../../lib/application.ts";
import type { PzsConfig } from "../../lib/practice/types.ts";
import { expressions } from "../../shared/expression.ts";
import type { PluginAnswer } from "../../shared/types/plugin.ts";
import { startPluginHost } from "./host.ts";
import type { LoadedPlugins, PluginHandler, PluginMessageData, PluginSettings, UiInfo } from "./types.ts";

const doctor = "A11111020@P22222333444";
/**
 * Holds the password that `getSafeIdentity` below leaves out. A plugin that lists "vszp" is
 * expected to get this entry's settings, with the code and `pzs` of the safe identity.
 */
const entry = { code: "A11111020", config: { vszp: { enable: true, password: "tajne" }, udzs: null } };
const pzsConfig = {
  [doctor]: entry,
  getSafeIdentity: (key: string) => ({
    code: key.split("@")[0],
    config: { vszp: { enable: true } },
    pzs: {},
  }),
} as unknown as PzsConfig;
/**
 * Read anew at each `get`, so a test can exchange `hxToUI` while a host runs.
 */
const settings: { [key: string]: unknown } = { pzsConfig, hxToUI: () => {} };
const app = { get: (key: string) => settings[key] } as unknown as ServerApp;

let folder: string;
/**
 * Does nothing until `start` sets it, so `afterEach` can call it even where no host came up.
 */
let close = () => {};
let seen: [plugin: string, msg: string, data: PluginMessageData][];
let patientReads: string[];

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "olva-jobs-"));
  seen = [];
  patientReads = [];
});
afterEach(() => {
  close();
  rmSync(folder, { recursive: true });
});

type Plugin = PluginSettings & { fn?: PluginHandler };

/**
 * Ends with the plugin's own name, so that an answer tells whose it is. `true` accepts the
 * message; the plugin `refuses` below shows what `false` does.
 */
const endAtOnce: PluginHandler = (_msg, _data, response) => {
  response.end(response.name, false);
  return true;
};

/** Plugins that all subscribe to "GO" unless they say otherwise; without `fn` they end at once with their own name. */
function start(plugins: { [key: string]: Plugin }, patience = 1500) {
  const loaded: LoadedPlugins = { plugins: {}, subscriptions: {} };
  for (const [key, { fn, ...config }] of Object.entries(plugins)) {
    const handler = fn ?? endAtOnce;
    loaded.plugins[key] = {
      config,
      fn: (msg, data, response) => {
        // Noted before the handler runs, so one that throws has been seen as well.
        seen.push([key, msg, data]);
        return handler(msg, data, response);
      },
    };
    // A subscription may be null, which stands for one without settings of its own. The order of
    // the plugins in the object becomes the order of the subscriptions, and with it that of the
    // answers.
    for (const [msg, subscription] of Object.entries(config.subscribeTo ?? { GO: {} })) {
      loaded.subscriptions[msg] ??= [];
      loaded.subscriptions[msg].push({ key, config: subscription ?? {} });
    }
  }
  const host = startPluginHost({
    app,
    loaded,
    folder,
    patience,
    // Notes each id, so that a test can count the reads. The id "gone" plays a patient who can't
    // be read.
    readPatient: async (id) => {
      patientReads.push(id);
      if (id === "gone") throw new Error("item not found");
      return { id, billTo: "2500" };
    },
    // Evaluates with the real expressions, so a condition such as "a b c" fails as it would in
    // use. `b || c` may give 1, hence the Boolean.
    isTrue: async (condition, data) => Boolean(await expressions.evaluate(condition, data)),
  });
  close = host.close;
  // The answers come through the callback and not through the promise of `msgToHx`. A payload or
  // identity that isn't given is left out of the message altogether.
  const ask = (payload?: object, identity?: string, info: UiInfo = {}) =>
    new Promise<PluginAnswer[] | false>((resolve) => {
      const message = { msg: "GO", ...(payload && { payload }), ...(identity && { identity }) };
      void host.msgToHx(message, info, resolve);
    });
  return { ...host, ask };
}
const ended = (data: unknown) => ({ error: false, data });
const later = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

describe("who waits for the plugins", () => {
  it("gets false when nobody is waited for, though the others work", async () => {
    // None of the three is waited for: the first does not ask for it, the second's condition
    // fails, and the third listens to another message.
    const { ask } = start({
      slow: { fn: () => true },
      passedOver: { waitForMe: true, where: ["false"] },
      elsewhere: { waitForMe: true, subscribeTo: { OTHER: null } },
    });
    expect(await ask()).toBe(false);
    // The answer does not wait for the plugin, so its call may come after it.
    await expect.poll(() => seen.map(([key]) => key)).toEqual(["slow"]);
  });

  it("gets one answer from each, in the order of the subscriptions", async () => {
    const waitForMe = true;
    const { ask } = start({
      slow: {
        waitForMe,
        fn: async (_msg, _data, response) => {
          await later(50);
          response.end("slow", false);
        },
      },
      silent: { waitForMe, fn: () => true },
      refuses: { waitForMe, fn: () => false },
      throws: {
        waitForMe,
        // An error thrown by a handler is not passed on as its answer, neither at once nor later:
        // the caller gets the same timeout as for a plugin that stays silent.
        fn: () => {
          throw new Error("at once");
        },
      },
      rejects: {
        waitForMe,
        fn: async () => {
          await later(1);
          throw new Error("later");
        },
      },
      returnsResponse: {
        waitForMe,
        fn: async (_msg, _data, response) => {
          // Ending with an Error gives `error: true` and no text of it. It also shows that a
          // handler may return the response and end it afterwards.
          setTimeout(() => response.end(new Error("no")), 10);
          return response;
        },
      },
      brokenCondition: { waitForMe, where: ["a b c"] },
      quick: { waitForMe },
    });
    // "quick" ends long before "slow" and still comes last, as it subscribed last.
    expect(await ask()).toEqual([
      ended("slow"),
      { error: "timeout in silent" },
      { error: "removed because plugin not interested [refuses]" },
      { error: "timeout in throws" },
      { error: "timeout in rejects" },
      { error: true, data: false },
      { error: expect.any(Error) },
      ended("quick"),
    ]);
  });

  it("hears of a patient who can't be read, while the others get the message", async () => {
    const { ask } = start({
      needsHim: { waitForMe: true, data: ["patient"] },
      other: { waitForMe: true },
    });
    expect(await ask({ session: { id: "s", patientId: "gone" } })).toEqual([
      { error: expect.objectContaining({ message: "item not found" }) },
      ended("other"),
    ]);
  });
});

describe("what a plugin gets", () => {
  // Shares its id with a section of the record below but differs in content, which shows whose
  // copy the plugin gets: the one marked `fresh`.
  const section = { id: 2, type: "r", stale: true };
  const session = { id: "s1", patientId: "", data: { r: [{ id: 1 }, { id: 2, fresh: true }] } };

  // The last column is what the plugin gets. `undefined` means that it is not called at all, while
  // `{}` means a call with no data. In the row of the insurer, '25' in the condition matches the
  // stored 2521, and the plugin still gets the full code.
  it.each<[string, PluginSettings, object, PluginMessageData | undefined]>([
    ["nothing that it does not list", {}, { session }, {}],
    [
      "the record's own copy of a section",
      { data: ["section", "forSession"] },
      { session, section },
      { section: { id: 2, fresh: true }, forSession: "s1" },
    ],
    [
      "the patient of the payload when the record names none",
      { data: ["forPatient"] },
      { session, patient: { id: "p1" } },
      { forPatient: "p1" },
    ],
    [
      "the stored patient and his insurer",
      { data: ["patient", "healthInsurance"] },
      { session: { id: "s1", patientId: "p2" } },
      { patient: { id: "p2", billTo: "2500" }, healthInsurance: "2500" },
    ],
    [
      "no patient when the subscription does without",
      { data: ["patient"], subscribeTo: { GO: { data: [] } } },
      { session: { id: "s1", patientId: "p2" } },
      {},
    ],
    [
      "settings of its identity, passwords included, and nothing else of them",
      { identityConfig: ["vszp"] },
      {},
      { identity: { code: "A11111020", pzs: {}, config: { vszp: entry.config.vszp } } as never },
    ],
    ["no message when the identity lacks a setting", { identityConfig: ["vszp", "blo"] }, {}, undefined],
    ["a message when all conditions hold", { where: ["a == 1", "b || c"] }, { a: 1, c: 1 }, {}],
    ["no message when one does not", { where: ["a == 1", "b"] }, { a: 1 }, undefined],
    [
      "the stored code of an insurer whom its condition names in short",
      { where: ["healthInsurance == '25'"], data: ["healthInsurance"] },
      { patient: { id: "p1", billTo: "2521" } },
      { healthInsurance: "2521" },
    ],
    [
      "the subscription's condition in place of its own",
      { where: ["false"], subscribeTo: { GO: { where: ["true"] } } },
      {},
      {},
    ],
  ])("%s", async (_what, config, payload, data) => {
    // Because the plugin is waited for, `seen` is complete once `ask` resolves.
    const { ask } = start({ one: { ...config, waitForMe: true } });
    // The rows share one `session`; each works on a copy, so no row can change it for the next.
    await ask(structuredClone(payload), doctor);
    expect(seen.map(([, , got]) => got)).toEqual(data ? [data] : []);
  });

  it("is told to the window with the patient's name, whom it may show no longer", async () => {
    const told: { patient?: string; patientName?: string }[] = [];
    settings["hxToUI"] = (type: string, payload: object) => type === "MESSAGE" && told.push(payload);
    const fn: PluginHandler = (_msg, _data, response) => response.send("neskoro").end();
    const { ask } = start({
      one: { fn, data: ["patient"], waitForMe: true },
      other: { fn, waitForMe: true },
    });
    await ask({ patient: { id: "p", lastName: "Breza", firstName: "Milan", birthDate: "1982-03-07" } });
    settings["hxToUI"] = () => {};
    // Both messages name the patient by id, but the name goes with the one whose plugin lists
    // "patient". It is made of last name, first name and the year of 1982-03-07.
    expect(told.map(({ patient, patientName }) => [patient, patientName])).toEqual([
      ["p", "Breza Milan 1982"],
      ["p", undefined],
    ]);
  });

  it("is read once for all", async () => {
    const data = ["patient"];
    const { ask } = start({ a: { data, waitForMe: true }, b: { data, waitForMe: true } });
    // The payload's patient is null, so the record's `patientId` decides who is read, once for
    // both plugins.
    await ask({ patient: null, session: { id: "s", patientId: "p" } });
    expect([seen.length, patientReads]).toEqual([2, ["p"]]);
  });
});

it("runs again what a former run left open, marked so, for nobody who waits now", async () => {
  const marks: boolean[] = [];
  // Neither plugin ever ends its job. That `ask` gives up waiting does not close it, so both are
  // still open when this host is closed.
  const first = start({
    one: { waitForMe: true, fn: () => true, data: ["n", "uiId"] },
    gone: { fn: () => true },
  });
  await first.ask({ n: 1 }, undefined, { uiId: "window" });
  await expect.poll(() => seen).toHaveLength(2);
  first.close();

  seen = [];
  const second = start({
    one: {
      waitForMe: true,
      data: ["n", "uiId"],
      fn: (msg, data, response) => {
        marks.push(response.isLeftOver);
        return endAtOnce(msg, data, response);
      },
    },
  });
  // The job left over runs first, but its result is not among the answers to this question.
  expect(await second.ask({ n: 2 })).toEqual([ended("one")]);
  // The job kept its data, `uiId` included. The one of `gone` is not run, as no such plugin is
  // loaded now.
  expect(seen).toEqual([
    ["one", "GO", { n: 1, uiId: "window" }],
    ["one", "GO", { n: 2 }],
  ]);
  expect(marks).toEqual([true, false]);
  second.close();

  seen = [];
  // Both jobs ended in the second run, so this start has nothing to repeat.
  start({ one: {} });
  await later(1);
  expect(seen).toEqual([]);
});

it("leaves no password of a job that has ended on the disk, nor one that a killed server left", async () => {
  // Searches the raw bytes of every file, so it also finds what a database has deleted but not yet
  // overwritten.
  const hasPassword = (where = folder) =>
    readdirSync(where).some((name) => readFileSync(join(where, name)).includes("tajne"));
  const one = { waitForMe: true, identityConfig: ["vszp"] };
  const first = start({ one });
  await first.ask({}, doctor);
  // A copy taken right after the answer, with the password still in it, plays the folder of a
  // server that was killed. In the folder of the running host it disappears a little later, hence
  // the poll.
  const killed = mkdtempSync(join(tmpdir(), "olva-jobs-"));
  cpSync(folder, killed, { recursive: true });
  expect(hasPassword(killed)).toBe(true);
  await expect.poll(() => hasPassword()).toBe(false);
  first.close();

  rmSync(folder, { recursive: true });
  // `start` reads this variable, and `afterEach` removes whatever it names.
  folder = killed;
  // No message is sent: the start itself has to clear away the password.
  start({ one });
  await expect.poll(() => hasPassword()).toBe(false);
});
