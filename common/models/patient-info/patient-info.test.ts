/*
 * Tests the patient information through a running application: records go in over REST or straight
 * into the models, and the outcome is read from the store, from REST answers or from the frames
 * that a window received. The application, the login and the window of the doctor are started once
 * and shared. Each test gets a new patient under a new code, and the helpers read `code` and
 * `patientId` at the moment of the call. Rebuilds run in the background, so a test has to finish,
 * await or poll for them before it looks.
 */
import { copyFile, readdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { actualizeInfo } from "../../../lib/info/actualize.ts";
import { configuredDoctors } from "../../../lib/info/doctors.ts";
import { storeDerived } from "../../../lib/info/store.ts";
import type { PatientInfo, PatientItem } from "../../../lib/info/types.ts";
import type { Hr } from "../../../shared/types/record.ts";
import { hr, section, td, vd } from "../../../test/builders.ts";
import {
  type ClinicalApp,
  colleague,
  doctor,
  specialist,
  startClinicalApp,
} from "../../../test/clinical-app.ts";
import { startWindows, type WorkingWindow } from "../../../test/windows.ts";

let rest: ClinicalApp;
let windows: Awaited<ReturnType<typeof startWindows>>;
let own: WorkingWindow;
let patientId: string;
let code: string;
/**
 * Grows through the whole run, so codes go P1, P2, P3 and no test meets the information or the
 * duplicate check of an earlier patient.
 */
let count = 0;

beforeAll(async () => {
  rest = await startClinicalApp({ withAccounts: true });
  await rest.loginAs("lekar");
  windows = await startWindows(rest);
  own = await windows.open(doctor);
});
afterAll(async () => {
  await windows.close();
  await rest.close();
});
beforeEach(async () => {
  // A test that fails between faking the timers and restoring them would otherwise leave them
  // faked for all that follow.
  vi.useRealTimers();
  code = `P${++count}`;
  const { body } = await own.post("/patients", { code, lastName: "Novák", firstName: "Ján" });
  patientId = body.id;
  // Emptied in place, because the window owns the array and goes on filling it.
  own.frames.length = 0;
});

/**
 * The id from the builder is left out of the draft. `extra` is spread last, so a test can replace
 * the owner, the time or anything else set here.
 */
const record = (extra: Partial<Hr>, ...sections: Parameters<typeof hr>): Partial<Hr> => {
  const { id: _id, ...draft } = hr(...sections);
  return { ...draft, patientId, code, ownerId: doctor, ...extra };
};
/**
 * A property is a pair of the shown text and its details: `dated("kp", "2026-01-05")` gives `date:
 * ["2026-01-05", { propValue: "2026-01-05T00:00:00.000Z" }]`.
 */
const dated = (sectionCode: string, day: string, name = "date") =>
  section(sectionCode, { [name]: [day, { propValue: `${day}T00:00:00.000Z` }] });
/** Stores records without a word. */
async function store(...records: Partial<Hr>[]): Promise<void> {
  for (const one of records) await rest.models.hr.create(one, { bulkRun: true });
}
/**
 * Asks the store and not `getMergedInfo`, which would build what is missing. That is why an empty
 * object here proves that nothing is stored under the code.
 */
async function infos(): Promise<{ [identity: string]: PatientInfo }> {
  const { patientInfo } = rest.models;
  return (await patientInfo.collectInfoByCodes([code], [doctor, colleague, specialist])).get(code) ?? {};
}
/**
 * Calls the build directly, past the queue, and awaits it. With `true` as the last argument it
 * covers all doctors, so the result can be compared between them.
 */
async function build(...records: Partial<Hr>[]): Promise<{ [identity: string]: PatientInfo }> {
  await store(...records);
  await rest.models.patientInfo.buildByPatientCode(code, doctor, true);
  return infos();
}
/**
 * Filters the frames anew at each call, so it shows only what has arrived by then; await `settled`
 * first where the exact number matters.
 */
const changes = () => own.frames.filter(({ type }) => type === "PATIENT_INFO_CHANGED");

describe("background rebuild", () => {
  it("serves a burst of saves with one rebuild, and tells colleagues only what changed for them", async () => {
    const { patientInfo } = rest.models;
    // However long the saves take, they come within a moment.
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    const { body } = await own.post(`/patients/${patientId}/hrs`, record({}, vd("I10")));
    // Each turn saves and then moves the faked clock by 500 ms. After five turns 2500 ms have
    // passed since the first save but only 500 since the last, and no window may have been told
    // yet.
    for (let i = 0; i < 5; i++) {
      await own.put(`/patients/${patientId}/hrs/${body.id}`, { ...body, summary: `${i}` });
      vi.advanceTimersByTime(500);
    }
    expect(changes()).toEqual([]);
    vi.advanceTimersByTime(500);
    // Real timers return before the awaits below, which could otherwise hang on a timeout that
    // nobody moves forward.
    vi.useRealTimers();
    await patientInfo.finishRebuilds();
    await own.settled();
    const seen = () =>
      changes().map(({ payload }) => [payload.identity, payload.patientCode, payload.data.lastHr]);
    // One frame for each doctor, although there were six saves: the exact comparison fails when a
    // second rebuild announces anything.
    const all = [doctor, colleague, specialist].map((identity) => [identity, code, body.time]);
    expect(seen()).toEqual(all);
    await own.put(`/patients/${patientId}/hrs/${body.id}`, { ...body, summary: "ešte raz" });
    await patientInfo.finishRebuilds();
    await own.settled();
    // A new summary changes nothing in the information, so the colleagues hear nothing. The doctor
    // who saved is told all the same, as his window waits for the end of the rebuild.
    expect(seen()).toEqual([...all, all[0]]);
  });

  it("follows a change that comes while it reads", async () => {
    const { patientInfo, patient } = rest.models;
    const later = "2030-01-01T10:00:00.000Z";
    const reads = vi.spyOn(patient, "findById");
    // `patient.findById` is the spy by now, so the real method is taken from the prototype and
    // called with the model as `this`.
    const { findById } = Object.getPrototypeOf(patient);
    reads.mockImplementationOnce(async (id) => {
      const found = await findById.call(patient, id);
      // Saved after the patient was read and before the rebuild receives him. Unlike `store` it
      // passes no `bulkRun`, so this save has to ask for a rebuild itself.
      await rest.models.hr.create(record({ time: later }), { identity: doctor });
      return found;
    });
    patientInfo.debouncedRebuildInfo(patientId, doctor);
    await own.next("PATIENT_INFO_CHANGED");
    // The first frame belongs to the rebuild that was under way; the second must come from another
    // one that knows the new record.
    expect((await own.next("PATIENT_INFO_CHANGED")).payload.data.lastHr).toBe(later);
    reads.mockRestore();
  });

  // The changes are functions because the table is evaluated before any `beforeEach` has set
  // `patientId` and `code`.
  it.each<[string, () => Promise<unknown>]>([
    ["is deleted", () => own.delete(`/patients/${patientId}`)],
    ["gets another code", () => own.patch("/patients", { id: patientId, code: `${code}-NEW` })],
  ])("leaves nothing to the next one with the code of a patient who %s meanwhile", async (_what, change) => {
    const { patientInfo, appointment } = rest.models;
    await store(record({}, dated("kp", "2026-01-05")));
    // Reading the appointments serves as the point in the middle of a build at which the patient
    // changes. The change is started without awaiting it, and the build goes on as soon as the
    // patient's id turns up in `rest.indexed`.
    const reads = vi.spyOn(appointment, "find").mockImplementationOnce(async () => {
      rest.indexed.length = 0;
      void change();
      await expect.poll(() => rest.indexed).toEqual([patientId]);
      return [];
    });
    await patientInfo.buildByPatientCode(code, doctor, true);
    // Also after the change of code this asks for the old one, as `code` was not reassigned: a
    // build that began earlier must not leave information there for the next patient who gets it.
    expect(await infos()).toEqual({});
    reads.mockRestore();
  });

  it("is made after the next start when the process ended before", async () => {
    const { patientInfo } = rest.models;
    const folder = rest.app.olvaPath("queuedb", "patient-info");
    // Works off the requests of earlier tests, so that the one note expected below can only be
    // that of this patient.
    await patientInfo.finishRebuilds();
    patientInfo.debouncedRebuildInfo(patientId, null);
    await expect.poll(() => readdir(folder)).toHaveLength(1);
    const [note] = await readdir(folder);
    // The copy stands for a note left by a process that ended, the empty file for one whose
    // writing was interrupted.
    await copyFile(join(folder, note!), join(folder, "former.json"));
    await writeFile(join(folder, "cut-off.json"), "");
    await patientInfo.finishRebuilds();
    // The queue removes its own note when the rebuild is done but leaves the two others, which are
    // taken up only at a start.
    expect((await readdir(folder)).sort()).toEqual(["cut-off.json", "former.json"]);

    await store(record({}, dated("kp", "2026-01-05")));
    // Stands in for the next start. The capitation was stored without a request, so the flag can
    // appear only through the copied note; the unreadable note has to disappear as well.
    rest.app.emit("started");
    await expect.poll(async () => (await infos())[doctor]?.kapitovany).toBe(true);
    await expect.poll(() => readdir(folder)).toEqual([]);
  });

  it("is made once more for the claims when it failed", async () => {
    const { patientInfo, patient } = rest.models;
    await patientInfo.finishRebuilds();
    await store(record({}, dated("kp", "2026-01-05")));
    // Only the first read fails. `collectInfosForAll` finishes the queue before it collects, so
    // the failed rebuild must have been repeated by the time it answers, and its note must be
    // gone.
    const reads = vi.spyOn(patient, "findById").mockRejectedValueOnce(new Error("disk full"));
    patientInfo.debouncedRebuildInfo(patientId, null);
    expect((await patientInfo.collectInfosForAll()).get(code)?.[doctor]?.kapitovany).toBe(true);
    expect(await readdir(rest.app.olvaPath("queuedb", "patient-info"))).toEqual([]);
    reads.mockRestore();
  });

  it("tells every doctor when a capitation changes", async () => {
    await own.post(`/patients/${patientId}/hrs`, record({}, dated("kp", "2026-01-05")));
    // All three waits are set up before the first is awaited, so they take three successive
    // frames. The comparison goes by identity, since the order is of no interest.
    const told = [1, 2, 3].map(async () => (await own.next("PATIENT_INFO_CHANGED")).payload);
    const flags = (await Promise.all(told)).map(({ identity, data }) => [identity, data.kapitovany]);
    expect(Object.fromEntries(flags)).toEqual({
      [doctor]: true,
      [colleague]: undefined,
      [specialist]: undefined,
    });
  });
});

describe("what the records say", () => {
  it("the newest record, unread results and visits of this month", async () => {
    const now = new Date();
    // The 15th exists in every month and is far enough from both ends that no time zone moves it
    // into another month. In January, month -1 becomes December of the year before.
    const lastMonth = new Date(now.getFullYear(), now.getMonth() - 1, 15).toISOString();
    const unread = section("b-lv", {}, { priority: 20 });
    const { [doctor]: info } = await build(
      record({ time: now.toISOString() }),
      record({ time: now.toISOString(), type: "check" }),
      record({ time: lastMonth }, unread),
      record({ time: "2020-01-01T10:00:00.000Z" }, unread),
    );
    // Both older records have unread results and the newer one gives `lastLab`. Neither counts in
    // `lmVisits`, which holds just the two visits of the current month.
    expect(info).toMatchObject({
      lastHr: now.toISOString(),
      lastLab: lastMonth,
      lmVisits: { examination: 1, check: 1 },
    });
  });

  it("one log of all doctors, and flags by the doctor's own newest entry", async () => {
    // One day serves as the time of the record, at 10:00, and as the date of the entry, at
    // midnight; the log keeps them apart as `dHr` and `d`.
    const entry = (day: string, ownerId: string, s: string, extra: Partial<Hr> = {}) =>
      record({ ownerId, time: `${day}T10:00:00.000Z`, ...extra }, dated(s, day));
    const all = await build(
      entry("2026-03-01", doctor, "kp", { billTo: "24" }),
      entry("2025-01-01", doctor, "xkp"),
      entry("2026-04-01", colleague, "kp"),
      entry("2026-05-01", colleague, "xkp"),
    );
    // The entries were stored out of order, so the log has to sort them by date. It holds those of
    // the colleague too.
    expect(all[doctor]?.kapLog?.map(({ d, s, ownerId }) => [d.slice(0, 10), s, ownerId])).toEqual([
      ["2025-01-01", "xkp", doctor],
      ["2026-03-01", "kp", doctor],
      ["2026-04-01", "kp", colleague],
      ["2026-05-01", "xkp", colleague],
    ]);
    expect(all[doctor]?.kapLog?.[1]).toMatchObject({ zp: "24", dHr: "2026-03-01T10:00:00.000Z" });
    // The doctor's own newest entry is the `kp` of March, so the later `xkp` of the colleague does
    // not end his flag. The colleague's own newest is that `xkp`, so he has none.
    expect(all[doctor]).toMatchObject({ kapitovany: true });
    expect(all[doctor]).not.toHaveProperty("tdLog");
    expect(all[colleague]).not.toHaveProperty("kapitovany");
    expect(all[specialist]).not.toHaveProperty("kapLog");
    const { body } = await own.get(`/patients/checkKapitovany?patientCode=${code}`);
    expect(body).toEqual({ identity: doctor });
  });

  it("nothing about cancelled visits, and older findings are made anew", async () => {
    const time = "2026-05-01T10:00:00.000Z";
    const wrong = record({ time, state: 2, ownerId: specialist }, dated("kp", "2026-05-01"), td("E11."));
    const all = await build(wrong);
    // An empty log differs from a missing one: `kapLog: []` says that the records were searched
    // and nothing was found, while a doctor to whom a log does not apply lacks the property.
    expect(all[doctor]).toMatchObject({ kapLog: [], lmVisits: {} });
    expect(all[doctor]).not.toHaveProperty("lastHr");
    expect(all[specialist]).toMatchObject({ tdLog: [] });

    const { patientInfo } = rest.models;
    const old: PatientInfo = {
      kapitovany: true,
      kapLog: [{ d: time, s: "kp", ownerId: doctor }],
      print: { a: {} },
    };
    // The merge function ignores its argument and returns `old`, which puts findings in the store
    // that no valid record supports.
    await patientInfo.doUpsertInfoPerIdentity(doctor, code, () => old);
    const item: PatientItem = { id: patientId, data: { _id: patientId, code } };
    patientInfo.batchAddPatientInfo([item], await patientInfo.collectInfosForAll());
    // Adding to a batch shows the stored information as it is and only marks it with `_infoStatus:
    // false`. Reading the patient below builds it anew: the false capitation goes, while `print`,
    // which does not come from records, stays.
    expect(item).toMatchObject({ _infoStatus: false, _info: { [doctor]: old } });
    const seen = (await own.get(`/patients/${patientId}`)).body["@my"];
    expect(seen).toMatchObject({ kapLog: [], print: { a: {} } });
    expect(seen).not.toHaveProperty("kapitovany");
  });

  it("dispensarised diagnoses, for a specialist", async () => {
    const diagnosis = td("I10.", { from: ["5.1.2026", { propValue: "2026-01-05T00:00:00.000Z" }] });
    const all = await build(record({ ownerId: specialist, billTo: "25" }, diagnosis));
    // The date of the entry is the `from` of the diagnosis, taken from its `propValue` and not
    // from the shown text "5.1.2026".
    expect(all[specialist]).toMatchObject({
      disp: true,
      tdLog: [
        {
          d: "2026-01-05T00:00:00.000Z",
          s: "td",
          section: { id: "I10.", from: "2026-01-05T00:00:00.000Z" },
          hr: { _id: expect.any(String), billTo: "25", code },
        },
      ],
    });
    expect(all[doctor]).not.toHaveProperty("tdLog");
  });

  it("each diagnosis of a visit that is followed or no longer, and one capitation", async () => {
    const found = td("I10.", { from: ["5.1.2026", { propValue: "2026-01-05T00:00:00.000Z" }] });
    const ended = section("xtd", { id: ["[J45.] Astma", { id: "J45." }] });
    const time = "2026-03-01T10:00:00.000Z";
    // The `td` of E11. has no `from`, so its entry takes the time of the record, as does the ended
    // J45.
    const all = await build(
      record({ ownerId: specialist, time }, found, td("E11."), ended, dated("xkp", "2026-03-01")),
      record({ time }, dated("xkp", "2026-03-01"), dated("kp", "2026-03-01"), dated("kp", "2026-03-01")),
    );
    // What begins comes last, also when it was found earlier: he is still followed.
    expect(all[specialist]?.tdLog?.map(({ s, d, section }) => [s, section["id"], d])).toEqual([
      ["xtd", "J45.", time],
      ["td", "I10.", "2026-01-05T00:00:00.000Z"],
      ["td", "E11.", time],
    ]);
    expect(all[specialist]?.disp).toBe(true);
    // Two equal `kp` of one day make one entry, so three sections give two. Both have the same
    // date, and sorting keeps the test independent of their order.
    expect(all[doctor]?.kapLog?.map(({ s }) => s).sort()).toEqual(["kp", "xkp"]);
  });

  it("coming and recent appointments, whatever the offset of their times", async () => {
    // Setting the hour after adding the days keeps 14:30 local time also across a change to or
    // from summer time; the text checked below shows local time.
    const at = (days: number) => {
      const date = new Date(Date.now() + days * 86_400_000);
      date.setHours(14, 30, 0, 0);
      return date;
    };
    // The start is written with `+00:00` instead of `Z`: the same moment, but a different string,
    // so comparing or sorting the raw text would go wrong. The end lies 900 000 ms later, which is
    // the "15m" in the text.
    const add = (days: number, extra: object = {}) =>
      rest.models.appointment.create({
        title: "<b>Novák</b><script>x</script>",
        type: "K",
        start: at(days).toISOString().replace("Z", "+00:00"),
        end: new Date(at(days).getTime() + 900_000).toISOString(),
        ref: { patientId, hrId: "h1", objId: "o1" },
        ...extra,
      });
    await add(40, { description: "nalačno <img src=x onerror=alert(1)>" });
    await add(2);
    await add(-29);
    await add(-31);
    await add(3, { display: 0 });
    const { [doctor]: info } = await build();
    // Of five appointments three remain, sorted by time: the one 31 days ago is too old, and the
    // one with `display: 0` is left out.
    expect(info?.appos?.map(({ d }) => d)).toEqual([-29, 2, 40].map((days) => at(days).toISOString()));
    const [past, next, last] = info?.appos ?? [];
    expect(past?.data.priority).toBe(0);
    expect(next).toMatchObject({
      t: at(2).toISOString(),
      title: "Kontrola",
      data: { tag: "event:OBJ", hrId: "h1", sectionId: "o1", priority: 10 },
    });
    // Titles and descriptions may hold markup. The script is dropped with its content and the bold
    // text stays; in the description below the image stays but loses its `onerror`.
    expect(next?.html).toMatch(/^\d\d\.\d\d\.\d{4} 14:30 Kontrola, 15m<br\/><b>Novák<\/b>$/);
    expect(last?.html).toContain("Kontrola - nalačno <img");
    expect(last?.html).not.toContain("onerror");
    expect(actualizeInfo(info!)["nextAppo"]).toBe(at(2).toISOString());
    const afterAll = new Date(at(50));
    // Fifty days on, all appointments have passed. The answer is then an explicit null and not a
    // missing property.
    expect(actualizeInfo(info!, ["nextAppo"], afterAll)).toEqual({ nextAppo: null });
  });
});

describe("read, merge, write", () => {
  it("builds what is missing at the first look, for everybody", async () => {
    await store(record({ time: "2026-01-15T10:00:00.000Z" }));
    const { body } = await own.get(`/patients/${patientId}`);
    expect(body["@my"]).toMatchObject({ lastHr: "2026-01-15T10:00:00.000Z" });
    // Only the doctor looked, yet the documents of all three exist, because `getMergedInfo` builds
    // for everybody when it finds nothing usable.
    expect(Object.keys(await infos()).sort()).toEqual([doctor, colleague, specialist].sort());
    expect((await own.get("/patientInfos/byCode?patientCode=unknown")).body).toEqual({});
  });

  it("keeps what windows write at the same time, also while it is rebuilt", async () => {
    const { patientInfo } = rest.models;
    const query = (data: object) => new URLSearchParams({ patientCode: code, data: JSON.stringify(data) });
    const print = { print: { "zaznam-vysetrenia": { posTop: 10 } } };
    // Five writes to one document at once. Each has to read inside its own turn; one that had read
    // earlier would write back a state without the print settings or the line of another.
    await Promise.all([
      own.put(`/patientInfos/byCode?${query(print)}`),
      own.put("/patientInfos/byCode", { patientCode: code, data: { print: { other: { posTop: 1 } } } }),
      build(record({ time: "2026-01-15T10:00:00.000Z" })),
      storeDerived(patientInfo, [{ identity: doctor, patientCode: code, derived: { lmVisits: {} } }]),
      own.put("/patientInfos/byCode", { patientCode: code, data: { line: "posledný riadok" } }),
    ]);
    expect((await infos())[doctor]).toMatchObject({
      line: "posledný riadok",
      print: { ...print.print, other: { posTop: 1 } },
    });
  });

  it("writes and tells nothing when nothing changed", async () => {
    await build();
    own.frames.length = 0;
    const body = { patientCode: code, data: { line: "x" } };
    await own.put("/patientInfos/byCode", body);
    await own.put("/patientInfos/byCode", body);
    await own.settled();
    expect(changes().map(({ payload }) => payload.data.line)).toEqual(["x"]);
    const { patientInfo } = rest.models;
    // The copy is a new object with the same content, so `wasModified` must compare content and
    // not references.
    const same = await patientInfo.doUpsertInfoPerIdentity(doctor, code, (old) => ({ ...old }));
    expect(same.wasModified).toBe(false);
  });

  it("follows the patient to a new code, and goes when it is deleted", async () => {
    await own.put("/patientInfos/byCode", { patientCode: code, data: { line: "x" } });
    const old = code;
    // `infos` reads this variable, so from here on it asks for the new code; `old` is kept to show
    // that nothing remains there.
    code = `${old}-NEW`;
    await own.patch("/patients", { id: patientId, code });
    expect((await infos())[doctor]).toMatchObject({ line: "x" });
    expect(await rest.models.patientInfo.find({ where: { patientCode: old } })).toEqual([]);
    await own.delete(`/patientInfos/byCode?patientCode=${code}`);
    expect(await infos()).toEqual({});
  });

  it.each([
    ["this month", new Date(2026, 4, 1).toISOString(), 3],
    ["last month", new Date(2026, 3, 30, 23).toISOString(), 0],
  ])("counts the visits of %s", (_what, lastHr, lmVisits) => {
    // Months count from zero, so the present is 20 May 2026. A last record of 1 May keeps the sum
    // 2 + 1 = 3; one of 30 April, 23:00 local time, makes the stored counts outdated and gives 0.
    const info = { lastHr, lmVisits: { examination: 2, check: 1 } };
    expect(actualizeInfo(info, ["lmVisits"], new Date(2026, 4, 20))).toEqual({ lmVisits });
  });
});

describe("all patients", () => {
  it("are built for the account admin alone; what windows keep stays, what is outdated goes", async () => {
    expect((await own.post("/patientInfos/build-all", { wait: true })).status).toBe(403);
    const { patientInfo } = rest.models;
    const time = "2026-02-02T10:00:00.000Z";
    await store(record({ time }, dated("kp", "2026-02-02")));
    // No stored record has unread results, so `lastLab` is a leftover that the full build must
    // remove, while `line` was typed in a window and must survive.
    await patientInfo.doUpsertInfoPerIdentity(doctor, code, () => ({ line: "x", lastLab: time }));

    const token = rest.headers["authorization"]!;
    await rest.loginAs("admin");
    const { status } = await own.post("/patientInfos/build-all", { wait: true, speakToUi: true });
    // The login as admin replaced the shared header. It is put back before the first check, so
    // that a failing one does not leave later tests with the rights of an admin.
    rest.headers["authorization"] = token;
    expect(status).toBe(204);
    const all = await infos();
    expect(all[doctor]).toMatchObject({ line: "x", lastHr: time, kapitovany: true, appos: [] });
    expect(all[doctor]).not.toHaveProperty("lastLab");
    expect(all[colleague]?.kapLog).toHaveLength(1);
    await own.settled();
    const texts = own.frames.filter(({ type }) => type === "MESSAGE").map(({ payload }) => payload);
    expect(texts.at(0)).toEqual({
      id: "buildPatientInfo",
      text: "Obnovujem info na pacientoch...",
      severity: 0,
    });
    expect(texts.at(-1)).toMatchObject({
      text: expect.stringMatching(/^Obnovujem info: \d+ .*Hotovo \(/),
      severity: 1,
    });
  });

  it("a record saved during the run is not forgotten", async () => {
    const { patientInfo, patient, hr } = rest.models;
    const time = "2031-01-01T10:00:00.000Z";
    const { streamAllPatientIds } = patient;
    // By then the records have been read.
    vi.spyOn(patient, "streamAllPatientIds").mockImplementationOnce((...args) => {
      // Not awaited, so that the save runs alongside the full build. Its request must outlive the
      // run, which is why the result is polled for afterwards, and with a colleague.
      void hr.create(record({ time }), { identity: doctor });
      return streamAllPatientIds(...args);
    });
    await patientInfo.buildAllOverwrite(false);
    await expect.poll(async () => (await infos())[colleague]?.lastHr).toBe(time);
  });

  it("are written in slices, and added only with configured identities", async () => {
    const { patientInfo } = rest.models;
    // One more than 2000: with any slice size that divides 2000, the last slice holds a single
    // document, which must not get lost.
    const documents = Array.from({ length: 2001 }, (_, i) => ({
      identity: "X@Y",
      patientCode: `BULK${i}`,
      derived: { lmVisits: {} },
    }));
    await storeDerived(patientInfo, documents);
    const stored = await patientInfo.collectInfosForAll("X@Y");
    expect(stored.size).toBe(2001);
    const item: PatientItem = { id: "x", data: { _id: "x", code: "BULK7" } };
    patientInfo.batchAddPatientInfo([item], stored);
    // Information is stored under BULK7, but its identity belongs to no configured doctor, so the
    // patient gets an empty `_info`.
    expect(item).toMatchObject({ _info: {}, _infoStatus: false });
    expect(configuredDoctors(rest.app).map(({ identity }) => identity)).not.toContain("X@Y");
  });

  it("are capitated by whom the last entry up to the month names", async () => {
    const log = [
      { d: "2026-01-10T00:00:00.000Z", s: "kp", ownerId: doctor, zp: "24" },
      { d: "2026-03-10T00:00:00.000Z", s: "kp", ownerId: colleague, zp: "25" },
      { d: "2026-05-10T00:00:00.000Z", s: "xkp", ownerId: colleague, zp: "25" },
    ];
    const { patientInfo } = rest.models;
    // Both doctors hold the same log, as after a real build, and the month alone decides which
    // entry is the last that counts.
    const holder = (month: string) => {
      const item: PatientItem = {
        id: "x",
        _info: { [doctor]: { kapLog: log }, [colleague]: { kapLog: log } },
      };
      patientInfo.batchGetKapitovany([item], month);
      return item._kap;
    };
    // Before the first entry nobody is named. In 2026/02 the entry of January holds, in 2026/03
    // that of 10 March counts already in its own month. In 2026/05 the last entry is an `xkp`, and
    // the doctor's `kp` of January does not come back.
    expect(holder("2025/12")).toEqual({ log });
    expect(holder("2026/02")).toEqual({ log, lekar: doctor, d: log[0]!.d, zp: "24" });
    expect(holder("2026/03")).toEqual({ log, lekar: colleague, d: log[1]!.d, zp: "25" });
    expect(holder("2026/05")).toEqual({ log });
  });

  it("are counted with their records", () => {
    const { batchReduceIntoStats } = rest.models.patientInfo;
    const visits = (id: string, size: number): PatientItem => ({
      id,
      hrs: Array.from({ length: size }, () => ({ time: "2026-01-15T10:00:00.000Z" })),
    });
    const total = [visits("a", 3), visits("b", 81), { id: "c" }].reduce(batchReduceIntoStats, {});
    expect(total).toEqual({
      "@patient-count": 3,
      byMonth: { "2026/01": { "@sum-hr-count": 84, "@sum-patient-count": 2 } },
      " ALL": { "@sum-patient-count": 2, "@hr-count-sum": 84, "@hr-count-max": 81, "@hr-count-mean": 42 },
      "hrs per patient": {
        ">   10": { "@sum-hr-count": 1 },
        ">   90": { "@sum-hr-count": 1, "@patient-list": ["b"] },
      },
    });
  });
});
