/** Reminders and notices beside the patient's summary: due items, unread results, vaccinations, check-ups. */
import { cleanHtml } from "./clean-html.ts";
import { firstLine } from "./clever-utils.ts";
import { hrStates, specsKapitujuce } from "./cs.ts";
import { addMonths, startOfDay } from "./date-math.ts";
import type { SectionHelper } from "./hr-helper.ts";
import { escapeHtml } from "./html-text.ts";
import { namingResult } from "./lab-results.ts";
import type { SummaryConfig } from "./patient-summary.ts";
import { asNumber, asText, sameText } from "./scalar.ts";
import {
  codeOf,
  dateOf,
  findLatest,
  latestColonoscopy,
  latestVaccination,
  sectionsOf,
} from "./summary/records.ts";
import type { Sessions, Severity } from "./summary/types.ts";
import { type DateValue, getAge, toDate, twoDigitMonth, twoDigitYear } from "./time-helper.ts";
import type { Hr, Patient } from "./types/record.ts";

export interface PatientEvent {
  /** ISO text. */
  d: string | null;
  /** Moment of an event that has a time of day. */
  t: string | null;
  title: string | null;
  html: string | null;
  value?: string;
  severity?: Severity;
  data: {
    tag: string | null;
    priority: number | string;
    hrId?: string;
    sectionId?: string | number;
    /** Whether the record behind the event is open; null for an event without one. */
    _hrIsOpen?: boolean | null;
    [key: string]: unknown;
  };
}

/**
 * What a maker of events fills in; buildEvent adds the rest.
 */
export type EventDraft = Partial<Omit<PatientEvent, "data">> & { data?: Partial<PatientEvent["data"]> };

export interface EventHelpers {
  checkCurrentUserSpecialization(codes: readonly string[]): boolean;
  userInfo?(): unknown;
}

/**
 * By the local clock and to the minute; seconds are not looked at.
 */
function isMidnight(time: string): boolean {
  const date = toDate(time);
  return date.getHours() === 0 && date.getMinutes() === 0;
}

/**
 * The draft overrides the empty defaults. Its `data` is merged separately, since spreading the
 * draft alone would replace the whole object and lose the default tag and priority. Both objects
 * are new, so the draft stays unchanged.
 */
export function buildEvent(draft: EventDraft, hr?: Hr | null, _patient?: unknown): PatientEvent {
  const event: PatientEvent = {
    d: null,
    t: null,
    title: null,
    html: null,
    ...draft,
    data: { tag: null, priority: 0, ...draft.data },
  };
  // Midnight stands for a day without a time. The day itself remains in `d`.
  if (event.t && isMidnight(event.t)) event.t = null;
  event.data._hrIsOpen = hr ? sameText(hr.state, hrStates.open) : null;
  return event;
}

/**
 * A unit is found in just one of the two tables. Months need calendar arithmetic, as their lengths
 * differ, while days and weeks are simply added.
 */
const unitMonths: { [unit: string]: number | undefined } = { month: 1, months: 1, year: 12, years: 12 };
const unitDays: { [unit: string]: number | undefined } = { day: 1, days: 1, week: 7, weeks: 7 };

/** Whether the second day is no later than the first one and so many units, by the local calendar. */
export function datesAreInRange(
  firstDate: DateValue,
  secondDate: DateValue,
  rangeNum: number,
  rangeType: string,
): boolean {
  const months = unitMonths[rangeType];
  const days = unitDays[rangeType];
  if (months === undefined && days === undefined) throw new Error(`unknown unit of time "${rangeType}"`);
  // The unit that does not apply adds zero. Both sides are cut to the start of their day, so the
  // last day counts in full: from 10 April, 2 months reach to any hour of 10 June. A second day
  // before the first one is in range too.
  const end = startOfDay(addMonths(firstDate, rangeNum * (months ?? 0)));
  end.setDate(end.getDate() + rangeNum * (days ?? 0));
  return startOfDay(secondDate) <= end;
}

