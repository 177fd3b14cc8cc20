/** The root of the work on a patient: which action starts which worker, and the small workers of its own. */
import { call, delay, fork, put, race, select, take } from "typed-redux-saga";
import {
  getTempPatientId,
  getTempSessionId,
  isTempPatientId,
  isTempSessionId,
  prepareNewPatient,
} from "../../../shared/clever-data.ts";
import { formatDay } from "../../../shared/date-math.ts";
import { escapeHtml } from "../../../shared/html-text.ts";
import { hasSentPrescription } from "../../../shared/registered-prescriptions.ts";
import { removeAccents } from "../../../shared/remove-accents.ts";
import { asText } from "../../../shared/scalar.ts";
import type { FolderInfo } from "../../../shared/types/desktop.ts";
import type { RemotePayloads } from "../../../shared/types/frames.ts";
import type { Hr } from "../../../shared/types/record.ts";
import { Busy } from "../commands/busy.ts";
import { stackEntryOf } from "../commands/callbacks.ts";
import { searchAndFollow } from "../commands/follow.ts";
import { openBesideText, openPatient, shownPage } from "../commands/goals.ts";
import {
  renderHrList,
  renderPatientCard,
  renderWhatStays,
  takeOpenCancellations,
} from "../commands/render-for-dialogs.ts";
import {
  flushEditors,
  focusDemogrAdresa,
  handsRest,
  pushEditorsToModel,
  qzDispatchUiMessage,
  uiToggleSpeeddial,
} from "../commands/ui-helpers.ts";
import { createError } from "../features/errors.ts";
import { dropSentence, goalOf } from "../libs/key-line.ts";
import { type PromptModel, prompt } from "../libs/prompt.ts";
import {
  buildRefKey,
  currentKey,
  currentPatientKey,
  type RefKey,
  reduxChangeKeyToRef,
} from "../libs/ref-key.ts";
import { getVmRef, vmRegister } from "../libs/ui-state.ts";
import {
  destroyModel,
  patientDataModel,
  sessionDataModel,
  sessionReportingDataModel,
} from "../models/index.ts";
import { primusOpen, redSetPluginData, sagaNavigateTo } from "../reducers/app.ts";
import type { AnyActionCreator } from "../reducers/create-action.ts";
import {
  cuIdentityChanged,
  selCurrentIdentity,
  selCurrentUser,
  selPreferredPatientMode,
} from "../reducers/current-user.ts";
import type { RootState } from "../reducers/index.ts";
import { nameOf, redAddUiMessage } from "../reducers/messages.ts";
import {
  clearSessionChanges,
  findCurrentSessionReportingKeyByMode,
  isOnlyPrepared,
  isReportingMode,
  type PatientSummary,
  patientModes,
  redChangeCurrentPatientMode,
  redCleanPatientData,
  redPushModelsToStore,
  redSessionAsNew,
  redSessionPartialUpdate,
  redSetPatientInfo,
  redSwitchCurrentReporting,
  redSwitchCurrentSession,
  redUpsertPatient,
  type StorePatient,
  sagaAddPatientToStack,
  sagaCalculatePatientBilance,
  sagaCalculatePatientSummary,
  sagaChangeCurrentPatientMode,
  sagaCreatePatient,
  sagaCreatePatientDone,
  sagaCreatePatientHx,
  sagaDevBuildPatientInfo,
  sagaDevDeleteHrs,
  sagaDevDeletePatient,
  sagaDevFixHrs,
  sagaDevKillDoklady,
  sagaExportHr,
  sagaExportPatient,
  sagaExportVzor,
  sagaHrAppendObj,
  sagaHrAppendSection,
  sagaHrAppendSectionPreukazTrvaniaDpn,
  sagaHrAppendXpn,
  sagaHrAppendXr,
  sagaHrIndex,
  sagaHrUpdateRecommendation,
  sagaImportPatient,
  sagaImportVzor,
  sagaKeepDeletedSession,
  sagaNavigateToHr,
  sagaPatientCheckKapitovany,
  sagaPatientContact,
  sagaPatientInfoRefresh,
  sagaPatientInfoUpdate,
  sagaPrepareNewHr,
  sagaReloadPatientIfExists,
  sagaReportingKill,
  sagaReportingLoadOrPrecreate,
  sagaReportingReset,
  sagaSessionCancel,
  sagaSessionClose,
  sagaSessionCloseAlreadyClosed,
  sagaShowPatientInfo,
  sagaSwitchCurrentPatient,
  sagaSwitchCurrentSession,
  sagaSwitchCurrentSessionDone,
  sagaTakeOverVisit,
  selCurrentPatient,
  selCurrentPatientId,
  selCurrentPatientMode,
  selCurrentPatientReportingsCollection,
  selCurrentPatientSession,
  selCurrentPatientSessionId,
  selCurrentPatientSummary,
  selPatient,
  selSession,
  selSessionChanges,
  selUnusedPatientTempId,
  sessionReportingKill,
} from "../reducers/patient.ts";
import {
  redStoreChangeSave,
  redStoreDismissChange,
  sagaDisposePatientNow,
  sagaStoreForceProcessing,
  selReduxStoreChanges,
} from "../reducers/redux-store-changes.ts";
import { endCharacter, redSearchSaveUi, type SearchItem, sagaSearchEmit } from "../reducers/search.ts";
import { redStackDeletePatient } from "../reducers/stack.ts";
import { hasErr } from "./apis/api-helpers.ts";
import recordIndex from "./apis/hrs.ts";
import { destroyDoklady } from "./apis/hx-doklad.ts";
import { destroyMonth } from "./apis/hx-month.ts";
import {
  hxCreatePatientInfo,
  hxDeleteHrs,
  hxDeletePatient,
  hxFetchDoc,
  hxFetchPatientCode,
  hxFixHrs,
  hxPostPatient,
} from "./apis/hx-patient.ts";
import { searchOnHxMulti } from "./apis/hx-search.ts";
import { workSagaNavigateTo } from "./app-sagas.ts";
import {
  workGiveRecord,
  workSagaCalculatePatientBilance,
  workSagaDevBuildPatientInfo,
  workSagaPatientCheckKapitovany,
  workSagaPatientInfoRefresh,
  workSagaPatientInfoUpdate,
  workSagaShowPatientInfo,
} from "./patient-info-sagas.ts";
import { workTakeOverMissed, workTakeOverNews } from "./patient-news.ts";
import {
  workSagaHrAppendObj,
  workSagaHrAppendSection,
  workSagaHrAppendSectionPreukazTrvaniaDpn,
  workSagaHrAppendXPN,
  workSagaHrAppendXR,
  workSagaHrUpdateRecommendation,
} from "./patient-sagas-alter.ts";
import {
  workRemoteStateChanged,
  workSagaSessionCancel,
  workSagaSessionClose,
  workSagaSessionCloseAlreadyClosed,
} from "./patient-sagas-close.ts";
import {
  workSagaExportHr,
  workSagaExportPatient,
  workSagaExportVzor,
  workSagaImportPatient,
  workSagaImportVzor,
} from "./patient-sagas-impexp.ts";
import {
  workSagaReportingKill,
  workSagaReportingLoadOrPrecreate,
  workSagaReportingReset,
} from "./patient-sagas-reporting.ts";
import summarySagas from "./patient-summary-sagas.ts";
import {
  inTurn,
  workOpenPatient,
  workPushModelsToHx,
  workPushModelsToStore,
  workPushPatientModelToHx,
  workPushSessionReportingModelToHx,
  workSagaDisposePatientNow,
  workSagaNavigateToHR,
  workSagaPatientContact,
  workSagaPrepareNewHr,
  workSagaReloadPatientIfExists,
  workSagaSafeFlushModels,
  workSagaSwitchCurrentPatient,
  workSagaSwitchCurrentSession,
  workSagaSwitchCurrentSessionDone,
} from "./patient-switching.ts";
import {
  debounceWorkerLeading,
  handleErrorFromSaga,
  holding,
  takeEvery,
  takeLeading,
  type UiAction,
  type Worker,
} from "./saga-helpers.ts";
import { takeOverAltered } from "./saving/altered-record.ts";
import { isUntouched } from "./saving/push-models.ts";
import { workCleanPatientStore } from "./saving/store-changes-saga.ts";
import { mayBeStored } from "./saving/write-document.ts";

