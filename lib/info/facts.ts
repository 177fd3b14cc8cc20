import { hrStates } from "../../shared/cs.ts";
import { SectionHelper } from "../../shared/hr-helper.ts";
import { toDate } from "../../shared/time-helper.ts";
import type { Hr } from "../../shared/types/record.ts";
import { byText } from "../lists.ts";
import { dateToMonthId } from "../utils.ts";
import type { DerivedInfo, DiagnosisEntry, Doctor, LogEntry, PatientInfo } from "./types.ts";

/** Counts up when the same records come to say something else: what was stored until then counts as missing. */
const RULES = 2;

export const isByPresentRules = ({ rules }: PatientInfo): boolean => rules === RULES;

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
  const time = isoText(record.time);
  if (!time) return;
  facts.lastHr = later(facts.lastHr, time);
  if (dateToMonthId(time) === dateToMonthId(now)) {
    const type = record.type ?? "";
    facts.lmVisits[type] = (facts.lmVisits[type] ?? 0) + 1;
  }
  if (record.data?.["b-lv"]?.some(({ props }) => props?.priority)) facts.lastLab = later(facts.lastLab, time);

  // It was wrong, often written to the wrong patient: nobody is paid for by it, and nobody's pay ends.
  if (record.state === hrStates.canceled) return;
  const capitation = findEntry(record, "kp", "date", time);
  if (capitation) facts.kapLog.push(capitation.entry);
  const diagnosis = findEntry(record, "td", "from", time);
  if (diagnosis) {
    const { entry, section } = diagnosis;
    const id = section.getIdFromField("id", "id") ?? "";
    facts.tdLog.push({
      ...entry,
      section: { ...section.buildFieldValueMap(false, true), id },
      hr: {
        _id: record._id as string | undefined,
        ...(record.billTo !== undefined && { billTo: record.billTo }),
        ...(record.code !== undefined && { code: record.code }),
      },
    });
  }
}

/** A record makes one entry: for the first section that begins something, else for the first that ends it ("x"). */
function findEntry(
  record: Hr,
  code: string,
  dateField: string,
  time: string,
): { entry: LogEntry; section: SectionHelper } | undefined {
  for (const s of [code, `x${code}`]) {
    const [first] = record.data?.[s] ?? [];
    if (!first) continue;
    const section = new SectionHelper(s, first);
    const entry: LogEntry = {
      d: isoText(section.getPropertyValueFromField(dateField)) ?? time,
      s,
      ...(record.billTo !== undefined && { zp: record.billTo }),
      ...(record.ownerId !== undefined && { ownerId: record.ownerId }),
      dHr: time,
    };
    return { entry, section };
  }
  return undefined;
}

const byDate = (a: LogEntry, b: LogEntry): number => byText(a.d, b.d) || byText(a.dHr, b.dHr);

/** The doctor's own part: his flags follow from the newest entry that is his, whatever others wrote later. */
export function infoFromFacts(facts: RecordFacts, doctor: Doctor): DerivedInfo {
  const { lastHr, lastLab, lmVisits } = facts;
  const isOn = (log: LogEntry[], code: string): boolean =>
    log.findLast(({ ownerId }) => ownerId === doctor.identity)?.s === code;
  const kapLog = doctor.capitates && facts.kapLog.toSorted(byDate);
  const tdLog = doctor.isSpecialist && facts.tdLog.toSorted(byDate);
  return {
    rules: RULES,
    ...(lastHr && { lastHr }),
    ...(lastLab && { lastLab }),
    lmVisits,
    ...(kapLog && { kapLog, ...(isOn(kapLog, "kp") && { kapitovany: true }) }),
    ...(tdLog && { tdLog, ...(isOn(tdLog, "td") && { disp: true }) }),
  };
}
