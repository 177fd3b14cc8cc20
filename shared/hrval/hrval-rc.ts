/*
 * Refuses a patient whose rc is empty or fails verifyRC, with a separate message for each.
 */
import { verifyRC } from "../clever-utils.ts";
import type { Validator } from "./validator.ts";

export const validateRc: Validator = async (patient) => {
  if (!patient.rc) throw new Error("Neudané RČ.");
  if (!verifyRC(patient.rc).isValid) throw new Error("Neplatné RČ.");
};
