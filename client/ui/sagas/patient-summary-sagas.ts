/** The health summary of the open patient, and what of it speaks up by itself: messages and a warning. */
import { call, fork, put, type SagaGenerator, select, spawn } from "typed-redux-saga";
import { escapeHtml } from "../../../shared/html-text.ts";
import { dateToMonthId } from "../../../shared/month.ts";
import { collectEvents, type PatientEvent } from "../../../shared/patient-events.ts";
import { calculatePatientSummary, transformUdalostiToSummaries } from "../../../shared/patient-summary.ts";
import { asNumber } from "../../../shared/scalar.ts";
import { summaryTransforms } from "../../../shared/summary/index.ts";
import type { PatientSummaryData, Sessions, StateInfo } from "../../../shared/summary/types.ts";
import { toDate } from "../../../shared/time-helper.ts";
import type { Patient } from "../../../shared/types/record.ts";
import { isWritable, openBesideText } from "../commands/goals.ts";
import { handsRest } from "../commands/ui-helpers.ts";
import { dialogActive, openDialog } from "../libs/dialogs.ts";
import { environment } from "../libs/environment.ts";
import { blurActiveElement } from "../libs/focus.ts";
import { inSlices } from "../libs/give-way.ts";
import { placeToGoOn } from "../libs/keep-writing.ts";
import { typingPause } from "../libs/key-line.ts";
import { currentPatientKey } from "../libs/ref-key.ts";
import { liveRecords } from "../models/index.ts";
import { selPluginDocuments } from "../reducers/app.ts";
import {
  checkCurrentUserSpecialization,
  selConfigSumar,
  selCurrentIdentity,
  selCurrentUser,
  selCurrentUserIdentity,
} from "../reducers/current-user.ts";
import type { RootState } from "../reducers/index.ts";
import { redAddUiMessage, selMessagesItems, summaryProcess, type UiMessage } from "../reducers/messages.ts";
import {
  type CalculationRequest,
  type PatientSummary,
  redSetPatientSummary,
  redSetPatientSummaryStatus,
  sagaCalculatePatientSummary,
  sagaShowChipDetailDialog,
  selCurrentPatient,
  selCurrentPatientId,
  selCurrentPatientSessionId,
  selCurrentPatientSummary,
  selCurrentPatientSummaryStatus,
  summaryStatusStates,
} from "../reducers/patient.ts";
import { redSearchSaveUi } from "../reducers/search.ts";
import { debounceWorkerLeading, takeEvery, takeLeading } from "./saga-helpers.ts";

const state = function* () {
  return (yield* select()) as RootState;
};

/** From these priorities on an event becomes a message, and a warning when the patient is opened. */
const MESSAGE = 10;
const WARNING = 20;

// Calculating

/** What the server and the check of the capitation tell of a patient; all else is worked out from his records. */
const knownBeside = ({ "@my": info, _kapitovanyFor }: PatientSummary = {}): PatientSummary => ({
  ...(info && { "@my": info }),
  ...(_kapitovanyFor !== undefined && { _kapitovanyFor }),
});

function summaryContext(now: RootState): StateInfo {
  const identity = selCurrentUserIdentity(now);
  const code = identity?.info.code ?? selCurrentIdentity(now);
  const { enabled, _data } = selPluginDocuments(now);
  return {
    dMonth: dateToMonthId(new Date()),
    currentPatientSession: selCurrentPatientSessionId(now),
    currentUserIdentity: { info: { ...identity?.info, ...(code && { code }) } },
    // Until the host has told what the folder holds, the summary keeps what it knows of it.
    pluginDocuments: { enabled: enabled && _data !== null, _data },
    debug: environment.debug,
  };
}

interface Calculation {
  data: PatientSummary;
  errors: unknown[];
}

