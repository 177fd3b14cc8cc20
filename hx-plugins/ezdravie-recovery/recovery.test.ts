import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { ServerApp } from "../../lib/application.ts";
import type { EzdravieClient } from "../../lib/ezdravie/client.ts";
import { type EzRecoveryRecord, WaitingVisits } from "../../lib/ezdravie/waiting.ts";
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

const response = (): Response => {
  const hxToUI = (type: string, payload: { text?: unknown }) => {
    if (type === "MESSAGE") told.push(String(payload.text));
  };
  return new Response("ezdravie-recovery", { get: () => hxToUI } as unknown as ServerApp, undefined, log);
};

beforeEach(() => {
  vi.useFakeTimers({ now });
  folder = mkdtempSync(join(tmpdir(), "olva-waiting-"));
  [told, sent, inserted, failure] = [[], [], "L1", new Error("dole")];
  const client = {
    within: () => client,
    forIdentity: () => client,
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
