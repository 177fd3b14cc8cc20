/*
 * Checks each given drug against the procedure that stands closest before it, and then its own
 * item and payment. checkDrug gathers the messages for one drug, and the validator joins them for
 * the whole record.
 */
import type { HrHelper, SectionHelper } from "../hr-helper.ts";
import { asText, sameText } from "../scalar.ts";
import { codeOf, hasItem, sectionsOf } from "./sections.ts";
import { failWithAll, type Validator } from "./validator.ts";

/** Drug code to the procedures with which it may be given. */
type ValidVV = { [drugCode: string]: readonly (string | number)[] };

function checkDrug(pl: SectionHelper, hrHelper: HrHelper, validVV: ValidVV): string[] {
  const errors: string[] = [];
  // The last procedure up to the drug decides, so sectionsOf must return sections in their order.
  // For 410, 60 and then the drug, the drug is matched against 60.
  const procedure = sectionsOf(hrHelper, "vv")
    .filter(({ order }) => order <= pl.order)
    .at(-1);
  const allowed = validVV[codeOf(pl)];
  // A drug that validVV doesn't list may go with any procedure.
  if (!procedure) errors.push("sekciu Podaný Liek(pl) musí predchádzať sekcia Vykazný Výkon(vv)");
  else if (allowed && !allowed.some((code) => sameText(code, codeOf(procedure)))) {
    errors.push("nepovolená kombinácia podaného lieku a výkonu");
  }
  if (!hasItem(pl)) return [...errors, "prázdny podaný liek"];
  // A drug whose payment is unknown fails too: the insurer would refuse the line.
  const payment = asText(pl.getPropertyFromField("spUhr", "id")).toLowerCase();
  if (payment !== "a" && payment !== "as") {
    errors.push("liek so zlým spôsobom úhrady v sekcii Podaný Liek(pl), použitý nie-Ačkový liek");
  }
  return errors;
}

export const validatePL: Validator<{ validVV: ValidVV }> = async (_patient, _hr, hrHelper, options) => {
  const validVV = options?.validVV ?? {};
  failWithAll(sectionsOf(hrHelper, "pl").flatMap((pl) => checkDrug(pl, hrHelper, validVV)));
};
