/*
 * Drives the saving, closing, cancelling and altering of hr records through a running REST app,
 * with two working windows as clients and a fake insurer that answers. One app and one patient
 * serve all tests, so records of earlier tests can still be there, while windows and insurer are
 * new for each test. A test usually stores an open record, saves it from a window and then
 * compares what is stored, which frames the windows got and what the insurer was told. Frames and
 * messages may come after the HTTP answer, so they are awaited or polled.
 */
import { setTimeout as wait } from "node:timers/promises";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import type { PzsConfig } from "../../../lib/practice/types.ts";
import type { Hr, SectionEntry } from "../../../shared/types/record.ts";
import { content, r, hr as record, section, vd } from "../../../test/builders.ts";
import { type FakeInsurer, startFakeInsurer } from "../../../test/fake-insurer.ts";
import { startRestApp, type TestRestApp } from "../../../test/rest-app.ts";
import { startWindows, type WorkingWindow } from "../../../test/windows.ts";
import { deleteLog } from "../delete-log/model.ts";
import { hrReporting } from "../hr-reporting/model.ts";
import { patient } from "../patient/model.ts";
import { hr as definition } from "./model.ts";

const doctor = "A11111020@P22222333444";
const colleague = "B55555008@P22222333444";
/** For him, the account only receives patients. */
const neighbour = "D77777004@P22222333444";
const pzsConfig = { [doctor]: { name: "MUDr. Eva Prvá" }, [colleague]: {} } as unknown as PzsConfig;

let rest: TestRestApp;
let windows: Awaited<ReturnType<typeof startWindows>>;
let insurer: FakeInsurer;
/** Where the doctor works, and a colleague at another desk. */
let own: WorkingWindow;
let other: WorkingWindow;
const rebuilds = vi.fn();

beforeAll(async () => {
  rest = await startRestApp({
    models: [patient, definition, hrReporting, deleteLog],
    withAccounts: true,
    settings: {
      pzsConfig,
      pzsAccount: {
        lekar: {
          [doctor]: { roles: ["lekar"] },
          [colleague]: { roles: ["lekar"] },
          [neighbour]: { roles: ["recepcia"] },
        },
      },
      importMode: true,
    },
  });
  Object.assign(rest.models, { patientInfo: { debouncedRebuildInfo: rebuilds } });
  await rest.loginAs("lekar");
  windows = await startWindows(rest);
  await rest.models.patient.create({ id: "p1", code: "7602161237", lastName: "Novák" });
});
afterAll(async () => {
  await windows.close();
  await rest.close();
});
beforeEach(async () => {
  insurer = startFakeInsurer(rest.app);
  [own, other] = [await windows.open(doctor), await windows.open(colleague)];
  rebuilds.mockClear();
});
// dbgState belongs to the shared app: left on, it would add logClose entries in later tests. The
// insurer closed here is the one the variable holds by then, so a test that swaps it closes the
// first one itself.
afterEach(async () => {
  rest.app.set("dbgState", null);
  insurer.close();
  await Promise.all([own.close(), other.close()]);
});

/** Stores an open record with its two prescriptions and gives it as the window holds it. */
async function openRecord(extra: Partial<Hr> = {}): Promise<Hr & { id: string }> {
  // The builder's id is dropped so that the record gets its own. Sections are numbered in the
  // order given: vd is s0, Paralen s1 and Ibalgin s2, which is why the default answers show up as
  // Bs1 and Bs2.
  const { id: _id, ...draft } = record(vd("I10"), r("Paralen"), r("Ibalgin"));
  const { status, body } = await own.post("/patients/p1/hrs", { ...draft, ...extra });
  expect(status).toBe(200);
  return body;
}
/**
 * Sends the record as the caller holds it, plus the changes. After a close that object is out of
 * date, with the old state and no barcodes, and so plays a window that has heard nothing.
 */
const put = (from: WorkingWindow, hr: Hr, changes: Partial<Hr> = {}) =>
  from.put(`/patients/p1/hrs/${hr.id}`, { ...hr, ...changes });
const stored = async (hr: Hr): Promise<Hr> => (await own.get(`/hrs/${hr.id}`)).body;
/**
 * Gives one value per section in their order, and undefined where a section lacks the field.
 */