/**
 * Errors from deleting records are filed under the patient kind without an id. Deleting a patient
 * uses the key with his own id instead.
 */
const errorKey = buildRefKey("patient");
const state = function* () {
  // Each call reads the store anew. A state kept in a constant is a snapshot, so the workers ask
  // again after a step that may have changed something, such as a push of the models.
  return (yield* select()) as RootState;
};

/** Long work ends a moment after its last change, so that the sign does not flicker. */
const readyLater = (): void => {
  // The timer runs outside the saga, so the worker ends at once and the sign goes off half a
  // second later. Callers put this into a finally, so that failed work ends the sign too.
  setTimeout(() => Busy.instance.off(), 500);
};

// Creating

export function* workSagaCreatePatient({ query }: { query: string }) {
  // It stays undefined until the new card has been pushed. If something throws earlier, the
  // finally below still reports the end, but with an empty payload instead of an id.
  let patientId: string | undefined;
  Busy.instance.on();
  try {
    // Whatever is open now is flushed first, because the patient model is destroyed and filled
    // with the new patient a few lines below.
    yield* call(workSagaSafeFlushModels);
    const key = selUnusedPatientTempId(yield* state()) ?? getTempPatientId();
    const data = prepareNewPatient(query) as unknown as StorePatient;
    // The key may be one that was used before, so a change still queued under it could belong to
    // the earlier attempt. It goes before the fresh data is put under the same key.
    yield* put(redStoreDismissChange({ id: buildRefKey("patient", key) }));
    yield* put(redUpsertPatient({ id: key, data, sessions: [], reportings: [] }));
    destroyModel(patientDataModel);
    // The page would bind it to the old patient again, who is still the current one.
    patientDataModel.freeze();
    patientDataModel.pullFromStore(data, key);
    yield* call(workPushPatientModelToHx);
    // The push may have given the patient a stored id, so the model is asked again: first for its
    // id, then for the key it has in the store. The key chosen above is the last resort. The order
    // matters, as the switch below must get the id that is valid after the push.
    patientId = patientDataModel.id ?? patientDataModel._storePatientId ?? key;
    yield* call(workPushModelsToStore);
    const changeMode = patientModes.MODE_DEMOGRAPHICS;
    // The worker is called directly and not through its action, so the switch has finished before
    // the goal is returned. It also means that the listener which waits for a call of another
    // patient does not take this switch for one.
    yield* call(workSagaSwitchCurrentPatient, { patientId, changeMode });
    // The address field is looked up when somebody calls this function, not now, when the form may
    // not be on the page yet. Without the form or its input the result is undefined.
    const place = () => (getVmRef(vmRegister.demog) || undefined)?.["addressInput"]?.();
    return { ...openPatient(patientId), place };
  } finally {
    // The model is unfrozen on failure as well, or it would stay frozen for whoever is opened
    // next. The end is announced last, and that starts the short wait after which the address gets
    // the focus.
    patientDataModel.unfreeze();
    Busy.instance.off();
    yield* put(sagaCreatePatientDone(patientId ? { patientId } : {}));
  }
}

