/*
 * Ties the risk score to its procedure for insurer 25, in both directions. A score without the
 * procedure asks for it unless it was already reported within the year, and the procedure is
 * refused without a score or without a companion.
 */
import { wasReportedThisYear } from "../rule-helper.ts";
import { sameText } from "../scalar.ts";
import { codeOf, sectionsOf } from "./sections.ts";
import { getValidatorStore } from "./store.ts";
import type { Validator } from "./validator.ts";

/** The cardiovascular risk as a procedure, paid by the general insurer once a year beside one of the others. */
export const RISK = "H0006";
const COMPANIONS = ["160", "H0003", "H0004"];
const strong = (code: string) => `<strong>${code}</strong>`;

export const validateHScore: Validator = async (_patient, hr, hrHelper) => {
  if (!sameText(hr.billTo, "25")) return;
  const hasScore = sectionsOf(hrHelper, "h-score").some((section) => section.getValueFromField("risk"));
  const procedures = sectionsOf(hrHelper, "vv").map(codeOf);
  const position = procedures.indexOf(RISK);

  if (position < 0) {
    if (hasScore && !wasReportedThisYear(getValidatorStore().currentPatientSessions(), RISK)) {
      throw new Error(`Pridajte výkon ${strong(RISK)}, je možné ho vykázať pre ZP`);
    }
    return;
  }
  if (!hasScore)
    throw new Error(`Pri výkone ${strong(RISK)} je potrebné pridať aj sekciu <strong>h-score</strong>`);
  // Companions count only if they stand before the first H0006: in 60, H0006, 160 the slice holds
  // just 60, so the record is refused.
  if (!procedures.slice(0, position).some((code) => COMPANIONS.includes(code))) {
    const companions = COMPANIONS.map(strong).join(", ");
    throw new Error(`Výkon ${strong(RISK)}, je možné ho vykázať len spolu s výkonmi ${companions}`);
  }
};
