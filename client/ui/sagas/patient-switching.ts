/**
 * Which patient, which record and which reporting copy the window works on. Every switch saves first what is
 * open. Switches, reloads and new records run one after another (`inTurn`), or the first of two would make a record
 * of its patient current under the second; what such a run calls itself does not wait for it.
 */
import { all, call, delay, put, race, type SagaGenerator, select } from "typed-redux-saga";
import { isTempPatientId } from "../../../shared/clever-data.ts";
import { hrStates, hrTypesDontCheckAge } from "../../../shared/cs.ts";
import { htmlToText } from "../../../shared/html-text.ts";
import type { Hr } from "../../../shared/types/record.ts";
import { Busy } from "../commands/busy.ts";
import { noteOnStack } from "../commands/callbacks.ts";
import { openPatient, samePlace } from "../commands/goals.ts";
import { blurActiveElement, blurEditors, exclusiveTimeout } from "../commands/ui-helpers.ts";
import { createError, extendError } from "../features/errors.ts";
import { restartStory } from "../features/journal.ts";
import { allowEditClosed } from "../libs/edit-closed.ts";
import { EDITOR_FIELD_ACTION, publish } from "../libs/events.ts";
import { forgetFocus } from "../libs/focus.ts";
import { forgetWriting } from "../libs/keep-writing.ts";
import { type Goal, givenUp } from "../libs/key-line.ts";
import { buildRefKey, currentKey, currentPatientKey, reduxChangeKeyToRef } from "../libs/ref-key.ts";
import { getSessionView } from "../libs/session-view.ts";
import {
  destroyModel,
  patientDataModel,
  sessionDataModel,
  sessionReportingDataModel,
} from "../models/index.ts";
import { isKnown, noteBehind, notePatient, noteSaved } from "../models/last-saved.ts";
import {
  type NavigateToPayload,
  redSetPageHistoryFocusSessionId,
  redSetPageHistoryShowYears,
  sagaNavigateTo,
} from "../reducers/app.ts";
import type { RootState } from "../reducers/index.ts";
import { redAddUiMessage, redCleanMessages } from "../reducers/messages.ts";
import {
  oneTimeWarningHrAge,
  patientModes,
  redPatientOrganize,
  redPatientPartialUpdate,
  redPrepareNewHr,
  redSetOncePerPatient,
  redSetPatientInfo,
  redSwitchCurrentPatient,
  redSwitchCurrentSession,
  redToggleSessionExpanded,
  redUpsertPatient,
  type StorePatient,
  type SwitchPatient,
  type SwitchPatientDone,
  sagaCalculatePatientBilance,
  sagaCalculatePatientSummary,
  sagaHrIndex,
  sagaPatientCheckKapitovany,
  type sagaPatientContact,
  sagaSwitchCurrentPatient,
  sagaSwitchCurrentPatientDone,
  selCurrentPatientId,
  selCurrentPatientMode,
  selCurrentPatientSession,
  selCurrentPatientSessionsCollection,
  selOncePerPatient,
  selPatient,
  selSeesHistory,
  selSeesReportingEditor,
  selSeesSessionEditor,
  selSession,
} from "../reducers/patient.ts";
import { hasErr, valuesToApi } from "./apis/api-helpers.ts";
import { type FetchedPatient, hxFetchPatient } from "./apis/hx-patient.ts";
import { workSagaNavigateTo } from "./app-sagas.ts";
import { handleErrorFromSaga, turns, workPushEditorsToModel } from "./saga-helpers.ts";
import { postsOfPatient } from "./saving/hx-post.ts";
import {
  workPushModelsToHx,
  workPushModelsToStore,
  workPushPatientFromStoreToHx,
  workPushSessionModelToHx,
  workPushSessionReportingModelToHx,
  workSagaSafeFlushEditorsToStore,
  workSagaSafeFlushModels,
} from "./saving/push-models.ts";
import { isCreatingPatient, workCleanPatientStore } from "./saving/store-changes-saga.ts";

export * from "./saving/push-models.ts";

