/*
 * Refuses a record that has no "b-pd" section.
 */
import { hasSectionCode } from "./sections.ts";
import type { Validator } from "./validator.ts";

export const validatePD: Validator = async (_patient, hr) => {
  if (!hasSectionCode(hr, "b-pd")) throw new Error("chýba sekcia príjmového dokladu");
};
