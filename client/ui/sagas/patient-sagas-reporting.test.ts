/*
 * Runs the reporting copies through a whole user interface with a simulated server, from the
 * action that is dispatched to what the server has stored. Each test starts with patient p1 and
 * his closed record hr1 open in the history, enters a reporting mode, and binds the form to the
 * copy as the view would. Leaving the mode again is what sends a copy to the server, so many tests
 * go back to the history before they look at `stored`. The state lives in `ui`, which is made anew
 * for each test and stopped after it.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { dateToMonthId } from "../../../shared/month.ts";
import { content, hr, section, vd, vv } from "../../../test/builders.ts";
import { Workflows } from "../../../test/workflows.ts";
import { environment } from "../libs/environment.ts";
import { sessionReportingDataModel } from "../models/index.ts";
import { cuLoaded } from "../reducers/current-user.ts";
import { redSetMonths } from "../reducers/month.ts";
import * as patient from "../reducers/patient.ts";
import { sagaStoreForceProcessing } from "../reducers/redux-store-changes.ts";

environment.debug = false;
// Every question is answered with yes, so a deletion goes on without a dialog.
vi.mock("../libs/prompt.ts", () => ({ prompt: async () => ({ wasCancelled: false }) }));

let ui: Workflows;
const stored = () =>
  (ui.server.collections.get("hrReportings") ?? []) as unknown as { [name: string]: unknown }[];
const shown = () => patient.selCurrentPatientSessionReporting(ui.state);
/**
 * The codes of the sections are sorted, so comparisons don't depend on the order in which a copy
 * was put together.
 */
const codes = (copy = shown()) => Object.keys(copy?.data ?? {}).sort();
/**
 * Being ready is not enough: the mode is waited for as well, so that what follows sees the copy of
 * this mode.
 */
const enter = async (mode: string) => {
  ui.dispatch(patient.sagaChangeCurrentPatientMode({ mode }));
  await ui.ready();
  await ui.until(() => patient.selCurrentPatientMode(ui.state) === mode);
};
/** As the view does. */
const bind = () => {
  const key = patient.selCurrentPatientSessionReportingId(ui.state)!;
  sessionReportingDataModel.pullFromStore(shown()!, "p1", key);
};
const logIn = (userName: string) => {
  const identities = { "A@P": { roles: [], info: {} } };
  ui.dispatch(cuLoaded({ user: { id: "a", userName, prefs: {}, ci: "A@P", identities } }));
};
/** The month of the record is closed, or it is not. */
const setClosed = (isFinalized: boolean) => {
  // The month is taken from the time of the open record, so a record has to be current when this
  // is called.
  const id = dateToMonthId(new Date(patient.selCurrentPatientSession(ui.state)?.time ?? ""));
  ui.dispatch(redSetMonths([{ id, isFinalized, seqIdx: { list: [{}] } }] as never));
};
const copy = (id: string, kod: string) => ({
  id,
  originHrId: "hr1",
  mode: "rProper",
  type: "reporting",
  data: content(vv(kod)),
});

beforeEach(async () => {
  ui = await new Workflows().start();
  logIn("admin");
  // State 1 makes the record a closed one. It has a text section beside a diagnosis and a
  // procedure, so the modes can be told apart by what they copy.
  ui.store("p1", [{ ...hr(section("z", { z: "text" }), vd("I10"), vv("60")), state: 1 }]);
  ui.dispatch(patient.sagaSwitchCurrentPatient({ patientId: "p1", changeMode: "history", sessionId: "hr1" }));
  await ui.ready();
});
afterEach(() => ui.stop());

// The third value is how many copies the server has after the mode was entered and left without a
// change. An untouched proper copy isn't stored, while the other two modes store theirs; only the
// additive one takes the text section `z` along.
it.each([
  ["rProper", ["vd", "vv"], 0],
  ["rAmend", ["vd", "vv"], 1],
  ["rAdditive", ["vd", "vv", "z"], 1],
])(
  "is made for the mode %s of what that reports, and stored where looking at it says something",
  async (mode, sections, count) => {
    await enter(mode);
    expect(codes()).toEqual(sections);
    bind();
    await enter("history");
    expect(stored()).toHaveLength(count);
  },
);