const models = [patientDataModel, sessionDataModel, sessionReportingDataModel];
const freeze = (): void => {
  for (const model of models) model.freeze();
};
/**
 * A switch that succeeds calls this twice, once when the models hold the new patient and again in
 * `finally`, so it has to bear repetition.
 */
const unfreeze = (): void => {
  for (const model of models) model.unfreeze();
};

const state = function* () {
  return (yield* select()) as RootState;
};

/** A listener's worker that begins when all earlier ones have ended. */
export const inTurn = turns();

/** A record that may have been stored since somebody noted its temporary key. */
const currentSessionKey = (patientKey: string, key: string): string =>
  reduxChangeKeyToRef(currentKey(buildRefKey("session", patientKey, key))).secId ?? key;

/**
 * Hour 24 is the midnight that ends the record's day, in local time. A record of 4 March 15:30
 * gives 5 March 00:00, which on 5 March equals the start of today: true. One of 5 March 08:00
 * gives 6 March 00:00: false. A missing or unreadable time counts as not old.
 */
const isBeforeToday = (time: string | undefined): boolean =>
  time !== undefined && new Date(time).setHours(24, 0, 0, 0) <= new Date().setHours(0, 0, 0, 0);

function* warnOfOldRecord(record: Hr) {
  if (hrTypesDontCheckAge.includes(record.type ?? "") || !isBeforeToday(record.time)) return;
  if (selOncePerPatient(yield* state())[oneTimeWarningHrAge]) return;
  yield* put(
    redAddUiMessage({
      id: oneTimeWarningHrAge,
      text: "Pracujete so starším dekurzum, ktorý mal byť pravdepodobne už uzatvorený.",
      when: new Date(),
      severity: 10,
      dialog: { only: true },
    }),
  );
  // Marks the warning as given, so further old records of the same patient stay silent. A switch
  // that leaves the patient resets the mark.
  yield* put(redSetOncePerPatient({ [oneTimeWarningHrAge]: true }));
}

/** What was typed and waits for its post stays in the store, in place of what was fetched. */
export function* noteFetched(id: string, patient: StorePatient, records: readonly Hr[] = []) {
  // Has to run after the fetched data were put into the store, because it compares by identity: if
  // the store holds the very object that was fetched, nothing local was kept in its place and it
  // can be noted as saved. A record that differs is noted as behind unless `isKnown` accepts it.
  const now = yield* state();
  if (selPatient(now, id) === patient) notePatient(id, valuesToApi(patient));
  for (const record of records as (Hr & { id: string })[]) {
    const shown = selSession(now, id, record.id);
    if (shown === record) noteSaved(record);
    else if (!isKnown(record, shown)) noteBehind(record.id);
  }
}

/** Puts what the server sent into the store; his information comes with him. */
function* takeOverPatient(
  id: string,
  { patient, sessions, reportings }: FetchedPatient,
  changeMode?: string | null,
) {
  // The upsert comes first, since `noteFetched` looks at what the store has made of the fetched
  // objects.
  yield* put(redUpsertPatient({ id, data: patient, sessions, reportings, changeMode: changeMode ?? null }));
  yield* call(noteFetched, id, patient, sessions);
  const info = patient["@my"];
  if (info && patient.code) {
    yield* put(redSetPatientInfo({ patientCode: patient.code, data: info as { [key: string]: unknown } }));
  }
}

/** The patient with all that this window has saved so far: the queue goes on while he is fetched. */
export function* asLastPosted<T extends object>(
  patientId: string,
  fetch: (patientId: string) => Promise<T | { err: unknown }>,
): SagaGenerator<T | { err: unknown }> {
  // If something of this patient was posted while he was being fetched, the answer may lack it, so
  // he is fetched again. The loop ends with the first fetch during which the posts stayed the
  // same, or at once with an error.
  while (true) {
    const posts = postsOfPatient(patientId);
    const fetched = yield* call(fetch, patientId);
    if (hasErr(fetched) || posts === postsOfPatient(patientId)) return fetched;
  }
}
export const fetchPatient = (patientId: string) => asLastPosted(patientId, hxFetchPatient);

