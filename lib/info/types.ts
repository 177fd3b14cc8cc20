import type { AppoType } from "../../shared/cs.ts";
import type { PatientAppointment } from "../../shared/types/appointments.ts";
import type { Hr, Patient, SectionEntry } from "../../shared/types/record.ts";

/** What a record of the patient says of his capitation ("kp", "xkp"), or of a permanent diagnosis ("td", "xtd"). */
export interface LogEntry {
  /** From when it holds; ISO text. */
  d: string;
  s: string;
  zp?: Hr["billTo"];
  ownerId?: string;
  /** Time of the record. */
  dHr?: string;
}

export interface DiagnosisEntry extends LogEntry {
  /** Field values; `id` is the code of the diagnosis. */
  section: { [field: string]: unknown };
  hr: { _id?: string; billTo?: Hr["billTo"]; code?: string };
}

/** An appointment as the patient's screen shows it among his events. */
export interface AppoEvent {
  d: string;
  /** Null for a whole day. */
  t: string | null;
  title: string;
  html: string;
  data: { tag: "event:OBJ"; hrId?: string; sectionId?: SectionEntry["id"]; priority: number };
}

/** What is computed from the patient's records and appointments. */
export interface DerivedInfo {
  /** Of which generation the rules were that it was built by. */
  rules?: number;
  /** Time of the newest record. */
  lastHr?: string;
  /** Record type to the number of records in the current month. */
  lmVisits?: { [type: string]: number };
  /** Time of the newest record with unread laboratory results. */
  lastLab?: string;
  /** Entries of all doctors, in the order of `d`. */
  kapLog?: LogEntry[];
  kapitovany?: true;
  tdLog?: DiagnosisEntry[];
  disp?: true;
  appos?: AppoEvent[];
}

/** What one doctor identity knows of a patient at a glance. Windows keep keys of their own in it. */
export interface PatientInfo extends DerivedInfo {
  print?: { [name: string]: { lastFromTime?: string; [setting: string]: unknown } };
  [key: string]: unknown;
}

export interface PatientInfoDoc {
  patientCode: string;
  info: PatientInfo;
}

/** By doctor identity. */
export type Infos = { [identity: string]: PatientInfo };
/** By patient code. */
export type InfosByCode = Map<string, Infos>;

/** A configured doctor identity, as far as patient information depends on it. */
export interface Doctor {
  identity: string;
  capitates: boolean;
  isSpecialist: boolean;
  /** Of the practice's settings; the usual ones without. */
  appointmentTypes: { [key: string]: AppoType } | AppoType[] | undefined;
}

export type { PatientAppointment };

export interface Capitation {
  log?: LogEntry[];
  lekar?: string;
  d?: string;
  zp?: Hr["billTo"];
}

/** A patient on its way through the batch steps; each of them adds its part. */
export interface PatientItem {
  id: string;
  data?: Patient & { _id: string };
  hrs?: Hr[];
  appos?: PatientAppointment[];
  _info?: Infos;
  /** Whether every configured identity has its info. */
  _infoStatus?: boolean;
  _kap?: Capitation;
  [logName: string]: unknown;
}
