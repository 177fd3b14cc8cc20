/*
 * Runs recovery over real files in a temporary folder, while the insurer and the models are plain
 * objects in memory. Cases write requests with `keep`, whose file times decide the order, start a
 * run and poll until the folder holds only what must stay. `Insurer.send` writes down each call
 * and ends it as `endings` says, so that a case can compare what was sent, what was left and what
 * `notices` tells the doctor. Folder, insurer and records are new for each case, but
 * `insurerEvents` and the logger are shared.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { writeResults } from "../../common/models/hr/prescriptions.ts";
import type { ServerApp } from "../../lib/application.ts";
import { createLogger } from "../../lib/logger.ts";
import type { SafeIdentity } from "../../lib/practice/types.ts";
import { Response } from "../../server/hxplugins/response.ts";
import type { PluginConfig } from "../../server/hxplugins/types.ts";
import type { PredpisResult } from "../../shared/types/plugin.ts";
import type { DekurzJSON, Hr } from "../../shared/types/record.ts";
import { content, hr, r, section } from "../../test/builders.ts";
import type { ZpRecoveryRecord } from "./kept-requests.ts";
import { prescriptionIn } from "./predpis/request.ts";
import { recovery } from "./recovery.ts";
import { SoapError, type SoapFailure } from "./soap/soap-error.ts";
import type { Passage } from "./soap/transport.ts";
import { insurerEvents, ZpWs } from "./zp-ws.ts";

/**
 * Milliseconds between runs. Short, so that repeated runs fit into a poll; three of them are
 * waited for where nothing may be sent.
 */
const PAUSE = 40;
const log = createLogger("test");
/**
 * Two doctors of one practice with different logins, so the lines in `sent` show whose account was
 * used.
 */
const accounts = { "A1@P1": "prva", "A2@P1": "druha" };
const pzsConfig = {
  ...Object.fromEntries(
    Object.entries(accounts).map(([key, username]) => [key, { config: { test: { username } } }]),
  ),
  // Takes the doctor's code from the first two characters, "A1" from "A1@P1"; the practice is
  // fixed, so keys must have this form.
  getSafeIdentity: (key: string) => ({ code: key.slice(0, 2), pzs: { code: "P1" } }),
};

/** Says how each request ends, in place of the way to the insurer. */
class Insurer extends ZpWs {
  readonly key = "test";
  readonly zpCode = "Test";
  protected readonly files = {};
  protected readonly folder = "";
  readonly sent: string[] = [];
  /**
   * Failures by the name of the request; a name that isn't listed succeeds.
   */
  endings: { [name: string]: SoapFailure } = {};

  override async send<Output>(
    service: string,
    action: string,
    identity: SafeIdentity,
    data: object,
    passage?: Passage,
  ): Promise<Output> {
    // Cancellations in these cases carry a `name`. A registration is built anew from its record
    // and has none, so it goes by its section id, which the cases set to the id of the record.
    const { name = prescriptionIn(data)["ExternyIdentifikatorRiadku"] } = data as { name?: string };
    // Reported before the ending is known: a request that fails afterwards may still have reached
    // the insurer.
    passage?.onLeave?.();
    // The order of the words matters, as `names` takes the third one.
    this.sent.push(`${service} ${action} ${name} ${this.accountOf(identity).username}`);
    const ending = this.endings[String(name)];
    if (ending) throw new SoapError("failed", ending);
    // The barcode repeats the name, which shows to which request a stored answer belongs.
    return { CiarovyKod: `B-${name}` } as Output;
  }
}

let root: string;
let insurer: Insurer;
let records: { [id: string]: Hr };

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "olva-recovery-"));
  mkdirSync(join(root, "test-recovery"));
  records = {};
  const app = {
    get: (name: string) => (name === "pzsConfig" ? pzsConfig : () => {}),
    models: {
      hr: {
        // Hands out the object itself, not a copy, so a case can change a record while recovery is
        // at work.
        findById: async (id: string) => records[id],
        async takeAnswers(id: string, results: PredpisResult[]) {
          // The real writeResults puts the answers in. Where the record or its data is gone, they
          // land in an object that nobody keeps.
          writeResults(records[id]?.data ?? ({} as DekurzJSON), results);
          return records[id];
        },
      },
      patient: { findById: async () => ({ id: "p1", rc: "760216/1237", code: "7602161237" }) },
    },
  } as unknown as ServerApp;
  const settings = {
    olvaPath: (name = "") => join(root, name),
    recoveryPause: PAUSE,
  } as unknown as PluginConfig;
  insurer = new Insurer(settings, new Response("test", app, {}, log), log);
});
afterEach(() => {
  // Comes before the folder is removed, so that no further run looks for it.
  insurer.isOnline = false;
  rmSync(root, { recursive: true });
});