/**
 * Undefined means that the section gives no event.
 */
type SectionEvent = (section: SectionHelper, hr: Hr, hrId: string) => EventDraft | undefined;

const dateIn = (section: SectionHelper, field: string): string | null =>
  asText(section.getPropertyValueFromField(field)) || null;

const plannedItem: SectionEvent = (section, _hr, hrId) => {
  const now = new Date();
  const at = dateIn(section, "at");
  const done = dateIn(section, "done");
  // An item is hidden until its day comes and again once it is done. Without `at` it shows at
  // once, and a `done` that lies ahead does not hide it yet.
  if ((at && toDate(at) > now) || (done && toDate(done) < now)) return undefined;
  const text = section.print("text");
  const priority = asNumber(section.getPropertyValueFromField("priority") ?? section.print("priority"));
  // The same value goes into both fields; buildEvent clears `t` when it holds only a day.
  return {
    d: at,
    t: at,
    title: cleanHtml(firstLine(text) ?? ""),
    html: cleanHtml(text),
    data: { tag: "event:P", hrId, sectionId: section.data.id, priority },
  };
};

/** From this priority on a result waits to be read. */
const UNREAD = 20;

const unreadResult: SectionEvent = (section, hr, hrId) => {
  const priority = asNumber(section.getProperty("priority"));
  if (priority < UNREAD) return undefined;
  return {
    d: dateIn(section, "date"),
    title: "Laboratórne výsledky",
    // No `html`: what has one opens a dialog.
    data: {
      tag: "event:b-lv",
      hrId,
      sectionId: section.data.id,
      priority,
      result: namingResult(hr, section),
    },
  };
};

const vaccination: SectionEvent = (section, hr, hrId) => {
  const code = codeOf(section.data);
  if (!code) return undefined;
  const d = dateOf(section, "datum", hr);
  // Titles are HTML here, as the cleaned ones of planned items show, so the code is escaped.
  // `datum` below holds only what the section itself has and may be null.
  return {
    d,
    title: `${twoDigitMonth(d)}/${twoDigitYear(d)}${escapeHtml(code)}`,
    data: {
      tag: "event:oc-*",
      hrId,
      sectionId: section.data.id,
      id: section.data.value["id"]?.props,
      datum: dateIn(section, "datum"),
      poznamka: section.print("poznamka"),
    },
  };
};

/**
 * The keys are section codes. With "event:" before them they are also what excludedKeys names, so
 * "event:oc" turns vaccinations off although their tag is "event:oc-*".
 */
const sectionEvents: { [code: string]: SectionEvent | undefined } = {
  p: plannedItem,
  "b-lv": unreadResult,
  oc: vaccination,
};

type RecordsEvent = (sessions: Sessions, patient: Patient, helpers: EventHelpers) => PatientEvent | undefined;

/** Procedures of the faecal occult blood test, the strongest first: positive, negative, not returned, handed out. */
const FOB = ["159a", "159z", "159x", "159"];

const fob: RecordsEvent = (sessions) => {
  const colonoscopy = latestColonoscopy(sessions)?.d;
  // A test from before the latest colonoscopy no longer matters and is passed over.
  const latest = findLatest(
    sessions,
    "vv",
    (section, hr) => FOB.includes(codeOf(section)) && !(colonoscopy && toDate(hr.time) < colonoscopy),
  );
  if (!latest) return undefined;
  const { hr, hrId } = latest;
  const codes = sectionsOf(hr, "vv").map(({ data }) => codeOf(data));
  // One record may hold several of these procedures, such as the handing out and the result. The
  // order of FOB picks the one that says most: with 159 and 159a it is 159a.
  const strongest = FOB.find((code) => codes.includes(code)) ?? "";
  const isRecent = datesAreInRange(hr.time ?? "", new Date(), 2, "months");
  // A negative test, 159z, has no state here and so gives no event. A test that was only handed
  // out changes its title and severity once two months have passed.
  const states: { [code: string]: [title: string, severity: Severity] | undefined } = {
    "159": isRecent ? ["pred 2m", 3] : ["po 2m", 2],
    "159x": ["nevr.", 2],
    "159a": ["pozit.", 3],
  };
  const state = states[strongest];
  if (!state) return undefined;
  const [title, severity] = state;
  return buildEvent({ title, value: title, severity, data: { tag: "event:FOB", hrId } }, hr);
};

