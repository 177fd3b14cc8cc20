/*
 * Applies the shared prescribing restrictions to the "pp" sections; their messages speak of an
 * aid.
 */
import { checkPrescribingRestrictions } from "./prescribing-restrictions.ts";
import { sectionsOf } from "./sections.ts";
import type { Validator } from "./validator.ts";

export const validatePomockaRecommendation: Validator = async (_patient, _hr, hrHelper) =>
  checkPrescribingRestrictions(sectionsOf(hrHelper, "pp"), true);
