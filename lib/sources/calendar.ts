/*
 * Answers searches for appointments. A query with a "?" word goes to the waiting-room plugin when
 * the app has one; any other query first becomes a list of patient ids, through the patients'
 * source or the patient of the context, and then the appointments of those ids. The answers of
 * several queries are merged by item id and cut to the limit. No appointments are kept between
 * calls, so loading and rebuilding have nothing to do.
 */
import { getAppoType, type ParsedSearchQuery } from "../../shared/clever-data.ts";
import { asText } from "../../shared/scalar.ts";
import { clock24, toDate } from "../../shared/time-helper.ts";
import type { ServerApp } from "../application.ts";
import type { PatientAppointment } from "../info/types.ts";
import { formatDateTime } from "../qzeditors/date-time.ts";
import type { SearchOptions, SearchSource } from "./source.ts";
import type { ClassOptions, SearchItem, SourceResult } from "./types.ts";

type Appointment = PatientAppointment & { id: string; patient?: string };

/** Where free times come from, when the practice has the waiting-room service. */
interface Plugins {
  plugins: {
    ecasenka?: { fn(msg: string, data: object): Promise<Partial<SourceResult> | undefined> };
  };
}

/**
 * Limits the patients whose appointments are read for one query; options.limit counts appointments
 * instead.
 */
const PATIENTS = 20;
/**
 * The same object is handed to several callers and also fills what a plugin's partial answer
 * leaves out, so it must not be changed.
 */
const nothing: SourceResult = { items: [], all: true };

/** Appointments of a patient; with the word "?" the free times of a day. */
export class KalendarSource implements SearchSource {
  readonly id = "kalendar";
  readonly #app: ServerApp;
  /**
   * A function, so that the patients' source is looked up at each search and need not exist at
   * construction.
   */
  readonly #patients: () => SearchSource;

  constructor(app: ServerApp, patients: () => SearchSource) {
    this.#app = app;
    this.#patients = patients;
  }

  defineRendering(): ClassOptions | undefined {
    return undefined;
  }

  // Appointments are read when they are asked for.
  async load(): Promise<void> {}
  async rebuild(): Promise<void> {}

  async itemsByIds(ids: string[]): Promise<{ [id: string]: SearchItem }> {
    // Ids without an appointment are simply absent from the answer.
    const found = await this.#app.models.appointment.find({ where: { id: ids } });
    return Object.fromEntries(found.map((appointment) => [appointment.id, toResult(appointment)]));
  }