/**
 * Unlike the worker above, this one posts the patient straight to the server and does not open his
 * card. On success it searches for the code that the server returned and focuses the first result,
 * so he can be opened from there.
 */
export function* workSagaCreatePatientHx({ query }: { query: string }) {
  const data = prepareNewPatient(query) as unknown as StorePatient;
  // The server takes nobody without a number or a name. His card says what is missing.
  if (!data.code || !data.lastName) {
    // The action is dispatched rather than the worker called, so this creation goes through the
    // table and waits its turn like one that was asked for directly.
    yield* put(sagaCreatePatient({ query }));
    return;
  }
  Busy.instance.on();
  try {
    const patient = yield* call(hxPostPatient, data);
    // An answer without a code gives nothing to search for, so the work ends quietly here. The
    // finally still takes the sign away.
    if (!patient?.code) return;
    yield* put(
      sagaSearchEmit({ query: `kod=${patient.code}`, isOpen: true, focusEditor: true, focusedIndex: 0 }),
    );
  } catch (error) {
    yield* call(handleErrorFromSaga, buildRefKey("workSagaCreatePatientHx"), error);
  } finally {
    Busy.instance.off();
  }
}

/**
 * The search finds this one patient and puts him into the waiting room; at once, or the next search would take its place.
 * What was just written in his card is saved before: of somebody new it would find nobody, or another of his name.
 */
export function* workSagaAddPatientToStack() {
  // The key is remembered from before the saving, because a new patient may get another one by it.
  // Afterwards currentKey translates the remembered key, and the result must equal the key of the
  // model. If another card was opened during the saving, the two differ and nobody is put into the
  // waiting room.
  const { refKey, id, hasUnsavedEdits } = patientDataModel;
  if (!id || hasUnsavedEdits) yield* call(workPushPatientModelToHx);
  // The query is built after the saving, from what the model holds then. A code or a name that was
  // just corrected is therefore part of it.
  const { query, person } = stackEntryOf(patientDataModel.dataToState() ?? {});
  // A card that is refused says what is missing. Somebody else may have been opened meanwhile.
  const isThere = refKey && patientDataModel.id && currentKey(refKey) === patientDataModel.refKey;
  if (!isThere || !person.code) {
    // The reason of his visit is no part of his name.
    yield* call(dropSentence);
    return undefined;
  }
  // What is typed next belongs to that reason, and no more to his record.
  const find = () => searchAndFollow({ query, follow: "add-to-stack", isOpen: false, rerun: true });
  return yield* call(goalOf, find);
}

// Modes

/**
 * What was written into the copy is saved. Those that were only looked at go, as their records may change; another record
 * may have been opened already.
 */
function* leaveReporting() {
  // Both pushes come before the state is read. A copy that was written into is then judged with
  // its changes in the store, and is not taken for one that was merely prepared.
  yield* call(workPushSessionReportingModelToHx);
  yield* call(workPushModelsToStore);
  const now = yield* state();
  const patientId = selCurrentPatientId(now);
  const { items } = selCurrentPatientReportingsCollection(now);
  const prepared = Object.entries(items).filter(([, copy]) => isOnlyPrepared(copy));
  if (!patientId || prepared.length === 0) return;
  // The model may be bound to one of the copies that are about to go. It is dropped first, so that
  // it does not outlive its copy and get pushed into the store again.
  destroyModel(sessionReportingDataModel);
  for (const [sessionId] of prepared) yield* put(sessionReportingKill({ patientId, sessionId }));
}

/**
 * The mode is set in the store at once, and for other modes that is all. A reporting mode also
 * needs a copy of the current session: one from the store is used, otherwise it is loaded or
 * prepared, and then made the current reporting. If that is impossible, the error is reported and
 * another mode is set in place of the one asked for.
 */
export function* workSagaChangeCurrentPatientMode({ mode }: { mode: string }) {
  const before = yield* state();
  const oldMode = selCurrentPatientMode(before);
  if (isReportingMode(oldMode)) yield* call(leaveReporting);
  yield* put(redChangeCurrentPatientMode(mode));
  if (!isReportingMode(mode)) return;

  const key = buildRefKey("hr-reporting");
  const deny = function* (reason: string, fallback: string) {
    yield* call(handleErrorFromSaga, key, createError(`reporting denied: ${reason}`));
    yield* put(redChangeCurrentPatientMode(fallback));
  };
  const patientId = selCurrentPatientId(before);
  const sessionId = selCurrentPatientSessionId(before);
  if (!patientId || !sessionId) {
    // Somebody who came from the history returns to the history. If there was no earlier mode, or
    // it was the very one that is denied now, going back would lead nowhere, so demographics is
    // shown.
    const fallback = oldMode && oldMode !== mode ? oldMode : patientModes.MODE_DEMOGRAPHICS;
    yield* call(deny, "niet ani pacienta ani current-session", fallback);
    return;
  }
  // A copy that is already there is used as it stands. The check for a temporary session is
  // reached only without one, when a copy would have to be made from a record that was not saved
  // yet.
  if (!findCurrentSessionReportingKeyByMode(yield* state(), mode)) {
    if (isTempSessionId(sessionId)) {
      const reason = "este asi nie je saved, a teda nemoze mat ani reporting";
      yield* call(deny, reason, patientModes.MODE_DEMOGRAPHICS);
      return;
    }
    yield* call(workSagaReportingLoadOrPrecreate, { patientId, sessionId, targetMode: mode });
  }
  yield* call(handleErrorFromSaga, key);
  // The key is looked up again from a fresh state, since the copy may have been made just now by
  // the call above.
  const sessionReportingId = findCurrentSessionReportingKeyByMode(yield* state(), mode);
  yield* put(redSwitchCurrentReporting({ sessionReportingId }));
}

