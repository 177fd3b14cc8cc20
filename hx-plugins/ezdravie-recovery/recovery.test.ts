/*
 * Drives the recovery plugin in this process, with a stopped clock, a real temporary folder of
 * waiting visits, and stubs for the app and the gateway client. The stubs read the variables below
 * at the moment they are called, so a test steers them by assigning before it triggers the
 * handler. A visit is put into the folder with keep, a run is started with run, and the outcome is
 * read from sent, told, listed and the files left behind. The stubbed write throws each time, so a
 * file goes only because its visit was deleted, forgotten, given up or belongs to an unregistered
 * patient.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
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
import { dateTimeSlovak } from "../../shared/time-helper.ts";
import type { GridRow } from "../../shared/types/grid.ts";
import type { UiMessagePayload } from "../../shared/types/ui-message.ts";
import recovery from "./index.ts";

/**
 * Taken before beforeEach replaces the global one; reading needs a timer that really elapses.
 */
const { setTimeout: realTimeout } = globalThis;
const DAY = 86_400_000;
/**
 * Months count from 0, so this is 1 June 2026, 8:00 UTC.
 */
const now = Date.UTC(2026, 5, 1, 8);
const log = createLogger("test");

let folder: string;
let waiting: WaitingVisits;
let handler: PluginHandler;
let told: string[];
/** The list of the last reminder. */
let listed: GridRow[];
/**
 * Ids in the order in which a write was tried, whether or not it failed.
 */
let sent: string[];
/**
 * Thrown as it is, so a test can give it a gRPC code or even a toString with a side effect.
 */
let failure: unknown;
/**
 * Number of the card in the reader, asked for again before each visit of a run.
 */
let inserted: string;
/** Visits that the practice no longer has. */
let deleted: string[];
/** Its doctors as they stand in the settings now. */
let doctors: { [key: string]: object };
/** What the registry says of a patient who is looked up before the write. */
let registered: Promise<string | false>;
/** By the id of each visit that was sent, in whose name. */
let senders: { [id: string]: KeptIdentity };

const response = (): Response => {
  // Texts are kept as strings, so a text that is the boolean true is noted as "true". A grid
  // replaces the former one, whatever the type of its message.
  const hxToUI = (type: string, { text, grid }: UiMessagePayload) => {
    if (type === "MESSAGE") told.push(String(text));
    if (typeof grid === "object") listed = grid.data as GridRow[];
  };
  // Put together at each request, so an assignment to doctors counts at once. An unknown key gives
  // an empty object, which has no national number.
  const pzsConfig = () => ({ ...doctors, getSafeIdentity: (key: string) => doctors[key] ?? {} });
  const app = {
    get: (name: string) => (name === "pzsConfig" ? pzsConfig() : hxToUI),
    models: {
      hr: { findById: async (id: string) => (deleted.includes(id) ? undefined : { id, state: 1 }) },
      patient: {
        // The search ignores what it is asked for: each visit gets this same patient.
        find: async () => [{ id: "p1", lastName: "Breza", firstName: "Milan", birthDate: "1982-03-07" }],
      },
    },
  };
  return new Response("ezdravie-recovery", app as unknown as ServerApp, undefined, log);
};

beforeEach(() => {
  // Comes before the handler is built, so that timers it sets run on the stopped clock.
  vi.useFakeTimers({ now });
  folder = mkdtempSync(join(tmpdir(), "olva-waiting-"));
  // An error without a gRPC code is an ordinary refusal: the try is counted and the run goes on to
  // the next visit.
  [told, sent, inserted, failure] = [[], [], "L1", new Error("dole")];
  [deleted, doctors, senders, listed] = [[], {}, {}, []];
  const client = {
    // The limit for each call is dropped, because nothing here takes time unless a test holds it
    // up.
    within: () => client,
    forIdentity: (identity: KeptIdentity) => ({
      ...client,
      // Notes in whose name the visit goes, then hands over to the shared write, so that sent and
      // failure work the same for each identity.
      async zapisVysetrenie(patient: string, visit: { id: string }) {
        senders[visit.id] = identity;
        return client.zapisVysetrenie(patient, visit);
      },
    }),
    przsId: async () => inserted,
    // Reached only by a record without ezIdPatient; those from keep have "P" unless a test changes
    // it.
    patientRcToJruzId: () => registered,
    async zapisVysetrenie(_patient: string, { id }: { id: string }) {
      // Noted before the throw, so sent shows tries and not successes.
      sent.push(id);
      throw failure;
    },
  };
  // The test's own access to the folder that olvaPath names to the plugin.
  waiting = new WaitingVisits(folder);
  const config = { eZdravie: client as unknown as EzdravieClient, olvaPath: () => folder };
  handler = recovery(config as unknown as PluginConfig, response(), log) as PluginHandler;
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(folder, { recursive: true });
});

