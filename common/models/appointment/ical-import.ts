/*
 * Reads an iCalendar file and brings its events into the stored appointments one by one, so that a
 * failing event is logged and the others go on. Cancelled events, and series that lost their first
 * date, delete what was stored under their extId. An event that once left this calendar changes
 * its own appointment, and only in what was edited outside. The remaining ones are upserted by
 * extId after their patient was looked up or created. A second pass over all events then reports
 * the series of which further dates were not stored.
 */
import { readFile } from "node:fs/promises";
import ICAL from "ical.js";
import type { ServerApp } from "../../../lib/application.ts";
import { createLogger } from "../../../lib/logger.ts";
import { findPerson } from "../../../lib/patient-imports/known-patient.ts";
import type { Instance, Model } from "../../../lib/rest/index.ts";
import { makeHxError } from "../../../lib/utils.ts";
import { fixCode, rcToFields } from "../../../shared/clever-utils.ts";
import { appoTypes } from "../../../shared/cs.ts";
import { decodeText } from "../../../shared/decode-text.ts";
import { htmlToText } from "../../../shared/html-text.ts";
import { isNobodys } from "../../../shared/same-person.ts";
import { isOn } from "../../../shared/scalar.ts";
import { localIso, toDate } from "../../../shared/time-helper.ts";
import type { CalendarImport, CutSeries } from "../../../shared/types/appointments.ts";
import { domain, marksOf, originProperty, uidOf } from "./ical-export.ts";
import { knowCentralEurope } from "./ical-zone.ts";
import type { Appointment } from "./model.ts";

export interface IcalParams {
  /** The file writes "Name Surname", not "Surname Name". */
  nameFirst?: boolean;
}

interface Booked {
  /** Missing where the number is somebody else's. */
  id?: string;
  lastName?: string;
  firstName?: string;
}

/**
 * Given in milliseconds to events that end when they start.
 */
const SHORTEST = 5 * 60_000;
/** Nobody counts the seconds of a century. */
const LONGEST_SERIES = 10_000;
const unknownName = "NEZNÁME";

const log = createLogger("appointment");

/**
 * An unreadable file throws before anything is stored. The prefix goes in front of every extId, so
 * importing the same file with another prefix does not find the earlier appointments. The result
 * is undefined when no series was cut.
 */
export async function importIcal(
  model: Model<Appointment>,
  filepath: string,
  { nameFirst }: IcalParams = { nameFirst: true },
  prefix = "",
): Promise<CalendarImport | undefined> {
  const events = await readEvents(filepath);
  for (const event of events) {
    // Set before the try, so that the log can name the event even when idOf itself throws.
    let extId = prefix + event.uid;
    try {
      extId = prefix + idOf(event);
      if (isCancelled(event) || losesFirstDate(event, events)) {
        for (const { id } of await model.find({ where: { extId } })) await model.deleteById(id);
        continue;
      }
      // An own appointment already has its patient, and takeOver does not touch it, so no patient
      // is searched for or created then.
      const own = await findOwn(model, event);
      const patient = own ? undefined : await findOrCreatePatient(model.app, event, isOn(nameFirst));
      const appointment = toAppointment(event, extId, patient);
      if (own) await takeOver(model, own, event, appointment);
      else await model.upsertWithWhere({ extId }, appointment);
    } catch (error) {
      log.error({ err: error }, "Could not upsert appointment with extId = %s", extId);
    }
  }
  const series = events.flatMap((event) => {
    try {
      return cutSeries(event, events) ?? [];
    } catch (error) {
      log.error({ err: error }, "the dates of %s can't be read", event.uid);
      return [];
    }
  });
  return series.length > 0 ? { series } : undefined;
}

const isCancelled = ({ component }: ICAL.Event): boolean =>
  String(component.getFirstPropertyValue("status") ?? "").toUpperCase() === "CANCELLED";

/** Of a series, only the first date is stored: not when it was left out, cancelled or moved, which are events of their own. */
function losesFirstDate({ component, startDate, uid, recurrenceId }: ICAL.Event, all: ICAL.Event[]): boolean {
  // A moved date or a single event has no first date to lose.
  if (recurrenceId || !component.hasProperty("rrule")) return false;
  const leftOut = component.getAllProperties("exdate").flatMap((dates) => dates.getValues() as ICAL.Time[]);
  const changed = all.flatMap((one) => (one.uid === uid && one.recurrenceId ? one.recurrenceId : []));
  // For a weekly series from 5 May, either an exdate of 5 May or an event that moves the date of 5
  // May makes this true.
  return [...leftOut, ...changed].some((date) => date.compare(startDate) === 0);
}

