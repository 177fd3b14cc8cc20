/*
 * Exercises the hr endpoints and model methods over a REST app that is started once with four
 * patients: the visit query, posting by patient code, streaming by month, repair, and the merge
 * with reporting copies. Code lists, own prices and the channel to the user interface are stubs
 * held in the app's settings, so what they return decides which branch of the query code runs.
 * Before each test the hr and hrReporting records are destroyed and the caught frames emptied,
 * while the patients and the recorded calls of vvInfo live on from test to test.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import type { Hr, SectionEntry } from "../../../shared/types/record.ts";
import { content, r, hr as record, vd, vv } from "../../../test/builders.ts";
import { startRestApp, type TestRestApp } from "../../../test/rest-app.ts";
import { deleteLog } from "../delete-log/model.ts";
import { hrReporting } from "../hr-reporting/model.ts";
import { patient } from "../patient/model.ts";
import { hr } from "./model.ts";
import type { StreamedHr } from "./streams.ts";

/**
 * An identity is two codes joined by "@". This one is known to the configHelper stub, so its name
 * comes from there; the next one is not, and its name has to come from the lekar source.
 */
const doctor = "A11111020@P22222333444";
const former = "C77777020@P99999888777";

let rest: TestRestApp;
/**
 * Filled by the hxToUI stub and emptied through its length, because the stub's closure holds on to
 * this very array.
 */
const frames: { type: string; payload: { text: string } }[] = [];
/**
 * Knows the single code "60"; any other gives undefined, which the query turns into false for both
 * points and price.
 */
const vvInfo = vi.fn((_billTo: unknown, code: string) =>
  code === "60" ? { body: 210, cena: 7.5 } : undefined,
);

beforeAll(async () => {
  // The lekar stub answers with one document for the first id it is asked for, whichever that is.
  // The pacient stub rejects, so queries here run without own prices and must still succeed.
  const sources = {
    lekar: { fetchAllDocs: async ([_id]: string[]) => [{ _id, displayName: "MUDr. Ján Starý" }] },
    pacient: { getCustomVykony: () => Promise.reject(new Error("none")) },
    vykon: { vvInfo },
  };
  rest = await startRestApp({
    models: [patient, hr, hrReporting, deleteLog],
    settings: {
      importMode: true,
      configHelper: { getAllLekarIdentities: () => ({ [doctor]: { name: "MUDr. Eva Prvá" } }) },
      qzSources: { getSourceCtlBySourceId: (id: keyof typeof sources) => sources[id] },
      hxToUI: (type: string, payload: { text: string }) => frames.push({ type, payload }),
      // Answers each question with false at once; a caller that waits for the callback would hang
      // without it.
      msgToHx: async (_message: object, _info: object, callback?: (answers: false) => void) =>
        callback?.(false),
    },
  });
  // patientInfo is not among the started models, so an object with an idle debouncedRebuildInfo
  // takes its place.
  Object.assign(rest.models, { patientInfo: { debouncedRebuildInfo: () => {} } });
  // The code of p2 differs from its rc, so a search by rc can be told from one by code. p3 and p4
  // share a code to provoke the refusal of an ambiguous one.
  for (const [id, code, rc] of [
    ["p1", "7602161237", "760216/1237"],
    ["p2", "EU1", "850101/1230"],
    ["p3", "TWICE", ""],
    ["p4", "TWICE", ""],
  ] as const) {
    await rest.models.patient.create({ id, code, rc, lastName: id });
  }
});
afterAll(() => rest.close());
// Patients are left out on purpose: they are created only once, in beforeAll.
beforeEach(async () => {
  await Promise.all([rest.models.hr.destroyAll(), rest.models.hrReporting.destroyAll()]);
  frames.length = 0;
});

/**
 * The builder's id is dropped so that several records can be stored side by side. The extras are
 * spread last and may therefore override anything, even set patientId to undefined.
 */
const add = (time: string, extra: Partial<Hr> = {}) =>
  rest.models.hr.create({ ...record(vd("I10")), id: undefined, ownerId: doctor, time, ...extra });

