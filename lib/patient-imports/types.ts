import type { Hr, HrReporting, Patient } from "../../shared/types/record.ts";
import type { PatientAppointment, PatientInfo } from "../info/types.ts";

export type ImportedRecord = (Hr | HrReporting) & { _reportings?: unknown[] };

/** A patient with all that belongs to him, as it is moved between installations. */
export interface PatientJson extends Patient {
  /** The patient into whom it is imported, whatever his code. */
  _id?: string;
  _action?: unknown;
  __?: {
    hrs?: { data?: ImportedRecord[] };
    info?: PatientInfo;
    appointments?: { data?: PatientAppointment[] };
  };
}