/** Key by key, so that thousands of records keep nobody from typing. */
function* applyRules(
  now: RootState,
  records: Sessions,
  request: CalculationRequest,
): SagaGenerator<Calculation> {
  const patient = selCurrentPatient(now) as Patient;
  const context = summaryContext(now);
  const config = selConfigSumar(now) ?? null;
  const giveWay = inSlices();
  let data = { ...selCurrentPatientSummary(now) } as PatientSummaryData;
  const errors: unknown[] = [];
  for (const key of request.sessions ? Object.keys(summaryTransforms) : []) {
    const part = { summary: { [key]: true } };
    const result = calculatePatientSummary(patient, records, request, data, context, part, config);
    data = result.data;
    errors.push(...(result.errors ?? []));
    yield* call(giveWay);
  }
  return { data: data as PatientSummary, errors };
}

const momentOf = ({ d }: Pick<PatientEvent, "d">): number => {
  const moment = toDate(d).getTime();
  return Number.isNaN(moment) ? Number.MAX_VALUE : moment;
};

/** Appointments and what follows from the records, the earliest first. */
function eventsOf(now: RootState, records: Sessions, request: CalculationRequest): PatientEvent[] {
  const appointments = (selCurrentPatientSummary(now)?.["@my"]?.["appos"] ?? []) as PatientEvent[];
  const events = collectEvents(
    selCurrentPatient(now) as Patient,
    records,
    request,
    undefined,
    selConfigSumar(now),
    { checkCurrentUserSpecialization: (codes) => checkCurrentUserSpecialization(now, codes) },
  );
  const found = transformUdalostiToSummaries(events) as PatientEvent[];
  return [...appointments, ...found].sort((a, b) => momentOf(a) - momentOf(b));
}

/** Each fault once: a rule may have failed for every record. */
const faultsOf = (errors: readonly unknown[]): string[] => [
  ...new Set(errors.map((error) => (error instanceof Error ? error.message : String(error)))),
];

export function* workSagaCalculatePatientSummary(request: CalculationRequest) {
  const before = yield* state();
  const patientId = selCurrentPatientId(before);
  const records = liveRecords(before);
  let data: PatientSummary = {};
  let errors: unknown[] = [];
  if (Object.keys(records).length > 0) {
    ({ data, errors } = yield* call(applyRules, before, records, request));
    try {
      data["events"] = eventsOf(before, records, request);
    } catch (error) {
      errors.push(error);
    }
  }

  // Without a pause from here on: what the server has told meanwhile is kept.
  const now = yield* state();
  const id = selCurrentPatientId(now);
  if (id !== currentPatientKey(patientId)) return;
  if (id && selCurrentPatient(now)) {
    const summary = { ...data, ...knownBeside(selCurrentPatientSummary(now)) };
    yield* put(redSetPatientSummary({ id, data: summary }));
  }
  const { done, failed } = summaryStatusStates;
  // Where no rule has run, what failed before is still missing.
  const earlier = request.sessions ? [] : selCurrentPatientSummaryStatus(now).errors;
  const faults = faultsOf([...earlier, ...errors]);
  yield* put(redSetPatientSummaryStatus({ state: faults.length ? failed : done, errors: faults }));
  yield* call(workSagaPatientSummaryMessages);
  if (id && request.patientChanged) yield* spawn(warnInPause, id);
}

/** Requests that come while others wait are answered with them: what they name adds up until a calculation has ended. */
function* followRequests() {
  let asked: CalculationRequest & { isUrgent?: boolean } = {};

  const waitFor = ({ payload }: { payload: CalculationRequest }): number => {
    const { patient, sessions, patientChanged } = payload;
    asked = {
      patient: Boolean(patient || asked.patient),
      sessions: Boolean(sessions || asked.sessions),
      patientChanged: Boolean(patientChanged || asked.patientChanged),
      isUrgent: Boolean(patientChanged || (patient && sessions) || asked.isUrgent),
    };
    return asked.isUrgent ? 0 : 2000;
  };
  const answer = function* answerRequests() {
    try {
      yield* call(workSagaCalculatePatientSummary, asked);
    } catch (error) {
      const { failed } = summaryStatusStates;
      yield* put(redSetPatientSummaryStatus({ state: failed, errors: faultsOf([error]) }));
    }
    asked = {};
  };

  yield* takeEvery(sagaCalculatePatientSummary, function* noteProcessing() {
    yield* put(redSetPatientSummaryStatus({ state: summaryStatusStates.processing }));
  });
  yield* debounceWorkerLeading(sagaCalculatePatientSummary, answer, null, waitFor);
}

