/** Reporting copies: what the insurers get of a closed record, corrected apart from it. */
import { call, delay, put, select } from "typed-redux-saga";
import { getTempSessionId, isTempSessionId, prepareNewHrReporting } from "../../../shared/clever-data.ts";
import type { HrReporting } from "../../../shared/types/record.ts";
import { Busy } from "../commands/busy.ts";
import { blurActiveElement, qzDispatchUiMessage } from "../commands/ui-helpers.ts";
import { prompt } from "../libs/prompt.ts";
import { buildRefKey } from "../libs/ref-key.ts";
import { destroyModel, sessionReportingDataModel } from "../models/index.ts";
import { sagaNavigateTo } from "../reducers/app.ts";
import type { RootState } from "../reducers/index.ts";
import {
  asPrepared,
  patientModes,
  redSwitchCurrentSession,
  sagaReportingLoadOrPrecreateDone,
  selCurrentPatientId,
  selCurrentPatientSession,
  selCurrentPatientSessionId,
  selCurrentPatientSessionReportingId,
  selMayEditReporting,
  selSession,
  selSessionReportingItem,
  sessionReportingKill,
  sessionReportingPartialUpdate,
} from "../reducers/patient.ts";
import {
  redStoreChangeSave,
  redStoreDismissChange,
  selReduxStoreChanges,
} from "../reducers/redux-store-changes.ts";
import { hasErr } from "./apis/api-helpers.ts";
import { hxDeleteHrReporting, hxFetchSessionReportings } from "./apis/hx-patient.ts";
import { workSagaNavigateTo } from "./app-sagas.ts";
import { handleErrorFromSaga } from "./saga-helpers.ts";
import { isPosting } from "./saving/hx-post.ts";

/**
 * Reads the whole state at the moment of the call. After each step that waits it has to be called
 * again, as an earlier result may be out of date.
 */
const state = function* () {
  return (yield* select()) as RootState;
};

interface LoadReporting {
  patientId: string;
  /** The record that was reported. */
  sessionId: string;
  targetMode?: string;
}

/** The copies that the server has of a record, and a new one when none is of the mode. */
function* copiesOf(patientId: string, sessionId: string, mode: string) {
  // Errors come back as values and are thrown for the caller's `catch`. Any other answer that is
  // not a list counts as no copies.
  const fetched = yield* call(hxFetchSessionReportings, sessionId);
  if (hasErr(fetched)) throw fetched.err;
  const copies: HrReporting[] = Array.isArray(fetched) ? fetched : [];
  const origin = selSession(yield* state(), patientId, sessionId);
  // Nothing is added when the record isn't in the store, as there is nothing to copy, or when the
  // server already has a copy of this mode. With an `rAmend` copy fetched and `rProper` asked for,
  // the result holds both.
  if (!origin || copies.some((copy) => copy.mode === mode)) return copies;
  const copy = prepareNewHrReporting(origin, mode);
  // As long as nobody corrects it, the record itself is reported.
  return [...copies, mode === patientModes.MODE_REPORTING_PROPER ? asPrepared(copy) : copy];
}

export function* workSagaReportingLoadOrPrecreate(request?: LoadReporting) {
  if (!request) return;
  const { patientId, sessionId, targetMode = patientModes.MODE_REPORTING_PROPER } = request;
  // A record with a temporary id has no copies to ask the server for, so loading is skipped; the
  // steps below still run.
  if (!isTempSessionId(sessionId)) {
    Busy.instance.on();
    try {
      for (const data of yield* call(copiesOf, patientId, sessionId, targetMode)) {
        // A copy just made has no id yet and is kept under a temporary one.
        const key = data.id ?? getTempSessionId();
        // What was typed into it and waits for its post is newer.
        if (selReduxStoreChanges(yield* state()).has(buildRefKey("reporting", patientId, key))) continue;
        // `sessionId` is the key of the copy here, not of the record it was made from.
        yield* put(sessionReportingPartialUpdate({ patientId, sessionId: key, data }));
      }
    } catch (error) {
      yield* call(handleErrorFromSaga, buildRefKey("patient", patientId, sessionId), error);
    } finally {
      Busy.instance.off();
    }
  }
  // The record's copy becomes the current one with it, unless the next patient has been opened meanwhile.
  const isOpen = selCurrentPatientId(yield* state()) === patientId;
  if (sessionId && isOpen) yield* put(redSwitchCurrentSession({ sessionId }));
  // Sent in every case once there was a request: after a failed load, which has been handled
  // above, and also when another patient is open by now.
  yield* put(sagaReportingLoadOrPrecreateDone());
}

