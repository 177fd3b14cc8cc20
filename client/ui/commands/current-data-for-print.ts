import type { PrintData } from "../../../shared/types/print.ts";
import { Store } from "../features/store-adaptor.ts";
import { buildRefKey, currentKey, reduxChangeKeyToRef } from "../libs/ref-key.ts";
import { patientDataModel, sessionDataModel } from "../models/index.ts";
import { selPageSplit } from "../reducers/app.ts";
import { type CurrentUser, selCurrentUser, selCurrentUserIdentity } from "../reducers/current-user.ts";
import {
  getZamestnavatel,
  patientModes,
  selCurrentPatientId,
  selCurrentPatientMode,
  selCurrentPatientSessionId,
  selSession,
} from "../reducers/patient.ts";
import { valuesToApi } from "../sagas/apis/api-helpers.ts";
import { getVmRef, pushEditorsToModel, vmRegister } from "./ui-helpers.ts";

/** Whose papers are printed: the store's keys of the patient and of the record. */
export interface PrintKeys {
  patientKey: string | null;
  sessionKey: string | null;
}

/** Where they stand now: a new document gets another key when it is first stored. */
export function presentKeys({ patientKey, sessionKey }: PrintKeys): PrintKeys {
  const key = currentKey(buildRefKey("session", patientKey, sessionKey));
  const { primId, secId } = reduxChangeKeyToRef(key);
  return { patientKey: primId || null, sessionKey: secId ?? null };
}

/** In the history, the record under the cursor is meant; elsewhere the one that is written. */
function chosenSession(): string | null {
  const state = Store.instance.getState();
  const mode = selCurrentPatientMode(state);
  const isInHistory =
    mode === patientModes.MODE_HISTORY ||
    (mode === patientModes.MODE_SPLIT && selPageSplit(state).focusedView === "history");
  const history = isInHistory ? getVmRef(vmRegister.history) : false;
  const focused = history ? history["focusedSession"] : undefined;
  return focused?._storeKey || selCurrentPatientSessionId(state);
}

/** The open patient, and the record that the page shows. */
export const currentPrintKeys = (): PrintKeys => ({
  patientKey: selCurrentPatientId(Store.instance.getState()),
  sessionKey: chosenSession(),
});

/** What every print starts from, with what is written in the editors at this moment. */
export function currentDataForPrint(keys: PrintKeys): PrintData {
  pushEditorsToModel();
  const state = Store.instance.getState();
  const { patientKey, sessionKey } = presentKeys(keys);
  const isLive =
    sessionKey !== null &&
    sessionKey === sessionDataModel._storeSessionId &&
    patientKey === sessionDataModel._storePatientId;
  const { identities: _, ...user } = selCurrentUser(state) as CurrentUser;
  const identity = selCurrentUserIdentity(state)?.info;
  const patient = patientDataModel.dataToState();
  // His card has no place for it.
  const employer = getZamestnavatel(state);
  const record = isLive ? sessionDataModel.dataToState() : selSession(state, patientKey, sessionKey);
  return {
    u: { ...user, ...(identity ? { identity } : {}) },
    ...(patient ? { p: { ...valuesToApi(patient), ...(employer && { employer }) } } : {}),
    ...(record ? { s: record } : {}),
  };
}
