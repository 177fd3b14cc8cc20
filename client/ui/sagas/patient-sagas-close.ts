/**
 * Closing and cancelling a record. The window only asks: the server lets its plugins send the prescriptions, stores
 * what came of it and tells every window.
 */
import { call, delay, put, race, type SagaGenerator, select } from "typed-redux-saga";
import { hrStates } from "../../../shared/cs.ts";
import { escapeHtml, htmlToText } from "../../../shared/html-text.ts";
import type { Hr } from "../../../shared/types/record.ts";
import { Busy } from "../commands/busy.ts";
import { createCbAddPatientFromStoreToStack, stackEntryOf } from "../commands/callbacks.ts";
import { shownPage } from "../commands/goals.ts";
import { blurActiveElement, pushEditorsToModel } from "../commands/ui-helpers.ts";
import { createError, isLostConnection, normalizeError } from "../features/errors.ts";
import { logStory, qzSafeNet } from "../features/journal.ts";
import type { Goal } from "../libs/key-line.ts";
import { missingSections } from "../libs/merge-content.ts";
import { prompt } from "../libs/prompt.ts";
import { isRecordLocked } from "../libs/record-locks.ts";
import { buildRefKey, reduxChangeKeyToRef } from "../libs/ref-key.ts";
import { getSessionView } from "../libs/session-view.ts";
import { destroyModel, patientDataModel, sessionDataModel } from "../models/index.ts";
import { lastSaved, noteOutcome } from "../models/last-saved.ts";
import { sagaNavigateTo, selRouteName } from "../reducers/app.ts";
import { selCurrentUser, selCurrentUserName } from "../reducers/current-user.ts";
import type { RootState } from "../reducers/index.ts";
import { redAddUiMessage, redCleanMessages, selMessagesItems } from "../reducers/messages.ts";
import {
  AFTER_CLOSE_HR,
  patientModes,
  redChangeCurrentPatientMode,
  redSessionPartialUpdate,
  redSwitchCurrentSession,
  sagaCalculatePatientBilance,
  selCurrentPatientId,
  selCurrentPatientInfo,
  selCurrentPatientSessionId,
  selPatient,
  selSeesSessionEditor,
  selSession,
} from "../reducers/patient.ts";
import { redStoreDismissChange, selReduxStoreChanges } from "../reducers/redux-store-changes.ts";
import { redStackAddPatient, redStackMoveToList } from "../reducers/stack.ts";
import { apiToValues, hasErr } from "./apis/api-helpers.ts";
import { workSagaNavigateTo } from "./app-sagas.ts";
import {
  inTurn,
  workHistoryExpandSessions,
  workPushModelsToStore,
  workPushSessionModelToHx,
  workSagaSwitchCurrentPatient,
} from "./patient-switching.ts";
import {
  dispatchErrorMessage2Ui,
  handlePostToHxErrorResponse,
  logSaga,
  workPushEditorsToModel,
} from "./saga-helpers.ts";
import { takeOverOthers } from "./saving/altered-record.ts";
import { isOvertaken, postToHx, tries } from "./saving/hx-post.ts";
import {
  messageIdOf,
  postState,
  readTimeout,
  type StateAnswer,
  takeAnswer,
} from "./saving/record-outcome.ts";
import { workCleanPatientStore } from "./saving/store-changes-saga.ts";

const state = function* () {
  return (yield* select()) as RootState;
};

const sessionKey = (patientId: string, sessionId: string): string =>
  buildRefKey("session", patientId, sessionId);

/** The page that follows. What was typed without a look at it was meant for the record that has gone. */
const nextPage = (): Goal => ({ ...shownPage(), isUnseen: true });

const showHistory = function* () {
  const params = { mode: patientModes.MODE_HISTORY };
  yield* call(workSagaNavigateTo, sagaNavigateTo({ route: "patient", params }));
};

/** The sign goes with the work, whatever becomes of it. */
function* whileBusy<T>(work: () => Generator<unknown, T>): Generator<unknown, T> {
  Busy.instance.on();
  try {
    return (yield* call(work)) as T;
  } finally {
    Busy.instance.off();
  }
}

// What all answers have in common