// Deleting

/** What was deleted must not be saved again by the queue. */
function* dismissChanges(isDeleted: (ref: RefKey) => boolean) {
  // The key of each queued change is taken apart into its type, patient and session. Callers
  // choose how wide to match: deleting records compares the type and the session id, while
  // deleting a patient compares his id alone and so also drops the changes of his sessions.
  for (const id of selReduxStoreChanges(yield* state()).keys()) {
    if (isDeleted(reduxChangeKeyToRef(id))) yield* put(redStoreDismissChange({ id }));
  }
}

interface DeleteHrs {
  hrIds?: readonly string[];
  redirectToHistory?: boolean;
  silent?: boolean;
}

/**
 * Works on the current patient alone and does nothing without ids or without him. With silent the
 * question is left out, but the saving, the deleting and the reload are the same.
 */
export function* workSagaDevDeleteHrs({ hrIds = [], redirectToHistory, silent }: DeleteHrs) {
  const patientId = selCurrentPatientId(yield* state());
  if (hrIds.length === 0 || !patientId) return;
  if (!silent) {
    const question = "Ste si istý že chcete zmazať označené záznamy o vyšetrení?";
    const body = `<table>${renderHrList(hrIds)}</table><p><b>${question}</b></p>${renderWhatStays(hrIds)}`;
    const { wasCancelled } = yield* call(prompt, { header: "Zmazať vyšetrenie", body, focusCancel: true });
    if (wasCancelled) return;
  }
  Busy.instance.on();
  try {
    // Everything open is saved before anything is deleted. If the saving fails, the error leads to
    // the catch while all the records are still there.
    const saved = yield* call(workPushModelsToHx, true);
    if (hasErr(saved)) throw saved.err;
    yield* call(workPushModelsToStore);

    // This must follow the saving, which may have given a temporary record its stored id. If a
    // record was marked as "tmp1" and is now kept as "abc", the server is asked to delete "abc".
    // An id whose key yields no session part is used as it was given.
    const currentIdOf = (id: string): string =>
      reduxChangeKeyToRef(currentKey(buildRefKey("session", patientId, id))).secId ?? id;
    const deleted = hrIds.map(currentIdOf);
    // The open record is remembered before the switch below closes it. Read later, it could not
    // tell whether the models belong to a deleted record.
    const openKey = selCurrentPatientSessionId(yield* state());
    yield* put(redSwitchCurrentSession({ sessionId: false }));
    const isOpen = openKey !== null && deleted.includes(openKey);
    const isDeleted = ({ type, secId }: RefKey) => type === "session" && deleted.includes(secId ?? "");
    // The queue is emptied of these records before the server is asked. Otherwise a queued save
    // could run while the request is under way and write a deleted record again.
    yield* call(dismissChanges, isDeleted);
    if (isOpen) {
      destroyModel(sessionDataModel);
      destroyModel(sessionReportingDataModel);
    }
    const answer = yield* call(hxDeleteHrs, deleted);
    if (hasErr(answer)) throw answer.err;
    const code = selPatient(yield* state(), patientId)?.code;
    // The patient's info is rebuilt after the deletion and before the reload. Without a code this
    // step is skipped. An error from here on is reported, but the records are already gone from
    // the server and do not come back.
    const rebuilt = code ? yield* call(hxCreatePatientInfo, code) : undefined;
    if (hasErr(rebuilt)) throw rebuilt.err;
    yield* call(workSagaReloadPatientIfExists, { patientId });
    if (redirectToHistory) {
      yield* call(workSagaSwitchCurrentPatient, { patientId, changeMode: patientModes.MODE_HISTORY });
    }
  } catch (error) {
    yield* call(handleErrorFromSaga, errorKey, error);
  } finally {
    readyLater();
  }
}

/**
 * The patient must be in the store, and some patient must be open. The steps are: confirm by
 * surname, save, delete on the server, then clear the models, the queue, the page and the store.
 * An error on the server's side ends it before anything is cleared here.
 */
