import { asText, isOn, sameText } from "./scalar.ts";
import type { Scalar } from "./types/record.ts";

/** An event of the patient's diagnosis log: a permanent diagnosis was set ("td") or removed ("xtd"). */
export interface TdLogEntry {
  ownerId: string;
  s: "td" | "xtd" | string;
  section: { id?: Scalar; dispenzarizacia?: Scalar; from?: string | null; [field: string]: unknown };
  /** Time of the record. */
  dHr: string;
}

export interface TdDispState {
  /** Since when the diagnosis has been under dispensarisation. */
  d: string | null;
  /** Null when nothing is known. */
  state: boolean | null;
}

/**
 * Whether the doctor had the diagnosis under dispensarisation just before the log entry. An index
 * of -1 (the record is not in the log yet) knows nothing.
 */
export function getTdDispState(vd: Scalar, evendIdx: number, allLogs: readonly TdLogEntry[]): TdDispState {
  const owner = allLogs[evendIdx]?.ownerId;
  let last: TdDispState = { d: null, state: null };
  for (const { ownerId, s, section, dHr } of allLogs.slice(0, Math.max(evendIdx, 0))) {
    if (ownerId !== owner || !sameText(section.id, vd)) continue;
    if (s === "xtd") last = { d: null, state: false };
    else if (s === "td" && isOn(section.dispenzarizacia))
      last = { d: asText(section.from) || dHr, state: true };
  }
  return last;
}