/**
 * One folder for each doctor, one file for each visit; resend takes the visit's id back from the
 * file name.
 */
const fileOf = (id: string, doctor = "L1") => join(folder, doctor, `${id}.json`);
const read = (id: string): EzRecoveryRecord => JSON.parse(readFileSync(fileOf(id), "utf8"));
/**
 * The record is first made by WaitingVisits itself, so it has the real shape, and then overwritten
 * with the changes. The reason "Error: prvá" is therefore the first entry of its log.
 */
function keep(id: string, changes: Partial<EzRecoveryRecord> = {}, doctor = "L1"): void {
  const identity = { eZdravie: { zdravotnyPracovnik: doctor }, pzs: {} } as SafeIdentity;
  waiting.keep(identity, { id }, { ezIdPatient: "P" }, "Error: prvá");
  waiting.write(fileOf(id, doctor), { ...JSON.parse(readFileSync(fileOf(id, doctor), "utf8")), ...changes });
}
async function run(): Promise<string[]> {
  // A new array, so that the result holds nothing of an earlier run.
  sent = [];
  handler("UI_EZ_RECOVERY_START", {}, response());
  // Lets the promises of the run settle as well, but moves the clock on by one second.
  await vi.advanceTimersByTimeAsync(1000);
  return sent;
}

/** Files are read, for which a stopped clock doesn't wait. */
const reading = () => new Promise((resolve) => realTimeout(resolve, 200));

it("reminds of each doctor's visits every ten minutes, and of what a run has left", async () => {
  keep("a");
  keep("b");
  keep("c", {}, "L2");
  const reminders = ["Máte neodoslané záznamy (2) do eZdravie.", "Máte neodoslané záznamy (1) do eZdravie."];
  // Takes what was told since the last call and empties the list. Sorted, because the order in
  // which the doctors are reminded is not what is tested.
  const reminded = async () => {
    await reading();
    const all = told.filter((text) => text !== "true").sort();
    told = [];
    return all;
  };
  await vi.advanceTimersByTimeAsync(600_000);
  expect(await reminded()).toEqual(reminders.sort());
  await vi.advanceTimersByTimeAsync(300_000);
  // The card is that of L1, so c stays untouched under L2. Both tries fail and set repeated to 1,
  // which makes the next one due after 30 × (1 + 1) = 60 minutes.
  expect(await run()).toEqual(["a", "b"]);
  expect(await reminded()).toEqual(reminders.sort());
  // Nothing is sent within the hour, which must not look as if all had been taken.
  expect(await run()).toEqual([]);
  expect(await reminded()).toEqual(reminders.sort());
  // The pause starts anew with the reminder that follows a run. Counted from the first reminder at
  // 600 s, one would be due at 1200 s, within this step from 902 s to 1492 s; none may come before
  // 1501 s.
  await vi.advanceTimersByTimeAsync(590_000);
  expect(await reminded()).toEqual([]);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await reminded()).toEqual(reminders.sort());
});

