/*
 * Binds the shared check-up reminders to diagnoses I10 and I11 under `hypertenzia`.
 */
import { dispensaryReminders } from "./dispensary.ts";

export const hypertenzia = dispensaryReminders("hypertenzia", ["I10*", "I11*"], "HYPER");