/** The record as the server stored it. Older content that still waits for its post must not follow. */
function* takeOverRecord(session: Hr) {
  const { patientId = "", id = "" } = session;
  yield* put(redStoreDismissChange({ id: sessionKey(patientId, id) }));
  if (session.state !== hrStates.open) yield* put(redCleanMessages({ closedId: id }));
  if (!selPatient(yield* state(), patientId)) return;
  noteOutcome(id, session);
  yield* put(redSessionPartialUpdate({ patientId, sessionId: id, data: apiToValues({ ...session }) }));
  yield* put(sagaCalculatePatientBilance({ sessions: true }));
}

const holdsRecord = ({ patientId = "", id = "" }: Hr): boolean =>
  sessionDataModel.refKey === sessionKey(patientId, id);

/** The record is no longer written into: its form is empty, and none is the current one. */
function* leaveRecord(session: Hr) {
  if (selCurrentPatientSessionId(yield* state()) === session.id) {
    yield* put(redSwitchCurrentSession({ sessionId: null }));
  }
  if (holdsRecord(session)) destroyModel(sessionDataModel);
}

/** Why the record is still open: whoever has gone on has to see that, too. A plugin that refuses tells it itself. */
function* tellReason(
  { id = "", patientId = "" }: Pick<Hr, "id" | "patientId">,
  { error }: Pick<NonNullable<StateAnswer["dataForAfterSave"]>, "error">,
) {
  const isTold = selMessagesItems(yield* state()).some(
    ({ untilClosed, session }, key) => untilClosed === true && session === id && key !== messageIdOf(id),
  );
  const known = typeof error === "object" ? error.message : error;
  const text = known === true && !isTold ? unexplained : (known ?? true);
  const about = { patient: patientId, session: id, stays: true, untilClosed: true };
  yield* put(redAddUiMessage({ id: messageIdOf(id), text, severity: 10, ...about }));
}

/** One that failed, or did not answer in time. */
const unexplained = "Dekurz ostal otvorený, lebo ho pripojená služba nespracovala. Uzavrite ho znova.";

const isRefused = ({ dataForAfterSave }: StateAnswer): boolean => Boolean(dataForAfterSave?.error);

/** The record goes on as the server returned it, with what the insurers wrote into its prescriptions. */
function* goOn(session: Hr) {
  const { patientId = "", id = "" } = session;
  const record = selSession(yield* state(), patientId, id);
  if (record && holdsRecord(session)) sessionDataModel.pullFromStore(record, patientId, id);
  sessionDataModel.unfreeze();
  patientDataModel.unfreeze();
}

// Closing

interface CloseRequest {
  /** Closed even when the outside systems refuse. */
  force?: unknown;
  /** Without questions. */
  silent?: boolean;
}

/** Saves what is written. False when there is nothing that could be closed. */
function* saveOpenRecord() {
  const { refKey } = sessionDataModel;
  if (!refKey) return false;
  const result = yield* call(postToHx, refKey, sessionDataModel);
  yield* call(workPushModelsToStore);
  if (!hasErr(result)) {
    yield* call(dispatchErrorMessage2Ui, refKey);
    return true;
  }
  // Otherwise an empty new record is passed over in silence; here the user waits for it to close.
  const failure = yield* call(normalizeError, result.err);
  const { message, details } = failure;
  yield* call(handlePostToHxErrorResponse, refKey, createError(message, { ...details, mute: false }));
  // What is written saves itself when the line is back, and takes that message with it.
  if (isLostConnection(failure)) {
    const { primId: patientId, secId: id } = reduxChangeKeyToRef(refKey);
    const error = "Dekurz ostal otvorený, lebo spojenie so serverom je prerušené. Uzavrite ho znova.";
    yield* call(tellReason, { id, patientId }, { error });
  }
  return false;
}

/**
 * What another window wrote into the record while this one asked must not be lost with the close. Gives the revision
 * that was read.
 */
function* takeOverLatest(): SagaGenerator<string | undefined> {
  const { refKey } = sessionDataModel;
  if (!refKey) return undefined;
  const ref = reduxChangeKeyToRef(refKey);
  try {
    const { read } = yield* race({ read: call(takeOverOthers, ref), late: delay(readTimeout) });
    return read;
  } catch {
    // Without an answer, the close itself tells what is wrong.
    return undefined;
  }
}

