/*
 * Checks the "od" sections of a record: a specialist needs one, nobody may have two, and each must
 * give a reason that the doctor may use. Reason "O" goes on to checkReferral, whose messages join
 * the others before they are reported together.
 */
import { jeSpecialista } from "../clever-utils.ts";
import { addMonths } from "../date-math.ts";
import type { SectionHelper } from "../hr-helper.ts";
import { asText } from "../scalar.ts";
import { toDate } from "../time-helper.ts";
import type { Hr } from "../types/record.ts";
import { sectionsOf } from "./sections.ts";
import { failWithAll, type SpecialistOption, type Validator } from "./validator.ts";

/** Reason "O": sent by a doctor, who must be named with the day of the referral. */
function checkReferral(od: SectionHelper, hr: Hr): string[] {
  const errors: string[] = [];
  const datum = asText(od.getPropertyValueFromField("datum"));
  if (!datum) errors.push("v sekcii OD musí byť vyplnený dátum");
  else {
    const referredOn = toDate(datum);
    // Negated so that an invalid date fails too, as comparing with one gives false. A referral at
    // the very moment of the record is also refused.
    if (!(referredOn < toDate(hr.time))) errors.push("dátum sekcie OD nesmie byť novší ako dátum dekurzu");
    // Counted back from today, not from the record: on 12 June 2024 a referral of 11 June 2023 is
    // too old.
    if (referredOn < addMonths(new Date(), -12)) errors.push("dátum sekcie OD nesmie byť starší ako 1 rok");
  }
  if (!od.getIdFromField("id", "reason") || !od.getIdFromField("pzs", "reason")) {
    errors.push("v sekcii OD musí byť vyplnený lekár zaradený do PZS");
  }
  return errors;
}

export const validateOdMissing: Validator<SpecialistOption> = async (_patient, hr, hrHelper, options) => {
  // An option of false is kept; the owner's id decides only when the option is missing.
  const isSpecialist = options?.isSpecialist ?? jeSpecialista(hr.ownerId);
  const referrals = sectionsOf(hrHelper, "od");
  if (isSpecialist && referrals.length === 0) failWithAll(["chýba sekcia OD"]);

  const errors = referrals.length > 1 ? ["dekurz obsahuje viac ako 1 sekciu OD"] : [];
  for (const od of referrals) {
    const reason = asText(od.getPropertyValueFromField("reason"));
    if (!reason) errors.push("v sekcii OD musí byť vyplnený dôvod");
    if (reason === "O") errors.push(...checkReferral(od, hr));
    if (reason === "V" && isSpecialist) {
      errors.push('špecialista nemôže mať v sekcii OD dôvod V ("na základe výmenného lístku")');
    }
  }
  failWithAll(errors);
};