/** Loads the patient, who is current already. False when that failed. */
function* loadPatient(patientId: string, { changeMode }: SwitchPatient) {
  yield* put(redSetPageHistoryShowYears({ set: 3 }));
  // When `givenUp` wins the race there is no answer. An error with an empty text takes its place,
  // so that giving up runs through the same branch as a failed fetch and also returns false.
  const { answer } = yield* race({ answer: call(fetchPatient, patientId), isLeft: call(givenUp) });
  const fetched = answer ?? { err: createError("") };
  if (hasErr(fetched)) {
    const error = extendError(
      fetched.err,
      createError("Nepodarilo sa načítať pacienta.", { autoremove: 5000 }),
    );
    yield* call(handleErrorFromSaga, buildRefKey("patient", patientId), error);
  } else yield* call(takeOverPatient, patientId, fetched, changeMode || null);
  yield* call(workHistoryExpandSessions, { autoChoice: "historyPreopenLatest" });
  // Undefined after a failed load of somebody who was not in the store before; then there is
  // nobody to note.
  const patient = selPatient(yield* state(), patientId);
  if (patient) yield* put(noteOnStack(patient));
  return !hasErr(fetched);
}

/** The patient's open record in which this request stands already: asked for again, it gets no second one. */
function findRequest(now: RootState, apply: unknown): string | undefined {
  // Without a `ref`, or with an empty one, nothing is looked up; otherwise records whose link is
  // empty would match an empty request. The stored value may contain markup, so it is compared as
  // trimmed text, and a closed record does not count even when its `ref` is the same.
  const { ref } = (apply as { sections?: { link?: { ref?: string } } } | undefined)?.sections?.link ?? {};
  const { items, storeKeys } = selCurrentPatientSessionsCollection(now);
  const holds = ({ state: recordState, data }: Hr): boolean =>
    recordState === hrStates.open &&
    (data?.["link"]?.some(({ value }) => htmlToText(value["ref"]?.value).trim() === ref) ?? false);
  return ref ? storeKeys.find((key) => holds(items[key] as Hr)) : undefined;
}

/** Makes the record current that was asked for, or one to write into. */
function* chooseSession(patientId: string, request: SwitchPatient) {
  // This comes before everything else in the request: a record that already holds the request is
  // made current, and neither the mode nor `forcePrepareNewSession` can lead to a second one.
  const held = findRequest(yield* state(), request.applyDekurz);
  if (held) {
    yield* put(redSwitchCurrentSession({ sessionId: held }));
    return;
  }
  const { sessionId, changeMode, allowEditClosed: mayEditClosed, defaultSessionTitle } = request;
  // Has three values: true asks for a new record, false forbids one, and null leaves the decision
  // to the state of the record found below.
  const force = request.forcePrepareNewSession ?? null;
  const organize = (prepareNewSession: boolean) =>
    redPatientOrganize({
      patientId,
      prepareNewSession,
      forcePrepareNewSession: force,
      ...(defaultSessionTitle ? { defaultSessionTitle } : {}),
    });
  if (!sessionId) {
    // No record was named, so one is prepared only for a writing mode or a given title. Here null
    // counts like true, and only an explicit false prevents the new record.
    const isWriting = changeMode === patientModes.MODE_SESSION || changeMode === patientModes.MODE_SPLIT;
    if (defaultSessionTitle || isWriting) yield* put(organize(force !== false));
    return;
  }
  // The request may carry a temporary key noted before the record was stored; the store may know
  // the record by its lasting key by now.
  const key = currentSessionKey(patientId, sessionId);
  yield* put(redSwitchCurrentSession({ sessionId: key }));
  // History is for reading: the record becomes current and is expanded, but no new one is prepared
  // and no warning is given. With `keepsCursor` even the expansion is left as it is.
  if (changeMode === patientModes.MODE_HISTORY) {
    if (!request.keepsCursor) yield* call(workHistoryExpandSessions, { sessionId: key });
    return;
  }
  const record = selCurrentPatientSession(yield* state());
  const isRefused =
    record?.state === hrStates.closed && !mayEditClosed && changeMode !== patientModes.MODE_REPORTING_PROPER;
  // With `force` null, a missing record or a closed one that may not be edited leads to a new
  // record, and an open one is used itself. With `force` false a closed record gives no new one
  // either.
  const wantsNew = force ?? (!record || isRefused);
  // The warning is for a record that will itself be written into, so it is left out when a new one
  // is prepared, when the caller has decided by `force`, or when editing closed records was asked
  // for.
  if (record && force === null && !wantsNew && !mayEditClosed) yield* call(warnOfOldRecord, record);
  yield* put(organize(wantsNew));
}

