/*
 * Drives the appointment routes over HTTP against one app that is started once for all tests, and
 * looks into the models directly to see what was really stored. The rebuild of a patient's
 * information is replaced by a spy that pushes the patient's id into a shared list, from which the
 * tests read who was told. Stored appointments and that list are emptied before each test, while
 * the patients jana and jan stay from the start to the end. The cases go from sections of a record
 * through the calendar and queries over a range to the kinds of appointment.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import type { Instance } from "../../../lib/rest/index.ts";
import { content, hr as record, section } from "../../../test/builders.ts";
import { type ClinicalApp, doctor, startClinicalApp } from "../../../test/clinical-app.ts";
import { appointmentTypes } from "../appointment-types/model.ts";
import type { Appointment } from "./model.ts";

/**
 * Set in beforeAll, so it can be used inside the tests and hooks but not while the describe blocks
 * are being collected.
 */
let rest: ClinicalApp;
/** Patients whose information is queued. */
const rebuilt: (string | null)[] = [];

beforeAll(async () => {
  rest = await startClinicalApp({ models: [appointmentTypes] });
  rest.headers["identity"] = doctor;
  // Notes the id in the same call instead of rebuilding, so a test can look at the list as soon as
  // its answer has come.
  vi.spyOn(rest.models.patientInfo, "debouncedRebuildInfo").mockImplementation((id) => rebuilt.push(id));
  const birthDate = "1976-02-16T00:00:00.000Z";
  const jana = { id: "jana", code: "7652161234", rc: "765216/1234", lastName: "Nováková", firstName: "Jana" };
  // The number, birth date and billTo given here come back as patientData in the test of a range
  // with patients.
  await rest.models.patient.create({ ...jana, billTo: "25", birthDate });
  await rest.models.patient.create({ id: "jan", code: "7602161237", lastName: "Novák", firstName: "Ján" });
});
afterAll(() => rest.close());
beforeEach(async () => {
  await rest.models.appointment.destroyAll();
  // Emptied in place, because the spy holds on to this very array, and after destroyAll, so that
  // nothing the clearing may queue leaks into the next test.
  rebuilt.length = 0;
});

type Fields = Parameters<typeof section>[1];
/**
 * Fields given here override those of section o2, and extra overrides the outer keys such as hrId
 * or patientId. The empty section o1 stands first on purpose: code that took the first obj section
 * instead of the one with the wanted objId would find no time in it.
 */
const booking = (fields: Fields = {}, extra: object = {}) => ({
  hrId: "h1",
  patientId: "jana",
  objId: "o2",
  section: content(
    section("obj", {}, { objId: "o1" }),
    section(
      "obj",
      {
        type: ["Kontrola", { propValue: "K" }],
        // Half an hour before the clocks go forward.
        time: ["29.03.2026 01:30", { propValue: "2026-03-29T00:30:00.000Z" }],
        duration: "45",
        text: "nalačno&nbsp;!",
        display: "1",
        style: "2",
        ...fields,
      },
      { objId: "o2" },
    ),
  ),
  ...extra,
});
const slot = (start: string, end: string, ref: object = {}, title = start): Partial<Appointment> => ({
  title,
  type: "K",
  start,
  end,
  ref,
});

