/** Records that were written to the wrong patient, or stand on a second card of his, and are moved by hand. */
import { rcDigits, verifyRC } from "../../shared/clever-utils.ts";
import { withoutAnswers } from "../../shared/registered-prescriptions.ts";
import { isNamesake, isSamePerson } from "../../shared/same-person.ts";
import type { DekurzJSON, Patient } from "../../shared/types/record.ts";
import type { ServerApp } from "../application.ts";
import type { ImportedRecord } from "./types.ts";

/** Many people share a first name: where both have a birth number, that tells them apart. */
function areTwoPeople(one: Patient, other: Patient): boolean {
  const numbers = [verifyRC(one.rc), verifyRC(other.rc)];
  const differ = numbers.every(({ isValid }) => isValid) && rcDigits(one.rc) !== rcDigits(other.rc);
  // By a mistyped number, whose check digit is wrong, somebody gets his second card.
  const isMistyped = isNamesake(one, other) && !numbers.every(({ isChecked }) => isChecked);
  return (differ && !isMistyped) || !isSamePerson(one, other);
}

/**
 * The record as it belongs to its new patient, whose insurer pays then. A prescription is registered for a person: on
 * another card of his it keeps its number, or the insurer would get it once more.
 */
export async function moveRecord(
  app: ServerApp,
  record: ImportedRecord,
  patient: Patient,
): Promise<ImportedRecord> {
  const moved: ImportedRecord = { ...record, code: patient.code, billTo: patient.billTo };
  const former = record.patientId && (await app.models.patient.findById(record.patientId));
  if (!former || !areTwoPeople(former, patient)) return moved;
  for (const name of ["data", "bak_data"])
    if (moved[name]) moved[name] = withoutAnswers(moved[name] as DekurzJSON);
  return moved;
}