/**
 * A mode takes precedence over a prepared navigation. Null leaves the page as it is.
 */
const navigationOf = ({ changeMode, navigateToPayload }: SwitchPatient): NavigateToPayload | null =>
  changeMode ? { route: "patient", params: { mode: changeMode } } : (navigateToPayload ?? null);

/** Milliseconds in which the page draws its editor. */
const editorDelay = 250;

/** The next patient waits for his turn meanwhile, or the text would stand in his record. */
function* fillRecord(apply: unknown) {
  yield* delay(editorDelay);
  // Checked only after the delay, because the view has to exist and agree with its model before
  // text can go into it. If it does not, nothing is published.
  if (getSessionView()?.isOkWithModel()) {
    publish(EDITOR_FIELD_ACTION, { data: { action: "apply_dekurz", apply } });
  }
}

/** True when the patient is open then. */
export function* workSagaSwitchCurrentPatient(request: SwitchPatient): SagaGenerator<boolean> {
  // The order of the steps matters: save under the old patient, drop his models, freeze, make the
  // new one current, load him, choose his record, fill the model, and only then unfreeze and tell
  // the others.
  blurEditors();
  const old = selCurrentPatientId(yield* state());
  // A temporary key is replaced by the lasting one if the patient has been stored meanwhile. An
  // empty id becomes null, which means no patient.
  let target = currentPatientKey(request.patientId || null);
  // One whose loading failed is opened anew when he is asked for again.
  const isShown = old === target && (!target || selPatient(yield* state(), target) !== undefined);
  // A new patient who is asked for again while open. Saving him can give him a lasting key, so the
  // target is looked up once more after the save.
  const isNewSaved = isTempPatientId(target) && target === old;
  // What is typed from here on would go with the old patient's forms.
  Busy.instance.on();
  try {
    // A full save is needed whenever the patient is left, disposed of or still new, or when the
    // caller wants it. For one who simply stays open it is enough to bring the editors into the
    // store.
    const mustSave = request.safeFlushModels || request.dispose || isNewSaved || !target || !isShown;
    yield* call(mustSave ? workSagaSafeFlushModels : workSagaSafeFlushEditorsToStore);
    target = currentPatientKey(target);
    // Also true for a new patient whose key has just changed by saving: `old` is still the
    // temporary key. He is then fetched under the lasting one, yet `isShown` stays true, so the
    // switch does not announce him as changed.
    const isReplaced = old !== target || !isShown;

    // Disposing runs this same worker with `patientId: null` and without `dispose`, so the nesting
    // ends after one level. It comes before `freeze`, because the inner run unfreezes the models
    // at its end.
    if (request.dispose) yield* call(workSagaDisposePatientNow);
    const isLeft = request.dispose || isReplaced;
    if (isLeft) {
      // Only after the save above, which still takes its data from these models.
      for (const model of models) destroyModel(model);
      // The next words must not go on in the same field of somebody else.
      forgetFocus();
      forgetWriting();
    }
    // Until the new patient is the current one, the views would bind them to the old one again.
    freeze();
    if (isLeft) {
      // The warning about old records may appear once more for the next patient, and the history
      // page no longer points to a record of the last one.
      yield* put(redSetOncePerPatient({ [oneTimeWarningHrAge]: null }));
      yield* put(redSetPageHistoryFocusSessionId(null));
    }
    yield* put(redSwitchCurrentPatient({ ...request, patientId: target }));
    // With nobody to load, the views are released at once and the end of the switch is announced
    // without any navigation.
    if (!target) {
      unfreeze();
      yield* call(finishSwitch, undefined);
      return false;
    }

    const isLoaded = selPatient(yield* state(), target) !== undefined;
    // A temporary patient is never fetched, even when a reload is asked for. Anyone else is
    // fetched when he replaces another, when a reload is wanted, or when the store does not hold
    // him.
    const mustFetch = !isTempPatientId(target) && (request.reload || isReplaced || !isLoaded);
    const isFetched = !mustFetch || (yield* call(loadPatient, target, request));
    if (!isShown) {
      yield* put(sagaCalculatePatientBilance({ patient: true, sessions: true, patientChanged: true }));
    }
    // The target stays current although loading failed, but no record is chosen and the end of the
    // switch is not announced. If the store does not hold him, the next request finds `isShown`
    // false and tries again.
    if (!isFetched) return false;

    yield* call(chooseSession, target, request);
    const patient = selPatient(yield* state(), target);
    // The model has to hold the new patient before `unfreeze`, or the views would bind to a model
    // without his data.
    if (patient) patientDataModel.pullFromStore(patient, target);
    unfreeze();
    restartStory();
    yield* call(finishSwitch, {
      checkKapitovany: isReplaced,
      allowEditClosed: request.allowEditClosed ?? false,
      navigateTo: navigationOf(request),
      patientChanged: !isShown,
      ...(request.cbDone ? { cbDone: request.cbDone } : {}),
    });
    return true;
  } finally {
    // Needed for the early return and for errors, which would otherwise leave the models frozen
    // and the window busy.
    unfreeze();
    Busy.instance.off();
  }
}

