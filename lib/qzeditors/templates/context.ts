/** What a template knows of the patient for whom it is expanded. */
import { extended, lazily } from "../../../shared/lazily.ts";
import { getContext, type RuleContext, type SectionContext } from "../../../shared/patient-context.ts";
import type { Hr, Patient, SectionEntry } from "../../../shared/types/record.ts";

/** The patient's records by store key; each has its key as id, also one that was never saved. */
export type Sessions = { [storeKey: string]: Hr };

export interface TemplateContext extends RuleContext {
  /** The store key of the record that is being written. */
  sessionId: string | null;
  zp: unknown;
  vek: number;
  pohlavie: unknown;
  sessions: Sessions;
  /** The variables of the template. */
  var?: { [name: string]: unknown };
}

/** A past section with its record, as the transforms hand it on. */
export interface HistoryEntry {
  d: Hr;
  s: SectionEntry;
  sekcia: SectionContext;
}

export interface TemplatePatient {
  identity: { info?: { name?: string } | null } | null | undefined;
  patient: Patient;
  isCapitated: boolean;
  /** By store key. */
  records: { readonly [storeKey: string]: Hr };
  /** Of the record that is being written. */
  sessionKey: string | null;
}

export function patientContext(given: TemplatePatient): TemplateContext {
  const { identity, patient, isCapitated, records, sessionKey } = given;
  const sessions: Sessions = {};
  for (const [key, record] of Object.entries(records)) {
    sessions[key] = record.id === key ? record : { ...record, id: key };
  }
  const current = sessionKey === null ? null : sessions[sessionKey];
  const list = Object.freeze(Object.values(sessions));
  const rules = getContext(null, identity, patient, isCapitated, list, current);
  return extended(
    rules,
    lazily({
      sessionId: () => sessionKey,
      zp: () => patient.billTo,
      vek: () => rules.p?.vek ?? Number.NaN,
      pohlavie: () => patient["gender"],
      sessions: () => sessions,
    }),
  );
}
