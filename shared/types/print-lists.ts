/** What the data steps of the practice's lists hand to their pages. Days are "YYYY-MM-DD". */
import type { PrintPatient, PrintRecord } from "./print.ts";
import type { DekurzHTML, Scalar } from "./record.ts";

export interface VisitOptions {
  examinedFrom: string;
  examinedUntil: string;
  billTo: Scalar;
  hrState?: Scalar;
  patientId: string | null;
  /** Doctor code, "@", provider code. */
  ownerId?: string | null | undefined;
  /** Codes of the sections that are summed up. */
  filterSections: readonly string[];
  /** "add": address and contacts, "vd" and "vv": what was reported, "dekurz": the whole record. */
  show: readonly string[];
  /** The page goes to the archive, too. */
  asPdf?: Scalar;
  /** Each record is checked by the rules of the claims. */
  check?: Scalar;
}

/** With its patient, the name of its doctor and the prices of its services. */
export interface ListedVisit extends PrintRecord {
  _id: string;
  time: string;
  _patient: PrintPatient;
  _ownerName?: string;
  /** The whole record, rendered and cleaned. */
  _content?: DekurzHTML;
}

export interface VisitList {
  hrs: readonly ListedVisit[];
  _options: VisitOptions;
}

export interface PatientQuery {
  examinedFrom: string | null;
  examinedUntil: string | null;
  bornFrom: string | null;
  bornUntil: string | null;
  billTo: Scalar;
  /** 1 only those, 0 only the others. */
  kapit: Scalar;
  nonsk: Scalar;
}

export interface ListedPatient extends PrintPatient {
  /** Of this doctor: the newest record on the paper card, the last visit, the next appointment. */
  _lastPrint?: string;
  _lastHr?: string;
  _nextAppo?: string;
  /** Capitated since "DD.MM.YYYY"; empty when nobody knows since when, null when not capitated. */
  _kap?: string | null;
}

export interface PatientList {
  patients: readonly ListedPatient[];
  _options: PatientQuery;
}

export interface ListedAppointment {
  start: string;
  /** As he was booked. */
  patient?: string;
  type?: string;
  /** The name of its type. */
  typeTitle?: string | undefined;
  /** The name of its calendar; empty for one that the doctor no longer has. */
  calTitle: string;
  /** 0 hides the patient. */
  display?: number;
  patientData?: { rc?: string; code?: string; billTo?: string | number; birthDate?: string };
}

export interface DayList {
  appointments: readonly ListedAppointment[];
  date: string;
  /** The practice's consent text, rendered and cleaned. */
  vzor: DekurzHTML | null;
  /** On: the patients sign the list. */
  podpisat: Scalar;
}

export interface BulkEditQuery {
  examinedFrom: string;
  examinedUntil: string;
  procedure: string;
  procedureTitle: string;
  billTo: Scalar;
  patientId: string | null;
  /** 0 only shows what would be done. */
  allowWrite: 0 | 1;
}

/** What a procedure over many records did. The cells are markup. */
export interface BulkEdit {
  headers: readonly string[];
  rows: readonly (readonly Scalar[])[];
  procedureTitle: string;
  _options: BulkEditQuery;
  reloadCurrentPatientIfExists: true;
}

export interface IssuedNumbers {
  sequences: readonly string[];
}