/** Keeps a request that was written so many minutes ago. */
function keep(name: string, age: number, changes: Partial<ZpRecoveryRecord> = {}, file = name): void {
  // `changes` come last and win. JSON.stringify leaves out members that are undefined, which is
  // how a case gets rid of `identityKey`.
  const record: ZpRecoveryRecord = {
    identityKey: "A1@P1",
    action: "ZneplatniPreskripcnyZaznam",
    data: { name },
    expire: new Date(Date.now() + 60_000).toISOString(),
    ttl: 30,
    ...changes,
  };
  const path = join(root, "test-recovery", file);
  writeFileSync(path, JSON.stringify(record));
  // The age is the file's modification time alone, and a negative one lies in the future. `expire`
  // is independent of it: a minute ahead unless changed.
  const written = new Date(Date.now() - age * 60_000);
  utimesSync(path, written, written);
}
const left = () => readdirSync(join(root, "test-recovery"));
const start = () => recovery(insurer)("APP_STARTED", {}, new Response("test", insurer.app, {}, log));
const names = () => insurer.sent.map((line) => line.split(" ")[2]);

it("sends what waits, the oldest first, each with its own doctor's login; what fails comes last", async () => {
  // Written in another order than that of their ages, so the order of writing can't produce the
  // expected result.
  keep("second", 2, { identityKey: "A2@P1" });
  keep("first", 3);
  keep("third", 1, { action: "StornoSymbolovPreUhradu" });
  keep("unknown", 5, { action: "Neznama" });
  const identity = { config: { test: { username: "stara", password: "tajne" } } };
  // Carries a whole identity instead of a key, and its login "stara" must be used. Although its
  // time is over it is sent once more; the refusal then ends it, and its file goes.
  keep("expired", 4, { expire: new Date(0).toISOString(), ...{ identity, identityKey: undefined } });
  const warned = vi.spyOn(log, "warn");
  // Valid JSON, but no record: it must neither stop the run nor be deleted.
  writeFileSync(join(root, "test-recovery/broken"), "null");
  insurer.endings = { first: { isUnreachable: true }, expired: { fault: "nie" } };
  start();
  // "first" can't reach the insurer, so it goes behind the others and comes round again after
  // "third". Only five names are compared, as it would be tried on and on.
  await expect.poll(() => names().slice(0, 5)).toEqual(["expired", "first", "second", "third", "first"]);
  expect(insurer.sent[0]).toMatch("expired stara");
  expect(warned).toHaveBeenCalledOnce();
  expect(JSON.stringify(warned.mock.calls)).not.toContain("tajne");
  // The action decides the service: payment symbols go to "platby", prescriptions to "erecept".
  expect(insurer.sent.slice(2, 4)).toEqual([
    "erecept ZneplatniPreskripcnyZaznam second druha",
    "platby StornoSymbolovPreUhradu third prva",
  ]);
  expect(left().sort()).toEqual(["broken", "first", "unknown"]);
});

it("stops when the insurer goes, and goes on when he is back", async () => {
  keep("first", 2);
  keep("second", 1);
  insurer.isOnline = false;
  start();
  // The event alone must not start a run while `isOnline` is false.
  insurerEvents.emit("stateChanged", true);
  await new Promise((resolve) => setTimeout(resolve, 3 * PAUSE));
  expect(insurer.sent).toEqual([]);
  insurer.setIsOnline(true);
  // However many have asked for a run, there is one.
  insurerEvents.emit("stateChanged", true);
  await expect.poll(left).toEqual([]);
  // Each name once: two runs side by side would have sent them twice.
  expect(names()).toEqual(["first", "second"]);
});

it("takes for done what the insurer refuses because he has cancelled it", async () => {
  // Nobody knew which of his lists has the prescription.
  const data = (name: string) => ({ name, Vstup: { CiarovyKod: "250001" } });
  // Both cancel the same barcode. The older one succeeds, so the fault that meets the second only
  // confirms what is done, and neither file stays.
  keep("accepted", 3, { data: data("accepted") });
  keep("refused", 2, { data: data("refused") });
  insurer.endings = { refused: { fault: "je už stornovaný" } };
  start();
  await expect.poll(left).toEqual([]);
});

