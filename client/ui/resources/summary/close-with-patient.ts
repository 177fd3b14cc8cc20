import { watch } from "vue";
import type { DialogController } from "../../libs/dialogs.ts";
import { currentPatientKey } from "../../libs/ref-key.ts";
import { selCurrentPatientId } from "../../reducers/patient.ts";
import { useSelector } from "../elements/use-store.ts";

/** Other programs open patients, too: what a dialog shows of one must not stand over the next. */
export function closeWithPatient(controller: DialogController): void {
  const patientId = useSelector(selCurrentPatientId);
  watch(patientId, (now, before) => {
    if (currentPatientKey(before) !== now) controller.cancel();
  });
}
