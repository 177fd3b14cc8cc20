/*
 * Checks the "r", "r-p" and "r-ml" sections and throws their faults as one message, a line for
 * each.
 */
import { codeOf, hasItem, sectionsOf } from "./sections.ts";
import type { Validator } from "./validator.ts";

export const validateR: Validator = async (_patient, _hr, hrHelper) => {
  const findings = sectionsOf(hrHelper, "r", "r-p", "r-ml").flatMap((r) => {
    const found: string[] = [];
    // A magistral drug ("r-ml") is written out, not chosen.
    if (r.getSectionType() !== "r-ml") {
      if (!hasItem(r)) found.push("R: nevyplnený recept");
      else if (!codeOf(r)) found.push("R: neplatný kód lieku");
    }
    // This holds for "r-ml" too, although its item and code aren't checked.
    if (!hrHelper.findBefore("vd", r)) found.push("R: diagnóza nie je vopred uvedená");
    return found;
  });
  if (findings.length > 0) throw new Error(`chyby v receptoch:<br/>${findings.join("<br>")}`);
};
