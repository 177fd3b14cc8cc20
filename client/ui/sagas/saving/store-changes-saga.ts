/** Posts what was edited: every 10 seconds, or at once when somebody asks for it. */
import { all, call, delay, fork, put, race, select, take } from "typed-redux-saga";
import { isTempPatientId } from "../../../../shared/clever-data.ts";
import { isRecordLocked } from "../../libs/record-locks.ts";
import { buildRefKey, currentKey } from "../../libs/ref-key.ts";
import type { RootState } from "../../reducers/index.ts";
import {
  redCleanPatientData,
  sagaCreatePatient,
  sagaCreatePatientDone,
  selAllLoadedPatients,
  selCurrentPatientId,
  selPatientSessions,
} from "../../reducers/patient.ts";
import {
  redStoreChangeProcessed,
  sagaStoreForceProcessing,
  selReduxStoreChanges,
} from "../../reducers/redux-store-changes.ts";
import { sagaStackLoad, selStackForceSync } from "../../reducers/stack.ts";
import { hasErr } from "../apis/api-helpers.ts";
import { dispatchErrorMessage2Ui, guarded, handlePostToHxErrorResponse, takeEvery } from "../saga-helpers.ts";
import { isPosting, isRefusedAsItIs, postToHx } from "./hx-post.ts";

const processingInterval = 10_000;
const cleanInterval = 60_000;

/** While a patient is being created, his slice is neither posted nor dropped: both would take it apart. */
let patientsInCreation = 0;
export const isCreatingPatient = (): boolean => patientsInCreation > 0;

const state = function* () {
  return (yield* select()) as RootState;
};

/** Unless somebody asks for it, what was refused waits until it is changed. */
export function* workProcessReduxStoreChanges(isAsked = true) {
  const queued = selReduxStoreChanges(yield* state()).filter(({ stored, changed }) => stored < changed);
  for (const [queuedKey, { changed }] of queued) {
    try {
      // A direct save of the key runs: its entry stays and is looked at again in the next run.
      if (isPosting(queuedKey)) continue;
      if (!isAsked && (yield* call(isRefusedAsItIs, queuedKey))) continue;
      const result = yield* call(postToHx, queuedKey);
      const key = currentKey(queuedKey);
      if (hasErr(result)) {
        yield* call(handlePostToHxErrorResponse, key, result.err);
        continue;
      }
      yield* call(dispatchErrorMessage2Ui, key);
      yield* put(redStoreChangeProcessed({ id: key, changed }));
    } catch (error) {
      console.error(error);
    }
  }
}

function* processLoop() {
  while (true) {
    const { asked } = yield* race({
      asked: take(sagaStoreForceProcessing.type),
      late: delay(processingInterval),
    });
    if (isCreatingPatient()) continue;
    yield* call(guarded, workProcessReduxStoreChanges, asked !== undefined);
    if (selStackForceSync(yield* state())) yield* put(sagaStackLoad());
  }
}

/** Drops loaded patients that nothing refers to. What the server says of a locked record names its patient. */
export function* workCleanPatientStore() {
  const now = yield* state();
  const current = selCurrentPatientId(now);
  const queue = selReduxStoreChanges(now);
  for (const id of selAllLoadedPatients(now).keys()) {
    if (id === current || isTempPatientId(id)) continue;
    const reportings = now.get("patient").get("reportings").get(id)?.storeKeys ?? [];
    const sessions = selPatientSessions(now, id).storeKeys.map((key) => buildRefKey("session", id, key));
    const isUsed =
      queue.has(buildRefKey("patient", id)) ||
      sessions.some((key) => queue.has(key) || isRecordLocked(key)) ||
      reportings.some((key) => queue.has(buildRefKey("reporting", id, key)));
    if (!isUsed) yield* put(redCleanPatientData(id));
  }
}

function* cleanLoop() {
  while (true) {
    yield* delay(cleanInterval);
    if (!isCreatingPatient()) yield* call(guarded, workCleanPatientStore);
  }
}

export default function* storeChangesSaga() {
  patientsInCreation = 0;
  yield* all([
    fork(processLoop),
    fork(cleanLoop),
    takeEvery(sagaCreatePatient, () => {
      patientsInCreation++;
    }),
    takeEvery(sagaCreatePatientDone, () => {
      patientsInCreation = Math.max(0, patientsInCreation - 1);
    }),
  ] as never);
}
