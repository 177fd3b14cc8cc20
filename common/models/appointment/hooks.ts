import type { HookContext } from "../../../lib/rest/index.ts";
import { isTempPatientId } from "../../../shared/clever-data.ts";
import type { Appointment } from "./model.ts";

/** Every doctor of the practice sees when the patient comes next, whoever booked it. */
export function rebuildInfo({ app, options, currentInstance, instance }: HookContext<Appointment>): void {
  if (app.get("hoooked") === false || options["bulkRun"]) return;
  // An appointment may pass from one patient to another.
  const patientIds = new Set([currentInstance, instance].map((one) => one?.ref?.patientId));
  for (const patientId of patientIds) {
    if (patientId && !isTempPatientId(patientId)) {
      app.models.patientInfo.debouncedRebuildInfo(patientId, null);
    }
  }
}
