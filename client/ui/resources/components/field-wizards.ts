import type { Component } from "vue";
import { onDemand } from "../../libs/on-demand.ts";

/**
 * Dialogs in which a field of a record is edited, by the id that the field names. They get {`field`, `sectionData`}.
 * A field whose wizard is not here is written as text.
 */
export const fieldWizards = new Map<string, () => Promise<Component>>([
  ["MedicationSchedule", onDemand(() => import("../wizards/medication-schedule.vue"))],
  ["SequenceDynamic", onDemand(() => import("../wizards/sequence-dynamic.vue"))],
]);
