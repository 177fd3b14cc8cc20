/*
 * Demands a sick-leave section before each procedure for the social insurance. Either "pn" or
 * "t-preukaz-trvania-dpn" will do, but one that follows the procedure doesn't count.
 */
import { isForSocPoist, sectionsOf } from "./sections.ts";
import { failWithAll, type Validator } from "./validator.ts";

export const validateVvSoc: Validator = async (_patient, _hr, hrHelper) => {
  const withoutSickLeave = sectionsOf(hrHelper, "vv").filter(
    (vv) =>
      isForSocPoist(vv) &&
      !hrHelper.findBefore("pn", vv) &&
      !hrHelper.findBefore("t-preukaz-trvania-dpn", vv),
  );
  failWithAll(
    withoutSickLeave.map(
      () =>
        "chýba sekcia <strong>PN</strong>, prípadne sekcia " +
        "<strong>TDPN - Preukaz o trvaní dočasnej PN</strong>. musia sa nachádzať pred výkonom.",
    ),
  );
};
