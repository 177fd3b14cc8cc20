/*
 * Demands a diagnosis as soon as one procedure isn't paid by the social insurance, and refuses
 * diagnoses that are empty or have no code.
 */
import { cleanHtml } from "../clean-html.ts";
import { vvTypes } from "../cs.ts";
import { codeOf, hasItem, sectionsOf } from "./sections.ts";
import { failWithAll, type Validator } from "./validator.ts";

export const validateVdEmpty: Validator = async (_patient, _hr, hrHelper) => {
  const diagnoses = sectionsOf(hrHelper, "vd");
  if (diagnoses.length === 0) {
    // The social insurance pays for its procedures without a diagnosis.
    const needsDiagnosis = sectionsOf(hrHelper, "vv").some(
      (vv) => vv.getPropertyFromField("type", "id") !== vvTypes.soc,
    );
    failWithAll(needsDiagnosis ? ["chýba vykázaná diagnóza"] : []);
  }
  failWithAll(
    diagnoses.flatMap((vd) => {
      if (!hasItem(vd)) return ["prázdna diagnóza"];
      if (codeOf(vd)) return [];
      // The printed text goes into an HTML message, so cleanHtml strips it first: an image in it
      // loses its src and onerror.
      const shown = cleanHtml(vd.print("id"));
      return [`VD sekcia '${shown}' neobsahuje všetky potrebné dáta, odstránte ju a pridajte znova`];
    }),
  );
};