/** The copy that is shown; nothing when the form holds another one. */
function* shownCopy() {
  // All the selectors below read this one snapshot, so patient, key and copy belong to the same
  // moment.
  const now = yield* state();
  const patientId = selCurrentPatientId(now);
  const key = selCurrentPatientSessionReportingId(now);
  const copy = selSessionReportingItem(now, patientId, key);
  const { _storePatientId, _storeSessionReportingId } = sessionReportingDataModel;
  const isShown = _storePatientId === patientId || _storeSessionReportingId === key;
  if (!patientId || !key || !copy || !selCurrentPatientSessionId(now) || !isShown) return undefined;
  return { patientId, key, copy, id: buildRefKey("reporting", patientId, key) };
}

/**
 * Tells the user why nothing happens, so callers just stop on false. A copy without a mode is
 * judged as a proper one, through the default.
 */
function* mayChange(mode: string = patientModes.MODE_REPORTING_PROPER) {
  if (selMayEditReporting(yield* state(), mode)) return true;
  qzDispatchUiMessage({ text: "Toto výkazníctvo už nie je možné meniť.", severity: 5, autoremove: 4000 });
  return false;
}

/** The copy gets the content of its record anew. */
export function* workSagaReportingReset() {
  const shown = yield* call(shownCopy);
  const origin = selCurrentPatientSession(yield* state());
  if (!shown || !origin) return;
  const { patientId, key, copy, id } = shown;
  if (!(yield* call(mayChange, copy.mode))) return;
  // Of the newly prepared copy only the content is used; the rest of the existing one, such as its
  // id, is not part of the update. A copy without a mode is prepared as a proper one.
  const { data } = prepareNewHrReporting(origin, copy.mode ?? patientModes.MODE_REPORTING_PROPER);
  // The outer `data` holds the fields to change, the inner one is the content field itself.
  yield* put(sessionReportingPartialUpdate({ patientId, sessionId: key, data: { data } as HrReporting }));
  // Read again, because the update above has replaced what `copy` refers to. The form takes it
  // over only when it is bound to this very copy.
  const fresh = selSessionReportingItem(yield* state(), patientId, key);
  if (fresh && sessionReportingDataModel.refKey === id) {
    sessionReportingDataModel.pullFromStore(fresh, patientId, key);
  }
  // The update changes the store alone; this marks the copy for saving, under the same id that its
  // form uses.
  yield* put(redStoreChangeSave({ id }));
}

export function* workSagaReportingKill() {
  const asked = yield* call(shownCopy);
  // A copy without an id has never been stored, so it may be dropped without asking for the right
  // to change it.
  if (!asked || (asked.copy.id && !(yield* call(mayChange, asked.copy.mode)))) return;
  blurActiveElement();
  const question = "Ste si istý že chcete zručiť výkazníctvo k tomuto dekurzu?";
  const { wasCancelled } = yield* call(prompt, {
    header: "Zrušiť",
    body: `<b>${question}</b>`,
    focusCancel: true,
  });
  if (wasCancelled) return;
  // A post that is under way could store the copy after its deletion, so its end is waited for, in
  // steps of 50 ms.
  while (isPosting(sessionReportingDataModel.refKey ?? "")) yield* delay(50);
  // The question and the wait took time, in which another patient may have been opened or the copy
  // may have got its id. So everything is looked up again, and nothing is deleted if no copy is
  // shown any more.
  const shown = yield* call(shownCopy);
  if (!shown) return;
  const { patientId, key, copy, id } = shown;
  Busy.instance.on();
  try {
    // Leaving the mode would post it once more.
    destroyModel(sessionReportingDataModel);
    // Takes the waiting change out of the queue before the server is asked, since saving it later
    // would bring the copy back.
    yield* put(redStoreDismissChange({ id }));
    // Only a copy with an id is known to the server. For others the answer stays undefined and the
    // work goes straight on to the store.
    const answer = copy.id ? yield* call(hxDeleteHrReporting, copy.id) : undefined;
    if (hasErr(answer)) {
      yield* call(handleErrorFromSaga, "patient", answer.err);
      // The copy stays in the store and the mode is not left, as the server still has it;
      // `finally` still takes the busy sign away.
      return;
    }
    // The copy leaves the store before the navigation, so that going to the history finds nothing
    // of it.
    yield* put(sessionReportingKill({ patientId, sessionId: key }));
    const params = { mode: patientModes.MODE_HISTORY };
    yield* call(workSagaNavigateTo, sagaNavigateTo({ route: "patient", params }));
  } finally {
    Busy.instance.off();
  }
}