/**
 * Takes the last record in the order of the object, so it depends on the sessions being sorted
 * oldest first.
 */
const lastTime = (sessions: Sessions) => Object.values(sessions).at(-1)?.time ?? "";

const tetanus: RecordsEvent = (sessions, patient, { checkCurrentUserSpecialization }) => {
  // The age test is written as a negated "at least 18" so that an age that is not a number also
  // ends here; "less than 18" would let it through.
  if (!checkCurrentUserSpecialization(specsKapitujuce) || !(getAge(patient.birthDate ?? "") >= 18))
    return undefined;
  const latest = latestVaccination(sessions, "T");
  // The next dose is due 180 months after the latest one. Without any on record it is due as of
  // the last visit.
  const due = latest ? addMonths(latest.d, 15 * 12) : toDate(lastTime(sessions));
  return buildEvent({ d: due.toISOString(), title: "očkovanie tetanus", data: { tag: "event:TAT" } });
};

const preventiveCheck: RecordsEvent = (sessions, _patient, { checkCurrentUserSpecialization }) => {
  if (!checkCurrentUserSpecialization(specsKapitujuce)) return undefined;
  const latest = findLatest(sessions, "vv", (section) => codeOf(section) === "160");
  // Due 24 months after the latest procedure 160, or as of the last visit when there was none.
  const due = latest ? addMonths(latest.hr.time ?? "", 2 * 12) : toDate(lastTime(sessions));
  return buildEvent({
    d: due.toISOString(),
    title: "preventívna prehliadka",
    data: { tag: "event:PP", priority: "0" },
  });
};

/**
 * These look at all records together and give at most one event each. Unlike the events of single
 * sections, they are not subject to excludedKeys.
 */
const recordsEvents = [fob, tetanus, preventiveCheck];

/** An event without a date sorts after all others, and so comes first in the reversed list. */
const timeOf = ({ t, d }: PatientEvent): number => {
  // The moment goes before the day, so events of one day are ordered by their hour where they have
  // one.
  const time = toDate(t ?? d).getTime();
  return Number.isNaN(time) ? Number.MAX_VALUE : time;
};

/**
 * All events of the patient, undated ones first, then the newest.
 *
 * @param sessions oldest first
 */
export function collectEvents(
  patient: Patient,
  sessions: Sessions,
  _whatChanged: unknown,
  _oldData: unknown,
  summaryConfig: SummaryConfig | null | undefined,
  helpers: EventHelpers,
): PatientEvent[] {
  const events: PatientEvent[] = [];
  for (const [hrId, hr] of Object.entries(sessions)) {
    for (const code of Object.keys(hr.data ?? {})) {
      const toEvent = sectionEvents[code];
      if (!toEvent || summaryConfig?.excludedKeys?.includes(`event:${code}`)) continue;
      for (const section of sectionsOf(hr, code)) {
        const draft = toEvent(section, hr, hrId);
        if (draft) events.push(buildEvent(draft, hr, patient));
      }
    }
  }
  // Without records there is no last visit from which a due date could be taken.
  if (Object.keys(sessions).length > 0) {
    for (const toEvent of recordsEvents) {
      const event = toEvent(sessions, patient, helpers);
      if (event) events.push(event);
    }
  }
  // The sort is stable and the reversal turns ties round as well: of events with equal times the
  // one added last comes first. A descending comparison would order them differently.
  return events.sort((a, b) => timeOf(a) - timeOf(b)).reverse();
}
