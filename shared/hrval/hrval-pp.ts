/*
 * Gathers the faults of all "pp" sections into one message. Each section needs an item with a code
 * and a "vd" section somewhere before it.
 */
import { codeOf, hasItem, sectionsOf } from "./sections.ts";
import type { Validator } from "./validator.ts";

export const validatePP: Validator = async (_patient, _hr, hrHelper) => {
  const findings = sectionsOf(hrHelper, "pp").flatMap((pp) => {
    const found: string[] = [];
    if (!hasItem(pp)) found.push("PP: nevyplnená pomôcka");
    else if (!codeOf(pp)) found.push("PP: neplatný kód pomôcky");
    if (!hrHelper.findBefore("vd", pp)) found.push("PP: diagnóza nie je vopred uvedená");
    return found;
  });
  if (findings.length > 0) throw new Error(`chyby v pomôckach:<br/>${findings.join("<br>")}`);
};
