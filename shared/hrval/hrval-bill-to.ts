/*
 * Refuses a record whose insurer differs from the patient's. Both values are escaped because the
 * message that quotes them is HTML.
 */
import { escapeHtml } from "../html-text.ts";
import { sameText } from "../scalar.ts";
import type { Validator } from "./validator.ts";

export const validateBillTo: Validator = async (patient, hr) => {
  if (sameText(hr.billTo, patient.billTo)) return;
  const [patientBillTo, hrBillTo] = [escapeHtml(patient.billTo), escapeHtml(hr.billTo)];
  throw new Error(`rozdielna ZP na pacientovi (${patientBillTo}) a dekurze (${hrBillTo})`);
};
