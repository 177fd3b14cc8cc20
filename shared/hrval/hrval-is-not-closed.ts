/*
 * Refuses a record whose state is still open; any other state passes.
 */
import { hrStates } from "../cs.ts";
import { sameText } from "../scalar.ts";
import type { Validator } from "./validator.ts";

export const validateIsNotClosed: Validator = async (_patient, hr) => {
  if (sameText(hr.state, hrStates.open)) throw new Error("dekurz nie je uzatvorený");
};
