/*
 * Suggests a permanent diagnosis when the record uses a chronic code that none of the patient's
 * sessions holds in a "td" section.
 */
import { HrHelper } from "../hr-helper.ts";
import { escapeHtml } from "../html-text.ts";
import { codeOf, sectionsOf } from "./sections.ts";
import { getValidatorStore } from "./store.ts";
import type { Validator } from "./validator.ts";

const CHRONIC = "U99. I48. I26. I47. I10. I11. E78. E66. R73. E11. J44. J45.".split(" ");

export const validateVdExtra: Validator = async (_patient, _hr, hrHelper) => {
  // Both sides are upper-cased here, so i10.0 matches I10.0.
  const upperCodes = (helper: HrHelper, code: string) =>
    sectionsOf(helper, code).map((section) => codeOf(section).toUpperCase());
  const chronic = upperCodes(hrHelper, "vd").filter((code) =>
    CHRONIC.some((prefix) => code.startsWith(prefix)),
  );
  if (chronic.length === 0) return;

  const permanent = Object.values(getValidatorStore().currentPatientSessions()).flatMap((hr) =>
    upperCodes(new HrHelper(hr), "td"),
  );
  // A prefix makes a code chronic, but the permanent diagnosis must equal it: a "td" of I10.
  // doesn't cover I10.0.
  const missing = chronic.filter((code) => !permanent.includes(code));
  if (missing.length > 0) {
    throw new Error(
      `detekovali sme použitie diagnózy ${escapeHtml(missing.join(", "))}, ` +
        "mali by ste zvážiť zadanie trvalej diagnózy pre lepší monitoring pacienta",
    );
  }
};