  async search(queries: ParsedSearchQuery[], options: SearchOptions): Promise<SourceResult> {
    const results = await Promise.all(queries.map((query) => this.#searchOne(query, options)));
    // An appointment found by two queries counts once. An item without an id is its own key, so it
    // is kept.
    const items = new Map(
      results.flatMap((result) => result.items).map((item) => [item.itemId ?? item, item]),
    );
    // Each query may fill the limit by itself, so the cut is made again: with a limit of 10, two
    // queries of 7 different items give 14, of which 10 are returned and "all" is false.
    return {
      items: [...items.values()].slice(0, options.limit),
      all: results.every(({ all }) => all) && items.size <= options.limit,
    };
  }

  async #searchOne(query: ParsedSearchQuery, options: SearchOptions): Promise<SourceResult> {
    // "?12.1.", too: the calendar's own search begins with the sign, and the day is typed right behind it.
    const asksForTimes = query.words.some((word) => word.startsWith("?"));
    // A lone "?" becomes empty and is dropped here; "?12.1." goes on as "12.1.".
    const words = query.words.map((word) => word.replace(/^\?/, "")).filter(Boolean);
    const plugin = (this.#app.get("hxplugins") as Plugins | undefined)?.plugins?.ecasenka;
    if (asksForTimes && plugin) {
      // Words that are no day are left out of the dates, but the plugin still gets them in the
      // query. Without a day it is asked for today.
      const days = words.flatMap((word) => dayOf(word) ?? []);
      const dates = (days.length > 0 ? days : [new Date()]).map((day) => formatDateTime(day, "YYYY-MM-DD"));
      const found = await plugin.fn("SEARCH_KALENDAR", {
        searchData: { ...query, dates },
        limit: options.limit,
      });
      return { ...nothing, ...found };
    }
    // Without the plugin, days would be searched as names of patients. "? 24.12" thus leaves no
    // words and gives the appointments of the current patient.
    const names = asksForTimes ? words.filter((word) => !dayOf(word)) : words;
    return this.#appointmentsOf(await this.#findPatients({ ...query, words: names }, options), options.limit);
  }

  async #findPatients(query: ParsedSearchQuery, { context }: SearchOptions): Promise<string[]> {
    if (query.words.length > 0 || Object.keys(query.hints).length > 0) {
      const { items } = await this.#patients().search([query], { limit: PATIENTS, context });
      return items.map(({ itemId }) => itemId);
    }
    const id = asText(context.currentPatient?.id);
    return id ? [id] : [];
  }

  /** The coming ones first, the next one at the top; then those of before, the last one first. */
  async #appointmentsOf(patientIds: string[], limit: number): Promise<SourceResult> {
    if (patientIds.length === 0) return nothing;
    const found = await this.#app.models.appointment.find({ where: { patientId: patientIds } });
    const now = Date.now();
    const timed = found.map((appointment) => ({ appointment, time: toDate(appointment.start).getTime() }));
    const coming = timed.filter(({ time }) => time >= now).sort((a, b) => a.time - b.time);
    // Not written as "<": a time that is NaN fails every comparison, and the negation puts it
    // among the past ones instead of losing the appointment.
    const past = timed.filter(({ time }) => !(time >= now)).sort((a, b) => b.time - a.time);
    const items = [...coming, ...past].map(({ appointment }) => toResult(appointment));
    return { items: items.slice(0, limit), all: items.length <= limit };
  }
}

function toResult(appointment: Appointment): SearchItem {
  const { id, title, patient, description, type, start } = appointment;
  const typeLabel = getAppoType(undefined, appointment) ?? type;
  return {
    sourceId: "kalendar",
    classId: "kalendar",
    itemId: id,
    // As the waiting-room service writes its free times.
    displayCode1: `${formatDateTime(toDate(start), "DD.MM")} ${clock24(start)}`,
    displayName: asText(title || patient),
    displaySubtitle: asText(typeLabel),
    displayDesc1: asText(description),
    payloadSlim: { ids: { id }, props: null },
    itemData: appointment,
  };
}

/** A day as it is typed: "+3" from today, "24", "24.12", "24.12.26" or "24.12.2026". Without a year it is to come. */
export function dayOf(word: string, now = new Date()): Date | undefined {
  const [thisYear, thisMonth, today] = [now.getFullYear(), now.getMonth(), now.getDate()];
  const later = /^\+(\d{1,3})$/.exec(word);
  // Date carries surplus days over: "+3" on 30 December is day 33, which becomes 2 January.
  if (later) return new Date(thisYear, thisMonth, today + Number(later[1]));
  const typed = /^(\d{1,2})(?:\.(\d{1,2})(?:\.(\d{2}|\d{4})?)?)?\.?$/.exec(word);
  if (!typed) return undefined;
  // Parts not typed stay undefined, since Number would make them NaN and the checks below would
  // miss them.
  const [, day, month, year] = typed.map((part) => (part === undefined ? undefined : Number(part)));
  // Candidates in ascending order, of which the first fitting one wins. Three months are needed
  // for a lone day: on 31 January "30" is past in January, rolls over into March for February, and
  // is found as 30 March.
  const days =
    month === undefined
      ? [0, 1, 2].map((more) => new Date(thisYear, thisMonth + more, day))
      : year === undefined
        ? [0, 1].map((more) => new Date(thisYear + more, month - 1, day))
        : [new Date(year < 100 ? 2000 + year : year, month - 1, day)];
  // Compared with midnight rather than the present moment, so that today still counts as to come.
  // A typed year also allows days gone by.
  const midnight = new Date(thisYear, thisMonth, today);
  // The 31st of April would be the 1st of May.
  return days.find((date) => date.getDate() === day && (year !== undefined || date >= midnight));
}