describe("an appointment section of a record", () => {
  it("becomes an appointment, and its changes go into the same one", async () => {
    // Both requests run at the same time, so the second may arrive before the first has stored
    // anything; still the two must end in one appointment with one id.
    const answers = await Promise.all([
      rest.put("/appointments/session/o2", booking()),
      rest.put("/appointments/session/o2", booking({ cal: ["USG", { propValue: "usg" }] })),
    ]);
    expect(answers.map(({ status }) => status)).toEqual([200, 200]);
    expect(answers[1]?.body.id).toBe(answers[0]?.body.id);
    // The length is counted in real minutes: 00:30 UTC plus 45 is 01:15 UTC. The clocks move at
    // 01:00 UTC, so the end reads 03:15+02:00 although the start reads 01:30+01:00.
    expect(await rest.models.appointment.find()).toEqual([
      expect.objectContaining({
        loopbackModel: "appo",
        title: "Nováková Jana - Kontrola",
        patient: "Nováková Jana",
        type: "K",
        typeText: "Kontrola",
        start: "2026-03-29T01:30:00+01:00",
        end: "2026-03-29T03:15:00+02:00",
        description: "nalačno&nbsp;!",
        cal: "usg",
        display: 1,
        style: 2,
        ref: { source: "session", hrId: "h1", patientId: "jana", objId: "o2" },
      }),
    ]);
    // Compared as a set, since it does not matter how often jana was queued, only that nobody else
    // was.
    expect(new Set(rebuilt)).toEqual(new Set(["jana"]));

    const id = answers[0]?.body.id;
    expect(await rest.delete("/appointments/session/o2")).toMatchObject({ status: 200, body: { count: 1 } });
    expect((await rest.get(`/appointments/${id}`)).status).toBe(404);
  });

  it("moves its appointment only by a time that it has not said before", async () => {
    // Times are given in UTC. In May the local clock is two hours ahead, so 08:30 here reads 10:30
    // in the answers.
    const at = (time: string) => ({ time: ["", { propValue: `2026-05-05T${time}:00.000Z` }] }) as Fields;
    const save = async (fields: Fields) => (await rest.put("/appointments/session/o2", booking(fields))).body;
    const times = async (fields: Fields) => {
      const { start, end } = await save(fields);
      // Cuts the local hours and minutes out of the ISO text, as "10:30" out of
      // "2026-05-05T10:30:00+02:00".
      return `${start.slice(11, 16)}-${end.slice(11, 16)}`;
    };
    // One that was made before the section's times were kept beside it.
    const { sectionTimes: _times, ...stored } = await save(at("08:30"));
    const { id } = stored;
    // The same moment as the section's 08:30 UTC but written with another offset, so comparing the
    // texts instead of the moments would take it for a moved appointment.
    await rest.models.appointment.replaceById(id, { ...stored, start: "2026-05-05T08:30:00+00:00" });
    const moved = { start: "2026-05-05T14:00:00+02:00", end: "2026-05-05T15:30:00+02:00" };
    await rest.put(`/appointments/calendar/${id}`, { ...stored, ...moved });
    // The section repeats its 08:30 and changes only a text, so the place and the 90 minutes
    // chosen in the calendar stay.
    expect(await times({ ...at("08:30"), text: "nalačno" })).toBe("14:00-15:30");
    // A new length counts from the start chosen in the calendar: 14:00 plus 20 minutes.
    expect(await times({ ...at("08:30"), duration: "20" })).toBe("14:00-14:20");
    expect(await times({ ...at("09:00"), duration: "20" })).toBe("11:00-11:20");
    // What counts is the time that the section said last, not all it ever said: after 09:00, going
    // back to 08:30 is a change again and moves the appointment to 10:30.
    expect(await times({ ...at("08:30"), duration: "20" })).toBe("10:30-10:50");
  });

  it("leaves one that an earlier version has moved where it is", async () => {
    const { hr, appointment } = rest.models;
    // Five days from now, so the appointment still lies ahead whenever the test runs.
    const day = new Date(Date.now() + 5 * 86_400_000).toISOString().slice(0, 10);
    const at = (time: string) => ({ time: ["", { propValue: `${day}T${time}:00.000Z` }] }) as Fields;
    const { id: _id, ...draft } = record();
    // The stored record says 08:30 while its appointment will stand at 12:00: that is the state in
    // which noteSectionTimes is called below.
    const { id: hrId } = await hr.create({ ...draft, patientId: "jana", data: booking(at("08:30")).section });
    // Compares moments as numbers, since the answer and the expected value may write the same
    // moment with different offsets.
    const save = async (fields: Fields, extra: object) =>
      Date.parse((await rest.put("/appointments/session/o2", booking(fields, extra))).body.start);
    // In a new visit the section is written before the record has an id.
    for (const extra of [{ hrId }, { hrId: undefined }]) {
      await appointment.destroyAll();
      await save(at("08:30"), extra);
      const [{ sectionTimes: _times, ...stored }] = (await appointment.find()) as [Instance<Appointment>];
      const moved = { start: `${day}T12:00:00.000Z`, end: `${day}T12:45:00.000Z` };
      await appointment.replaceById(stored.id, { ...stored, ...moved });
      await appointment.noteSectionTimes();
      // Once the section's times are noted, repeating 08:30 counts as nothing new and the
      // appointment stays at 12:00, while 09:00 still moves it.
      expect(await save({ ...at("08:30"), text: "nalačno" }, extra)).toBe(Date.parse(moved.start));
      expect(await save(at("09:00"), extra)).toBe(Date.parse(`${day}T09:00:00.000Z`));
    }
  });

  it("may lack a length and the id of its type", async () => {
    // A type that is plain text without a propValue serves as its own id, and an empty duration
    // makes the end equal to the start.
    const { body } = await rest.post("/appointments/session", booking({ type: "očkovanie", duration: "" }));
    expect(body).toMatchObject({ type: "očkovanie", end: body.start });
  });

  it.each([
    ["without the section", booking({}, { objId: "o3" }), "appo: missing section OBJ, objId: o3"],
    ["without an objId", booking({}, { objId: undefined }), "appo: missing section OBJ, objId: undefined"],
    ["of an unknown patient", booking({}, { patientId: "gone" }), "appo: unknown patient 'gone'"],
    ["without a time", booking({ time: "" }), expect.stringContaining("`start` can't be blank")],
  ])("%s stores nothing", async (_what, data, message) => {
    // The PUT names o2 in its path, yet the messages expected for it speak of the objId in the
    // body: that is the one looked up among the sections.
    for (const answer of [
      await rest.post("/appointments/session", data),
      await rest.put("/appointments/session/o2", data),
    ]) {
      expect([answer.status, answer.body.error.message]).toEqual([422, message]);
    }
    // A refused section must leave no trace: neither an appointment nor a queued patient.
    expect([await rest.models.appointment.find(), rebuilt]).toEqual([[], []]);
  });

  it("takes its appointment along when the record's content is replaced", async () => {
    const { hr, appointment } = rest.models;
    const obj = (...objIds: string[]) => content(...objIds.map((objId) => section("obj", {}, { objId })));
    const { id: _id, ...draft } = record();
    const { id } = await hr.create({ ...draft, patientId: "jana", data: obj("a", "b", "c") });
    const day = "2026-05-05T08:00:00.000Z";
    // All but the last belong to this record. The second has no hrId, so it can be recognised only
    // by its patient and objId.
    const refs = [
      { objId: "a", patientId: "jana", hrId: id },
      { objId: "b", patientId: "jana" },
      { objId: "c", patientId: "jana", hrId: id },
      // Of the record from which this one was copied.
      { objId: "b", patientId: "jan", hrId: "h9" },
    ];
    for (const ref of refs) await appointment.create(slot(day, day, ref));
    await rest.put(`/patients/jana/hrs/${id}`, { summary: "x" });
    // A change that does not send the record's data must not touch any appointment, even though
    // the sections are not mentioned.
    expect(await appointment.find()).toHaveLength(4);
    await rest.put(`/patients/jana/hrs/${id}`, { data: obj("c") });
    const left = (await appointment.find()).map(({ ref }) => [ref?.objId, ref?.patientId].join());
    // Sections a and b are gone from the new data, and jana's two appointments with them. The b of
    // jan stays, because an objId alone does not make an appointment part of this record.
    expect(left.sort()).toEqual(["b,jan", "c,jana"]);
  });
});