/** True when the record may be closed as it is. */
function* confirmClose() {
  const patient = patientDataModel.dataToState();
  const record = sessionDataModel.dataToState();
  if (!patient || !record) return false;
  const { checkHrDialog } = yield* call(() => import("../commands/check-hr-dialog.ts"));
  const info = selCurrentPatientInfo(yield* state()) ?? null;
  const { confirmed, errors } = yield* call(checkHrDialog, patient, record, info, true);
  if (!confirmed || errors.length > 0) return confirmed;
  const user = selCurrentUser(yield* state());
  if (user && !Number(user.prefs["hr_close_confirm"] ?? 0)) return true;
  blurActiveElement();
  const question = { header: "Uzavrieť vyšetrenie", body: "Ste si istý, že chcete uzavrieť vyšetrenie?" };
  return !(yield* call(prompt, question)).wasCancelled;
}

/** Who closes a record is the one who worked on it last. */
function closedRecord(record: Hr, userName: string | undefined, force: boolean, silent: boolean): Hr {
  const u = record["u"];
  return {
    ...record,
    ...(u === userName ? {} : { createdBy: record["createdBy"] || u, u: userName }),
    state: hrStates.closed,
    force,
    ...(silent ? { silent: 1 } : {}),
  };
}

export function* workSagaSessionClose({
  force,
  silent = false,
}: CloseRequest = {}): SagaGenerator<Goal | undefined> {
  logStory({ action: "SAGA_SESSION_CLOSE", force, silent });
  const before = yield* state();
  const patientId = selCurrentPatientId(before);
  const openedId = selCurrentPatientSessionId(before);
  if (!patientId || !openedId) {
    yield* logSaga("workSagaSessionClose: early return");
    return undefined;
  }
  if (isRecordLocked(sessionKey(patientId, openedId))) return undefined;
  const opened = selSession(before, patientId, openedId);
  if (opened) sessionDataModel.pullFromStore(opened, patientId, openedId);

  try {
    const isSaved = yield* call(whileBusy<boolean>, function* save() {
      yield* call(workPushEditorsToModel);
      // Its deleted prescriptions would go to the insurers.
      if (getSessionView()?.restoreEmptied()) return false;
      // Of a house call yesterday, all would be claimed and prescribed today.
      if (!silent && getSessionView()?.tellOfUnreadTime()) return false;
      sessionDataModel.freeze();
      return yield* call(saveOpenRecord);
    });
    if (!isSaved) return undefined;
    if (sessionDataModel.state !== hrStates.open) {
      sessionDataModel.unfreeze();
      yield* put(redSwitchCurrentSession({ sessionId: null }));
      yield* call(showHistory);
      return nextPage();
    }
    if (!silent && !(yield* call(confirmClose))) return undefined;

    yield* call(whileBusy<void>, function* close(turn = 1): SagaGenerator<void> {
      patientDataModel.freeze();
      const revision = silent ? undefined : yield* call(takeOverLatest);
      // Another window may have closed it while this one asked.
      const now = yield* state();
      const sessionId = sessionDataModel._storeSessionId;
      const record = selSession(now, patientId, sessionId);
      const isCurrent =
        selCurrentPatientId(now) === patientId && selCurrentPatientSessionId(now) === sessionId;
      if (!record?.id || !isCurrent || record.state !== hrStates.open) return;
      const ids = { modelHrId: sessionDataModel.id, storeHrId: sessionId, payloadHrId: record.id };
      qzSafeNet("ws-close", ids, record.id, true);
      const closed = closedRecord(record, selCurrentUserName(now), force === true, silent);
      const outcome = yield* call(postState, closed, record.state, inTurn(endLateClose), revision);
      if (!outcome) return;
      if (isOvertaken(outcome) && turn < tries) yield* call(close, turn + 1);
      else if (hasErr(outcome))
        yield* call(handlePostToHxErrorResponse, sessionDataModel.refKey, outcome.err);
      else yield* call(workSagaRemoteSessionClosedWe, outcome);
    });
    // What could not be closed has to be seen first.
    return sessionDataModel.refKey ? undefined : nextPage();
  } finally {
    sessionDataModel.unfreeze();
    patientDataModel.unfreeze();
    // The questions and the busy sign have taken the caret away.
    if (sessionDataModel.refKey) getSessionView()?.focusEditor();
  }
}

