/**
 * Switching between patients and saving what is open: what the write path, navigation and logout need of it. The
 * patient workflow fills these in with its own steps; callers keep the names.
 */
import { call, put } from "typed-redux-saga";
import {
  destroyModel,
  patientDataModel,
  pushModelsToStore,
  type SessionData,
  sessionDataModel,
  sessionReportingDataModel,
} from "../models/index.ts";
import {
  redSwitchCurrentPatient,
  type SwitchPatient,
  sagaSwitchCurrentPatientDone,
} from "../reducers/patient.ts";
import { redStoreChangeSave, redStoreDismissChange } from "../reducers/redux-store-changes.ts";
import { hasErr } from "./apis/api-helpers.ts";
import { currentKey, type PostModel, postToHx } from "./apis/hx-post.ts";
import {
  dispatchErrorMessage2Ui,
  handlePostToHxErrorResponse,
  workPushEditorsToModel,
} from "./saga-helpers.ts";

/** Saves one model at once; what can't be saved waits in the queue. */
function* pushModel(model: PostModel & { refKey: string | null }) {
  const key = model.refKey;
  if (!key) return true;
  const result = yield* call(postToHx, key, model);
  const savedKey = currentKey(key);
  if (hasErr(result)) {
    yield* put(redStoreChangeSave({ id: savedKey }));
    yield* call(handlePostToHxErrorResponse, savedKey, result.err);
    return false;
  }
  yield* put(redStoreDismissChange({ id: savedKey }));
  yield* call(dispatchErrorMessage2Ui, savedKey);
  return true;
}

/** Saves the open patient, record and reporting copy; true when all three are saved. */
export function* workPushModelsToHx(_flush = false) {
  yield* call(workPushEditorsToModel);
  let isSaved = true;
  for (const model of [patientDataModel, sessionDataModel, sessionReportingDataModel]) {
    // What nobody wrote into stays as it is on the server, too.
    if (model.id && !model.hasUnsavedEdits) continue;
    isSaved = ((yield* call(pushModel, model)) as boolean) && isSaved;
  }
  return isSaved;
}

export function* workPushModelsToStore(session?: SessionData) {
  yield* call(pushModelsToStore, session);
}

export function* workSagaSwitchCurrentPatient(request: SwitchPatient) {
  yield* call(workPushModelsToHx, true);
  yield* call(workPushModelsToStore);
  for (const model of [patientDataModel, sessionDataModel, sessionReportingDataModel]) destroyModel(model);
  yield* put(redSwitchCurrentPatient(request));
  yield* put(sagaSwitchCurrentPatientDone());
}