describe("the calendar", () => {
  it("creates, replaces and deletes; whoever lost or got the appointment is told", async () => {
    const first = slot("2026-03-05T08:00:00+01:00", "2026-03-05T08:10:00+01:00", { patientId: "jana" });
    const { body } = await rest.post("/appointments/calendar", { ...first, description: "x" });
    // Has no description, so the answer shows that PUT replaces the whole appointment and does not
    // merge into the old one.
    const moved = { ...first, id: body.id, ref: { patientId: "jan" } };
    const { body: replaced } = await rest.put(`/appointments/calendar/${body.id}`, moved);
    expect([replaced.id, replaced.ref, "description" in replaced]).toEqual([
      body.id,
      { patientId: "jan" },
      false,
    ]);
    // One entry from creating for jana, then two from the replacement: jana, who lost the
    // appointment, and jan, who got it.
    expect(rebuilt).toEqual(["jana", "jana", "jan"]);
    expect((await rest.delete(`/appointments/calendar/${body.id}`)).body).toEqual({ count: 1 });
    expect(rebuilt.slice(3)).toEqual(["jan"]);
  });

  it("has nothing to delete twice, and knows its sources", async () => {
    expect((await rest.delete("/appointments/calendar/gone")).status).toBe(204);
    expect((await rest.delete("/appointments/session/gone")).status).toBe(204);
    expect(rebuilt).toEqual([]);
    const body = slot("2026-03-05T08:00:00+01:00", "2026-03-05T08:10:00+01:00");
    // Every plain object inherits a "constructor", so a bare lookup of the source by its name
    // would find something; all three methods must refuse it.
    for (const answer of [
      await rest.post("/appointments/constructor", body),
      await rest.put("/appointments/constructor/1", body),
      await rest.delete("/appointments/constructor/1"),
    ]) {
      expect(answer.body.error.message).toBe("appo: unknown source 'constructor'");
    }
  });
});