/** Marks that the event left with, and its appointment. Many calendars keep them, and copy them with the event. */
function originOf({ component }: ICAL.Event): { marks: string[]; id?: string } {
  // "a b c 42" gives three marks and the id "42"; whatever follows the third space belongs to the
  // id. Without the property the split gives one empty text and no id, hence no marks.
  const [title = "", words = "", time = "", ...id] = String(
    component.getFirstPropertyValue(originProperty) ?? "",
  ).split(" ");
  return id.length > 0 ? { marks: [title, words, time], id: id.join(" ") } : { marks: [] };
}

/** The appointment that left this very calendar as the event. */
async function findOwn(model: Model<Appointment>, event: ICAL.Event) {
  const { uid } = event;
  const id = originOf(event).id ?? (uid?.endsWith(`@${domain}`) && uid.slice(0, -domain.length - 1));
  const own = id ? await model.findById(id) : undefined;
  // A copied event brings the property along but has a uid of its own. It must not change the
  // appointment it was copied from, so it is treated as foreign.
  return own && uidOf(own) === uid ? own : undefined;
}

/** Only what was changed outside: the file has plain texts and whole seconds, and knows nothing of records. */
async function takeOver(
  model: Model<Appointment>,
  own: Instance<Appointment>,
  event: ICAL.Event,
  { title, description, start, end }: Partial<Appointment>,
): Promise<void> {
  const { marks } = originOf(event);
  // The places follow the order in marksOf: title, description, time. An equal mark means the
  // event was not edited outside, so a change made here since the export survives. Without stored
  // marks all three count as changed, and the comparisons below decide alone.
  const [isTitle, isDescription, isTime] = marksOf(event).map((mark, place) => mark !== marks[place]);
  const isOtherText = (one: unknown, other: unknown) => htmlToText(one) !== other;
  // The file has no fractions of a second, so a difference below one second is not a change.
  const isOtherTime = (one: string, other: ICAL.Time) =>
    Math.abs(toDate(one).getTime() - other.toJSDate().getTime()) >= 1000;
  const changes = {
    ...(isTitle && isOtherText(own.title, title) && { title }),
    ...(isDescription && isOtherText(own.description, description) && { description }),
    ...(isTime && isOtherTime(own.start, event.startDate) && { start }),
    ...(isTime && isOtherTime(own.end, event.endDate) && { end }),
  };
  if (Object.keys(changes).length > 0) await model.updateAttributes(own.id, changes);
}

/** Dates that were moved are events of their own. */
function cutSeries(event: ICAL.Event, all: ICAL.Event[]): CutSeries | undefined {
  if (!event.isRecurring() || event.isRecurrenceException() || isCancelled(event)) return undefined;
  const title = event.summary || String(event.startDate);
  const rules = event.component.getAllProperties("rrule").map((rule) => rule.getFirstValue() as ICAL.Recur);
  // A rule with neither a count nor an end goes on for ever; null says that the number of dates
  // left is not known.
  if (rules.some((rule) => !rule.isFinite())) return { title, left: null };
  const dates = event.iterator();
  const stored = losesFirstDate(event, all) ? 0 : 1;
  // Starts below zero by the dates that are stored anyway. Of ten dates with the first stored and
  // two later ones moved, it starts at -3 and ends at 7. A first date that was moved is subtracted
  // only once, since stored is 0 then.
  let left = -stored - all.filter(({ uid, recurrenceId }) => recurrenceId && uid === event.uid).length;
  while (left < LONGEST_SERIES && dates.next()) left++;
  // Counting stops at the limit, and such a series is reported like an endless one.
  if (left >= LONGEST_SERIES) return { title, left: null };
  return left > 0 ? { title, left } : undefined;
}

/** Long lines are broken, by some programs in the middle of a letter. */
const unfold = (content: Buffer): Buffer =>
  Buffer.from(content.toString("latin1").replace(/\r?\n[ \t]/g, ""), "latin1");

