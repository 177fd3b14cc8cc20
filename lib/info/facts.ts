import { hrStates } from "../../shared/cs.ts";
import { SectionHelper } from "../../shared/hr-helper.ts";
import { sameText } from "../../shared/scalar.ts";
import { toDate } from "../../shared/time-helper.ts";
import type { Hr } from "../../shared/types/record.ts";
import { byText } from "../lists.ts";
import { dateToMonthId } from "../utils.ts";
import type { DerivedInfo, DiagnosisEntry, Doctor, LogEntry, PatientInfo } from "./types.ts";

/** Counts up when the same records come to say something else: what was stored until then counts as missing. */
const RULES = 4;

/** Also whether it has the logs that the doctor needs: he may have become a specialist since it was built. */
export const isByPresentRules = (
  { rules, kapLog, tdLog }: PatientInfo,
  doctor: Pick<Doctor, "capitates" | "isSpecialist"> | undefined,
): boolean =>
  rules === RULES && (!doctor?.capitates || Boolean(kapLog)) && (!doctor?.isSpecialist || Boolean(tdLog));

/** What a patient's records say, whichever doctor asks. Records are added one by one and need not be kept. */
export interface RecordFacts {
  lastHr?: string;
  lastLab?: string;
  lmVisits: { [type: string]: number };
  kapLog: LogEntry[];
  tdLog: DiagnosisEntry[];
}

export const noFacts = (): RecordFacts => ({ lmVisits: {}, kapLog: [], tdLog: [] });

const isoText = (value: unknown): string | undefined => {
  const date = toDate(value as string);
  return Number.isNaN(date.getTime()) ? undefined : date.toISOString();
};

const later = (a: string | undefined, b: string): string => (a !== undefined && a > b ? a : b);

export function addRecord(facts: RecordFacts, record: Hr, now = new Date()): void {
  // It was wrong, often written to the wrong patient: nothing follows from it, neither a last visit nor anybody's pay.
  if (sameText(record.state, hrStates.canceled)) return;
  const time = isoText(record.time);
  if (!time) return;
  facts.lastHr = later(facts.lastHr, time);
  if (dateToMonthId(time) === dateToMonthId(now)) {
    const type = record.type ?? "";
    facts.lmVisits[type] = (facts.lmVisits[type] ?? 0) + 1;
  }
  if (record.data?.["b-lv"]?.some(({ props }) => props?.priority)) facts.lastLab = later(facts.lastLab, time);

  const [capitation] = sectionsOf(record, "kp", "xkp");
  if (capitation) facts.kapLog.push(entryOf(record, capitation, "date", time));
  for (const section of sectionsOf(record, "xtd", "td")) {
    const id = section.getIdFromField("id", "id") ?? "";
    facts.tdLog.push({
      ...entryOf(record, section, "from", time),
      section: { ...section.buildFieldValueMap(false, true), id },
      hr: {
        _id: record._id as string | undefined,
        ...(record.billTo !== undefined && { billTo: record.billTo }),
        ...(record.code !== undefined && { code: record.code }),
      },
    });
  }
}

const sectionsOf = (record: Hr, ...codes: string[]): SectionHelper[] =>
  codes.flatMap((code) => (record.data?.[code] ?? []).map((section) => new SectionHelper(code, section)));

const entryOf = (record: Hr, section: SectionHelper, dateField: string, time: string): LogEntry => ({
  d: isoText(section.getPropertyValueFromField(dateField)) ?? time,
  s: section.getSectionType(),
  ...(record.billTo !== undefined && { zp: record.billTo }),
  ...(record.ownerId !== undefined && { ownerId: record.ownerId }),
  dHr: time,
});

const byDate = (a: LogEntry, b: LogEntry): number => byText(a.d, b.d) || byText(a.dHr, b.dHr);

/** By date. What a record begins comes after all that it ends, also when it was found earlier. */
function orderDiagnoses(log: DiagnosisEntry[]): DiagnosisEntry[] {
  const ended = new Map<string | undefined, string>();
  for (const { s, d, hr } of log) if (s === "xtd") ended.set(hr._id, later(ended.get(hr._id), d));
  const placed = log.map((entry) => {
    const { s, d, dHr, hr } = entry;
    return { s, d: s === "td" ? later(ended.get(hr._id), d) : d, ...(dHr && { dHr }), entry };
  });
  return placed.sort(byDate).map(({ entry }) => entry);
}

/** The doctor's own part: his flags follow from the newest entry that is his, whatever others wrote later. */
export function infoFromFacts(facts: RecordFacts, doctor: Doctor): DerivedInfo {
  const { lastHr, lastLab, lmVisits } = facts;
  const isOn = (log: LogEntry[], code: string): boolean =>
    log.findLast(({ ownerId }) => ownerId === doctor.identity)?.s === code;
  const kapLog = doctor.capitates && facts.kapLog.toSorted(byDate);
  const tdLog = doctor.isSpecialist && orderDiagnoses(facts.tdLog);
  return {
    rules: RULES,
    ...(lastHr && { lastHr }),
    ...(lastLab && { lastLab }),
    lmVisits,
    ...(kapLog && { kapLog, ...(isOn(kapLog, "kp") && { kapitovany: true }) }),
    ...(tdLog && { tdLog, ...(isOn(tdLog, "td") && { disp: true }) }),
  };
}