describe("the visit book", () => {
  // URLSearchParams turns numbers and booleans into text, so the cast only satisfies the types. A
  // state of 0 travels as "0", which is not empty and therefore does filter.
  const query = async (params: { [name: string]: string | number | boolean }) => {
    const { status, body } = await rest.get(
      `/hrs/query?${new URLSearchParams(params as { [name: string]: string })}`,
    );
    expect(status).toBe(200);
    return body as (Hr & { _patient?: object })[];
  };
  const day = { examinedFrom: "2026-01-15", examinedUntil: "2026-01-15" };

  it("holds the whole local day, in the order of the visits", async () => {
    // The late visit is stored first, to show that the order comes from the time of the visit and
    // not from storing. The neighbours lie a minute before the day and exactly on the next
    // midnight, so both edges are checked. The +01:00 offsets presume a local zone one hour ahead
    // of UTC in January.
    await add("2026-01-15T23:50:00+01:00", { summary: "neskoro" });
    await add("2026-01-15T00:10:00+01:00", { summary: "skoro" });
    await add("2026-01-14T23:59:00+01:00");
    await add("2026-01-16T00:00:00+01:00");
    expect((await query(day)).map(({ summary }) => summary)).toEqual(["skoro", "neskoro"]);
    // With a moment as its end the range stops there: 12:00 UTC is 13:00 at +01:00, so the visit
    // at 23:50 drops out.
    const noon = { examinedFrom: "2026-01-15", examinedUntil: "2026-01-15T12:00:00.000Z" };
    expect((await query(noon)).map(({ summary }) => summary)).toEqual(["skoro"]);
  });

  it("is narrowed by state, insurer, patient and doctor", async () => {
    const time = "2026-01-15T10:00:00Z";
    await add(time, { summary: "open", state: 0 });
    await add(time, { summary: "closed", state: 1, billTo: 24 });
    await add(time, { summary: "canceled", state: 2, patientId: "p2", ownerId: former });
    // Sorted by summary because the three records share one time, which leaves their order open.
    const found = async (by: object) => (await query({ ...day, ...by })).map(({ summary }) => summary).sort();
    // Zero asks for whatever is not closed and so finds the canceled one too, while 2 below is
    // compared for equality.
    expect(await found({ hrState: 0 })).toEqual(["canceled", "open"]);
    expect(await found({ hrState: 1 })).toEqual(["closed"]);
    expect(await found({ hrState: 2 })).toEqual(["canceled"]);
    // The record holds the number 24 and the query the text "24"; they are compared as text.
    expect(await found({ billTo: "24" })).toEqual(["closed"]);
    expect(await found({ patientId: "p1" })).toEqual(["closed", "open"]);
    expect(await found({ ownerId: former })).toEqual(["canceled"]);
  });

  it("names patient and doctor and prices the services, or gives the records alone", async () => {
    const time = "2026-01-15T10:00:00Z";
    const data = content(vd("I10"), vv("60"), vv("99"));
    const { id } = await add(time, { data });
    // No patient has the id "gone", so the enriched query must leave this record out, which the
    // empty rest below confirms.
    await add(time, { patientId: "gone", ownerId: former });
    const [only, ...others] = await query({ ...day, "filterSections[]": "vv" });
    expect(others).toEqual([]);
    expect(only).toMatchObject({ id, _patient: { rc: "760216/1237" }, _ownerName: "MUDr. Eva Prvá" });
    expect(only).not.toHaveProperty("_rev");
    expect(Object.keys(only?.data ?? {})).toEqual(["vv"]);
    // Code 60 has a price in the stub; 99 has none and gets false rather than a missing property.
    expect(only?.data?.vv.map(({ value }) => value.id.props)).toMatchObject([
      { propBody: 210, propCena: 7.5 },
      { propBody: false, propCena: false },
    ]);
    // The first recorded call belongs to this test, since the records of the earlier ones have no
    // vv section and are not priced. The third argument, the own prices, is cut off.
    expect(vvInfo.mock.calls[0]?.slice(0, 2)).toEqual(["25", "60"]);

    await add(time, { patientId: "p2", ownerId: former });
    const plain = await query({ ...day, enrich: false });
    // Without enriching, the record of the missing patient is kept as the third, but it gets
    // neither _patient nor _ownerName.
    expect(plain).toHaveLength(3);
    expect(plain.filter(({ _patient }) => _patient)).toHaveLength(2);
    expect(plain.find(({ patientId }) => patientId === "p2")).toHaveProperty("_ownerName", "MUDr. Ján Starý");
  });
});