async function readEvents(filepath: string): Promise<ICAL.Event[]> {
  knowCentralEurope();
  try {
    // Unfolded as bytes before decoding: latin1 turns each byte into one character and back, so a
    // letter broken in two is whole again when the encoding is worked out.
    const parsed = ICAL.parse(decodeText(unfold(await readFile(filepath))));
    // Some programs write a calendar for each event.
    const calendars: object[][] = typeof parsed[0] === "string" ? [parsed] : parsed;
    // Thrown inside the try on purpose, so that it gets the same message in front as a file that
    // can't be parsed.
    if (calendars.length === 0) throw new Error("je prázdny");
    // Events without a start are dropped, as the later steps read it. The empty exceptions keep
    // ICAL.Event from gathering the moved dates of a series under it; here they stay separate
    // events.
    return calendars
      .flatMap((calendar) => new ICAL.Component(calendar).getAllSubcomponents("vevent"))
      .filter((component) => component.hasProperty("dtstart"))
      .map((component) => new ICAL.Event(component, { exceptions: [] }));
  } catch (error) {
    throw makeHxError(`Kalendár sa nedá prečítať: ${(error as Error).message}`);
  }
}

/** A moved date of a series bears the id of the whole series. */
function idOf({ uid, recurrenceId, startDate, summary }: ICAL.Event): string {
  // Without a uid the start and title identify the event, so changing either outside makes it a
  // new one.
  const id = uid || `${startDate} ${summary}`;
  return recurrenceId ? `${id}/${recurrenceId}` : id;
}

function toAppointment(event: ICAL.Event, extId: string, patient: Booked | undefined): Partial<Appointment> {
  const start = event.startDate.toJSDate();
  const end = event.endDate.toJSDate();
  const type = event.component.getFirstPropertyValue("categories") || appoTypes[0]?.id;
  // The title falls back to this name, and to the type when there is no name either.
  const name = patient ? [patient.lastName, patient.firstName].filter(Boolean).join(" ") : "";
  return {
    title: event.summary || name || String(type),
    type: String(type),
    description: event.description ?? "",
    start: localIso(start),
    end: localIso(Number(end) === Number(start) ? new Date(start.getTime() + SHORTEST) : end),
    patient: name,
    ref: { extId, patientId: patient?.id ?? null },
  };
}

/** The patient stands as "<code>@code" in the address of the only attendee, and "x" for whoever has no card. */
async function findOrCreatePatient(
  app: ServerApp,
  { attendees }: ICAL.Event,
  nameFirst: boolean,
): Promise<Booked | undefined> {
  // With several attendees nobody can say which one is the patient, so the appointment is stored
  // without one.
  const [attendee] = attendees;
  // "mailto:7652161234@code" gives "7652161234"; any other address leaves the number undefined.
  const [, number] = /^mailto:(.+)@code$/i.exec(String(attendee?.getFirstValue() ?? "")) ?? [];
  if (!attendee || attendees.length > 1 || !number) return undefined;
  // The parameter may be one text or a list; the first is taken in both cases.
  const commonName = [attendee.getParameter("cn")].flat()[0];
  if (fixCode(number) === "X") return { lastName: commonName };
  const { code, rc, gender, birthDate } = rcToFields(number);
  try {
    // Whatever order was chosen for the names: the surname may stand on either side.
    const { how, known } = await findPerson(app, { code, rc: number, lastName: commonName });
    if (known) return known;
    // The number can't be tied to this person, so only the name goes onto the appointment and no
    // patient is created.
    if (how === "taken" || isNobodys(number)) return { lastName: commonName };
  } catch (error) {
    log.error({ err: error }, "Could not search for patient by RC");
  }
  try {
    // Gender and birth date are derived from the number, so they are passed only when it yielded
    // an rc.
    return await app.models.patient.create({
      code,
      ...(rc && { rc, gender, birthDate: birthDate?.toISOString() }),
      ...parseName(commonName, nameFirst),
    });
  } catch (error) {
    // The appointment is still stored, only without a patient.
    log.error({ err: error }, "Could not create patient");
    return undefined;
  }
}

/**
 * Also after a hyphen, and with accented letters: "NOVÁKOVÁ-KOVÁČOVÁ" becomes "Nováková-Kováčová".
 */
const capitalize = (word: string): string =>
  word.toLowerCase().replace(/(^|-)\p{L}/gu, (start) => start.toUpperCase());

function parseName(commonName = "", nameFirst: boolean): { lastName: string; firstName: string } {
  const words = commonName.replace(/^"|"$/g, "").split(/\s+/).filter(Boolean).map(capitalize);
  // Takes the surname out of the words, so the rest is the first name: with nameFirst, "Jana Mária
  // Nováková" gives "Nováková" and "Jana Mária". A single word is the surname in either order, and
  // what is missing becomes the unknown name.
  const lastName = nameFirst ? words.pop() : words.shift();
  return { lastName: lastName ?? unknownName, firstName: words.join(" ") || unknownName };
}
