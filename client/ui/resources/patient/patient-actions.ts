/** What can be done with the patient who is shown; the speed dial lists it, and its keys work on the whole page. */
import { hotkeyMap } from "../../configs/hotkey-map.ts";
import { userPermissions } from "../../configs/user-permissions.ts";
import { Store } from "../../features/store-adaptor.ts";
import { createCbFlushModels, stackEntryOf } from "../../libs/callbacks.ts";
import { flushEditors } from "../../libs/ui-helpers.ts";
import { patientDataModel } from "../../models/index.ts";
import type { SpeedDialItem } from "../../reducers/app.ts";
import { sagaDevDeletePatient, selCurrentPatientId, selSeesSessionEditor } from "../../reducers/patient.ts";
import { sagaSearchEmit } from "../../reducers/search.ts";

const state = () => Store.instance.getState();
const hasPatient = (): boolean => selCurrentPatientId(state()) !== null;

/** The search finds this one patient and puts him into the waiting room. */
function addToStack(): void {
  flushEditors();
  if (selSeesSessionEditor(state())) createCbFlushModels()();
  const { query } = stackEntryOf(patientDataModel.dataToState() ?? {});
  setTimeout(() => Store.instance.dispatch(sagaSearchEmit({ query, follow: "add-to-stack", isOpen: false })));
}

export const patientActions = (): SpeedDialItem[] => [
  {
    id: "sbAddToCakaren",
    label: "Zaradiť do čakárne",
    icon: "queue",
    keyShortcut: hotkeyMap.sbAddToCakaren,
    isAvailable: hasPatient,
    action: addToStack,
  },
  {
    label: "Zmazať pacienta",
    icon: "delete",
    tags: "special",
    isAvailable: () => userPermissions.canDeletePatient() && hasPatient(),
    action: () => {
      const patientId = selCurrentPatientId(state());
      if (patientId) Store.instance.dispatch(sagaDevDeletePatient({ patientId }));
    },
  },
];
