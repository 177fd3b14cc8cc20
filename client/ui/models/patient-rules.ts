/** What the fields of the patient's card may hold. */
import { normalizePhoneNumber, verifyRC } from "../../../shared/clever-utils.ts";
import { type FormRules, rule } from "../libs/shared-validation-rules.ts";
import type { PatientFields } from "./patient-data.ts";

/**
 * In `mergeWithStore` only an error on `code` or `birthDate` keeps the stored value; other fields
 * are merged even when their rule fails.
 */
export const patientRules: FormRules<PatientFields> = {
  code: [
    rule("required", "Povinný údaj."),
    rule("limitedLength", "Musí mať aspoň 4 znaky.", 4),
    rule("isPatientCode"),
  ],
  firstName: [rule("required")],
  lastName: [rule("required")],
  email: [rule("email")],
  rc: [
    { test: (rc) => verifyRC(rc as string).isValid, message: "Neplatné rodné číslo." },
    {
      test: (rc) => {
        const { isOld, isChecked } = verifyRC(rc as string);
        // Either flag is enough: a number reported as old passes though `isChecked` is false.
        return isOld || isChecked;
      },
      message: "Nesprávne kontrolné číslo.",
    },
  ],
  birthDate: [rule("required", "Povinný údaj."), rule("isDate")],
  telephone: [
    {
      // The telephone is optional, so an empty one passes; otherwise an empty normalized result
      // means failure.
      test: (number) => !number || normalizePhoneNumber(number as string) !== "",
      message: "Nesprávny formát telefónneho čísla.",
    },
  ],
};