/**
 * Registrations are built anew from their record before they are sent, so the cases below need
 * records to match.
 */
const action = "UlozPreskripcnyZaznam";

it("sends no prescription twice, and none that its record no longer has", async () => {
  const record = (status: number, changes: Partial<Hr> = {}): Hr => ({
    ...hr(r("Paralen", "", { status: [String(status), {}] })),
    state: 1,
    ...changes,
  });
  // The section id equals the record id, which makes the names in `sent` readable.
  const ref = (recordId: string) => ({
    prescription: { recordId, sectionCode: "r", sectionId: recordId },
    action,
  });
  records = {
    waits: record(2),
    silent: record(2),
    nonsense: record(2),
    canceled: record(2, { state: 2 }),
    removed: record(2, { data: {} }),
    // Its close was never stored: the next one sends the prescription.
    open: record(0, { state: 0 }),
    replaced: record(0),
    closing: record(0),
    underWay: record(2),
    later: record(2),
    corrected: record(2),
  };
  // Recovery finds a section by the id in the reference, so the ids from the builder have to be
  // replaced.
  for (const [id, { data }] of Object.entries(records))
    for (const section of data?.["r"] ?? []) section.id = id;
  // The first seven, from "waits" to "replaced", get ages from 20 down to 14 minutes and are
  // therefore taken in the order of the list above.
  for (const [place, name] of Object.keys(records).slice(0, 7).entries()) keep(name, 20 - place, ref(name));
  // Has status 0 like "replaced" but was written just now: its close may not have been stored yet,
  // so the file has to stay.
  keep("closing", 0, ref("closing"));
  // A note of a request that was sent, beside the same request as it was kept. Both files go, and
  // nothing is sent again.
  keep("underWay", 30, ref("underWay"), "underWay.sent");
  keep("underWay", 2, ref("underWay"));
  // The clock was set back since.
  keep("later", -24 * 60, ref("later"));
  // Somebody is typing.
  keep("corrected", -1, ref("corrected"));
  // An answer that nobody can read.
  insurer.endings = { silent: { isUnanswered: true }, nonsense: { isTechnical: true } };
  // A new section got the id of one that was removed.
  await insurer.notices.tell({ ...ref("replaced"), identityKey: "A1@P1", outcome: "unsent" });
  const logged = vi.spyOn(log, "info").mock.calls;
  start();
  // Each of them ends a run; the third one has the rest.
  await expect.poll(left).toEqual(["closing", "corrected"]);
  // "silent" and "nonsense" appear once, unlike a request that couldn't reach the insurer: he may
  // have registered them, and a second try could do so twice. "canceled", "removed", "open" and
  // "replaced" are dropped unsent.
  expect(names()).toEqual(["waits", "silent", "nonsense", "later"]);
  expect(logged.filter(([text]) => String(text) === "collecting recovery data").length).toBeGreaterThan(2);
  // Dropping the request has neither removed the earlier notice nor added another.
  expect(insurer.notices.about("replaced")).toHaveLength(1);
});

it("stores the answer to what was corrected, removed or cancelled meanwhile, and says so", async () => {
  const told = vi.spyOn(insurer.notices, "tell");
  const changes: { [id: string]: (record: Hr) => void } = {
    same: () => {},
    corrected: ({ data }) => Object.assign(data?.["r"]?.[0]?.value ?? {}, { qty: { value: "2" } }),
    removed: (record) => Object.assign(record, { data: {} }),
    cancelled: (record) => Object.assign(record, { state: 2 }),
  };
  for (const [place, id] of Object.keys(changes).entries()) {
    const record = { ...hr(r("Paralen", "1-0-0", { status: ["2", {}] })), state: 1 };
    for (const section of record.data?.["r"] ?? []) section.id = id;
    records[id] = record;
    keep(id, 10 - place, { action, prescription: { recordId: id, sectionCode: "r", sectionId: id } });
  }
  // Bound before the spy takes its place; calling `insurer.send` from within the mock would
  // recurse without end.
  const send = insurer.send.bind(insurer);
  // Changes the record after the insurer has answered and before the answer is stored, the gap
  // that this case is about.
  vi.spyOn(insurer, "send").mockImplementation(async (...call) => {
    const answer = await send(...call);
    const id = String(prescriptionIn(call[3])["ExternyIdentifikatorRiadku"]);
    changes[id]?.(records[id] as Hr);
    return answer as never;
  });
  start();
  await expect.poll(left).toEqual([]);
  const barcodes = Object.values(records).map(({ data }) => data?.["r"]?.[0]?.value["barcode"]?.value);
  // The removed section has nowhere to put a barcode. The cancelled record still has its section
  // and receives it.
  expect(barcodes).toEqual(["B-same", "B-corrected", undefined, "B-cancelled"]);
  // "same" gives no notice. The others carry the barcode, which for the removed section is kept
  // nowhere in the record.
  expect(told.mock.calls.map(([{ outcome, barcode }]) => [outcome, barcode])).toEqual([
    ["changed", "B-corrected"],
    ["removed", "B-removed"],
    ["removed", "B-cancelled"],
  ]);
});

