/** The day's waiting room: loading it, starting a new day, and queueing what was changed. */
import { call, put, race, type SagaGenerator, select, take } from "typed-redux-saga";
import { buildRefKey } from "../libs/ref-key.ts";
import { primusOpen } from "../reducers/app.ts";
import { cuLoaded } from "../reducers/current-user.ts";
import type { RootState } from "../reducers/index.ts";
import { redStoreChangeSave } from "../reducers/redux-store-changes.ts";
import {
  FILTER_ALL,
  redStackAddPatient,
  redStackClearChanges,
  redStackDeletePatient,
  redStackDismissChanges,
  redStackForceSync,
  redStackMoveToList,
  redStackReorderPatients,
  redStackRestoreChanges,
  redStackSetData,
  redStackSetFilter,
  redUpdateStackPatients,
  type StackData,
  sagaStackForceSave,
  sagaStackLoad,
  sagaStackStartNew,
  selStack,
} from "../reducers/stack.ts";
import { hasErr } from "./apis/api-helpers.ts";
import { hxFetchStack, hxStartNewStack } from "./apis/hx-stack.ts";
import {
  debounceWorkerLeading,
  handleErrorFromSaga,
  logSaga,
  takeEvery,
  type UiAction,
} from "./saga-helpers.ts";

/** What passes while the list is on its way may be missing in it. */
const passing = [
  "REMOTE_STACK_SET_DATA",
  "REMOTE_STACK_APPLY_UPDATES",
  redStackClearChanges.type,
  redStackDismissChanges.type,
  redStackSetData.type,
];

/** False when it could not be loaded. */
export function* workSagaStackLoad(): SagaGenerator<boolean> {
  // Whichever comes first ends the race, and a fetch that loses is cancelled, so a list that may
  // be out of date never reaches the store.
  const { answer, overtaken } = yield* race({ answer: call(hxFetchStack), overtaken: take(passing) });
  // Starts from a new fetch, as often as something passes. The caller gets the result of the last
  // attempt.
  if (overtaken) return yield* call(workSagaStackLoad);
  if (hasErr(answer)) {
    yield* call(handleErrorFromSaga, buildRefKey("workSagaStackLoad"), answer.err);
    return false;
  }
  yield* put(redStackSetFilter(Number(localStorage.getItem("stackFilter") ?? FILTER_ALL)));
  // Put only after the race is over, so this load doesn't take its own `redStackSetData` for
  // something passing.
  yield* put(redStackSetData(answer ?? {}));
  return true;
}

export function* workSagaStackStartNew({ payload: keep }: { payload?: boolean }) {
  const stack = selStack((yield* select()) as RootState);
  const patientsList = keep ? stack.get("patientsList") : [];
  // With `keep`, a listed patient without data gets an empty object: list ["a", "b"] and data for
  // "a" alone give { a: …, b: {} }. Without it, list and patients are both empty.
  const patients = Object.fromEntries(patientsList.map((key) => [key, stack.get("patients")[key] ?? {}]));
  const day: StackData = { pastPatientsList: [], patientsList, patients };
  // The new day holds them already; posted after it, they would bring patients of the old one back.
  const changes = stack.get("_changes");
  // This type is also among the `passing` ones, so a load under way begins again.
  yield* put(redStackClearChanges());
  const answer = yield* call(hxStartNewStack, day);
  if (hasErr(answer)) {
    // The list itself is still the old one, as the new day is set only after the server has
    // accepted it.
    yield* put(redStackRestoreChanges(changes));
    yield* call(handleErrorFromSaga, buildRefKey("workSagaStackStartNew"), answer.err);
    return;
  }
  yield* put(redStackSetData(day));
}

export function* workStackPushToHx() {
  yield* logSaga("workStackPushToHx");
  yield* put(redStoreChangeSave({ id: buildRefKey("stack") }));
  return true;
}

/**
 * Each of these leads to a save of the list, the first one without the pause.
 */
const saves = [
  sagaStackForceSave,
  redStackAddPatient,
  redStackReorderPatients,
  redStackMoveToList,
  redUpdateStackPatients,
  redStackDeletePatient,
];

export default function* stackSagas() {
  yield* takeEvery([cuLoaded, sagaStackLoad], workSagaStackLoad);
  yield* takeEvery(sagaStackStartNew, workSagaStackStartNew);
  yield* takeEvery(
    primusOpen,
    function* markForReload({ payload }: { payload?: { firstConnect?: boolean } }) {
      // After the first connection there is nothing to catch up with: `cuLoaded` starts a load of
      // its own. An action without payload counts as a reconnection.
      if (!payload?.firstConnect) yield* put(redStackForceSync());
    },
  );
  // The last argument chooses the delay by action: 0 for a forced save, 1000 for the changes,
  // which may follow each other quickly.
  yield* debounceWorkerLeading(saves, workStackPushToHx, null, (action: UiAction) =>
    sagaStackForceSave.match(action) ? 0 : 1000,
  );
}
