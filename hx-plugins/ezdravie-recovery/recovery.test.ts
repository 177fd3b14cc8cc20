import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { ServerApp } from "../../lib/application.ts";
import type { EzdravieClient } from "../../lib/ezdravie/client.ts";
import { type EzRecoveryRecord, type KeptIdentity, WaitingVisits } from "../../lib/ezdravie/waiting.ts";
import { createLogger } from "../../lib/logger.ts";
import type { SafeIdentity } from "../../lib/practice/types.ts";
import { Response } from "../../server/hxplugins/response.ts";
import type { PluginConfig, PluginHandler } from "../../server/hxplugins/types.ts";
import recovery from "./index.ts";

const DAY = 86_400_000;
const now = Date.UTC(2026, 5, 1, 8);
const log = createLogger("test");

let folder: string;
let waiting: WaitingVisits;
let handler: PluginHandler;
let told: string[];
let sent: string[];
let failure: unknown;
let inserted: string;
/** Visits that the practice no longer has. */
let deleted: string[];
/** Its doctors as they stand in the settings now. */
let doctors: { [key: string]: object };
/** By the id of each visit that was sent, in whose name. */
let senders: { [id: string]: KeptIdentity };

const response = (): Response => {
  const hxToUI = (type: string, payload: { text?: unknown }) => {
    if (type === "MESSAGE") told.push(String(payload.text));
  };
  const pzsConfig = () => ({ ...doctors, getSafeIdentity: (key: string) => doctors[key] ?? {} });
  const app = {
    get: (name: string) => (name === "pzsConfig" ? pzsConfig() : hxToUI),
    models: { hr: { findById: async (id: string) => (deleted.includes(id) ? undefined : { id, state: 1 }) } },
  };
  return new Response("ezdravie-recovery", app as unknown as ServerApp, undefined, log);
};

beforeEach(() => {
  vi.useFakeTimers({ now });
  folder = mkdtempSync(join(tmpdir(), "olva-waiting-"));
  [told, sent, inserted, failure] = [[], [], "L1", new Error("dole")];
  [deleted, doctors, senders] = [[], {}, {}];
  const client = {
    within: () => client,
    forIdentity: (identity: KeptIdentity) => ({
      ...client,
      async zapisVysetrenie(patient: string, visit: { id: string }) {
        senders[visit.id] = identity;
        return client.zapisVysetrenie(patient, visit);
      },
    }),
    przsId: async () => inserted,
    async zapisVysetrenie(_patient: string, { id }: { id: string }) {
      sent.push(id);
      throw failure;
    },
  };
  waiting = new WaitingVisits(folder);
  const config = { eZdravie: client as unknown as EzdravieClient, olvaPath: () => folder };
  handler = recovery(config as unknown as PluginConfig, response(), log) as PluginHandler;
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(folder, { recursive: true });
});

const fileOf = (id: string, doctor = "L1") => join(folder, doctor, `${id}.json`);
const read = (id: string): EzRecoveryRecord => JSON.parse(readFileSync(fileOf(id), "utf8"));
function keep(id: string, changes: Partial<EzRecoveryRecord> = {}, doctor = "L1"): void {
  const identity = { eZdravie: { zdravotnyPracovnik: doctor }, pzs: {} } as SafeIdentity;
  waiting.keep(identity, { id }, { ezIdPatient: "P" }, "Error: prvá");
  waiting.write(fileOf(id, doctor), { ...JSON.parse(readFileSync(fileOf(id, doctor), "utf8")), ...changes });
}
async function run(): Promise<string[]> {
  sent = [];
  handler("UI_EZ_RECOVERY_START", {}, response());
  await vi.advanceTimersByTimeAsync(1000);
  return sent;
}

it("reminds of each doctor's visits every ten minutes, also after a run", async () => {
  keep("a");
  keep("b");
  keep("c", {}, "L2");
  const reminders = ["Máte neodoslané záznamy (2) do eZdravie.", "Máte neodoslané záznamy (1) do eZdravie."];
  await vi.advanceTimersByTimeAsync(600_000);
  expect(told.sort()).toEqual(reminders.sort());
  await vi.advanceTimersByTimeAsync(300_000);
  expect(await run()).toEqual(["a", "b"]);
  told = [];
  await vi.advanceTimersByTimeAsync(590_000);
  expect(told).toEqual([]);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(told.sort()).toEqual(reminders.sort());
});