/** Keeps a cancellation for both of the insurer's lists: nobody knew which of them has the prescription. */
function keepCancellation(name: string, changes: Partial<Hr> = {}): void {
  records[name] = { ...hr(section("xr", { barcode: name })), state: 1, ...changes };
  // The first action is a minute older (9 against 8) and is tried first. The names end in 0 and 1
  // accordingly, so `endings` can refuse in one list and accept in the other.
  for (const [place, action] of ["StornujPreskripcnyZaznam", "ZneplatniPreskripcnyZaznam"].entries()) {
    const prescription = { recordId: name, sectionCode: "xr", sectionId: "s0" };
    const data = { name: `${name}${place}`, Vstup: { CiarovyKod: name } };
    keep("", 9 - place, { action, data, prescription }, `${action}-${name}`);
  }
}

it("tells of a cancellation once both of the insurer's lists have refused it, and of one that may be done", async () => {
  const told = vi.spyOn(insurer.notices, "tell");
  for (const name of ["taken", "refused", "silent"]) keepCancellation(name);
  // Its first answer was lost.
  insurer.cancelled.ask("silent");
  const fault = (text: string) => ({ fault: text });
  // "taken1" is not listed and succeeds, so the refusal of "taken0" is no reason for a notice.
  insurer.endings = {
    taken0: fault("iná operácia"),
    refused0: fault("iná operácia"),
    refused1: fault("vydaný"),
    silent0: fault("iná operácia"),
    silent1: fault("už stornovaný"),
  };
  start();
  // Files of "refused" are left out here, so this poll says nothing about whether they stay.
  await expect.poll(() => left().filter((name) => !name.endsWith("refused"))).toEqual([]);
  // Two refusals are told as one notice with both reasons. For "silent" the fault "už stornovaný"
  // may be the work of its own first try, hence "uncertain".
  expect(told.mock.calls.map(([{ outcome, reason }]) => `${outcome}: ${reason}`)).toEqual([
    "notCancelled: iná operácia<br>vydaný",
    "uncertain: už stornovaný",
  ]);
});

it("sends no cancellation that was taken back", async () => {
  keepCancellation("stands");
  keepCancellation("removed", { data: {} });
  // The section is still there under the same id, but with another barcode, so the old request no
  // longer matches it.
  keepCancellation("rewritten", { data: content(section("xr", { barcode: "another" })) });
  keepCancellation("cancelled", { state: 2 });
  // Nobody knows whether its first try arrived.
  keepCancellation("uncertain", { state: 2 });
  insurer.cancelled.ask("uncertain");
  // Opened again for something else.
  keepCancellation("open", { state: 0 });
  // Files of older versions name no record.
  keep("old", 1, { data: { name: "old", Vstup: { CiarovyKod: "old" } } });
  // Each record starts with a notice of an earlier failure, so that the end of the case shows
  // which of them are withdrawn.
  for (const recordId of Object.keys(records))
    await insurer.notices.tell({
      prescription: { recordId, sectionCode: "xr", sectionId: "s0" },
      identityKey: "A1@P1",
      outcome: "notCancelled",
    });
  start();
  await expect.poll(left).toEqual([]);
  // Only the first list is asked for "stands" and "open": once it accepts, the request for the
  // second is dropped unsent. "old" has no reference to check and is sent as it was kept.
  expect(names()).toEqual(["stands0", "open0", "old"]);
  const told = Object.keys(records).flatMap((id) => insurer.notices.about(id));
  // One notice is left, and its outcome has changed from "notCancelled" to "uncertain".
  expect(told.map(({ prescription, outcome }) => [prescription.recordId, outcome])).toEqual([
    ["uncertain", "uncertain"],
  ]);
});