it("lists the visits of all doctors, each with its reason in their words", async () => {
  // L2 is missing from the settings, so the list has to show the bare number in place of a name.
  doctors = { "A1@P": { code: "A1", name: "MUDr. Lipová", eZdravie: { zdravotnyPracovnik: "L1" } } };
  // The stored reason beside the words expected for it, in the order in which the rows must
  // appear.
  const reasons: [msg: EzRecoveryRecord["msg"], reason: string][] = [
    ["Error: <kodChyby>E5</kodChyby><nazov>Chýba odbornosť &amp; kód</nazov>", "E5 Chýba odbornosť & kód"],
    ["Error: 1 CANCELLED: no card", "Nie je zasunutá HPRO karta."],
    ["Error: 14 UNAVAILABLE: No connection", "Nie je možné pripojiť sa k OLVA eZdravie serveru."],
    ["Error: 4 DEADLINE_EXCEEDED: Deadline exceeded after 25s", "eZdravie neodpovedalo včas."],
    ["Error: Dekurz nemá čas vzniku", "Dekurz nemá čas vzniku"],
    ["pacienta sa nepodarilo overiť v NCZI", "pacienta sa nepodarilo overiť v NCZI"],
    [null, "eZdravie zápis nepotvrdilo."],
  ];
  for (const [n, [msg]] of reasons.entries()) {
    // The days fall from 20 May for v0 to 14 May for v6, so the expected order is newest first.
    const session = { id: `v${n}`, patientId: "p1", time: `2026-05-${20 - n}T08:05` };
    keep(`v${n}`, { msg, session }, n ? "L2" : "L1");
  }
  // Its next try is due 30 × (1 + 1) = 60 minutes from now, the 3,600,000 ms in the expected row
  // below. The old content is read before keep overwrites the file.
  keep("v0", { ...read("v0"), retry: new Date(now).toISOString(), repeated: 1 });
  for (const [name, content] of Object.entries({ broken: "{", empty: "{}" }))
    writeFileSync(fileOf(name), content);
  // An identity without eZdravie gets no reminder, although its code is that of a doctor in the
  // settings.
  handler(
    "LOGIN_INFO",
    { identity: { code: "A1", pzs: {}, config: {} } as unknown as SafeIdentity },
    response(),
  );
  await reading();
  expect(told).toEqual([]);

  keep("gone");
  const identity = { eZdravie: { zdravotnyPracovnik: "L1" }, pzs: {} } as SafeIdentity;
  handler("LOGIN_INFO", { identity }, response());
  // The national system takes it while the others are read.
  waiting.forget("gone");
  await reading();
  // The count goes by files: v0, broken and empty make 3, and gone is no longer there. The list
  // has rows only for the seven records that can be read.
  expect(told).toEqual(["Máte neodoslané záznamy (3) do eZdravie."]);
  expect(listed.map(({ Dôvod }) => Dôvod)).toEqual(reasons.map(([, reason]) => reason));
  const row = { _idp: "p1", Pacient: "Breza Milan 1982" };
  // Visit v0 was tried before, so it has a time; v1 has no retry, for which nextTry gives 0, and
  // may go at once.
  expect(listed.slice(0, 2)).toEqual([
    {
      ...{ ...row, _idhr: "v0", Vyšetrenie: "20.5.2026 8:05", Lekár: "MUDr. Lipová", Dôvod: reasons[0]?.[1] },
      "Možno odoslať": `od ${dateTimeSlovak(now + 3_600_000)}`,
    },
    expect.objectContaining({ ...row, _idhr: "v1", Lekár: "L2", "Možno odoslať": "hneď" }),
  ]);
});

it("reminds of nothing that a run is about to write", async () => {
  // The promise below puts its real resolve here at once, since its executor runs synchronously;
  // until then the variable needs a value of the right type.
  let answer = (_id: false): void => {};
  registered = new Promise((resolve) => {
    answer = resolve;
  });
  // Without ezIdPatient the patient has to be looked up by rc, and the run stops there until
  // answer is called.
  keep("a", { ezIdPatient: null, rc: "8203079082" });
  handler("UI_EZ_RECOVERY_START", {}, response());
  await vi.advanceTimersByTimeAsync(1000);
  const identity = { eZdravie: { zdravotnyPracovnik: "L1" }, pzs: {} } as SafeIdentity;
  handler("LOGIN_INFO", { identity }, response());
  await reading();
  // False means that the registry doesn't know the patient: the outcome is "unregistered" and the
  // file is removed.
  answer(false);
  await reading();
  expect(readdirSync(join(folder, "L1"))).toEqual([]);
  // A login that counted the files while the run was still waiting would have added a reminder of
  // one visit.
  expect(told).toEqual(["true", "true"]);
});