const field = (hr: Hr, name: string, code = "r") => hr.data?.[code]?.map(({ value }) => value[name]?.value);
const closes = () => insurer.told.filter(({ msg }) => msg === "DATA_SESSION_CLOSE");
/**
 * The pause matters most where few or no messages are expected: a poll for an empty list would
 * otherwise pass on its first look, before a late message could spoil it.
 */
const told = async () => {
  // A job may still be on its way to the plugin.
  await wait(30);
  return insurer.told.map(({ msg }) => msg);
};

describe("closing a record", () => {
  it("stores what the insurer answers and tells every window", async () => {
    insurer.answer = (_code, id) => ({ status: 1, barcode: `B-${id}`, note_zp: "schválené" });
    const hr = await openRecord();
    // silent comes back as wasSilent in the announcement, but neither mark may reach the storage:
    // dropMarks removes both before saving.
    const answer = await put(own, hr, { state: 1, silent: 1, grantSave: 1 });
    expect(answer).toMatchObject({ status: 200, body: { state: 1 } });

    const saved = await stored(hr);
    expect(saved.state).toBe(1);
    expect(field(saved, "barcode")).toEqual(["B-s1", "B-s2"]);
    expect(field(saved, "status")).toEqual([1, 1]);
    expect(field(saved, "note_zp")).toEqual(["schválené", "schválené"]);
    expect(saved).not.toHaveProperty("silent");
    expect(saved).not.toHaveProperty("grantSave");

    const { payload } = await own.next("SAGA_SESSION_CLOSED");
    expect(payload).toMatchObject({
      wasSilent: true,
      emitterIdentity: doctor,
      emitterSparkId: own.spark,
      dataForAfterSave: { _msg: "DATA_SESSION_CLOSE", patientStoreKey: hr.id, wasSilent: true },
    });
    expect(payload.dataForAfterSave.session).toEqual(saved);
    expect(payload.dataForAfterSave).not.toHaveProperty("error");
    expect((await other.next("SAGA_SESSION_CLOSED")).payload).toEqual(payload);
    await expect.poll(told).toEqual(["DATA_SESSION_CLOSE", "DATA_SESSION_CLOSE_SUCCESS"]);
    expect(own.frames.map(({ type }) => type)).not.toContain("SAGA_SESSION_R_WARNING");
  });

  it("writes the answers into the stored sections when only the state was sent", async () => {
    const hr = await openRecord();
    // The patch carries no sections, so the answers have to find their place in those that the
    // storage holds.
    await own.patch("/hrs", { id: hr.id, state: 1 });
    expect(field(await stored(hr), "barcode")).toEqual(["Bs1", "Bs2"]);
  });

  it.each([
    ["its own doctor, when whoever closes it works for him", colleague, colleague],
    ["its own doctor, when his receptionist closes it", neighbour, neighbour],
    ["whoever closes it, when its doctor is none of his", "C66666001@P22222333444", doctor],
  ])("has its prescriptions registered by %s", async (_what, ownerId, signatory) => {
    // Wraps the sender in place, so messages still reach the fake insurer while their identity is
    // recorded. The close and its success both go out under the signatory, although the
    // announcement names the closing doctor as emitter.
    const send = vi.fn(rest.app.get("msgToHx"));
    rest.app.set("msgToHx", send);
    const hr = await openRecord({ ownerId });
    await put(own, hr, { state: 1 });
    expect((await own.next("SAGA_SESSION_CLOSED")).payload.emitterIdentity).toBe(doctor);
    await expect.poll(told).toEqual(["DATA_SESSION_CLOSE", "DATA_SESSION_CLOSE_SUCCESS"]);
    expect(send.mock.calls.map(([message]) => message.identity)).toEqual([signatory, signatory]);
    expect(field(await stored(hr), "barcode")).toEqual(["Bs1", "Bs2"]);
  });

  // Status -1 keeps a record open unless the save is forced, and status 2 lets it close. In the
  // last row s1 is refused and s2 unreachable, and the record still closes with state 1, whereas
  // s1 refused beside an accepted s2 leaves it at 0.
  const refused = { status: -1, note_zp: "zlá diagnóza" };
  const unreachable = { status: 2 };
  // After the name come the insurer's answer, extra fields of the save, the state expected in the
  // end and the timing in milliseconds. Rows without timing get a patience of 10000; in the late
  // row the answer takes 400 while patience ends at 300.
  it.each<[string, FakeInsurer["answer"], Partial<Hr>, number, { patience: number; delay?: number }?]>([
    ["is refused when one prescription is", (_c, id) => (id === "s1" ? refused : { status: 1 }), {}, 0],
    ["is refused when the insurer's service fails", () => new Error("spadla"), {}, 0],
    ["is refused when the insurer does not answer", () => "never", {}, 0, { patience: 300 }],
    [
      "is refused when the answer comes too late",
      () => ({ status: 1, barcode: "B" }),
      {},
      0,
      { patience: 300, delay: 400 },
    ],
    ["goes through when it is forced", () => refused, { force: true }, 1],
    [
      "goes through when the insurer can't be reached",
      (_c, id) => (id === "s1" ? refused : unreachable),
      {},
      1,
    ],
  ])("%s", async (_what, answer, extra, state, { patience, delay = 0 } = { patience: 10_000 }) => {
    insurer.close();
    insurer = startFakeInsurer(rest.app, patience);
    Object.assign(insurer, { answer, delay });
    const hr = await openRecord();
    // A refusal is no HTTP error: it shows only in the state and in the error mark of the
    // announcement.
    expect((await put(own, hr, { state: 1, ...extra })).status).toBe(200);
    const { payload } = await own.next("SAGA_SESSION_CLOSED");
    expect(payload.dataForAfterSave.error).toBe(state === 0 ? true : undefined);
    expect(payload.dataForAfterSave.session).toMatchObject({ id: hr.id, patientId: "p1", state });
    // Waiting for the delay once more lets a late answer arrive, so the comparison that follows
    // proves that it no longer changes the record.
    await wait(delay);
    // Also for a window that went away before the answer came.
    expect(await stored(hr)).toEqual(payload.dataForAfterSave.session);
    const heard = state ? ["DATA_SESSION_CLOSE", "DATA_SESSION_CLOSE_SUCCESS"] : ["DATA_SESSION_CLOSE"];
    await expect.poll(told).toEqual(heard);
  });

  it("asks the closing window alone to print what has no barcode", async () => {
    insurer.answer = (_code, id) => (id === "s1" ? { status: 1, barcode: "B" } : { status: 2 });
    await put(own, await openRecord(), { state: 1 });
    expect((await own.next("SAGA_SESSION_R_WARNING")).payload).toEqual({ patientId: "p1" });
    await other.next("SAGA_SESSION_CLOSED");
    await other.settled();
    expect(other.frames.map(({ type }) => type)).not.toContain("SAGA_SESSION_R_WARNING");
  });

  it("closes when no plugin is waited for, and passes over answers about sections that are gone", async () => {
    insurer.answer = () => ({ status: 1, barcode: "B" });
    // Answers for s99, which the record doesn't have, and with a null, a text and an object in
    // place of a list. None of this may stop the close or change a section. The callback is
    // checked because a message may come without one.
    rest.app.set("msgToHx", async (_message, _info, callback) => {
      const result = { sectionCode: "r", sectionId: "s99", result: { status: 1, barcode: "B" } };
      const others = [
        { error: false, data: [null, "x"] },
        { error: false, data: { ok: true } },
      ];
      if (callback) callback([...others, { error: false, data: [result] }]);
    });
    const first = await openRecord();
    await put(own, first, { state: 1 });
    expect(await stored(first)).toMatchObject({ state: 1, data: first.data });

    // A plain false in place of the answers still closes the record, unlike the rejected promise
    // in the next test, which leaves it open.
    rest.app.set("msgToHx", async (_message, _info, callback) => {
      if (callback) callback(false);
    });
    const second = await openRecord();
    await put(own, second, { state: 1 });
    expect((await stored(second)).state).toBe(1);
  });

  it("keeps the record open when the plugins can't be asked", async () => {
    rest.app.set("msgToHx", () => Promise.reject(new Error("queue is full")));
    const hr = await openRecord();
    await put(own, hr, { state: 1 });
    expect((await own.next("SAGA_SESSION_CLOSED")).payload.dataForAfterSave.error).toBe(true);
    expect((await stored(hr)).state).toBe(0);
  });

  describe("whose answers the storage refuses", () => {
    // Makes the next saves fail before they are stored, after which the real hook runs again. Call
    // it after openRecord, whose own save would otherwise use up the first failure.
    const failTimes = (times: number) => {
      const save = vi.spyOn(definition.hooks!, "beforeSave");
      for (let i = 0; i < times; i++) save.mockRejectedValueOnce(new Error("disk full"));
    };
    afterEach(() => vi.restoreAllMocks());

    it("is tried again without a word to the insurer", async () => {
      const hr = await openRecord();
      // Two failures stay within the attempts of one request: the caller sees 200 and the insurer
      // was asked once. Four failures, as in the next test, end in 500.
      failTimes(2);
      expect((await put(own, hr, { state: 1 })).status).toBe(200);
      expect(field(await stored(hr), "barcode")).toEqual(["Bs1", "Bs2"]);
      await expect.poll(told).toEqual(["DATA_SESSION_CLOSE", "DATA_SESSION_CLOSE_SUCCESS"]);
    });

    it("sends only what was rewritten when the doctor closes again", async () => {
      const [same, changed] = [await openRecord(), await openRecord()];
      for (const hr of [same, changed]) {
        failTimes(4);
        expect((await put(own, hr, { state: 1 })).status).toBe(500);
        expect((await stored(hr)).state).toBe(0);
      }
      expect(closes()).toHaveLength(2);

      // The insurer answered before the storage failed, and those answers were kept. The unchanged
      // record therefore closes with its barcodes while the count of requests stays at 2.
      await put(own, same, { state: 1 });
      expect(closes()).toHaveLength(2);
      expect(field(await stored(same), "barcode")).toEqual(["Bs1", "Bs2"]);

      // Only s2 is rewritten, so the third request carries s1 with the barcode that it already got
      // and s2 without one.
      changed.data!.r[1].value.id.value = "[99999] Aspirin";
      await put(own, changed, { state: 1 });
      expect(closes()).toHaveLength(3);
      expect(field(closes()[2]!.session, "barcode")).toEqual(["Bs1", undefined]);
    });
  });

  it("keeps barcodes when a window saves the prescriptions as it knew them before", async () => {
    const rewritten = async () => {
      const hr = await openRecord();
      await put(own, hr, { state: 1 });
      // hr dates from before the close, so neither section carries an answer. s1 stays Paralen and
      // changes only in r's second argument, while s2 becomes Aspirin: Bs1 must be kept, and Bs2
      // must not pass to another medicine.
      const [first, second] = hr.data!.r;
      const corrected = { ...first!, value: r("Paralen", "3-3-3").fields };
      const data = { ...hr.data, r: [corrected, { ...second!, value: r("Aspirin").fields }] };
      await put(other, hr, { state: 1, data: data as unknown as Hr["data"] });
      return stored(hr);
    };
    expect(field(await rewritten(), "barcode")).toEqual(["Bs1", undefined]);
    // What waits for the insurer goes to him as it stands there then.
    insurer.answer = () => ({ status: 2 });
    expect(field(await rewritten(), "status")).toEqual([2, 2]);
  });

  it("keeps a log while closing is being examined", async () => {
    rest.app.set("dbgState", "true");
    const hr = await openRecord();
    await put(own, hr, { state: 1 });
    const [entry] = (await stored(hr))["logClose"] as object[];
    expect(entry).toMatchObject({ uiId: own.spark, ci: doctor, dataAtClose: { vd: [{ id: "s0" }] } });
    // This put replaces the whole record, and hr has no logClose. keepSafetyCopy carries the log
    // over from the stored record, and as the state was 1 already, no second entry joins it.
    await own.put(`/hrs/${hr.id}`, { ...hr, state: 1 });
    expect((await stored(hr))["logClose"]).toHaveLength(1);
  });
});

