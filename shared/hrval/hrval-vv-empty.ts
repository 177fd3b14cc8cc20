/*
 * Needs at least one procedure with both an item and a code, then refuses the record if another is
 * empty.
 */
import { codeOf, hasItem, sectionsOf } from "./sections.ts";
import type { Validator } from "./validator.ts";

export const validateVvEmpty: Validator = async (_patient, _hr, hrHelper) => {
  const procedures = sectionsOf(hrHelper, "vv");
  if (!procedures.some((vv) => hasItem(vv) && codeOf(vv))) throw new Error("chýba vykázaný výkon");
  if (!procedures.every(hasItem)) throw new Error("prázdny výkon");
};
