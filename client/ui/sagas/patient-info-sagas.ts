/** What is known of the current patient beside his records: his information, balance and capitation. */
import { call, delay, put, select } from "typed-redux-saga";
import { isTempPatientId, isTempSessionId } from "../../../shared/clever-data.ts";
import { hrStates } from "../../../shared/cs.ts";
import { calculatePatientBilance } from "../../../shared/patient-bilance.ts";
import { Busy } from "../commands/busy.ts";
import { openMessage } from "../commands/message-actions.ts";
import { buildRefKey } from "../libs/ref-key.ts";
import { isLostConnection } from "../libs/ui-error.ts";
import { liveRecords, sessionDataModel } from "../models/index.ts";
import { noteFirstChange } from "../models/last-saved.ts";
import {
  cuChangeIdentity,
  selChosenIdentity,
  selCurrentIdentity,
  selCurrentUser,
} from "../reducers/current-user.ts";
import type { RootState } from "../reducers/index.ts";
import { redAddUiMessage } from "../reducers/messages.ts";
import {
  redSessionPartialUpdate,
  redSetPatientBilance,
  redSetPatientInfo,
  redSetPatientSummary,
  type StorePatient,
  sagaPatientInfoRefresh,
  selCurrentPatient,
  selCurrentPatientId,
  selCurrentPatientSession,
  selCurrentPatientSessionId,
  selCurrentPatientSessionsItems,
  selCurrentPatientSummary,
  selSession,
} from "../reducers/patient.ts";
import { redStoreChangeSave, selReduxStoreChanges } from "../reducers/redux-store-changes.ts";
import { hasErr } from "./apis/api-helpers.ts";
import { hxRebuildInfo } from "./apis/hx-admin.ts";
import {
  fetchPatientInfo,
  hxCheckKapitovany,
  hxCreatePatientInfo,
  hxFetchPatientInfo,
  hxUpdatePatientInfo,
} from "./apis/hx-patient.ts";
import { handleErrorFromSaga } from "./saga-helpers.ts";
import { isPosting } from "./saving/hx-post.ts";

const errorKey = buildRefKey("patient");
const state = function* () {
  return (yield* select()) as RootState;
};

/** The current patient when the server knows him. */
const storedPatient = (now: RootState): (StorePatient & { code: string }) | undefined => {
  const patient = selCurrentPatient(now);
  const isStored = patient?.code && !isTempPatientId(selCurrentPatientId(now));
  return isStored ? (patient as StorePatient & { code: string }) : undefined;
};

/** With `force` the server works it out anew, and tells every window when that changed something. */
export function* workSagaPatientInfoRefresh({ force = false }: { force?: boolean } = {}) {
  const asked = yield* state();
  const patient = storedPatient(asked);
  if (!patient) return;
  const patientCode = patient.code;
  if (force) {
    const answer = yield* call(hxCreatePatientInfo, patientCode);
    if (hasErr(answer)) yield* call(handleErrorFromSaga, errorKey, answer.err);
    return;
  }
  const info = yield* call(hxFetchPatientInfo, patientCode);
  if (hasErr(info)) yield* call(handleErrorFromSaga, errorKey, info.err);
  else if (selCurrentIdentity(yield* state()) === selCurrentIdentity(asked)) {
    yield* put(redSetPatientInfo({ patientCode, data: info }));
  }
}

/** Milliseconds between two tries to save what a print tells. */
const updateInterval = 2000;

/**
 * Of the open patient, or of the one named: a print may end when the next one is open already, and with him another
 * doctor's identity. Lost with the connection, the next print would lie over this one: it is sent until it is there.
 */
export function* workSagaPatientInfoUpdate({
  data,
  patientCode = undefined,
  identity = undefined,
}: {
  data?: object;
  patientCode?: string | undefined;
  identity?: string | undefined;
}) {
  const now = yield* state();
  const code = patientCode ?? storedPatient(now)?.code;
  const owner = identity ?? selCurrentIdentity(now);
  if (!data || !code) return;
  const key = buildRefKey("patient-info", code);
  while (true) {
    const answer = yield* call(hxUpdatePatientInfo, code, data, owner);
    // The message of an earlier try goes with the one that succeeds.
    yield* call(handleErrorFromSaga, key, hasErr(answer) ? answer.err : undefined);
    if (!hasErr(answer) || !isLostConnection(answer.err)) return;
    yield* delay(updateInterval);
  }
}