it("leaves a visit alone the longer, the more often it was refused", async () => {
  const ago = (minutes: number) => new Date(now - minutes * 60_000).toISOString();
  // Never tried, so nextTry is 0 and the age of one minute doesn't matter.
  keep("nova", { created: ago(1) });
  // After three refusals the pause is 30 × (3 + 1) = 120 minutes: with 119 gone it still waits,
  // with exactly 120 it is due.
  keep("skoro", { repeated: 3, retry: ago(119) });
  keep("uz", { repeated: 3, retry: ago(120) });
  expect(await run()).toEqual(["nova", "uz"]);
  expect(read("uz")).toMatchObject({ repeated: 4, retry: new Date(now).toISOString(), msg: "Error: dole" });
  // Now uz has to wait 150 minutes and nova 60, while skoro still lacks most of its last minute.
  expect(await run()).toEqual([]);
});

it("sends the last of several changes that come at once", async () => {
  // The changes follow each other without a pause, so the later ones arrive before the first can
  // be finished.
  keep("a");
  for (const summary of ["prvá", "druhá", "tretia"])
    handler("UI_DOC_CHANGE", { session: { id: "a", state: 1, summary } }, response());
  // No time passes; this only gives the pending promises their turn.
  await vi.advanceTimersByTimeAsync(0);
  expect(read("a").session.summary).toBe("tretia");
});

it("sends nothing of a visit that was deleted", async () => {
  keep("a");
  keep("b");
  deleted = ["a"];
  expect(await run()).toEqual(["b"]);
  // The file of a went without a try, that of b stays because its write failed.
  expect(readdirSync(join(folder, "L1"))).toEqual(["b.json"]);
});

it("sends with the settings that its doctor has today, also what waited under his code", async () => {
  // "dnes" marks the settings of today. The identities made by keep have no specializacia, so
  // undefined shows that the kept one was used.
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
  // Lies in the folder A1, the code of the doctor whose number is L1, and is found through the
  // settings.
  keep("unnumbered", session("unnumbered", "A1@P"), "A1");
  keep("another", session("another", "A2@P"), "A2");
  // The folder of the number comes before that of the code. The visit another stays, because A2 is
  // the code of L2.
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
    // A day is longer than any pause reached here, so each run really tries again.
    vi.setSystemTime(Date.now() + DAY);
  }
  // Three tries but two new entries: a reason equal to the last one counts the try without being
  // logged again.
  expect(read("a").log.map(({ msg }) => msg)).toEqual(["Error: prvá", "Error: druhá", "Error: tretia"]);
});

it("gives up after two weeks, but keeps the visit", async () => {
  // Whole days are compared: 15 is more than 14, while 14.5 is rounded down to 14 and waits on.
  // Giving up comes after one more failed try.
  keep("stara", { created: new Date(now - 15 * DAY).toISOString() });
  keep("mladsia", { created: new Date(now - 14.5 * DAY).toISOString() });
  await run();
  expect(readdirSync(join(folder, "L1")).sort()).toEqual(["mladsia.json", "stara.json.bak"]);
  vi.setSystemTime(now + DAY);
  // The .bak file is no longer taken. The other visit is 15.5 days old by now and is given up
  // after this try too.
  expect(await run()).toEqual(["mladsia"]);
  told = [];
  await vi.advanceTimersByTimeAsync(600_000);
  // With both set aside, the next ten minutes bring no reminder.
  expect(told).toEqual([]);
});

it("ends a run when the card is changed or nobody answers", async () => {
  const failed = "Opravný zápis do NCZI zlyhal. Možno karta ?";
  keep("a");
  keep("b");
  // Code 4 is a deadline that ran out: the try of a is counted, then the run ends before b is
  // reached.
  failure = Object.assign(new Error("4 DEADLINE_EXCEEDED"), { code: 4 });
  expect(await run()).toEqual(["a"]);
  expect([read("a").repeated, read("b").repeated, told.includes(failed)]).toEqual([1, 0, true]);

  vi.setSystemTime(now + DAY);
  told = [];
  // Turned into text once the write of a has failed, and thereby changes the card before b has its
  // turn. The comparison of the holder then ends the run.
  failure = {
    toString() {
      inserted = "L2";
      return "Error: iná";
    },
  };
  expect(await run()).toEqual(["a"]);
  expect([read("b").repeated, told.includes(failed)]).toEqual([0, true]);
});