describe("records that come by patient code", () => {
  // Each delivery carries one lv entry with id 0, so entries from several deliveries collide
  // unless they are numbered anew when they are joined.
  const post = (patientCode: string, options: object = {}, time = "2026-01-15T08:00:00.000Z") => {
    const lab = {
      type: "lab-results",
      time,
      state: 0,
      data: { lv: [{ id: 0, order: 0, props: {}, value: {} }] },
    };
    return rest.post(
      "/hrs/byPatientCode",
      { patientCode, data: lab, ...options },
      { headers: { identity: doctor } },
    );
  };

  it("belong to the patient, who may be known by his birth number only", async () => {
    // The patient has no visit yet, so the record falls to "system" although the request came with
    // a doctor's identity.
    expect((await post("EU1")).body).toMatchObject({ patientId: "p2", code: "EU1", ownerId: "system" });
    await add("2026-01-10T08:00:00.000Z", { patientId: "p2", owner: "MUDr. Prvá", ownerId: former });
    // This is the rc of p2, not its code. The answer carries the real code, and the owner is taken
    // from the visit added above, not from the "system" record posted before.
    const { body } = await post("850101/1230", { fallbackToRc: true });
    expect(body).toMatchObject({ patientId: "p2", code: "EU1", owner: "MUDr. Prvá", ownerId: former });
  });

  it.each([
    ["7777", {}, "neznamy patientCode '7777'"],
    ["7777", { fallbackToRc: true }, "neznamy patientCode '7777'"],
    ["TWICE", {}, "CODE pacienta'TWICE' nie je unikatne!"],
  ])("are refused for %s %o", async (code, options, message) => {
    const { status, body } = await post(code, options);
    expect([status, body.error.message]).toEqual([422, message]);
  });

  it("go into one record a day, also when two services deliver at once", async () => {
    const push = { pushToExisting: true };
    // 22:50 UTC on the 14th is 23:50 at +01:00, still the previous local day, so this delivery
    // must stay a record of its own.
    await post("7602161237", push, "2026-01-14T22:50:00.000Z");
    const canceled = await post("7602161237", push);
    // A canceled record of the same day must not take in later deliveries, so the three below need
    // a new one.
    await rest.models.hr.updateAttributes(canceled.body.id, { state: 2 });
    const answers = await Promise.all(
      [1, 2, 3].map(() => post("7602161237", push, "2026-01-15T20:00:00.000Z")),
    );
    // One of the three creates the record and answers with it; the two that are joined to it
    // answer null. This holds only if simultaneous deliveries wait for each other.
    expect(answers.filter(({ body }) => body === null)).toHaveLength(2);
    const records = await rest.models.hr.find();
    // One entry the day before, one in the canceled record and three in the new one, whose ids run
    // 0, 1, 2 although each arrived as 0.
    expect(records.map(({ data }) => data?.lv.length).sort()).toEqual([1, 1, 3]);
    const ids = records.find(({ data }) => data?.lv.length === 3)?.data?.lv.map(({ id }) => id);
    expect(ids).toEqual([0, 1, 2]);
  });

  it("are not hidden in the day's record when it is cancelled at the same moment", async () => {
    const push = { pushToExisting: true };
    const { body: first } = await post("7602161237", push);
    const { hr } = rest.models;
    // Taken before the spy is set, so that the replacement can call the real method without
    // calling itself.
    const { doAlter } = hr;
    // Cancels the record in the gap between its choice as the day's record and the change itself.
    // The delivery must then end in a new open record instead of vanishing in the canceled one.
    vi.spyOn(hr, "doAlter").mockImplementationOnce(async (...task) => {
      await hr.updateAttributes(first.id, { state: 2 });
      return doAlter(...task);
    });
    const { body } = await post("7602161237", push);
    expect(body).toMatchObject({ state: 0, data: { lv: [{ id: 0 }] } });
  });
});

