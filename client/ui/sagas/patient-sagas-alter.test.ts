/*
 * Drives the alteration sagas by dispatched actions and compares the records that the test server
 * holds afterwards. A test stores patient p1 with his records, opens him, asks for sections or
 * appointments and waits until the sagas rest. Several tests lose requests or their answers
 * through `ui.server.writes` and set it back to "normal" before they expect everything to be there
 * once. The shared `ui` is started anew for each test and stopped after it.
 */
import { afterEach, beforeEach, expect, it } from "vitest";
import type { DekurzJSON, Hr } from "../../../shared/types/record.ts";
import { textSection, Workflows } from "../../../test/workflows.ts";
import { environment } from "../libs/environment.ts";
import { sessionDataModel } from "../models/index.ts";
import { selUnsavedAppointments } from "../reducers/appointments.ts";
import * as patient from "../reducers/patient.ts";
import { sagaStoreForceProcessing } from "../reducers/redux-store-changes.ts";

environment.debug = false;

let ui: Workflows;
const now = new Date().toISOString();
/**
 * An open visit of A@P. The changes are spread last and win, and `data` is replaced as a whole,
 * not merged.
 */
const record = (changes: Partial<Hr> = {}): Hr => ({
  id: "r1",
  patientId: "p1",
  state: 0,
  u: "doktor",
  ownerId: "A@P",
  type: "examination",
  time: now,
  data: { t: [textSection(1, "text")] } as DekurzJSON,
  ...changes,
});
const stored = () => (ui.server.collections.get("patients/p1/hrs") ?? []) as unknown as Hr[];
/** The sections of each stored record: "r1: t1 xr2". */
const inShort = () =>
  stored().map(({ summary, data = {} }) => {
    const sections = Object.entries(data).flatMap(([code, list]) =>
      code === "_" ? [] : list.map((section) => `${code} ${Object.values(section.value)[0]?.value}`),
    );
    // A record without a summary begins with an empty string, hence `["", "t text", "xr 111"]` in
    // the expectations.
    return [summary ?? "", ...sections];
  });
const open = async (...records: Hr[]) => {
  ui.store("p1", records);
  ui.dispatch(patient.sagaSwitchCurrentPatient({ patientId: "p1", changeMode: "history" }));
  await ui.ready();
};
/**
 * Ends only when the queue is empty, so the server has to take writes again before this is called.
 */
const saved = async () => {
  ui.dispatch(sagaStoreForceProcessing());
  await ui.until(() => ui.queue().length === 0);
};

beforeEach(async () => {
  ui = await new Workflows().start();
  // The sick-leave certificate looks up its procedure here. The empty answer holds none, which is
  // why its section reads "vv " without a value.
  ui.server.answers.set("GET terminology/codesystem/entities", {});
});
afterEach(() => ui.stop());

it("adds to the visit that is being written, or makes one of its own, and opens it", async () => {
  await open(record());
  ui.dispatch(patient.sagaHrAppendXr({ barcodes: ["111"] }));
  await ui.ready();
  expect(patient.selCurrentPatientSessionId(ui.state)).toBe("r1");
  ui.dispatch(patient.sagaHrAppendXpn({ pnIds: ["A1", "A2"] }));
  await ui.ready();
  expect(inShort()).toEqual([
    ["", "t text", "xr 111"],
    ["Zrušenie PN", "xpn A1", "xpn A2"],
  ]);
  expect(patient.selCurrentPatientSessionId(ui.state)).toBe(stored()[1]?.id);
});

it("adds nothing to an invoice, also while it is open in the editor", async () => {
  const invoice = record({ id: "f1", type: "accounting-document", data: {} as DekurzJSON });
  await open(invoice);
  ui.bindSession("p1", "f1");
  ui.dispatch(patient.sagaHrAppendXr({ barcodes: ["111"] }));
  await ui.ready();
  // The next ones go to the visit that is there now.
  ui.dispatch(patient.sagaSwitchCurrentSession({ sessionId: "f1" }));
  await ui.ready();
  ui.dispatch(patient.sagaHrAppendSectionPreukazTrvaniaDpn({ pnIds: ["A1"] }));
  await ui.ready();
  // The invoice keeps its empty list. The certificate lands in "Storno receptu", the visit made by
  // the first request, although the invoice was chosen again in between.
  expect(inShort()).toEqual([[""], ["Storno receptu", "xr 111", "t-preukaz-trvania-dpn A1", "vv "]]);
});

it("does each thing once when several are asked for at once, and leaves another doctor's visit alone", async () => {
  await open(record({ ownerId: "B@P" }));
  ui.dispatch(patient.sagaHrAppendSectionPreukazTrvaniaDpn({ pnIds: ["A1"] }));
  const data = { ...textSection(7, "potvrdenie"), props: { type: "t" } };
  ui.dispatch(patient.sagaHrAppendSection({ title: "Potvrdenie", data }));
  ui.dispatch(patient.sagaSwitchCurrentPatient({ patientId: "p1", changeMode: "history" }));
  await ui.until(() => ui.isReady() && stored().length === 2 && ui.queue().length === 0);
  // The second request finds the visit that the first one made, so the title stays that of the
  // first and "t potvrdenie" stands behind its sections.
  expect(inShort()).toEqual([
    ["", "t text"],
    ["Preukaz trvania Dpn", "t-preukaz-trvania-dpn A1", "vv ", "t potvrdenie"],
  ]);
});