/** The same for whoever asked for it: what he types meanwhile is meant for the patient. */
export function* workOpenPatient(request: SwitchPatient): SagaGenerator<Goal | undefined> {
  // Taken before the switch, so that afterwards it can be told whether the user is still where he
  // was.
  const place = samePlace();
  const isOpen = yield* call(workSagaSwitchCurrentPatient, request);
  const patientId = selCurrentPatientId(yield* state());
  const { applyDekurz } = request;
  // Looked up again after the switch: if the record that was made current or another open one
  // already has this `ref`, the text is not inserted a second time.
  if (applyDekurz && !findRequest(yield* state(), applyDekurz)) yield* call(fillRecord, applyDekurz);
  if (!request.isAsked || !isOpen || !patientId) return undefined;
  // The view that is open was asked for again.
  return place.isOpen() ? place : openPatient(patientId);
}

function* finishSwitch(notice: SwitchPatientDone | undefined) {
  // The action informs whoever listens; the call below makes the switch itself wait until the
  // closing work is done.
  yield* put(sagaSwitchCurrentPatientDone(notice));
  yield* call(workSagaSwitchCurrentPatientDone, notice);
}

export function* workSagaSwitchCurrentPatientDone(notice: SwitchPatientDone = {}) {
  // Without a notice `patientChanged` is true, so closing the patient counts as a change. The
  // warning in the summary still needs a patient and does not appear then.
  const { checkKapitovany, navigateTo, patientChanged = true, cbDone } = notice;
  const patientId = selCurrentPatientId(yield* state());
  // Cleaning comes before the summary is asked for, since the calculation adds messages of its
  // own.
  yield* put(redCleanMessages({ keepPatientId: patientId }));
  if (patientId && checkKapitovany) yield* put(sagaPatientCheckKapitovany({ isOpening: true }));
  if (navigateTo) {
    // Editing of a closed record is permitted only together with a navigation; a notice without
    // one ignores the flag.
    if (notice.allowEditClosed) allowEditClosed();
    yield* call(workSagaNavigateTo, sagaNavigateTo(navigateTo));
  }
  if (cbDone) exclusiveTimeout("patient-switch.done", () => cbDone(null, {}), 200);
  yield* all([
    put(sagaCalculatePatientSummary({ patient: true, sessions: true, patientChanged })),
    put(sagaHrIndex()),
  ]);
}