export function* workSagaDevDeletePatient({ patientId }: { patientId?: string }) {
  const patient = selPatient(yield* state(), patientId);
  if (!patientId || !patient || !selCurrentPatient(yield* state())) return;
  flushEditors();
  uiToggleSpeeddial(false);
  const lastName = patient.lastName ?? "";
  const question: PromptModel = {
    header: "Zmazať pacienta",
    focusCancel: true,
    body:
      `<table>${renderPatientCard(patient)}</table><div class="error-text">` +
      "<p><b>Ste si istý že chcete zmazať tohto pacienta, aj všetky jeho záznamy?</b></p>" +
      `<p>Zadajte prosím kontrolné heslo "<b>${escapeHtml(lastName)}</b>".</p></div>`,
    form: { view: "simple-text-form", fields: { value: { label: "kontrolné heslo", value: "" } } },
  };
  const { wasCancelled, output } = yield* call(prompt, question);
  if (wasCancelled) return;
  // Accents are removed on both sides, so "Novak" confirms "Novák". Any other difference stops the
  // work before the first request.
  if (removeAccents(String(output?.data["value"] ?? "")) !== removeAccents(lastName)) {
    qzDispatchUiMessage({ text: "Zadali ste nesprávne kontrolné heslo", severity: 10, autoremove: 5000 });
    return;
  }
  Busy.instance.on();
  try {
    const saved = yield* call(workPushModelsToHx, true);
    if (hasErr(saved)) throw saved.err;
    // The id is taken after the saving, because a patient who was temporary when the question
    // opened may have a stored id by now. The branch below depends on it: a stored patient is
    // deleted on the server, a temporary one just here.
    const id = reduxChangeKeyToRef(currentKey(buildRefKey("patient", patientId))).primId;
    // What the server knows under his code is somebody else's when he was never stored.
    if (!isTempPatientId(id)) {
      // One that was typed here and refused is another patient's, who may be waiting.
      const code = yield* call(hxFetchPatientCode, id);
      if (hasErr(code)) throw code.err;
      const answer = yield* call(hxDeletePatient, id, code);
      if (hasErr(answer)) throw answer.err;
      // The entry of the waiting room is found by the query built from the server's code, not from
      // the one in the card. If the server has no code for him, the waiting room is left as it is.
      if (code) yield* put(redStackDeletePatient(stackEntryOf({ ...patient, code }).query));
    } else if (mayBeStored(buildRefKey("patient", id))) {
      // He still has a temporary id, but an earlier save may have reached the server without its
      // answer coming back. Clearing him here could leave a stored patient whom nobody here knows
      // of, so the deletion is refused until that is settled.
      throw createError("Server zatiaľ nepotvrdil, či pacienta uložil. Skúste to znova.");
    }
    // The models and the queued changes go before the patient is left. Otherwise leaving him could
    // save once more what was just deleted.
    for (const model of [patientDataModel, sessionDataModel, sessionReportingDataModel]) destroyModel(model);
    yield* call(dismissChanges, ({ primId }: RefKey) => primId === id);
    yield* call(handleErrorFromSaga, buildRefKey("patient", id));
    yield* call(workSagaSwitchCurrentPatient, { patientId: null });
    yield* put(redSearchSaveUi({ clear: true, query: "" }));
    yield* call(workSagaNavigateTo, sagaNavigateTo({ route: "stack" }));
    if (isTempPatientId(id)) yield* put(redCleanPatientData(id));
    yield* call(workCleanPatientStore);
  } catch (error) {
    yield* call(handleErrorFromSaga, buildRefKey("patient", patientId), error);
  } finally {
    readyLater();
  }
}

/** Developers begin a month's closing anew. */
function* workSagaDevKillDoklady() {
  try {
    // The ids are collected once, so both loops go over the same months even if the state changes
    // meanwhile. All the months go before the first of the other documents, and the first error
    // ends the rest.
    const months = (yield* state()).get("month").map(({ id }) => id);
    for (const month of months) yield* call(destroyMonth, month);
    for (const month of months) yield* call(destroyDoklady, month);
  } catch (error) {
    yield* call(handleErrorFromSaga, null, error);
  }
}

/** Its registered prescriptions keep their barcodes, or the insurers would get them once more. */
export function* workKeepDeletedSession({ patientId, sessionId }: { patientId: string; sessionId: string }) {
  // The record is kept by giving it a new temporary key and saving it as a new one. If it is open,
  // the text in the editors goes through the model into the store first, because the copy is made
  // from the record in the store.
  const old = buildRefKey("session", patientId, sessionId);
  const isOpen = sessionDataModel.refKey === old;
  if (isOpen) {
    pushEditorsToModel();
    yield* call(workPushModelsToStore);
  }
  if (!selSession(yield* state(), patientId, sessionId)) return;
  const key = getTempSessionId();
  // A change queued under the old key would still try to save the record that was deleted, so it
  // is dropped before the record gets its new key.
  yield* put(redStoreDismissChange({ id: old }));
  yield* put(redSessionAsNew({ patientId, sessionId, key }));
  const record = selSession(yield* state(), patientId, key);
  // The open form is bound to the new key. Without this, what is typed next would still go under
  // the old one.
  if (isOpen && record) sessionDataModel.pullFromStore(record, patientId, key);
  yield* call(handleErrorFromSaga, old);
  // The record under its new key is marked for saving, and the queue is then told to work now
  // instead of in its own time.
  yield* put(redStoreChangeSave({ id: buildRefKey("session", patientId, key) }));
  yield* put(sagaStoreForceProcessing());
}

// What follows from changes

export function* workSessionHasChanged() {
  // With a recorded change of a session the sessions' part of the summary is counted again,
  // without one the patient's part. The index gets both the old and the new key, so a record whose
  // key changed by saving can be moved. The change is cleared last, or the next run would take it
  // once more.
  const change = selSessionChanges(yield* state());
  yield* put(sagaCalculatePatientSummary({ patient: !change, sessions: Boolean(change) }));
  if (!change) return;
  const { old, new: changed } = change;
  recordIndex.updateIndex(old.storeKey, old.data, changed.storeKey, changed.data);
  yield* put(clearSessionChanges());
}