// Speaking up

function messageOfFaults(errors: readonly string[]): UiMessage {
  const list = errors.map((error) => `<li>${escapeHtml(error)}</li>`).join("");
  return {
    id: "summary-status-errors",
    text: "Chyba výpočtu sumára",
    severity: 5,
    html: `<h3>Chyby výpočtu sumára</h3><ul>${list}</ul>`,
  };
}

const eventsFrom = (now: RootState, priority: number): PatientEvent[] =>
  ((selCurrentPatientSummary(now)?.["events"] ?? []) as PatientEvent[]).filter(
    ({ data }) => asNumber(data.priority) >= priority,
  );

export function* workSagaPatientSummaryMessages() {
  const { messagesOfEvents } = yield* call(() => import("../resources/summary/event-messages.ts"));
  const now = yield* state();
  const { errors } = selCurrentPatientSummaryStatus(now);
  const messages = messagesOfEvents(eventsFrom(now, MESSAGE)).map((message, index) => ({
    ...message,
    id: `${summaryProcess}${index}`,
  }));
  if (errors.length) messages.push(messageOfFaults(errors) as (typeof messages)[number]);
  // Those that stay keep their place in the list.
  for (const message of messages) yield* put(redAddUiMessage({ ...message, processId: summaryProcess }));
  const ids = new Set(messages.map(({ id }) => id));
  for (const { id, processId } of selMessagesItems(yield* state()).values()) {
    if (processId === summaryProcess && id && !ids.has(String(id)))
      yield* put(redAddUiMessage({ id, text: true }));
  }
}

export function* workSagaPatientSummaryPopupDialog() {
  const now = yield* state();
  const chips = eventsFrom(now, WARNING).filter(({ html }) => html);
  if (chips.length === 0 || selCurrentUser(now)?.prefs["disableModalNotifications"]) return;
  yield* put(sagaShowChipDetailDialog({ model: { title: "Upozornenie", chips }, isUnasked: true }));
}

/** Who is typing, or is about to choose or to answer something, gets the warning afterwards. */
function* warnInPause(patientId: string) {
  yield* call(handsRest);
  if (currentPatientKey(patientId) !== selCurrentPatientId(yield* state())) return;
  yield* call(workSagaPatientSummaryPopupDialog);
}

/** What is typed while it is about to open still goes where it should, and the next words go on there. */
export function* workSagaShowChipDialog({
  viewModel = () => import("../resources/summary/chip-dialog/chip-dialog-default.vue"),
  model,
  isUnasked = false,
}: ReturnType<typeof sagaShowChipDetailDialog>["payload"]) {
  if (dialogActive()) return;
  const patientId = selCurrentPatientId(yield* state());
  const { default: component } = yield* call(viewModel);
  if (!isUnasked) yield* call(typingPause, 330);
  // Who types on may have opened the next patient with it: these chips are not his.
  const isOfOther = currentPatientKey(patientId) !== selCurrentPatientId(yield* state());
  if (dialogActive() || isOfOther) return;
  const place = placeToGoOn();
  blurActiveElement();
  const open = () => openDialog(component, model);
  yield* call(isUnasked ? openBesideText : open, open);
  if (!isWritable(place)) yield* put(redSearchSaveUi({ focusEditor: true }));
}

export default function* summarySagas() {
  yield* fork(followRequests);
  yield* takeLeading(sagaShowChipDetailDialog, function* showChips({ payload }) {
    yield* call(workSagaShowChipDialog, payload);
  });
}