it("leaves a visit alone the longer, the more often it was refused", async () => {
  const ago = (minutes: number) => new Date(now - minutes * 60_000).toISOString();
  keep("nova", { created: ago(1) });
  keep("skoro", { repeated: 3, retry: ago(119) });
  keep("uz", { repeated: 3, retry: ago(120) });
  expect(await run()).toEqual(["nova", "uz"]);
  expect(read("uz")).toMatchObject({ repeated: 4, retry: new Date(now).toISOString(), msg: "Error: dole" });
  expect(await run()).toEqual([]);
});

it("sends the last of several changes that come at once", async () => {
  keep("a");
  for (const summary of ["prvá", "druhá", "tretia"])
    handler("UI_DOC_CHANGE", { session: { id: "a", state: 1, summary } }, response());
  await vi.advanceTimersByTimeAsync(0);
  expect(read("a").session.summary).toBe("tretia");
});

it("sends nothing of a visit that was deleted", async () => {
  keep("a");
  keep("b");
  deleted = ["a"];
  expect(await run()).toEqual(["b"]);
  expect(readdirSync(join(folder, "L1"))).toEqual(["b.json"]);
});

it("sends with the settings that its doctor has today, also what waited under his code", async () => {
  const doctor = (zdravotnyPracovnik: string, code: string) => ({
    code,
    eZdravie: { zdravotnyPracovnik, specializacia: "dnes" },
    pzs: {},
  });
  doctors = { "A1@P": doctor("L1", "A1"), "A2@P": doctor("L2", "A2") };
  const session = (id: string, ownerId: string) => ({ session: { id, ownerId } });
  keep("own", session("own", "A1@P"));
  // A colleague's visit, which this doctor has closed.
  keep("foreign", session("foreign", "A2@P"));
  keep("unnumbered", session("unnumbered", "A1@P"), "A1");
  keep("another", session("another", "A2@P"), "A2");
  expect(await run()).toEqual(["foreign", "own", "unnumbered"]);
  const settings = Object.entries(senders).map(([id, { eZdravie }]) => [id, eZdravie?.specializacia]);
  expect(settings).toEqual([
    ["foreign", undefined],
    ["own", "dnes"],
    ["unnumbered", "dnes"],
  ]);
});

it("notes each new reason once", async () => {
  keep("a");
  for (const reason of ["druhá", "druhá", "tretia"]) {
    failure = new Error(reason);
    await run();
    vi.setSystemTime(Date.now() + DAY);
  }
  expect(read("a").log.map(({ msg }) => msg)).toEqual(["Error: prvá", "Error: druhá", "Error: tretia"]);
});

it("gives up after two weeks, but keeps the visit", async () => {
  keep("stara", { created: new Date(now - 15 * DAY).toISOString() });
  keep("mladsia", { created: new Date(now - 14.5 * DAY).toISOString() });
  await run();
  expect(readdirSync(join(folder, "L1")).sort()).toEqual(["mladsia.json", "stara.json.bak"]);
  vi.setSystemTime(now + DAY);
  expect(await run()).toEqual(["mladsia"]);
  told = [];
  await vi.advanceTimersByTimeAsync(600_000);
  expect(told).toEqual([]);
});

it("ends a run when the card is changed or nobody answers", async () => {
  const failed = "Opravný zápis do NCZI zlyhal. Možno karta ?";
  keep("a");
  keep("b");
  failure = Object.assign(new Error("4 DEADLINE_EXCEEDED"), { code: 4 });
  expect(await run()).toEqual(["a"]);
  expect([read("a").repeated, read("b").repeated, told.includes(failed)]).toEqual([1, 0, true]);

  vi.setSystemTime(now + DAY);
  told = [];
  failure = {
    toString() {
      inserted = "L2";
      return "Error: iná";
    },
  };
  expect(await run()).toEqual(["a"]);
  expect([read("b").repeated, told.includes(failed)]).toEqual([0, true]);
});