it("keeps what another window wrote, and what the server could not take, all of it once", async () => {
  await open(record());
  ui.bindSession("p1", "r1");
  sessionDataModel.summary = "písané";
  // The server keeps this write but its answer is lost, so the window can't know that "xr 111" has
  // arrived. Saving again later must not add it a second time.
  ui.server.writes = "cut after storing";
  ui.dispatch(patient.sagaHrAppendXr({ barcodes: ["111"] }));
  await ui.ready();
  ui.server.writes = "cut";
  // Changing the server's own record plays the other window, at a moment when this one can't
  // write.
  const [first] = stored();
  first!.data = {
    ...first!.data,
    z: [{ ...textSection(2, ""), value: { z: { value: "inde" } }, props: { type: "z" } }],
  };
  ui.dispatch(patient.sagaHrAppendXpn({ pnIds: ["A1"] }));
  await ui.ready();
  ui.dispatch(patient.sagaHrAppendXr({ barcodes: ["222"] }));
  await ui.ready();
  ui.server.writes = "normal";
  await saved();
  expect(inShort()).toEqual([
    ["písané", "t text", "xr 111", "z inde"],
    ["Zrušenie PN", "xpn A1", "xr 222"],
  ]);
});

it("books an appointment with a visit of its own, which it closes", async () => {
  const later = record({ id: "r2", time: new Date(Date.now() + 86_400_000).toISOString() });
  await open(later);
  const appoData = {
    type: "K",
    start: now,
    ref: { patientId: "p1", objId: "o1" },
    end: new Date(Date.parse(now) + 600_000).toISOString(),
  };
  // Any `createHr` but 1 asks for a record of its own, so r2 stays open and the new one reaches
  // state 1.
  ui.dispatch(patient.sagaHrAppendObj({ appoData, source: "session", createHr: 2 }));
  await ui.until(() => stored().some(({ state }) => state === 1));
  const [visit, booked] = stored();
  expect(visit?.state).toBe(0);
  expect(booked).toMatchObject({ type: "appointment", summary: "Kalendár - Kontrola" });
  expect(booked?.data?.["obj"]?.[0]?.props.objId).toBe("o1");
  const [booking] = ui.sent("SAGA_SAVE_APPOINTMENT");
  expect(booking?.payload).toMatchObject({ data: { patientId: "p1", hrId: booked?.id, objId: "o1" } });

  // A booking needs the server to take its record first. As it can't, no second appointment is
  // sent and the data goes back to the form.
  ui.server.writes = "cut";
  ui.dispatch(patient.sagaHrAppendObj({ appoData, source: "session", createHr: 2 }));
  await ui.ready();
  expect(ui.sent("SAGA_SAVE_APPOINTMENT")).toHaveLength(1);
  expect(selUnsavedAppointments(ui.state)).toEqual([{ data: appoData }]);
  ui.server.writes = "normal";
  await saved();
  // The record begun for the failed booking has left the queue, so nothing is added to the two
  // that are there.
  expect(stored()).toHaveLength(2);

  // The appointment names p2 while p1 is open: it goes straight to the calendar and touches no
  // record, in spite of `createHr: 1`.
  const ofAnother = { ...appoData, ref: { patientId: "p2" } };
  ui.dispatch(patient.sagaHrAppendObj({ appoData: ofAnother, source: "session", createHr: 1 }));
  await ui.until(() => ui.sent("SAGA_SAVE_APPOINTMENT").length === 2);
  expect(ui.sent("SAGA_SAVE_APPOINTMENT")[1]?.payload).toMatchObject({ data: ofAnother, source: "calendar" });
  expect(stored()).toHaveLength(2);
});

it("an appointment that no record can take comes back to its form, and stands once when it is booked again", async () => {
  await open(record());
  const appoData = { type: "K", start: now, end: now, ref: { patientId: "p1" }, description: "nalačno" };
  const book = async (createHr: number) => {
    ui.dispatch(patient.sagaHrAppendObj({ appoData, source: "session", createHr }));
    await ui.ready();
  };
  ui.server.writes = "cut after storing";
  await book(1);
  await book(2);
  expect(selUnsavedAppointments(ui.state)).toEqual([{ data: appoData }, { data: appoData }]);
  expect(ui.sent("SAGA_SAVE_APPOINTMENT")).toEqual([]);
  ui.server.writes = "normal";
  // The repeated bookings must use r1 and the record that the lost try may have left on the
  // server, not a third one. Each then holds a single "obj" section.
  await book(1);
  await book(2);
  await ui.until(() => stored().some(({ state }) => state === 1));
  expect(stored().map(({ type, data }) => [type, data?.["obj"]?.length])).toEqual([
    ["examination", 1],
    ["appointment", 1],
  ]);
});