describe("while the insurer is being asked", () => {
  beforeEach(() => {
    // Long enough for the other saves to arrive on a busy machine.
    insurer.delay = 1000;
  });
  const meanwhile = async <T>(save: () => Promise<T>): Promise<T> => {
    // Read before the first await, so the message of a save started just before in the same
    // Promise.all isn't counted yet. The callback runs once one more message has come in, while
    // the insurer still holds back the answer.
    const { length } = insurer.told;
    await expect.poll(() => insurer.told.length, { interval: 5 }).toBeGreaterThan(length);
    return save();
  };

  it("a second save waits, sends nothing again and loses no barcode", async () => {
    const hr = await openRecord();
    const answers = await Promise.all([
      put(own, hr, { state: 1 }),
      meanwhile(() => put(own, hr, { state: 1, summary: "kontrola" })),
    ]);
    // The second save waits for the answers to the first instead of asking for its own. Its
    // summary is stored together with the barcodes, though the sections it sent have none.
    expect(answers.map(({ body }) => body.state)).toEqual([1, 1]);
    const saved = await stored(hr);
    expect(saved).toMatchObject({ state: 1, summary: "kontrola" });
    expect(field(saved, "barcode")).toEqual(["Bs1", "Bs2"]);
    // Called only for its pause, so that a repeated close would have arrived before the count.
    await told();
    expect(closes()).toHaveLength(1);
  });

  it("a second save shares a refusal, unless it is forced", async () => {
    insurer.answer = () => ({ status: -1 });
    const hr = await openRecord();
    await Promise.all([put(own, hr, { state: 1 }), meanwhile(() => put(own, hr, { state: 1 }))]);
    expect((await stored(hr)).state).toBe(0);
    expect(closes()).toHaveLength(1);

    // Also one that may only follow what its window has read.
    const next = await openRecord();
    // The header ties the save to the revision read before the close. It still gets 200 with the
    // shared refusal and state 0, not a conflict.
    const read = { headers: { "if-match": String((await stored(next))["_rev"]) } };
    const [, { status, body }] = await Promise.all([
      put(own, next, { state: 1 }),
      meanwhile(() => rest.put(`/patients/p1/hrs/${next.id}`, { ...next, state: 1 }, read)),
    ]);
    expect([status, body.state]).toEqual([200, 0]);
    expect(closes()).toHaveLength(2);

    // A forced save doesn't settle for the refusal under way: the plain save asks once and the
    // forced one again, which takes the count from 2 to 4 and closes the record.
    await Promise.all([put(own, hr, { state: 1 }), meanwhile(() => put(own, hr, { state: 1, force: true }))]);
    expect((await stored(hr)).state).toBe(1);
    expect(closes()).toHaveLength(4);
  });

  it("a save of a window that has not heard of a close or cancel undoes neither, during it or after", async () => {
    const hr = await openRecord({ u: "sestra", summary: "kontrola" });
    const late = { summary: "neskoro", data: content(r("Iné")) };
    // Each pair is the state that the late window still holds and the one being saved: 0 against a
    // close, then 1 against a cancel of the same record. With 0 the spread below adds nothing;
    // with 1 the late save brings grantSave, and even so it doesn't undo the cancel.
    for (const [held, state] of [
      [0, 1],
      [1, 2],
    ]) {
      const changes = { ...late, state: held!, ...(held && { grantSave: 1 }) };
      await Promise.all([
        put(own, hr, { state: state!, u: "doktor" }),
        meanwhile(() => put(other, hr, changes)),
      ]);
      const saved = await stored(hr);
      expect(saved).toMatchObject({ state, u: "doktor", summary: "kontrola" });
      // The same late save once more, now that nothing is under way: it is answered with the
      // stored record and changes nothing.
      expect((await put(other, hr, changes)).body).toEqual(saved);
      expect(await stored(hr)).toEqual(saved);
    }
    await expect
      .poll(told)
      .toEqual(["DATA_SESSION_CLOSE", "DATA_SESSION_CLOSE_SUCCESS", "DATA_SESSION_CANCEL"]);
  });

  it("an alteration is kept, and a cancel follows", async () => {
    const hr = await openRecord();
    const task = { hrId: hr.id, action: "sectionComment", sectionId: "s0", payload: { text: "overiť" } };
    // Both later saves wait for the same message, and 100 ms more put the cancel behind the
    // alteration. All three effects must meet in one record: the barcodes, the comment and state
    // 2.
    await Promise.all([
      put(own, hr, { state: 1 }),
      meanwhile(() => other.post("/hrs/alter", { bulkPayload: [task] })),
      meanwhile(() => wait(100).then(() => other.patch("/hrs", { id: hr.id, state: 2 }))),
    ]);
    const saved = await stored(hr);
    expect(saved.state).toBe(2);
    expect(saved.data?.vd[0].props.comment).toBe("overiť");
    expect(field(saved, "barcode")).toEqual(["Bs1", "Bs2"]);
  });
});

