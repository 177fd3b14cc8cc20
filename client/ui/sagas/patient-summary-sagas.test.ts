/*
 * Drives the summary of the open patient through whole workflows: records are stored for invented
 * patients, one of them is opened by a dispatched switch, and status, summary and messages are
 * read back through selectors. `ui` is created anew before each test and stopped after it, and the
 * helpers share it. Messages and server answers may arrive after the status has settled, so the
 * tests poll for them, or pause for a fixed time where nothing is expected to change.
 */
import { afterEach, beforeEach, expect, it } from "vitest";
import type { Hr } from "../../../shared/types/record.ts";
import { content, type SectionDraft, section, td } from "../../../test/builders.ts";
import { Workflows } from "../../../test/workflows.ts";
import { closeAllDialogs, dialogActive } from "../libs/dialogs.ts";
import { environment } from "../libs/environment.ts";
import { sessionDataModel } from "../models/index.ts";
import { redSetPluginData } from "../reducers/app.ts";
import { redAddUiMessage, selMessagesItems, selMessagesList } from "../reducers/messages.ts";
import * as patient from "../reducers/patient.ts";

environment.debug = false;

let ui: Workflows;
const record = (id: string, data: Hr["data"], time = "2024-03-05T08:00:00.000Z"): Hr => ({
  id,
  patientId: "p1",
  state: 1,
  u: "doktor",
  ownerId: "A@P",
  type: "examination",
  time,
  data: data ?? ({} as never),
});
const hr = (id: string, ...sections: SectionDraft[]): Hr => record(id, content(...sections));
/** No rule for sick leaves can read it. */
const broken = (id: string): Hr => record(id, { pn: 5 } as never);

/**
 * These are functions because the state must be read anew at each poll; a value taken once would
 * never change inside `ui.until`.
 */
const status = () => patient.selCurrentPatientSummaryStatus(ui.state);
const shown = () => patient.selShownSummary(ui.state);
/**
 * Undefined, not an empty list, when the summary has no "td" at all, as for a patient without
 * records.
 */
const diagnoses = () => (shown()?.["td"] as { id: string }[] | undefined)?.map(({ id }) => id);
/**
 * Ends with "done" as well as with "failed". The status has to be "processing" already when this
 * is called, or it returns with the result of the calculation before.
 */
const calculated = () => ui.until(() => status().state !== "processing");
const open = async (patientId: string | null) => {
  ui.dispatch(patient.sagaSwitchCurrentPatient({ patientId }));
  await ui.ready();
  await calculated();
};
const messages = () =>
  [...selMessagesItems(ui.state).values()].map(({ id, text, severity }) => [id, text, severity]);

beforeEach(async () => {
  ui = await new Workflows().start();
});
afterEach(() => ui.stop());

it("is that of the open patient, whole or with the rules that worked, and of nobody else", async () => {
  ui.store("p1", [hr("h1", td("I10"))]);
  // One record makes a rule fail and the other is sound, so the status is "failed" while E78 still
  // gets into the summary.
  ui.store("p2", [broken("h2"), hr("h3", td("E78"))]);
  ui.store("p3");
  await open("p1");
  expect([status().state, diagnoses()]).toEqual(["done", ["I10"]]);
  await open("p2");
  expect([status().state, diagnoses()]).toEqual(["failed", ["E78"]]);
  // The status is set before the messages are put, and the worker imports their module in between,
  // so the end of the calculation is not enough to wait for.
  await ui.until(() => messages().length > 0);
  expect(messages()).toEqual([["summary-status-errors", "Chyba výpočtu sumára", 5]]);
  // No rule runs again, so nothing is mended.
  ui.dispatch(patient.sagaCalculatePatientSummary({ patient: true, sessions: false }));
  await calculated();
  // The earlier errors are carried over and their message is put again under the same id, which
  // leaves one message and not two.
  expect([status().state, messages().length]).toEqual(["failed", 1]);
  await open("p3");
  expect([status(), diagnoses(), messages()]).toEqual([{ state: "done", errors: [] }, undefined, []]);

  // A record that makes a rule fail comes to one who had a good summary.
  await open("p1");
  const alter = (data: Hr["data"]) =>
    ui.dispatch(patient.redSessionPartialUpdate({ patientId: "p1", sessionId: "h1", data: { data } as Hr }));
  const recalculate = async () => {
    ui.dispatch(patient.sagaCalculatePatientSummary({ patient: true, sessions: true }));
    await calculated();
  };
  alter({ pn: 5 } as never);
  await recalculate();
  // A failed calculation must not empty a summary that was good before: its diagnosis is expected
  // beside the new status.
  expect([status().state, diagnoses()]).toEqual(["failed", ["I10"]]);
  alter(content(td("I11")));
  await recalculate();
  expect([status().state, diagnoses()]).toEqual(["done", ["I11"]]);
  await ui.until(() => messages().length === 0);
  await open(null);
  expect([status().state, shown()]).toEqual(["done", undefined]);
});

