import { summaryTransforms } from "./summary/index.ts";
import type { PatientSummaryData, Sessions, StateInfo } from "./summary/types.ts";
import { toDate } from "./time-helper.ts";
import type { Patient } from "./types/record.ts";

export interface SummaryConfig {
  /** Summary keys that are not worked out; "event:" and a section code for events. */
  excludedKeys?: readonly string[];
}

export interface SummaryResult {
  data: PatientSummaryData;
  /** What transforms failed with; only there when something was worked out. */
  errors?: unknown[];
}

function latestTime(sessions: Sessions): string | null {
  let last: string | null = null;
  for (const { time } of Object.values(sessions))
    if (time && !(last && toDate(time) <= toDate(last))) last = time;
  return last;
}

/**
 * Works the patient's summary out anew from all records. The given summary is changed in place; what the caller
 * keeps under other keys stays.
 *
 * @param sessions oldest first
 * @param partial with a member `summary` only the keys in it are worked out
 */
export function calculatePatientSummary(
  patient: Patient,
  sessions: Sessions,
  whatChanged: { sessions?: unknown; patient?: unknown } | null | undefined,
  currentSummaryData: PatientSummaryData | null | undefined,
  stateInfo: StateInfo = {},
  partial?: { summary?: { [key: string]: unknown } | null } | null,
  summaryConfig?: SummaryConfig | null,
): SummaryResult {
  let data = currentSummaryData ?? {};
  if (!whatChanged?.sessions) return { data };

  data.last = latestTime(sessions);
  data["single-chips"] = [];
  data["print-zaznam-vysetrenia"] = data["@my"]?.print?.["zaznam-vysetrenia"] ?? null;

  const parts = partial?.summary;
  const chosen = Object.entries(summaryTransforms).filter(
    ([key]) => (!parts || Object.hasOwn(parts, key)) && !summaryConfig?.excludedKeys?.includes(key),
  );
  for (const [key, { unset }] of chosen) if (unset !== false) delete data[key];

  const errors: unknown[] = [];
  const attempt = (step: () => PatientSummaryData | undefined) => {
    try {
      data = step() ?? data;
    } catch (error) {
      errors.push(error);
      if (stateInfo.debug) console.error(error);
    }
  };
  for (const [hrId, hr] of Object.entries(sessions)) {
    for (const [key, transform] of chosen) {
      attempt(() => transform.cb?.(data, hr, hrId, sessions, stateInfo, parts?.[key]));
    }
  }
  for (const [key, transform] of chosen) {
    attempt(() => transform.final?.(data, sessions, patient, stateInfo, parts?.[key]));
  }
  return { data, errors };
}

/** Events have the form of summary items already. */
export function transformUdalostiToSummaries<T>(
  udalosti: T[] | null | undefined,
): T[] | { [key: string]: never } {
  return udalosti ?? {};
}