describe("other saves", () => {
  it("a cancel waits for the plugins and reaches every window", async () => {
    const hr = await openRecord({ state: 1 });
    await put(own, hr, { state: 2 });
    const { payload } = await other.next("SAGA_SESSION_CANCELED");
    expect(payload).toMatchObject({
      emitterIdentity: doctor,
      emitterSparkId: own.spark,
      dataForAfterSave: {
        _msg: "DATA_SESSION_CANCEL",
        patientStoreKey: hr.id,
        session: { id: hr.id, state: 2 },
      },
    });
    await expect.poll(told).toEqual(["DATA_SESSION_CANCEL"]);
  });

  it("ask and announce nothing when the state stays, opens or was there from the start", async () => {
    const hr = await openRecord({ state: 1 });
    await put(own, hr, { summary: "doplnené" });
    // This save brings grantSave and may open the record again, while the late window above sends
    // state 0 without it and changes nothing.
    expect((await put(own, hr, { state: 0, grantSave: 1 })).body.state).toBe(0);
    await expect.poll(told).toEqual([]);
    await own.settled();
    expect(own.frames).toEqual([]);
  });

  it("announce nothing while the hooks are off", async () => {
    const hr = await openRecord();
    rest.app.set("hoooked", false);
    try {
      await put(own, hr, { state: 1 });
    } finally {
      rest.app.set("hoooked", true);
    }
    await own.settled();
    expect(own.frames.filter(({ type }) => type.startsWith("SAGA"))).toEqual([]);
    // The one call comes from openRecord, which saved while the hooks were still on.
    expect(rebuilds).toHaveBeenCalledOnce();
  });

  it("keep the last content when the record comes back empty", async () => {
    const hr = await openRecord();
    // vd and r make two keys, more than the one that holdsContent asks to be exceeded, so this
    // save is also copied to bak_data. The empty record after it doesn't overwrite the copy, and
    // keepSafetyCopy carries it over.
    const fuller = content(vd("I10"), r("Paralen"), r("Ibalgin"), vd("E11"));
    await put(own, hr, { data: fuller });
    await own.put(`/hrs/${hr.id}`, { ...hr, data: {} });
    expect(await stored(hr)).toMatchObject({ data: {}, bak_data: fuller });
  });

  it("never change when the record was first stored, and no two records share that second", async () => {
    const sent = { ts: "2020-01-01T00:00:00.000Z" };
    const records = await Promise.all([openRecord(sent), openRecord(), openRecord()]);
    const hr = records[0]!;
    const seconds = records.map(({ ts }) => Math.floor(Date.parse(String(ts)) / 1000));
    // Three records stored at once get three different seconds. The year 2020 that one of them
    // sent is ignored, as the earliest must lie within 60 seconds of now.
    expect(new Set(seconds).size).toBe(3);
    expect(Math.abs(Math.min(...seconds) - Date.now() / 1000)).toBeLessThan(60);

    await put(own, hr, { ...sent, state: 1 });
    const [close] = closes();
    expect(close?.session.ts).toBe(hr.ts);
    // After the put with a foreign ts come a whole put without one, a patch and an alteration. The
    // value first stored has to outlast them all.
    await own.put(`/hrs/${hr.id}`, { ...hr, ts: undefined, grantSave: 1 });
    await own.patch(`/hrs/${hr.id}`, sent);
    await own.post("/hrs/alter", { bulkPayload: [{ hrId: hr.id, action: "test" }] });
    expect((await stored(hr)).ts).toBe(hr.ts);
  });

  it("need a time that can be read, and store it in UTC", async () => {
    const { body } = await own.post("/hrs", { ...record(), time: "kedysi" });
    expect(body.error.details.codes).toEqual({ time: ["presence"] });
    expect((await openRecord({ time: "2026-01-15T08:30:00+01:00" })).time).toBe("2026-01-15T07:30:00.000Z");
  });
});

