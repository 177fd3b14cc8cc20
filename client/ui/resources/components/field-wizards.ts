import type { Component } from "vue";

/**
 * Dialogs in which a field of a record is edited, by the id that the field names. They get {`field`, `sectionData`}.
 * A field whose wizard is not here is written as text.
 */
export const fieldWizards = new Map<string, () => Promise<Component>>([
  ["MedicationSchedule", async () => (await import("../wizards/medication-schedule.vue")).default],
  ["SequenceDynamic", async () => (await import("../wizards/sequence-dynamic.vue")).default],
]);