describe("streams of records", () => {
  it("give one month in lists, with the reporting copies of each record", async () => {
    const january = [];
    // Half past midnight in local time: east of Greenwich the first of January is then still
    // December in UTC, and the first of February still January. The month filter has to go by
    // local time to find exactly these three.
    for (const day of [1, 10, 31]) january.push(await add(new Date(2026, 0, day, 0, 30).toISOString()));
    await add(new Date(2026, 1, 1, 0, 30).toISOString());
    for (const mode of ["rProper", "rAmend"]) {
      await rest.models.hrReporting.create({ type: "reporting", mode, originHrId: january[1]?.id });
    }
    const lists: StreamedHr[][] = await rest.models.hr
      .streamFind({ where: { month: "2026/01" } }, 2)
      .toArray();
    // Three records in lists of two leave a last list of one.
    expect(lists.map((list) => list.length)).toEqual([2, 1]);
    const items = await rest.models.hr.batchLoadHrReporting(lists.flat());
    // An item's id is that of the patient, hence the same three times; the record's own id is
    // under hr.
    expect(items.map(({ id }) => id)).toEqual(["p1", "p1", "p1"]);
    const modes = new Map(items.map((item) => [item.hr.id, item.hrRep?.map(({ mode }) => mode).sort()]));
    // A record without copies gets an empty list, not undefined.
    expect(january.map(({ id }) => modes.get(id))).toEqual([[], ["rAmend", "rProper"], []]);

    const all = await rest.models.hr.streamAllHrs().toArray();
    expect(all).toHaveLength(4);
    // The search starts only when the stream is read, so the failure arrives through toArray and
    // not from the call of streamFind.
    await expect(rest.models.hr.streamFind({ where: { month: "január" } }).toArray()).rejects.toThrow();
  });
});

describe("repairs and reporting copies", () => {
  it("records without a patient go back to the one with their code, others stay", async () => {
    const time = "2026-01-15T08:00:00.000Z";
    // This record has a code but no patient, so the repair can find p2 by it.
    const lost = await add(time, { patientId: undefined, code: "EU1" });
    const orphan = { id: 1, order: 0, props: {}, value: { time: { props: { propValue: "2999-01-01" } } } };
    const data = { obj: [orphan as unknown as SectionEntry] } as Hr["data"];
    // Its code belongs to p2 but it has a patient, and the repair must not move it.
    const renamed = await add(time, { patientId: "p1", code: "EU1", data });
    expect((await rest.post("/hrs/fix")).status).toBe(204);
    const patientOf = async (id: string) => (await rest.models.hr.getById(id)).patientId;
    expect([await patientOf(lost.id), await patientOf(renamed.id)]).toEqual(["p2", "p1"]);
    // Two records are gone through and one is updated. What follows the brackets is left open by
    // the patterns.
    expect(frames.map(({ payload }) => payload.text)).toEqual([
      "fixHrs",
      expect.stringMatching(/^fixHrs: 2 done \(/),
      "fixHrs: 2 done.1 updated.",
      expect.stringMatching(/^fixHrs: 2 done\. finished\. \(/),
    ]);
  });

  it("a copy is laid over its record, and all copies of a record go at once", async () => {
    const { id } = await add("2026-01-15T08:00:00.000Z", { data: content(vd("I10"), r("Paralen")) });
    // The copy holds only a vd section, so the merge has to take vd from it and leave r as the
    // record has it.
    const copy = { type: "reporting", mode: "rAmend", originHrId: id, data: content(vd("E11")) };
    await rest.post("/hrReportings", copy);
    const { body } = await rest.get(`/hrs/testReportingMerge?hrId=${id}&mode=rAmend`);
    expect(body.reporting).toEqual(copy.data);
    expect(body.merged.vd).toMatchObject([{ order: 2, value: { id: { value: "[E11]" } } }]);
    expect(body.merged.r).toEqual(body.orig.r);
    expect((await rest.get(`/hrReportings?filter[where][originHrId]=${id}`)).body).toHaveLength(1);
    await rest.delete(`/hrs/${id}/reporting`);
    expect(await rest.models.hrReporting.find()).toEqual([]);
  });
});