/** To no patient; what nothing refers to any more leaves the store. */
export function* workSagaDisposePatientNow(): SagaGenerator<void> {
  // What stands in the editors goes into the models while the patient is still current; the switch
  // to nobody then saves in full, because it has no target.
  yield* call(workPushEditorsToModel);
  yield* call(workSagaSwitchCurrentPatient, { patientId: null });
  // These pushes are left out while a new patient is being created.
  if (!isCreatingPatient()) {
    yield* call(workPushModelsToStore);
    yield* call(workPushModelsToHx, true);
  }
  // Last, because the pushes above may still need what this removes from the store.
  yield* call(workCleanPatientStore);
}

interface SwitchSession {
  sessionId: string | null;
  navigateTo?: NavigateToPayload;
}

export function* workSagaSwitchCurrentSession({ sessionId, navigateTo }: SwitchSession) {
  Busy.instance.on();
  try {
    // Both pushes come before the change of the current record, so that the edits are saved while
    // the models still belong to the old one.
    yield* call(workPushModelsToHx, true);
    yield* call(workPushModelsToStore);
    yield* put(redSwitchCurrentSession({ sessionId }));
    yield* call(workSagaSwitchCurrentSessionDone, navigateTo ? { navigateTo } : {});
  } finally {
    Busy.instance.off();
  }
}

export function* workSagaSwitchCurrentSessionDone({ navigateTo }: Pick<SwitchSession, "navigateTo"> = {}) {
  if (navigateTo) yield* put(sagaNavigateTo(navigateTo));
}

/** Gives the store key of the new record; none when the patient is not stored himself. */
export function* workSagaPrepareNewHr(payload?: { defaultSessionTitle?: string; switch?: boolean }) {
  Busy.instance.on();
  try {
    yield* call(workPushSessionModelToHx);
    yield* call(workPushSessionReportingModelToHx);
    yield* call(workPushModelsToStore);
    // Read after the pushes: saving can replace a temporary key by a lasting one, and with an
    // earlier snapshot that key would look like the new record.
    const before = selCurrentPatientSessionsCollection(yield* state()).items;
    yield* put(redPrepareNewHr(payload));
    const { storeKeys } = selCurrentPatientSessionsCollection(yield* state());
    // The new record is the key that was not there before: with h1 before and h1, t1 afterwards
    // the result is t1. If nothing was added, the result is undefined.
    return storeKeys.find((key) => !(key in before));
  } finally {
    Busy.instance.off();
  }
}

interface ReloadPatient {
  patientId: string;
  /** The records and reporting copies stay as they are. */
  onlyDemog?: boolean;
}

