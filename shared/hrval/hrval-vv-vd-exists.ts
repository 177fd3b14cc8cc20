/*
 * Demands at least one "vv" and one "vd" section; their order and content don't matter here.
 */
import { sectionsOf } from "./sections.ts";
import type { Validator } from "./validator.ts";

export const validateVvVdExists: Validator = async (_patient, _hr, hrHelper) => {
  if (sectionsOf(hrHelper, "vv").length === 0 || sectionsOf(hrHelper, "vd").length === 0) {
    throw new Error("vyšetrenie musí obsahovať aspoň 1 diagnózu a výkon");
  }
};