describe("the appointments of a range", () => {
  const query = async (dateFrom: string, dateTo: string, patientData?: boolean) => {
    const params = new URLSearchParams({ dateFrom, dateTo, ...(patientData && { patientData: "true" }) });
    return (await rest.get(`/appointments/query?${params}`)).body;
  };
  // Sorted here, so the tests say nothing about the order in which the appointments come.
  const titles = async (from: string, to: string) =>
    (await query(from, to)).map(({ title }: Appointment) => title).sort();

  it("go by the local day, also when the clocks change, and by moments", async () => {
    // 29 March has only 23 hours here. Two appointments lie ten minutes inside its edges, one ten
    // minutes before it, and one exactly at the midnight that ends it.
    for (const one of [
      slot("2026-03-28T23:50:00+01:00", "2026-03-28T23:55:00+01:00", {}, "before"),
      slot("2026-03-29T00:10:00+01:00", "2026-03-29T00:15:00+01:00", {}, "early"),
      slot("2026-03-29T23:50:00+02:00", "2026-03-29T23:55:00+02:00", {}, "late"),
      slot("2026-03-30T00:00:00+02:00", "2026-03-30T00:05:00+02:00", {}, "after"),
    ]) {
      await rest.post("/appointments/calendar", one);
    }
    // The last day is included up to its end, but the midnight that begins the next day is not.
    expect(await titles("2026-03-29", "2026-03-29")).toEqual(["early", "late"]);
    // Full moments are taken as they are, and an appointment starting exactly on either bound is
    // found: 22:50 UTC is the start of "before", 21:50 UTC that of "late".
    expect(await titles("2026-03-28T22:50:00.000Z", "2026-03-29T21:50:00.000Z")).toEqual([
      "before",
      "early",
      "late",
    ]);
    expect((await rest.get("/appointments/query?dateFrom=soon&dateTo=2026-03-29")).status).toBe(422);
  });

  it("come with their patients, but without those of patients who are not saved yet", async () => {
    const at = ["2026-03-05T08:00:00+01:00", "2026-03-05T08:10:00+01:00"] as const;
    for (const patientId of ["jana", "jana", "gone", "p-1772000000000", null]) {
      await rest.models.appointment.create(slot(...at, { patientId }, String(patientId)));
    }
    // The spy has no implementation of its own, so the real loading still runs and only its
    // arguments are noted.
    const load = vi.spyOn(rest.models.patient, "batchLoadPatientData");
    const found: (Appointment & { patientData?: object })[] = await query("2026-03-05", "2026-03-05", true);
    const data = {
      rc: "765216/1234",
      code: "7652161234",
      billTo: "25",
      birthDate: "1976-02-16T00:00:00.000Z",
    };
    // The appointment of the temporary id p-1772000000000 is left out altogether, while those with
    // an unknown patient or none come without patientData.
    expect(found.map(({ title, patientData }) => [title, patientData]).sort()).toEqual([
      ["gone", undefined],
      ["jana", data],
      ["jana", data],
      ["null", undefined],
    ]);
    // Two ids for four appointments: jana is asked for once although she has two, and null is not
    // asked for.
    expect(load.mock.calls[0]?.[0]).toHaveLength(2);
  });

  it("go with their patient", async () => {
    const at = ["2026-03-05T08:00:00+01:00", "2026-03-05T08:10:00+01:00"] as const;
    for (const patientId of ["jana", "jan"]) {
      await rest.models.appointment.create(slot(...at, { patientId }, patientId));
    }
    // Creating the two appointments has queued their patients, which must not be mistaken for the
    // effect of the deletion.
    rebuilt.length = 0;
    expect((await rest.delete("/appointments/byPatientId?patientId=jana")).status).toBe(204);
    expect(await titles("2026-03-05", "2026-03-05")).toEqual(["jan"]);
    // Deleting by patient queues no rebuild, unlike deleting a single appointment in the calendar.
    expect(rebuilt).toEqual([]);
  });
});

it("keeps the kinds of appointment", async () => {
  const kind = { code: "K", name: "Kontrola", duration: "10", bgColor: "#fff", color: "#000" };
  const { body } = await rest.post("/appointmentTypes", kind);
  expect((await rest.get(`/appointmentTypes/${body.id}`)).body).toMatchObject({
    ...kind,
    loopbackModel: "appo-type",
  });
  // The other fields are required by the model, so a code alone is refused.
  expect((await rest.post("/appointmentTypes", { code: "K" })).status).toBe(422);
});
