/** What other windows wrote about the patient who is open here, so that both rooms see the same. */
import { call, put, select } from "typed-redux-saga";
import { isTempPatientId } from "../../../shared/clever-data.ts";
import type { Hr } from "../../../shared/types/record.ts";
import { buildRefKey } from "../libs/ref-key.ts";
import { patientDataModel, sessionDataModel } from "../models/index.ts";
import { isKnown, noteBehind } from "../models/last-saved.ts";
import type { RootState } from "../reducers/index.ts";
import { redUpsertPatient, selCurrentPatientId, selPatient, selSession } from "../reducers/patient.ts";
import type { StorePatient } from "../reducers/patient-actions.ts";
import { selReduxStoreChanges } from "../reducers/redux-store-changes.ts";
import { hasErr } from "./apis/api-helpers.ts";
import { hxFetchPatientNews } from "./apis/hx-patient.ts";
import { asLastPosted, fetchPatient, noteFetched } from "./patient-switching.ts";
import { takeOverAltered } from "./saving/altered-record.ts";

const state = function* () {
  return (yield* select()) as RootState;
};

function* takeOverRecord(patientId: string, record: Hr & { id: string }) {
  const key = buildRefKey("session", patientId, record.id);
  const now = yield* state();
  const known = selSession(now, patientId, record.id);
  const hasNews = !isKnown(record, known);
  const isTyped = sessionDataModel.refKey === key && sessionDataModel.hasUnsavedEdits;
  // Its save brings the two together, or tells that it came too late.
  if (isTyped || selReduxStoreChanges(now).has(key)) {
    if (hasNews) noteBehind(record.id);
    return;
  }
  if (known?.state !== undefined && (record.state ?? 0) > known.state) {
    yield* put({ type: "REMOTE_SAGA_SESSION_CLOSED", payload: { dataForAfterSave: { session: record } } });
    return;
  }
  if (!hasNews && known?.state === record.state) return;
  yield* call(takeOverAltered, patientId, record);
}

const openPatientId = function* () {
  const now = yield* state();
  const id = selCurrentPatientId(now);
  return id && !isTempPatientId(id) && selPatient(now, id) ? id : undefined;
};

function* takeOver(patientId: string, patient: StorePatient, records: readonly Hr[]) {
  if (selCurrentPatientId(yield* state()) !== patientId) return;
  if (!patientDataModel.hasUnsavedEdits) {
    yield* put(redUpsertPatient({ id: patientId, data: patient, sessions: false }));
    yield* call(noteFetched, patientId, patient);
  }
  for (const record of records) yield* call(takeOverRecord, patientId, record as Hr & { id: string });
}

/** While this window was cut off, much may have happened that nobody announces a second time. */
export function* workTakeOverMissed() {
  const id = yield* call(openPatientId);
  const fetched = id && (yield* call(fetchPatient, id));
  if (fetched && !hasErr(fetched)) yield* call(takeOver, id, fetched.patient, fetched.sessions);
}

const fetchNews = (patientId: string) => asLastPosted(patientId, hxFetchPatientNews);

/** Somebody has saved the patient or a record of his. Those that are closed have announcements of their own. */
export function* workTakeOverNews() {
  const id = yield* call(openPatientId);
  const fetched = id && (yield* call(fetchNews, id));
  if (fetched && !hasErr(fetched)) yield* call(takeOver, id, fetched.patient, fetched.sessions);
}
