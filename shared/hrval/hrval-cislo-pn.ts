/*
 * Reports each "pn", "xpn" or "t-preukaz-trvania-dpn" section that has no item, together with a
 * request dated after the record itself.
 */
import { asText } from "../scalar.ts";
import { toDate } from "../time-helper.ts";
import { hasItem, sectionsOf } from "./sections.ts";
import { failWithAll, type Validator } from "./validator.ts";

export const validateCisloPN: Validator = async (_patient, hr, hrHelper) => {
  const errors = sectionsOf(hrHelper, "pn", "xpn", "t-preukaz-trvania-dpn")
    .filter((section) => !hasItem(section))
    .map(
      (section) =>
        `sekcia "<strong>${section.getSectionType()}</strong>" nemá vyplnené "<strong>Číslo potvrdenia PN</strong>"`,
    );
  // Just the first "pn" section has its request date compared; without that section or date the
  // check is skipped.
  const requested = hrHelper.getNth(sectionsOf(hrHelper, "pn"), 0);
  const requestedOn = requested && asText(requested.getPropertyValueFromField("vyziadane_datum"));
  if (requestedOn && toDate(requestedOn) > toDate(hr.time)) {
    errors.push("sekcia PN: dátum vyžiadania nesmie byť väčší ako dátum výkonu");
  }
  failWithAll(errors);
};
