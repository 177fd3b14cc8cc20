/*
 * Has the patient summaries rebuilt that a record change touches.
 */
import type { HookContext } from "../../../lib/rest/index.ts";
import type { Hr } from "../../../shared/types/record.ts";

/** Queues new patient summaries after a stored change of a record. */
export function rebuildInfo({ app, options, currentInstance, instance, where }: HookContext<Hr>): void {
  if (app.get("hoooked") === false || options["bulkRun"]) return;
  // A record moved from patient 1 to patient 2 yields both ids, so both are rebuilt; the Set drops
  // repeats.
  const patientIds = [currentInstance?.patientId, instance?.patientId, where?.["patientId"]].flat();
  for (const patientId of new Set(patientIds)) {
    if (patientId) app.models.patientInfo.debouncedRebuildInfo(String(patientId), options.identity);
  }
}
