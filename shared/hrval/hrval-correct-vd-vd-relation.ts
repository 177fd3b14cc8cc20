import { codeOf, isClaimed, sectionsOf } from "./sections.ts";
import { failWithAll, type Validator } from "./validator.ts";

/** A procedure is reported for the diagnosis that stands before it. */
export const validateCorrectVdVdRelation: Validator = async (_patient, _hr, hrHelper) => {
  const diagnoses = sectionsOf(hrHelper, "vd");
  if (diagnoses.length === 0) return;
  const someHasProcedure = diagnoses.some(({ order }, index) => {
    const next = diagnoses[index + 1]?.order ?? null;
    return hrHelper.getSectionsBetweenOrder("vv", order, next).length > 0;
  });
  if (!someHasProcedure) throw new Error("všetkým VD sekciám chýba VV");
  // A single diagnosis holds for all of them.
  const [first, second] = diagnoses.filter(codeOf);
  const lost = sectionsOf(hrHelper, "vv").filter((vv) => second && first && vv.order < first.order);
  failWithAll(
    lost.filter(isClaimed).map((vv) => `výkon ${codeOf(vv)} sa nevykáže, presuňte ho pod jeho diagnózu`),
  );
};
