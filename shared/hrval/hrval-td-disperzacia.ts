/*
 * Checks the "td" sections with dispenzarizacia switched on: the doctor must be a specialist and
 * the fields of the follow-up must be filled in. Messages of all sections are reported together.
 */
import { jeSpecialista } from "../clever-utils.ts";
import { isOn } from "../scalar.ts";
import { sectionsOf } from "./sections.ts";
import { failWithAll, type SpecialistOption, type Validator } from "./validator.ts";

export const validateTDDisperzacia: Validator<SpecialistOption> = async (_patient, hr, hrHelper, options) => {
  // An option of false is kept and isn't replaced by a look at the owner.
  const isSpecialist = options?.isSpecialist ?? jeSpecialista(hr.ownerId);
  const errors: string[] = [];
  for (const td of sectionsOf(hrHelper, "td")) {
    const { dispenzarizacia, frekvencia, ok, to, dlzka } = td.buildFieldValueMap(false, true);
    if (!isOn(dispenzarizacia)) continue;
    if (!isSpecialist) {
      errors.push("TD: disperzácia nie je možná u lekára, ktorý nie je špecialista");
    }
    if (!frekvencia) errors.push('TD: "frekvencia" musí byť zadaná');
    if (!ok) errors.push('TD: "obdobie kontroly" musí byť zadané');
    // dlzka is needed only in a section that has to filled in.
    if (to && !dlzka) errors.push('TD: "dĺžka dispenzarizácie(v mesiacoch)" musí byť zadané');
  }
  failWithAll(errors);
};