export function* workSagaDevBuildPatientInfo() {
  yield* call(hxRebuildInfo);
}

/** When the patient last got each item, by his records and what is being written now. */
export function* workSagaCalculatePatientBilance() {
  const now = yield* state();
  const id = selCurrentPatientId(now);
  if (!id) return;
  const { data } = calculatePatientBilance(selCurrentPatient(now), liveRecords(now));
  yield* put(redSetPatientBilance({ id, data }));
}

/** The open record belongs to this doctor from now on, also when it is saved already. */
export function* workGiveRecord(ci: string) {
  const now = yield* state();
  const patientId = selCurrentPatientId(now);
  const sessionId = selCurrentPatientSessionId(now);
  const record = selCurrentPatientSession(now);
  if (!patientId || !sessionId || record?.state !== hrStates.open || record.ownerId === ci) return;
  const owner = `${selCurrentUser(now)?.identities[ci]?.info.name ?? ""} [${ci.slice(-3)}]`;
  noteFirstChange(record);
  yield* put(redSessionPartialUpdate({ patientId, sessionId, data: { ownerId: ci, owner } }));
  const given = selSession(yield* state(), patientId, sessionId);
  if (!given) return;
  if (sessionDataModel._storeSessionId === sessionId) {
    sessionDataModel.pullFromStore(given, patientId, sessionId);
  }
  const key = buildRefKey("session", patientId, sessionId);
  if (!isTempSessionId(sessionId) || isPosting(key)) yield* put(redStoreChangeSave({ id: key }));
}

/**
 * Asks with which identity the patient is capitated. Opening a patient switches the user to it, if he has it, else back to
 * his own choice, and the visit that he began meanwhile goes along. Later checks leave him where he is.
 */
export function* workSagaPatientCheckKapitovany({ isOpening = false }: { isOpening?: boolean } = {}) {
  const before = yield* state();
  const id = selCurrentPatientId(before);
  const patient = selCurrentPatient(before);
  if (!id || !patient) return;
  const isOlder = (key: string): boolean =>
    !isTempSessionId(key) || selReduxStoreChanges(before).has(buildRefKey("session", id, key));
  const older = Object.keys(selCurrentPatientSessionsItems(before)).filter(isOlder);
  const answer = yield* call(hxCheckKapitovany, patient.code);
  if (hasErr(answer)) {
    yield* call(handleErrorFromSaga, errorKey, answer.err);
    return;
  }
  const now = yield* state();
  if (selCurrentPatientId(now) !== id) return;
  const identity = (answer as { identity?: string | null } | undefined)?.identity ?? null;
  const user = selCurrentUser(now);
  // He may have chosen one himself since.
  const isChosen = user?.ci !== selCurrentIdentity(before);
  const isOwn = (code: string | null): code is string => code !== null && code in (user?.identities ?? {});
  const wanted = [identity, selChosenIdentity(now)].find(isOwn);
  if (isOpening && !isChosen && wanted && wanted !== user?.ci) {
    if (!older.includes(selCurrentPatientSessionId(now) ?? "")) yield* call(workGiveRecord, wanted);
    yield* put(cuChangeIdentity(wanted));
  } else if (!identity || identity === user?.ci) yield* put(sagaPatientInfoRefresh());
  if (isTempPatientId(id)) return;
  const summary = selCurrentPatientSummary(yield* state());
  yield* put(redSetPatientSummary({ id, data: { ...summary, _kapitovanyFor: identity } }));
}

export function* workSagaShowPatientInfo({
  patientId,
  patientCode,
}: {
  patientId?: string;
  patientCode?: string;
}) {
  if (!patientId && !patientCode) return;
  Busy.instance.on();
  let html: unknown;
  try {
    html = yield* call(fetchPatientInfo, patientId, patientCode, "full", "html");
  } finally {
    Busy.instance.off();
  }
  if (typeof html !== "string" || !html) return;
  const message = { id: "patient-info", text: "Informácie", html, severity: 1 };
  yield* put(redAddUiMessage(message));
  // The user has asked for it, perhaps in the search, and waits.
  void openMessage(message);
}
