/** Saving what is open: each form model alone, all of them, and everything that is typed at this moment. */
import { call, put, select } from "typed-redux-saga";
import type { Hr } from "../../../../shared/types/record.ts";
import { isRecordLocked } from "../../libs/record-locks.ts";
import { buildRefKey, currentKey, reduxChangeKeyToRef } from "../../libs/ref-key.ts";
import {
  patientDataModel,
  pushModelsToStore,
  type SessionData,
  sessionDataModel,
  sessionReportingDataModel,
} from "../../models/index.ts";
import type { RootState } from "../../reducers/index.ts";
import {
  redStoreChangeProcessed,
  redStoreChangeSave,
  selReduxStoreChanges,
} from "../../reducers/redux-store-changes.ts";
import { hasErr } from "../apis/api-helpers.ts";
import {
  dispatchErrorMessage2Ui,
  handlePostToHxErrorResponse,
  workPushEditorsToModel,
} from "../saga-helpers.ts";
import { postToHx } from "./hx-post.ts";
import { isEmptyRecord, type PostModel } from "./posted-content.ts";

const models = [patientDataModel, sessionDataModel, sessionReportingDataModel];

/** Saves what stands behind the key at once. What can't be saved waits in the queue, whatever becomes of the form. */
function* push(key: string | null, model: PostModel | undefined, allowEmpty = false) {
  // A locked record takes no edits, so there is nothing to save.
  if (!key || isRecordLocked(key)) return true;
  const queued = selReduxStoreChanges((yield* select()) as RootState).get(key);
  const result = yield* call(postToHx, key, model, allowEmpty);
  const savedKey = currentKey(key);
  if (hasErr(result)) {
    yield* put(redStoreChangeSave({ id: savedKey }));
    yield* call(handlePostToHxErrorResponse, savedKey, result.err);
    return false;
  }
  // What was written while this save ran stays queued.
  if (queued) yield* put(redStoreChangeProcessed({ id: savedKey, changed: queued.changed }));
  yield* call(dispatchErrorMessage2Ui, savedKey);
  return true;
}

export function* workPushExplicitSessionModelToHx(model: SessionData, flush = true, allowEmpty = false) {
  if (flush) yield* call(workPushEditorsToModel);
  return yield* call(push, model.refKey, model, allowEmpty);
}

export function* workPushSessionModelToHx(flush = true) {
  return yield* call(workPushExplicitSessionModelToHx, sessionDataModel, flush);
}

export function* workPushPatientModelToHx() {
  return yield* call(push, patientDataModel.refKey, patientDataModel);
}

/** A stored copy that somebody only looked at stays as it is on the server. */
export function* workPushSessionReportingModelToHx(flush = true) {
  if (flush) yield* call(workPushEditorsToModel);
  const { refKey, id, hasUnsavedEdits } = sessionReportingDataModel;
  const isQueued = selReduxStoreChanges((yield* select()) as RootState).has(refKey ?? "");
  return id && !hasUnsavedEdits && !isQueued ? true : yield* call(push, refKey, sessionReportingDataModel);
}

export const workPushPatientFromStoreToHx = (patientKey: string) =>
  push(buildRefKey("patient", patientKey), undefined);

/** Saves a record that no form holds, also an empty one. Gives the key that it has then; false when that failed. */
export function* workPushSessionFromStoreToHx(patientKey: string, recordKey: string) {
  const key = buildRefKey("session", patientKey, recordKey);
  return (
    (yield* call(push, key, undefined, true)) && (reduxChangeKeyToRef(currentKey(key)).secId ?? recordKey)
  );
}

/** Nobody has written into the record here. Its summary may be the reason from the waiting room. */
export function isUntouched(now: RootState, record: Hr, refKey: string | null): boolean {
  const isEdited = sessionDataModel.refKey === refKey && sessionDataModel.hasUnsavedEdits;
  const isWritten = isEdited || selReduxStoreChanges(now).has(refKey ?? "");
  return isEmptyRecord(isWritten ? record : { ...record, summary: "" });
}

/** A visit that was only prepared is not stored, so that nothing of it can be missing. */
function isOnlyPrepared(now: RootState): boolean {
  const { id, refKey } = sessionDataModel;
  const record = sessionDataModel.dataToState();
  return !id && record !== undefined && isUntouched(now, record, refKey);
}

/** True when patient, record and reporting copy are saved. What nobody wrote into stays as it is on the server. */
export function* workPushModelsToHx(flush = false) {
  try {
    yield* call(workPushEditorsToModel);
    let isSaved = true;
    for (const model of models) {
      const now = (yield* select()) as RootState;
      if (model.id ? !model.hasUnsavedEdits : model === sessionDataModel && isOnlyPrepared(now)) continue;
      if (flush) yield* call(workPushEditorsToModel);
      isSaved = (yield* call(push, model.refKey, model)) && isSaved;
    }
    return isSaved;
  } catch (err) {
    return { err };
  }
}

export function* workPushModelsToStore(session?: SessionData) {
  yield* call(pushModelsToStore, session);
}

function* withFrozenModels(work: () => Generator) {
  const frozen = models.filter((model) => !model.isFrozen());
  for (const model of frozen) model.freeze();
  try {
    yield* call(work);
  } finally {
    for (const model of frozen) model.unfreeze();
  }
}

/** What is typed goes to the models, the server and the store. */
export function* workSagaSafeFlushModels() {
  yield* call(workPushEditorsToModel);
  yield* call(withFrozenModels, function* () {
    yield* call(workPushModelsToHx);
    yield* call(workPushModelsToStore);
  });
}

/** The same without the server. */
export function* workSagaSafeFlushEditorsToStore() {
  yield* call(workPushEditorsToModel);
  yield* call(withFrozenModels, function* () {
    yield* call(workPushModelsToStore);
  });
}
