/** What has to hold before the patient page is shown, and in which of its modes. */
import { isTempPatientId } from "../../../../shared/clever-data.ts";
import { hrStates } from "../../../../shared/cs.ts";
import type { RouteStep } from "../../commands/router.ts";
import { flushEditors, qzDispatchUiMessage } from "../../commands/ui-helpers.ts";
import { Store } from "../../features/store-adaptor.ts";
import { takeEditClosed } from "../../libs/edit-closed.ts";
import { pushModelsToStore, signalPushModelsToHX } from "../../models/index.ts";
import { selPreferredPatientMode } from "../../reducers/current-user.ts";
import {
  patientModes,
  sagaChangeCurrentPatientMode,
  sagaSwitchCurrentPatient,
  selCurrentPatientId,
  selCurrentPatientSession,
} from "../../reducers/patient.ts";

/** All that is typed reaches the models, the queue and the store. */
export function commitModels(): void {
  flushEditors();
  signalPushModelsToHX(true);
  pushModelsToStore();
}

const tell = (text: string): void => qzDispatchUiMessage({ text, severity: 5, autoremove: 4000 });

export const activatePatientPage: RouteStep = ({ config, params }) => {
  if (config.name !== "patient") return true;
  const store = Store.instance;
  const patientId = selCurrentPatientId(store.getState());
  // The page was loaded anew, or the browser's history leads back to somebody who has been left.
  if (!patientId) return { route: "stack" };

  let mode = params["mode"] ?? selPreferredPatientMode(store.getState());
  const mayEditClosed = takeEditClosed();
  if (params["mode"] === patientModes.MODE_SESSION || params["mode"] === patientModes.MODE_SPLIT) {
    if (isTempPatientId(patientId)) {
      tell("Je potrebné najprv doplniť demografické údaje.");
      return { route: "patient", params: { mode: patientModes.MODE_DEMOGRAPHICS } };
    }
    const isClosed = selCurrentPatientSession(store.getState())?.state === hrStates.closed;
    if (isClosed && !mayEditClosed) {
      tell("Aktuálny dekurz je už uzatvorený. Nie je možné ho priamo upravovať.");
      mode = patientModes.MODE_HISTORY;
      store.dispatch(sagaSwitchCurrentPatient({ patientId, changeMode: mode }));
    }
  }
  store.dispatch(sagaChangeCurrentPatientMode({ mode }));
  commitModels();
  return true;
};
