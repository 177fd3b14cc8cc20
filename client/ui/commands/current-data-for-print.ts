import type { Hr } from "../../../shared/types/record.ts";
import { Store } from "../features/store-adaptor.ts";
import { patientDataModel, sessionDataModel } from "../models/index.ts";
import { selPageSplit } from "../reducers/app.ts";
import {
  type CurrentUser,
  type IdentityInfo,
  selCurrentUser,
  selCurrentUserIdentity,
} from "../reducers/current-user.ts";
import {
  patientModes,
  type StorePatient,
  selCurrentPatientId,
  selCurrentPatientMode,
  selCurrentPatientSessionId,
  selSession,
} from "../reducers/patient.ts";
import { blurEditors, getVmRef, pushEditorsToModel, vmRegister } from "./ui-helpers.ts";

/** What every print starts from: the user with his identity, the patient and the record. */
export interface PrintData {
  u: Omit<CurrentUser, "identities"> & { identity?: IdentityInfo };
  p: StorePatient | undefined;
  s: Hr | undefined;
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

/** `true` stands for the open patient and the record that the page shows. */
export async function currentDataForPrint(
  patientIdOrTrue: string | true,
  sessionId?: string | null,
): Promise<PrintData> {
  blurEditors();
  pushEditorsToModel();
  const state = Store.instance.getState();
  const patientId = patientIdOrTrue === true ? selCurrentPatientId(state) : patientIdOrTrue;
  const key = patientIdOrTrue === true ? chosenSession() : (sessionId ?? null);
  const isLive =
    key !== null &&
    key === sessionDataModel._storeSessionId &&
    patientId === sessionDataModel._storePatientId;
  const { identities: _, ...user } = selCurrentUser(state) as CurrentUser;
  const identity = selCurrentUserIdentity(state)?.info;
  return {
    u: { ...user, ...(identity ? { identity } : {}) },
    p: patientDataModel.dataToState(),
    s: isLive ? sessionDataModel.dataToState() : selSession(state, patientId, key),
  };
}
