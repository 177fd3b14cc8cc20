import { asText } from "./scalar.ts";
import { toDate } from "./time-helper.ts";
import type { DekurzJSON, Hr, SectionEntry } from "./types/record.ts";

/** A record as the store of the user interface keeps it. */
interface ImmutableRecord {
  get(name: string): unknown;
}
type AnyRecord = Pick<Hr, "id" | "data" | "time"> | ImmutableRecord;

export interface PatientBilance {
  /** "liek/12345" to the time at which it was last prescribed or handed out. */
  data: { [item: string]: string };
  errors: unknown[];
}

const CODES = ["pl", "r", "pp"];

function readRecord(hrId: string, record: AnyRecord): { data?: DekurzJSON | null; time?: string } {
  if (!("get" in record)) return record;
  try {
    const data = record.get("data") as { toJS?(): DekurzJSON } | DekurzJSON | undefined;
    const plain = typeof data?.toJS === "function" ? data.toJS() : data;
    return { data: plain as DekurzJSON, time: record.get("time") as string };
  } catch (error) {
    console.error(`record ${hrId} can't be read`, error);
    return {};
  }
}

/** When the patient last got each drug, medical aid and food. */
export function calculatePatientBilance(
  _patient: unknown,
  hrs: { [hrId: string]: AnyRecord } | readonly AnyRecord[] | null | undefined,
): PatientBilance {
  const latest: PatientBilance["data"] = {};
  for (const [hrId, record] of Object.entries(hrs ?? {})) {
    const { data, time } = readRecord(hrId, record);
    for (const section of CODES.flatMap((code): SectionEntry[] => data?.[code] ?? [])) {
      const { id, idClassid } = section.value?.["id"]?.props ?? {};
      if (!time || !asText(id)) continue;
      const item = `${asText(idClassid) || "liek"}/${asText(id)}`;
      const known = latest[item];
      if (!known || toDate(known) < toDate(time)) latest[item] = time;
    }
  }
  return { data: latest, errors: [] };
}