/** A record that was prepared under the old identity, and into which nobody has written yet, belongs to the new one. */
function* adoptNewRecord() {
  const now = yield* state();
  const patientId = selCurrentPatientId(now);
  const sessionId = selCurrentPatientSessionId(now);
  const ci = selCurrentIdentity(now);
  if (!patientId || !sessionId || !isTempSessionId(sessionId) || !ci) return;
  // Text that is still in the editor counts as writing, so it is moved into the model before the
  // record is judged. After one typed sentence the record is no longer untouched and stays with
  // the old identity.
  pushEditorsToModel();
  const isOpen = sessionDataModel._storeSessionId === sessionId;
  // For an open record the model is asked, as it may be ahead of the store. Otherwise the record
  // from the store will do.
  const record = (isOpen && sessionDataModel.dataToState()) || selCurrentPatientSession(now);
  const refKey = buildRefKey("session", patientId, sessionId);
  if (record && isUntouched(yield* state(), record, refKey)) yield* call(workGiveRecord, ci);
}

/** The form is bound anew, so what is written goes into the store first. */
function* workTakeOverVisit() {
  const ci = selCurrentIdentity(yield* state());
  if (!ci) return;
  pushEditorsToModel();
  yield* call(workPushModelsToStore);
  // The record is read after the push, so a prescription that was only in the form until now is
  // seen as well. Here, unlike after a change of identity, text already written does not prevent
  // the record from changing hands.
  const record = selCurrentPatientSession(yield* state());
  if (record && hasSentPrescription(record)) {
    const text = "V dekurze je recept, ktorý odoslal jeho lekár. Pre druhého začnite nový dekurz.";
    yield* put(redAddUiMessage({ id: "sent-prescription", text, severity: 5, autoremove: 10_000 }));
  } else yield* call(workGiveRecord, ci);
}

/** The new identity has other groups of the summary, other rules, and its own appointments with the patient. */
function* workIdentityChanged() {
  yield* call(adoptNewRecord);
  yield* call(workSagaPatientInfoRefresh);
  yield* put(sagaCalculatePatientSummary({ patient: true, sessions: true }));
}

/** The host tells of the patient's folder in its own time. */
function* workPluginData({ documents }: { documents?: FolderInfo | null }) {
  const known = selCurrentPatientSummary(yield* state())?.["documents"] as Partial<FolderInfo> | undefined;
  // The folder counts as new when the number of files or the last file differs: going from 3 files
  // to 4 recounts the summary, the same message again does not. A message without documents
  // changes nothing, although it would differ from a known folder.
  const isNew = documents?.count !== known?.count || documents?.lastFile !== known?.lastFile;
  if (documents && isNew) yield* put(sagaCalculatePatientSummary({ patient: true, sessions: true }));
}

// What the server sends

export function* workPatientHrAltered({ patientId, hr }: { patientId: string; hr: Hr }) {
  // News of a patient who is not open is dropped, and so is a record without an id. The cast below
  // relies on this check.
  if (patientId !== selCurrentPatientId(yield* state()) || !hr?.id) return;
  yield* call(takeOverAltered, patientId, hr as Hr & { id: string });
}

interface PatientInfoChanged {
  identity: string;
  patientCode: string;
  data: PatientSummary["@my"];
}

export function* workPatientInfoChanged({ identity, patientCode, data }: PatientInfoChanged) {
  const now = yield* state();
  // The answer may arrive after a change of identity or of patient, so both must still agree. The
  // info is stored first, because the steps after it work from the store.
  if (identity !== selCurrentIdentity(now) || patientCode !== selCurrentPatient(now)?.code) return;
  yield* put(redSetPatientInfo({ patientCode, data }));
  yield* call(workTakeOverNews);
  yield* put(sagaCalculatePatientSummary({ patient: true, sessions: true }));
  yield* put(sagaPatientCheckKapitovany());
}

interface OpenNewPatient {
  code?: string;
  phone?: string;
  lastName?: string;
  firstName?: string;
  zp?: string;
}

const fold = (name: unknown): string => removeAccents(asText(name)).trim().toLowerCase();
/** A ticket has digits alone: a foreigner's code may begin with a letter, and ends with his country. */
const hasNumber = (item: SearchItem, wanted: string): boolean => {
  const code = String(item.payloadSlim?.ids?.["code"] ?? "");
  // The code "X1234SVK" agrees with the ticket "1234", since its letters are left out. An empty
  // number does not get this far, because nothing is searched for without one.
  return code === wanted || code.replace(/\D/g, "") === wanted;
};

/**
 * A patient whom another program of the practice works with. He is opened when his whole number agrees, or when he is the
 * only one with the beginning that is known, and has the same name. Whoever is typing or choosing is not interrupted: the
 * rest of it would stand in the record of somebody else. Nor is whoever has called another patient meanwhile.
 */