describe("patient summaries after a stored change", () => {
  it("are queued with the identity that saved", async () => {
    const hr = await openRecord();
    const alteration = { hrId: hr.id, action: "test" };
    await own.post("/hrs/alter", { bulkPayload: [alteration], speakToUi: false });
    // Created through the model and not by a window's request, so no identity goes along.
    await rest.models.hr.create(record());
    expect(rebuilds.mock.calls).toEqual([
      ["p1", doctor],
      ["p1", doctor],
      ["p1", undefined],
    ]);
  });

  it("follow a deletion, which is logged once", async () => {
    const { id } = await openRecord();
    rebuilds.mockClear();
    await own.delete(`/patients/p1/hrs/${id}`);
    expect(rebuilds.mock.calls).toEqual([["p1", doctor]]);
    // Deleting the patient's whole list brings one more rebuild but no further log entry. The
    // check of the log also counts on no earlier test having deleted a record.
    await own.delete("/patients/p1/hrs");
    expect(rebuilds).toHaveBeenCalledTimes(2);
    expect(await rest.models.deleteLog.find()).toMatchObject([{ docId: id }]);
  });
});

describe("alterations", () => {
  const alter = (hrId: string, action: string, payload?: object | null, sectionId?: string | number) =>
    own.post("/hrs/alter", { bulkPayload: [{ hrId, action, payload, sectionId }] });
  const lab = (id: number, order: number, parent?: number) =>
    ({ id, order, props: { type: "lv", parent }, value: {} }) as SectionEntry;

  it("append sections behind the others, results below their own header", async () => {
    const old = { id: 12, order: 7, props: { type: "vd" }, value: {} } as SectionEntry;
    const hr = await openRecord({ data: { vd: [old] } as Hr["data"] });
    const { id: _id, ...unnumbered } = lab(0, 3);
    // New numbers continue behind id 12 and order 7. The heading 0 becomes id 13 with order 8;
    // results 1 and 2 become 14 and 15 with orders 9 and 10, and their parent 0 turns into 13. The
    // section without an id gets the next one, 16, and order 11. What stands under _ is not
    // stored.
    const data = { "b-lv": [lab(0, 0)], lv: [lab(2, 2, 0), lab(1, 1, 0), unnumbered], _: { test: 1 } };
    await alter(hr.id, "sectionsAppend", { data });
    const saved = (await stored(hr)).data;
    expect(saved).toEqual({
      vd: [old],
      "b-lv": [lab(13, 8)],
      lv: [lab(15, 10, 13), lab(14, 9, 13), lab(16, 11)],
    });
    expect((await other.next("PATIENT_HR_ALTERED")).payload).toMatchObject({
      patientId: "p1",
      patientCode: "7602161237",
      hr: { id: hr.id, data: saved },
    });
  });

  it("put a laboratory's report before the first one that was made later", async () => {
    const block = (id: number, order: number, dLab?: string) => ({
      "b-lv": [{ id, order, props: { type: "b-lv", ...(dLab && { dLab }) }, value: {} }] as SectionEntry[],
      lv: [lab(id + 1, order + 1, id)],
    });
    const note = { id: 20, order: 2, props: { type: "vd" }, value: {} } as SectionEntry;
    const hr = await openRecord({ data: { ...block(0, 0), vd: [note] } as unknown as Hr["data"] });
    // Each block takes two places, starting behind order 2. The first 12 gets 3 and 15 gets 5; 10
    // then takes 3 and moves them to 5 and 7; the second 12 goes behind its equal, to 7, and moves
    // 15 to 9. The block without dLab and the note stay where they are.
    for (const hour of ["12", "15", "10", "12"])
      await alter(hr.id, "sectionsAppend", { data: block(0, 0, `2026-03-06T${hour}:00:00.000Z`) });
    const { "b-lv": blocks = [], lv = [], vd = [] } = (await stored(hr)).data ?? {};
    const hours = blocks.map(({ props }) => String(props["dLab"] ?? "").slice(11, 13));
    expect(hours).toEqual(["", "10", "12", "12", "15"]);
    expect([...blocks, ...vd].map(({ order }) => order)).toEqual([0, 3, 5, 7, 9, 2]);
    // Moving a heading must take its result along, directly behind it and with the heading's new
    // id as parent.
    expect(lv.map(({ order, props }) => [order, props.parent])).toEqual(
      blocks.map(({ id, order }) => [Number(order) + 1, id]),
    );
  });

  it("set and take away priorities and comments, and mark planned items as done", async () => {
    const hr = await openRecord({ data: content(vd("I10"), section("p", { text: "odber" })) });
    const p = async () => (await stored(hr)).data?.p[0].value.done;
    await alter(hr.id, "sectionPriority", { priority: 20 }, "s0");
    await alter(hr.id, "sectionComment", { text: "volať" }, "s0");
    expect((await stored(hr)).data?.vd[0].props).toMatchObject({ priority: 20, comment: "volať" });
    // A priority of 0 takes the property away instead of storing the number.
    await alter(hr.id, "sectionPriorityBulk", { priority: 0 }, "s0");
    await alter(hr.id, "sectionComment", { text: "" }, "s0");
    expect((await stored(hr)).data?.vd[0].props).toEqual({ type: "vd" });

    await alter(hr.id, "sectionPSet", { done: "2026-03-05T10:00:00.000Z" }, "s1");
    expect(await p()).toEqual({ value: "05.03.2026", props: { propValue: "2026-03-05T10:00:00.000Z" } });
    await alter(hr.id, "sectionPToggleDone", undefined, "s1");
    expect(await p()).toEqual({ value: null, props: { propValue: null } });
    await alter(hr.id, "sectionPToggleDone", undefined, "s1");
    // A precision of -5 allows a difference of up to 50 seconds, so this checks for the current
    // time without depending on the machine's speed.
    expect(Date.parse((await p())?.props?.propValue as string)).toBeCloseTo(Date.now(), -5);
    await alter(hr.id, "sectionPSet", { done: false }, "s1");
    expect(await p()).toEqual({ value: null, props: { propValue: null } });
    // The summary says only that it is done.
    await alter(hr.id, "sectionPSet", null, "s1");
    expect(Date.parse((await p())?.props?.propValue as string)).toBeCloseTo(Date.now(), -5);
    await alter(hr.id, "sectionPToggleDone", undefined, "s0");
    expect((await stored(hr)).data?.vd[0].value).not.toHaveProperty("done");
  });

  // The number 0 is a valid section id although it is falsy: a plain truth check would take it for
  // a missing one and fail the alteration.
  it.each([0, ""])("mark results as read whose heading has the number '%s'", async (id) => {
    const heading = { id, order: 0, props: { type: "b-lv", priority: 20 }, value: {} } as SectionEntry;
    const hr = await openRecord({ data: { "b-lv": [heading], lv: [lab(1, 1, 0)] } as Hr["data"] });
    await alter(hr.id, "sectionPriority", { priority: 0 }, id as string);
    expect((await stored(hr)).data?.["b-lv"]?.[0]?.props).toEqual({ type: "b-lv" });
  });

  it("reach every record of the patient", async () => {
    const [first, second] = [await openRecord(), await openRecord()];
    // Each call names one record but alters both, so two calls leave a count of 2 in each.
    await alter(first.id, "bulk/test");
    await alter(second.id, "bulk/test");
    for (const hr of [first, second]) expect((await stored(hr)).data?._).toEqual({ test: 2 });
  });

  it.each([
    ["an unknown action", "other", undefined, "unsupported alter action 'other'"],
    ["no section", "sectionPSet", undefined, "sectionId is required for alter action 'sectionPSet'"],
    ["no such record", "test", "gone", "hr 'gone' not found"],
  ])("fail with %s, and what follows is not done", async (_what, action, id, message) => {
    const hr = await openRecord();
    // Tasks run in order and are not rolled back: the first test stays stored, the second task
    // fails with 422 and the third is never reached, so the count is 1.
    const bulkPayload = [
      { hrId: hr.id, action: "test" },
      { hrId: id ?? hr.id, action },
      { hrId: hr.id, action: "test" },
    ];
    const { status, body } = await own.post("/hrs/alter", { bulkPayload });
    expect([status, body.error.message]).toEqual([422, message]);
    expect((await stored(hr)).data?._).toEqual({ test: 1 });
  });
});