it("holds only what the server knows of a patient whose last record was deleted", async () => {
  ui.store("p1", [hr("h1", td("I10"))]);
  ui.server.answers.set("GET patientInfos/byCode", { kapitovany: true });
  await open("p1");
  // The server's answer comes on its own way, apart from the calculation. Deleting the record
  // before it is there would not show that it outlives the records.
  await ui.until(() => shown()?.["@my"]?.kapitovany === true);
  ui.server.collections.set("patients/p1/hrs", []);
  ui.dispatch(patient.sagaReloadPatientIfExists({ patientId: "p1" }));
  await ui.until(() => !diagnoses());
  expect(status().state).toBe("done");
  expect(shown()).toMatchObject({ "@my": { kapitovany: true } });
});

it("works out all that was asked for while an earlier request waited", async () => {
  ui.store("p1", [hr("h1", td("I10"))]);
  await open("p1");
  ui.dispatch(
    patient.redSessionPartialUpdate({
      patientId: "p1",
      sessionId: "h1",
      data: { data: content(td("I10"), td("E78")) },
    }),
  );
  // The change has asked for the records to be worked out; now somebody asks for the patient alone.
  const requests = () => ui.sent("SAGA_CALCULATE_PATIENT_SUMMARY").length;
  // Waiting for one more request fixes the order: the one caused by the change comes first, the
  // narrower one below second.
  const before = requests();
  await ui.until(() => requests() > before);
  ui.dispatch(patient.sagaCalculatePatientSummary({ patient: true, sessions: false }));
  expect(status().state).toBe("processing");
  expect(diagnoses()).toEqual(["I10"]);
  // The second diagnosis can only come from the records, so `sessions: false` of the later request
  // has not displaced what the earlier one asked for.
  await ui.until(() => diagnoses()?.length === 2);
});

it("keeps a capitation and files that were told while it was worked out", async () => {
  ui.store("p1", [hr("h1", td("I10"))]);
  await open("p1");
  // The check of the capitation has to be over first, or its own answer could replace the value
  // set below.
  await ui.until(() => shown()?._kapitovanyFor === null);
  ui.dispatch(patient.sagaCalculatePatientSummary({ patient: true, sessions: true }));
  const before = patient.selCurrentPatientSummary(ui.state);
  // Written while the calculation is under way. The worker reads the summary again at its end, so
  // this value wins over the one it started with.
  ui.dispatch(patient.redSetPatientSummary({ id: "p1", data: { ...before, _kapitovanyFor: "B@P" } }));
  await calculated();
  expect(shown()?._kapitovanyFor).toBe("B@P");

  ui.dispatch(redSetPluginData({ documentsEnabled: true, documents: { count: 3, lastFile: 1 } }));
  await ui.until(() => (shown()?.["documents"] as { count?: number } | undefined)?.count === 3);
});

it("tells of urgent events: results in one message, each of the others in its own", async () => {
  const priority = (value: number) => ["", { propValue: value }] as [string, object];
  const results = (day: string) =>
    section("b-lv", { date: ["", { propValue: `${day}T08:00:00.000Z` }] }, { priority: 20 });
  ui.store("p1", [
    hr(
      "h1",
      results("2024-03-02"),
      results("2024-03-04"),
      section("b-lv", {}, { priority: 20 }),
      section("p", { text: "zavolať", priority: priority(10) }),
      section("p", { text: "nič", priority: priority(0) }),
    ),
  ]);
  await open("p1");
  // Five sections give two messages: three results share one, "zavolať" has its own, and priority
  // 0 lies below the limit of 10. The shared heading bears the later of the two dates and counts
  // the undated result too.
  await ui.until(() => messages().length === 2);
  const found = messages().sort();
  expect(
    found.map(([, text]) =>
      String(text)
        .replace(/<[^>]*>/g, "")
        .trim(),
    ),
  ).toEqual(["Laboratórne výsledky (04.03.2024) (3)", "zavolať"].sort());
  expect(found.map(([id]) => id)).toEqual(["patient-summary0", "patient-summary1"]);
  expect(sessionDataModel.hasUnsavedEdits).toBe(false);

  // Worked out anew after each change of a record, they stay where the doctor saw them.
  ui.dispatch(redAddUiMessage({ id: "later", text: "neskôr" }));
  ui.dispatch(patient.sagaCalculatePatientSummary({ patient: true, sessions: true }));
  await calculated();
  // The messages are expected to stay as they are, so there is no change to poll for.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(selMessagesList(ui.state)).toEqual(["patient-summary0", "patient-summary1", "later"]);
  ui.dispatch(redAddUiMessage({ id: "later", text: true }));

  ui.dispatch(patient.redSwitchCurrentPatient({ patientId: "p9" }));
  expect(messages()).toEqual([]);
});

it("opens no dialog about a patient over the next one", async () => {
  ui.store("p1", [hr("h1", td("I10"))]);
  ui.store("p2", [hr("h2", td("E78"))]);
  await open("p1");
  const show = (whileLoading: () => void) =>
    ui.dispatch(
      patient.sagaShowChipDetailDialog({
        // Stands in for the loading of the dialog's component: the callback runs after the worker
        // has noted the patient and before it compares him with the current one.
        viewModel: async () => {
          whileLoading();
          return { default: {} };
        },
        model: { title: "Upozornenie", chips: [] },
      }),
    );
  show(() => ui.dispatch(patient.redSwitchCurrentPatient({ patientId: "p2" })));
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(dialogActive()).toBe(false);
  // The same request without a switch does open the dialog, so it was the change of patient that
  // held the first one back.
  show(() => {});
  await ui.until(dialogActive);
  closeAllDialogs();
});
