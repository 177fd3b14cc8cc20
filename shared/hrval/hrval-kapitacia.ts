/*
 * Refuses a record that holds "kp" and "xkp" together; either one alone passes.
 */
import { hasSectionCode } from "./sections.ts";
import type { Validator } from "./validator.ts";

export const validateKapitacia: Validator = async (_patient, hr) => {
  if (hasSectionCode(hr, "kp") && hasSectionCode(hr, "xkp")) {
    throw new Error("dekurz nemǒže obsahovať kapitáciu a zároveň zrušenie kapitácie");
  }
};