export function* workOpenNewPatient({ code, phone, lastName, firstName, zp }: OpenNewPatient) {
  const before = selCurrentPatientId(yield* state());
  // The number stands between quotes in the query, and a quote inside it would end the value too
  // early.
  const wanted = String(code ?? "").replace(/"/g, "");
  const { items = [] } = wanted
    ? yield* call(searchOnHxMulti, [`@pacient  kod="${wanted}*" rc="${wanted}"`])
    : {};
  yield* call(handsRest);
  const open = selCurrentPatientId(yield* state());
  // The patient who was open at the start may have got a stored id meanwhile, so his old key is
  // translated before comparing. If nobody is open now, the work goes on.
  if (open && open !== currentPatientKey(before)) return;
  const exact = items.filter((item) => hasNumber(item, wanted));
  // Suppose "1234" finds the codes 12345 and 12346. Neither is exact and there are two, so nobody
  // is opened. If it finds 12345 alone, the surname decides. Two exact matches are left undecided
  // as well.
  const [first, another] = exact.length > 0 ? exact : items;
  const isHe =
    exact.length > 0 || (lastName && fold(first?.payloadSlim?.props?.["lastName"]) === fold(lastName));
  const itemId = isHe && !another ? first?.itemId : undefined;
  if (itemId) {
    flushEditors();
    const changeMode = selPreferredPatientMode(yield* state());
    yield* put(sagaSwitchCurrentPatient({ patientId: itemId, changeMode }));
    return;
  }
  // Of somebody who took a ticket by telephone nothing else may be known.
  const words = [code, lastName, firstName, zp].filter(Boolean).join(" ") || `tel=${phone ?? ""}`;
  // Whoever could not be told for certain is left to the user in the opened search. A number with
  // a surname gives "1234 Novák"; with nothing but a telephone the query becomes "tel=" and its
  // number.
  yield* put(sagaSearchEmit({ query: `${words}${endCharacter}`, isOpen: true, focusEditor: true }));
}

function* warnAfterClosing(text: string | ((now: RootState) => string)) {
  // The closing that it follows still leads to another page, which would take the focus from the question.
  yield* call(inTurn(() => undefined));
  // Nor may the next patient's name confirm it unread.
  yield* call(handsRest);
  // A text given as a function is made after both waits, so that it speaks of the patient who is
  // open when the question appears, not of the one who was open when the message came.
  const body = typeof text === "string" ? text : text(yield* state());
  yield* call(openBesideText, () => prompt({ header: "Pozor", body, hasCancel: false }));
}

function* warnOfPrescription({ patientId }: RemotePayloads["SAGA_SESSION_R_WARNING"]) {
  const now = yield* state();
  const user = selCurrentUser(now);
  const preference = user?.prefs["hr_show_recept_warning"];
  // A user without this preference, or with 0, gets no warning, and one with 1 does. While no user
  // is known, the warning is shown.
  if (user && !Number(preference ?? 0)) return;
  // When the warning opens, he may have left the store.
  const patient = selPatient(now, patientId) ?? (yield* call(hxFetchDoc, patientId));
  // If the patient cannot be fetched, the warning still appears, just without a name. A name is
  // added only when somebody else is open by then; beside his own card, or with nobody open, it is
  // left out.
  const name = hasErr(patient) ? "" : nameOf(patient);
  yield* call(warnAfterClosing, (then: RootState) => {
    const openId = selCurrentPatientId(then);
    const isOther = openId && openId !== currentPatientKey(patientId);
    return `${isOther && name ? `${escapeHtml(name)}: ` : ""}Je nutné vytlačiť recept!`;
  });
}

function* warnOfClosedMonth({ month, time, patient }: RemotePayloads["SAGA_SESSION_UNCLAIMED"]) {
  const visit = `Dekurz z ${formatDay(time)} (${escapeHtml(patient)})`;
  yield* call(
    warnAfterClosing,
    `${visit} sa poisťovni nevykáže, lebo mesiac ${month} je už uzavretý. Vykážte ho opravnou dávkou mimo programu.`,
  );
}

// The table

const ofPayload = (worker: Worker): Worker =>
  function* startWorker({ payload }: UiAction) {
    // The workers take the payload and not the action, so other workers can call them directly
    // with the same arguments. Their result is handed on, as some of them return the goal where
    // the user should end up.
    return yield* call(worker, payload);
  };

/** To the waiting room, which is on its way already. */
function* leavePatient() {
  yield* call(workSagaDisposePatientNow);
  return shownPage();
}

/** Each action starts its worker, also while an earlier one runs. */
const every: readonly (readonly [AnyActionCreator | string, Worker])[] = [
  [sagaSwitchCurrentPatient, holding(inTurn(ofPayload(workOpenPatient)))],
  [sagaSwitchCurrentSession, inTurn(ofPayload(workSagaSwitchCurrentSession))],
  [sagaSwitchCurrentSessionDone, ofPayload(workSagaSwitchCurrentSessionDone)],
  [sagaPrepareNewHr, inTurn(ofPayload(workSagaPrepareNewHr))],
  [sagaReloadPatientIfExists, inTurn(ofPayload(workSagaReloadPatientIfExists))],
  [sagaPatientContact, inTurn(ofPayload(workSagaPatientContact))],
  [sagaDisposePatientNow, holding(inTurn(leavePatient))],
  [sagaNavigateToHr, ofPayload(workSagaNavigateToHR)],

  [sagaHrAppendSection, inTurn(ofPayload(workSagaHrAppendSection))],
  [sagaHrAppendXpn, inTurn(ofPayload(workSagaHrAppendXPN))],
  [sagaHrAppendObj, inTurn(ofPayload(workSagaHrAppendObj))],
  [sagaHrAppendSectionPreukazTrvaniaDpn, inTurn(ofPayload(workSagaHrAppendSectionPreukazTrvaniaDpn))],
  [sagaHrAppendXr, inTurn(ofPayload(workSagaHrAppendXR))],
  [sagaHrUpdateRecommendation, inTurn(ofPayload(workSagaHrUpdateRecommendation))],

  [sagaReportingLoadOrPrecreate, inTurn(ofPayload(workSagaReportingLoadOrPrecreate))],
  [sagaReportingReset, inTurn(workSagaReportingReset)],
  [sagaReportingKill, inTurn(workSagaReportingKill)],

  [sagaExportPatient, inTurn(ofPayload(workSagaExportPatient))],
  [sagaExportHr, inTurn(ofPayload(workSagaExportHr))],
  [sagaImportPatient, inTurn(ofPayload(workSagaImportPatient))],
  [sagaImportVzor, ofPayload(workSagaImportVzor)],
  [sagaExportVzor, ofPayload(workSagaExportVzor)],

  [sagaPatientCheckKapitovany, ofPayload(workSagaPatientCheckKapitovany)],
  [sagaPatientInfoUpdate, ofPayload(workSagaPatientInfoUpdate)],
  [sagaPatientInfoRefresh, ofPayload(workSagaPatientInfoRefresh)],
  [sagaShowPatientInfo, ofPayload(workSagaShowPatientInfo)],
  [sagaDevBuildPatientInfo, workSagaDevBuildPatientInfo],
  [cuIdentityChanged, workIdentityChanged],
  [redSetPluginData, ofPayload(workPluginData)],

  [sagaCreatePatient, holding(inTurn(ofPayload(workSagaCreatePatient)))],
  [sagaCreatePatientHx, ofPayload(workSagaCreatePatientHx)],
  [sagaAddPatientToStack, holding(workSagaAddPatientToStack)],
  [sagaChangeCurrentPatientMode, ofPayload(workSagaChangeCurrentPatientMode)],
  [sagaDevDeleteHrs, inTurn(ofPayload(workSagaDevDeleteHrs))],
  [sagaDevDeletePatient, inTurn(ofPayload(workSagaDevDeletePatient))],
  [sagaDevKillDoklady, workSagaDevKillDoklady],
  [sagaDevFixHrs, hxFixHrs],

  [sagaTakeOverVisit, inTurn(workTakeOverVisit)],
  [sagaKeepDeletedSession, inTurn(ofPayload(workKeepDeletedSession))],
  [sagaSessionCloseAlreadyClosed, holding(inTurn(workSagaSessionCloseAlreadyClosed))],
  ["REMOTE_SAGA_SESSION_CLOSED", ofPayload(workRemoteStateChanged)],
  ["REMOTE_SAGA_SESSION_CANCELED", ofPayload(workRemoteStateChanged)],
  ["REMOTE_PATIENT_HR_ALTERED", ofPayload(workPatientHrAltered)],
  ["REMOTE_PATIENT_INFO_CHANGED", ofPayload(workPatientInfoChanged)],
  ["REMOTE_OPEN_CANCELLATIONS", ofPayload(takeOpenCancellations)],
  ["REMOTE_SAGA_SESSION_R_WARNING", ofPayload(warnOfPrescription)],
  ["REMOTE_SAGA_SESSION_UNCLAIMED", ofPayload(warnOfClosedMonth)],
];

/**
 * Actions meet their workers in three ways. Those in the table start a worker each time, closing
 * and cancelling ignore a repeat while the first is running, and the debounced ones wait for a
 * quiet moment.
 */
export default function* patientSagas() {
  for (const [action, worker] of every) yield* takeEvery(action, worker);
  // A second one while the first still asks or waits would send the prescriptions again.
  yield* takeLeading(sagaSessionClose, holding(inTurn(ofPayload(workSagaSessionClose))));
  yield* takeLeading(sagaSessionCancel, holding(inTurn(ofPayload(workSagaSessionCancel))));
  yield* takeEvery(primusOpen, function* comeBack({ payload }: ReturnType<typeof primusOpen>) {
    // At the first connection nothing can have been missed yet. After a later one, what the server
    // sent in between has to be fetched, in turn with the other work on the patient.
    if (!payload?.firstConnect) yield* call(inTurn(workTakeOverMissed));
  });
  yield* takeEvery(sagaCreatePatientDone, function* showAddress() {
    // In the card of whoever is called by then, it would take the focus from the birth number.
    const { called } = yield* race({ called: take(sagaSwitchCurrentPatient), shown: delay(200) });
    // The focus moves only if 200 ms pass without a call of another patient. If the call wins the
    // race, the delay is cancelled and the cursor stays where it is.
    if (!called) focusDemogrAdresa();
  });

  // Of those that were called while somebody wrote, the last one is at the door.
  yield* debounceWorkerLeading("REMOTE_OPEN_NEW_PATIENT", ofPayload(workOpenNewPatient), null, 0);

  // A burst of changes is answered once, after the last of them.
  const changes = [redPushModelsToStore, redSessionPartialUpdate];
  // Five changes that follow each other within 800 ms lead to one run, 800 ms after the fifth. The
  // balance waits a full second in the same way.
  yield* debounceWorkerLeading(changes, workSessionHasChanged, null, 800);
  yield* debounceWorkerLeading(sagaCalculatePatientBilance, workSagaCalculatePatientBilance, null, 1000);
  yield* fork(summarySagas);
  // The same action has two listeners. This one marks the index as outdated at once, while the
  // rebuilding below waits for two seconds without another request.
  yield* takeEvery(sagaHrIndex, () => recordIndex.outdate());
  yield* debounceWorkerLeading(sagaHrIndex, () => recordIndex.index(), null, 2000);
}
