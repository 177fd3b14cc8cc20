/*
 * Binds the shared check-up reminders to the E78 diagnoses under `lipidemia`.
 */
import { dispensaryReminders } from "./dispensary.ts";

export const lipidemia = dispensaryReminders("lipidemia", ["E78*"], "LIPID ");