export function* workSagaReloadPatientIfExists({ patientId, onlyDemog = false }: ReloadPatient) {
  if (!selPatient(yield* state(), patientId)) return;
  Busy.instance.on();
  try {
    yield* put(redAddUiMessage({ text: "Aktualizujem pacienta...", severity: 1, autoremove: 1000 }));
    // An open editor is left for the history first, so that nobody writes into a record that the
    // fetched data are about to replace.
    const seesEditor = selSeesSessionEditor(yield* state()) || selSeesReportingEditor(yield* state());
    if (seesEditor) {
      const params = { mode: patientModes.MODE_HISTORY };
      yield* call(workSagaNavigateTo, sagaNavigateTo({ route: "patient", params }));
    }
    blurActiveElement();
    // Local changes go out before the fetch, so that the answer can already contain them.
    yield* call(workPushModelsToHx, true);
    yield* call(workPushModelsToStore);
    const fetched = yield* call(fetchPatient, patientId);
    // On failure the store keeps the patient as he was, and neither the balance nor the summary is
    // asked for again.
    if (hasErr(fetched)) {
      yield* call(handleErrorFromSaga, buildRefKey("patient", patientId), fetched.err);
      return;
    }
    if (onlyDemog) {
      // `sessions: false` keeps the records in the store, and `noteFetched` gets none, so only the
      // patient himself is compared and noted.
      yield* put(redUpsertPatient({ id: patientId, data: fetched.patient, sessions: false }));
      yield* call(noteFetched, patientId, fetched.patient);
    } else yield* call(takeOverPatient, patientId, fetched);
    sessionDataModel.unfreeze();

    // Read only now, since the mode may have changed by the navigation above or during the fetch.
    const mode = selCurrentPatientMode(yield* state());
    const isWriting = mode === patientModes.MODE_SESSION || mode === patientModes.MODE_SPLIT;
    // In a writing mode the current record is let go first, and then a new one is prepared;
    // otherwise the patient is organized without a new record.
    if (isWriting) yield* put(redSwitchCurrentSession({ sessionId: null }));
    yield* put(redPatientOrganize({ patientId, prepareNewSession: isWriting }));
    yield* put(sagaCalculatePatientBilance({ patient: true, sessions: true }));
    yield* put(sagaCalculatePatientSummary({ patient: true, sessions: true }));
  } finally {
    // The busy state outlasts the work by half a second, after a failure as well.
    setTimeout(() => Busy.instance.off(), 500);
  }
}

export function* workSagaPatientContact({
  patientId,
  data,
}: ReturnType<typeof sagaPatientContact>["payload"]) {
  // With no data to write, nothing is fetched or saved and only the confirmation follows.
  if (Object.keys(data).length > 0) {
    // The update changes a patient in the store, so one who is not there has to be loaded first.
    // If that fails, nothing is written and the user is told.
    if (!selPatient(yield* state(), patientId)) {
      const fetched = yield* call(fetchPatient, patientId);
      if (hasErr(fetched)) {
        const error = extendError(
          fetched.err,
          createError("Kontaktné údaje sa nezapísali: kartu pacienta sa nepodarilo načítať."),
        );
        yield* call(handleErrorFromSaga, "patient-contact", error);
        return;
      }
      yield* call(takeOverPatient, patientId, fetched);
    }
    yield* put(redPatientPartialUpdate({ patientId, data, refreshCurrent: true }));
    // What can't be saved now is told, and stays queued.
    if (!(yield* call(workPushPatientFromStoreToHx, patientId))) return;
  }
  yield* call(handleErrorFromSaga, "patient-contact");
  yield* put(redAddUiMessage({ text: "Kontaktné údaje boli úspešne aktualizované", autoremove: 5000 }));
}

export function* workHistoryExpandSessions(choice: { sessionId: string } | { autoChoice: string }) {
  const patientId = selCurrentPatientId(yield* state());
  if (!patientId) return;
  // The automatic choice only expands; the record that the history page focuses on is set just for
  // a named one.
  if ("autoChoice" in choice) {
    yield* put(redToggleSessionExpanded({ patientId, autoChoice: choice.autoChoice }));
    return;
  }
  yield* put(redToggleSessionExpanded({ patientId }));
  yield* put(redToggleSessionExpanded({ patientId, sessionId: choice.sessionId }));
  yield* put(redSetPageHistoryFocusSessionId(choice.sessionId));
}

export function* workSagaNavigateToHR({ sessionId, forceMode }: { sessionId: string; forceMode?: string }) {
  // Expanding and focusing come first, so a visible history needs nothing more unless a mode is
  // forced.
  yield* call(workHistoryExpandSessions, { sessionId });
  const now = yield* state();
  if (!forceMode && selSeesHistory(now)) return;
  // The patient stays the same, so one already loaded is not fetched again. No `sessionId` is
  // passed either: in history mode no record is then prepared, and the one expanded above keeps
  // the focus.
  yield* put(
    sagaSwitchCurrentPatient({
      patientId: selCurrentPatientId(now),
      changeMode: forceMode ?? patientModes.MODE_HISTORY,
    }),
  );
}
