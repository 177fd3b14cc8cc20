/*
 * Refuses a spa treatment section when a record among the patient's sessions holds a permanent
 * diagnosis that starts with U99.
 */
import { HrHelper } from "../hr-helper.ts";
import { escapeHtml } from "../html-text.ts";
import { codeOf, sectionsOf } from "./sections.ts";
import { getValidatorStore } from "./store.ts";
import type { Validator } from "./validator.ts";

export const validateKupelnaStarostlivost: Validator = async (_patient, _hr, hrHelper) => {
  if (sectionsOf(hrHelper, "t-kupelna-starostlivost").length === 0) return;
  // The search goes through the store's records, not through hrHelper. Codes are upper-cased
  // first, so u99.1 is found too.
  const contraindication = Object.values(getValidatorStore().currentPatientSessions())
    .flatMap((hr) => sectionsOf(new HrHelper(hr), "td"))
    .map((td) => codeOf(td).toUpperCase())
    .find((code) => code.startsWith("U99."));
  if (contraindication) {
    throw new Error(
      `u pacienta evidujeme trvalú diagnózu ${escapeHtml(contraindication)} ktorá je kontraindikáciou kúpeľnej liečby. `,
    );
  }
};