it("shows the copy that is claimed, also after it was changed, and leaves the other one alone", async () => {
  // Both copies are of the same record and mode, and the expected one stands second, so simply
  // taking the first would fail.
  ui.server.collections.set("hrReportings", [copy("b", "62"), copy("a", "61")] as never);
  await enter("rProper");
  expect(shown()?.id).toBe("a");
  bind();
  sessionReportingDataModel.content = "opravené";
  await enter("history");
  await enter("rProper");
  expect(shown()?.id).toBe("a");
  // Only "a" has the new text as its section `t`; "b" still has its procedure, so the change
  // didn't reach the wrong copy.
  expect(stored().map(({ id, data }) => [id, codes({ data } as never)])).toEqual([
    ["b", ["vv"]],
    ["a", ["t"]],
  ]);
});

it("begins anew with the record as it is now, also when another one was opened beside the copy", async () => {
  await enter("rProper");
  bind();
  // With no current record while the mode is left, the copy made before must not be found again:
  // the record then loses its procedure, and the new copy has to show only `vd`.
  ui.dispatch(patient.redSwitchCurrentSession({ sessionId: null }));
  await enter("history");
  const data = { data: content(vd("I10")) } as never;
  ui.dispatch(patient.redSessionPartialUpdate({ patientId: "p1", sessionId: "hr1", data }));
  ui.dispatch(patient.redSwitchCurrentSession({ sessionId: "hr1" }));
  await enter("rProper");
  expect(codes()).toEqual(["vd"]);
});

it("gets the record's content anew, unless the month is closed", async () => {
  await enter("rProper");
  bind();
  setClosed(true);
  ui.dispatch(patient.sagaReportingReset());
  // The refusal in the closed month shows itself by one message. Only then is the month opened, so
  // the second attempt is the one that fills the queue.
  await ui.until(() => ui.messages().length === 1);
  setClosed(false);
  ui.dispatch(patient.sagaReportingReset());
  await ui.until(() => ui.queue().length === 1);
  ui.dispatch(sagaStoreForceProcessing());
  await ui.until(() => stored().length === 1);
  expect(stored()[0]).toMatchObject({ originHrId: "hr1", mode: "rProper", data: { vv: [{}] } });
});

// Each refusal has a single cause: first the month is closed for a user who may delete, then the
// month is open but the user may not. The messages are counted up to 2, and the copy must still be
// there before the last attempt.
it("is deleted only by who may change it, and not when the month is closed", async () => {
  ui.server.collections.set("hrReportings", [copy("a", "61")] as never);
  await enter("rProper");
  bind();
  setClosed(true);
  ui.dispatch(patient.sagaReportingKill());
  await ui.until(() => ui.messages().length === 1);
  setClosed(false);
  logIn("sestra");
  ui.dispatch(patient.sagaReportingKill());
  await ui.until(() => ui.messages().length === 2);
  expect(stored()).toHaveLength(1);
  logIn("admin");
  ui.dispatch(patient.sagaReportingKill());
  await ui.until(() => stored().length === 0);
});

it("comes too late for the next patient, whose record stays the current one", async () => {
  ui.store("p2", [{ ...hr(vd("E11")), id: "hr2", patientId: "p2", u: "admin" }]);
  // The fetch in place until now is kept and called for all requests. Only the question for the
  // copies of a record is held back by half a second, long enough for p2 to be opened first.
  const ask = fetch;
  vi.stubGlobal("fetch", async (url: string, options: RequestInit) => {
    if (url.includes("originHrId")) await new Promise((resolve) => setTimeout(resolve, 500));
    return ask(url, options);
  });
  ui.dispatch(patient.sagaChangeCurrentPatientMode({ mode: "rProper" }));
  ui.dispatch(patient.sagaSwitchCurrentPatient({ patientId: "p2", changeMode: "session" }));
  await ui.ready();
  expect(patient.selCurrentPatientSession(ui.state)?.id).toBe("hr2");
});
