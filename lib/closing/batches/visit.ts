import { formatDay } from "../../../shared/date-math.ts";
import { removeAccents } from "../../../shared/remove-accents.ts";
import { twoDigitYear } from "../../../shared/time-helper.ts";
import type { ReportedHr, ReportedPatient } from "../types.ts";

/** What rows are made of: a visit, or an entry of the patient's log with the record that it comes from. */
export interface Visit {
  hr?: Partial<ReportedHr>;
  patient: ReportedPatient;
}

/** Leads the claims viewer from a row to its record; empty for a row without one. */
export function refOf({ hr }: Visit): string {
  if (!hr?._id) return "";
  return `${hr._id}/${hr._origOwnerId ?? hr.ownerId ?? ""}/${hr._reportingId ? 1 : 0}`;
}

/** What a finding says of its record when nothing else is known. */
export function autoComment(hr: Partial<ReportedHr> = {}, patient?: ReportedPatient): string {
  const who = patient
    ? `${patient.lastName ?? ""} ${patient.firstName ?? ""} `
    : `kód pcaienta: ${hr.code ?? ""} `;
  const born = patient?.birthDate ? `, nar. ${twoDigitYear(patient.birthDate)} ` : "";
  const summary = hr.summary ? ` - "${hr.summary}"` : "";
  return removeAccents(`${formatDay(hr.time ?? new Date())} ${who}${born}${summary}`);
}