/** The answer to this window's own closing, while the user waits for it. */
export function* workSagaRemoteSessionClosedWe(answer: StateAnswer) {
  const { dataForAfterSave = {}, wasSilent = false } = answer;
  const { session } = dataForAfterSave;
  if (!session?.id || !session.patientId) return;
  const { id, patientId } = session;
  qzSafeNet("ws-closed-we", { modelHrId: sessionDataModel._storeSessionId, payloadHrId: id }, id, true);
  yield* call(takeOverRecord, session);
  if (isRefused(answer)) {
    yield* call(goOn, session);
    yield* call(tellReason, session, dataForAfterSave);
    return;
  }
  yield* call(tellReason, session, {});
  yield* call(leaveRecord, session);
  const patient = selPatient(yield* state(), patientId);
  if (patient && !wasSilent) createCbAddPatientFromStoreToStack(patient, true, false, true)();
  const preferred = selCurrentUser(yield* state())?.prefs["hr_close_after"] || AFTER_CLOSE_HR[0].name;
  const target = wasSilent ? AFTER_CLOSE_HR[0].name : preferred;
  yield* logSaga("afterHrClose", { targetMode: target });
  if (target === AFTER_CLOSE_HR[0].name) {
    yield* call(workHistoryExpandSessions, { sessionId: id });
    const changeMode = patientModes.MODE_HISTORY;
    yield* call(workSagaSwitchCurrentPatient, { patientId, changeMode });
    return;
  }
  const params = { focusReasonOn: stackEntryOf(patient ?? {}).query };
  yield* call(workSagaNavigateTo, sagaNavigateTo({ route: "stack", params }));
  yield* call(workSagaSwitchCurrentPatient, { patientId: null });
  yield* put(redChangeCurrentPatientMode(patientModes.MODE_DEMOGRAPHICS));
  yield* call(workCleanPatientStore);
}

/** The same when the window has gone on meanwhile: whoever is elsewhere by now stays there, and keeps typing. */
function* endLateClose(answer: StateAnswer) {
  const { dataForAfterSave = {}, wasSilent } = answer;
  const { session } = dataForAfterSave;
  if (!session?.id) return;
  const now = yield* state();
  if (selCurrentPatientSessionId(now) === session.id && selSeesSessionEditor(now)) {
    yield* call(whileBusy<void>, () => workSagaRemoteSessionClosedWe(answer));
    return;
  }
  yield* call(takeOverRecord, session);
  yield* call(tellReason, session, dataForAfterSave);
  if (isRefused(answer)) return;
  yield* call(leaveRecord, session);
  const patient = selPatient(yield* state(), session.patientId);
  const place = { unshift: true, targetList: "pastPatientsList" as const };
  if (patient && !wasSilent) yield* put(redStackAddPatient({ ...stackEntryOf(patient), ...place }));
}

/** What was changed in a record that is closed already is saved, and the record is left. */
export function* workSagaSessionCloseAlreadyClosed() {
  logStory({ action: "SAGA_SESSION_CLOSE_ALREADY_CLOSED" });
  qzSafeNet("ws-close-closed", "", sessionDataModel._storeSessionId, true);
  yield* call(workPushSessionModelToHx);
  // A cancellation that he took for removed would still go to the insurer.
  if (getSessionView()?.restoreEmptied() || getSessionView()?.tellOfUnreadTime()) return undefined;
  yield* call(workPushModelsToStore);
  // What follows is meant for this visit: its paper, its cancellation, the next correction.
  const { _storeSessionId: sessionId } = sessionDataModel;
  if (sessionId) yield* call(workHistoryExpandSessions, { sessionId });
  yield* put(redSwitchCurrentSession({ sessionId: null }));
  yield* call(showHistory);
  return nextPage();
}

// Cancelling

export function* workSagaSessionCancel({
  patientId,
  sessionId,
}: {
  patientId?: string | null;
  sessionId?: string | null;
}) {
  logStory({ action: "SAGA_SESSION_CANCEL", patientId, sessionId });
  const ids = { modelHrId: sessionDataModel._storeSessionId, payloadHrId: sessionId };
  qzSafeNet("ws-cancel", ids, sessionId ?? null, true);
  if (!patientId || !sessionId || isRecordLocked(sessionKey(patientId, sessionId))) return undefined;
  yield* call(whileBusy<void>, function* cancel() {
    yield* call(workPushSessionModelToHx);
    yield* call(workPushModelsToStore);
    const record = selSession(yield* state(), patientId, sessionId);
    if (record?.state !== hrStates.closed) return;
    const canceled = { ...record, state: hrStates.canceled, force: true, grantSave: 1 };
    const outcome = yield* call(postState, canceled, record.state, inTurn(endCancel));
    if (!outcome) return;
    if (hasErr(outcome)) {
      yield* call(handlePostToHxErrorResponse, sessionKey(patientId, sessionId), outcome.err);
    } else yield* call(endCancel, outcome);
  });
  return nextPage();
}

