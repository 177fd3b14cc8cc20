import type { ScoreResult } from "../score-calculator.ts";
import type { Hr, Patient, Scalar, SectionEntry, StoredField } from "../types/record.ts";

/** The patient's records by id, in the order of their time. */
export interface Sessions {
  [hrId: string]: Hr;
}

/** 0 none, 1 show only, 2 warning, 3 urgent. */
export type Severity = 0 | 1 | 2 | 3;

export interface Note {
  /** ISO text. */
  d: string | null | undefined;
  text?: string;
  data: { tag?: string; hrId: string | null; sectionId?: SectionEntry["id"] };
  severity?: Severity;
}

/** A reminder: its label, when it is due, and what a template may take over from it. */
export interface Reminder {
  label: string;
  poznamky: Note[];
  templateVars?: { td: Scalar; lastVv?: Scalar; lastVvDate?: string };
}

export interface TrvalaDg {
  id: Scalar;
  title: string;
  /** 1 for a patient followed up here, 0 elsewhere. */
  dispenzarizacia: Scalar | undefined;
  poznamky: Note[];
}

export interface SickLeave {
  d?: string;
  end?: string;
  data: { tag?: "pn"; hrId?: string; sectionId?: SectionEntry["id"]; pnCislo: string };
}

export interface Certificate {
  hrId: string;
  time: string;
  d: string;
  value: string | null;
  data?: { hrId: string; platiDo: Scalar | undefined };
  /** Goes back into a record as it was stored. */
  appendSection: { title: string; data: SectionEntry };
}

type Points = { [code: string]: { body: number } };

/** What the chips of the patient screen show, by summary key. The caller keeps more in it. */
export interface PatientSummaryData {
  last?: string | null;
  "single-chips"?: unknown[];
  "print-zaznam-vysetrenia"?: unknown;
  "@my"?: { print?: { "zaznam-vysetrenia"?: unknown } } | null;
  kolono?: { hrId: string; d: string; time: string; hrPreview: { pv: SectionEntry[] }; data: object }[];
  "oc-chr"?: { hrId: string | null; d: string; severity: Severity }[];
  pn?: SickLeave[];
  td?: TrvalaDg[];
  anam?: { [code: string]: SectionEntry[] };
  ab?: { hrId: string; d: Date; data: { [field: string]: Scalar | undefined } }[];
  zfp?: { hrId: string; time: string; data: { [field: string]: StoredField["value"] } }[];
  "t-drzanie-zbrane"?: Certificate[];
  "t-sposobilost-vodica"?: Certificate[];
  ko?: { hrId: string; time: string | undefined; data: SectionEntry }[];
  documents?: object;
  "vv-totals"?: { value: { hr: Points | false; month: Points } };
  "poct-inr"?: Reminder[];
  hypertenzia?: Reminder[];
  lipidemia?: Reminder[];
  score?: ScoreResult & { isPayable?: boolean };
  [key: string]: unknown;
}

/** What the page tells about itself. */
export interface StateInfo {
  /** Id of the record that is open on screen. */
  currentPatientSession?: string | null;
  /** The current accounting month, "2024/06". */
  dMonth?: string;
  currentUserIdentity?: { info?: { specialization?: string; code?: string } | null } | null;
  /** What the documents plugin found in the patient's folder. */
  pluginDocuments?: { enabled?: boolean; _data?: object | null } | null;
  /** Writes what a transform fails with to the console. */
  debug?: boolean;
}

/** One summary key. Both steps get the summary, change it and give it back. */
export interface SummaryTransform {
  /** Called for every record, oldest first. */
  cb?(
    summary: PatientSummaryData,
    hr: Hr,
    hrId: string,
    sessions: Sessions,
    stateInfo: StateInfo,
    partial: unknown,
  ): PatientSummaryData;
  /** Called once when all records were seen and the keys before this one are finished. */
  final?(
    summary: PatientSummaryData,
    sessions: Sessions,
    patient: Patient,
    stateInfo: StateInfo,
    partial: unknown,
  ): PatientSummaryData;
  /** False keeps the value of the last run until the transform replaces it. */
  unset?: false;
}