function* endCancel(answer: StateAnswer) {
  const { session } = answer.dataForAfterSave ?? {};
  if (!session?.id) return;
  yield* call(takeOverRecord, session);
  yield* call(tellReason, session, answer.dataForAfterSave ?? {});
  if (isRefused(answer)) return;
  yield* call(leaveRecord, session);
  const now = yield* state();
  const patient = selPatient(now, session.patientId);
  if (patient) yield* put(redStackMoveToList({ query: stackEntryOf(patient).query, to: "past" }));
  if (selCurrentPatientId(now) !== session.patientId || selRouteName(now) !== "patient") return;
  yield* put(redSwitchCurrentSession({ sessionId: null }));
  yield* call(showHistory);
}

// What other windows closed or cancelled

/** Closed or cancelled: the announcement belongs to the worker that waits for it, or comes from another window. */
export function* workRemoteStateChanged(answer: StateAnswer) {
  if (!takeAnswer(answer)) yield* call(workSagaRemoteSessionClosedForeign, answer);
}

/** What was written here and is missing in the record as the server keeps it, as markup to copy from. */
function lostText(now: RootState, session: Hr, isSent: boolean): string {
  const { patientId = "", id = "" } = session;
  const known = selSession(now, patientId, id);
  const written = holdsRecord(session) ? sessionDataModel.dataToState() : known;
  if (!written) return "";
  const isUnsaved = isSent || selReduxStoreChanges(now).has(sessionKey(patientId, id));
  const hasTitle = written.summary !== session.summary && (isUnsaved || written.summary !== known?.summary);
  const saved = (lastSaved(id) ?? known)?.data ?? {};
  const sections = missingSections(written.data ?? {}, saved, session.data ?? {});
  const lines = sections.map(({ value }) =>
    Object.values(value)
      .map((field) => htmlToText(field?.value).trim())
      .filter(Boolean)
      .join(", "),
  );
  return [...(hasTitle ? [written.summary ?? ""] : []), ...lines]
    .filter(Boolean)
    .map((line) => `<p>${escapeHtml(line).replaceAll("\n", "<br>")}</p>`)
    .join("");
}

const foreignMessages = {
  written: "Váš aktuálny dekurz bol práve uzavretý. Všetky vaše zmeny budú zamietnuté!",
  shown: "Prebehne obnovenie dát vášho aktuálneho pacienta...",
};

export function* workSagaRemoteSessionClosedForeign(answer: StateAnswer) {
  const { session } = answer.dataForAfterSave ?? {};
  if (!session?.id || !session.patientId) return;
  const { id, patientId } = session;
  const now = yield* state();
  if (isRefused(answer)) {
    // Still open: what is being typed into it here stays.
    yield* put({ type: "REMOTE_PATIENT_HR_ALTERED", payload: { patientId, hr: session } });
    return;
  }
  if (holdsRecord(session)) pushEditorsToModel();
  const isOpen = holdsRecord(session) && selSeesSessionEditor(now);
  const isWritten =
    isOpen ||
    answer.hasRefusedSave ||
    (holdsRecord(session) && sessionDataModel.hasUnsavedEdits) ||
    selReduxStoreChanges(now).has(sessionKey(patientId, id));
  const isKnown = selSession(now, patientId, id)?.state === session.state;
  const html = isWritten && lostText(now, session, Boolean(answer.hasRefusedSave));
  // A late save may be answered behind the announcement: the words in that message must stay.
  if (html || (!isKnown && (isWritten || selCurrentPatientId(now) === patientId))) {
    qzSafeNet("ws-closed-we", { modelHrId: sessionDataModel._storeSessionId, payloadHrId: id }, id, true);
    const text = foreignMessages[isWritten ? "written" : "shown"];
    yield* put(
      redAddUiMessage({
        id: messageIdOf(id),
        text,
        severity: 10,
        patient: patientId,
        // Lost words are often missed only over the next patient.
        ...(html ? { html, stays: true } : { autoremove: 2000 }),
      }),
    );
  }
  const follow = function* () {
    if (holdsRecord(session)) sessionDataModel.freeze();
    yield* call(takeOverRecord, session);
    yield* call(leaveRecord, session);
    if (isOpen) yield* call(showHistory);
  };
  // The sign takes the focus from who is typing, so only he sees it whose record it is.
  if (isOpen) yield* call(whileBusy<void>, follow);
  else yield* call(follow);
}
