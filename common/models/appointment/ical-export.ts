/*
 * Writes the appointments of a range of days into an iCalendar file, one vevent for each. The
 * bounds are brought to whole days, the appointments and their patients are loaded, and the
 * finished text replaces the file at the end. Every event also carries marks of its title,
 * description and times together with the appointment's id. The import computes the same marks
 * with marksOf on the event that comes back, so both sides depend on that one function.
 */
import { createHash } from "node:crypto";
import { mkdir } from "node:fs/promises";
import { dirname } from "node:path";
import ICAL from "ical.js";
import { replaceFile } from "../../../lib/flush.ts";
import { addDuration, formatDateTime } from "../../../lib/qzeditors/date-time.ts";
import type { Instance, Model } from "../../../lib/rest/index.ts";
import { makeHxError } from "../../../lib/utils.ts";
import { htmlToText } from "../../../shared/html-text.ts";
import { toDate } from "../../../shared/time-helper.ts";
import type { Appointment } from "./model.ts";
import { findInRange, loadPatients } from "./query.ts";

/** Of appointments that have no id from outside. */
export const domain = "olva.example";
/** Which appointment left as the event, and marks of what it said: what is the same when it comes back was not changed. */
export const originProperty = "x-olva-origin";
const MONTHS = 3;
const isDay = /^\d{4}-\d\d-\d\d$/;

/** A day alone stays the day that it names, whatever the zone. */
function localDay(value: string): Date {
  // JavaScript reads a bare date as midnight UTC but a date with a time and no zone as local,
  // hence the added T00:00.
  const date = toDate(isDay.test(value) ? `${value}T00:00` : value);
  if (Number.isNaN(date.getTime())) throw makeHxError(`"${value}" is not a date`);
  return date;
}

export async function exportIcal(
  model: Model<Appointment>,
  dateFrom?: string,
  dateTo?: string,
  file = model.app.olvaPath("tmp", "appointments.ics"),
): Promise<void> {
  const from = dateFrom ? localDay(dateFrom) : new Date();
  const to = dateTo ? localDay(dateTo) : addDuration(from, { months: MONTHS });
  // A bound with a time of day is cut to its local day here.
  const [first, last] = [from, to].map((date) => formatDateTime(date, "YYYY-MM-DD")) as [string, string];
  const appointments = await findInRange(model, first, last);
  const patients = await loadPatients(model, appointments);

  const calendar = new ICAL.Component("vcalendar");
  calendar.addPropertyWithValue("version", "2.0");
  calendar.addPropertyWithValue("prodid", `-//${domain}//Olva//SK`);
  calendar.addPropertyWithValue("x-wr-calname", "Objednávky");
  for (const appointment of appointments) {
    const code = patients.get(appointment.ref?.patientId ?? "")?.code;
    calendar.addSubcomponent(toEvent(appointment, code));
  }
  await mkdir(dirname(file), { recursive: true });
  await replaceFile(file, `${calendar}\r\n`);
}

/**
 * A missing value joins as empty text, so a missing description and an empty one get the same
 * mark. Eight hex digits are enough to notice a change, which is all that the hash is for.
 */
const mark = (...values: unknown[]): string =>
  createHash("md5").update(values.join().trim()).digest("hex").slice(0, 8);

/** Of title, words and time. */
export const marksOf = ({ summary, description, startDate, endDate }: ICAL.Event): string[] => [
  mark(summary),
  mark(description),
  mark(startDate.toJSDate().toISOString(), endDate.toJSDate().toISOString()),
];

export const uidOf = ({ id, ref }: Instance<Appointment>): string => ref?.extId ?? `${id}@${domain}`;

function toEvent(appointment: Instance<Appointment>, code: string | undefined): ICAL.Component {
  const { id, start, end, title, description, type, patient } = appointment;
  const event = new ICAL.Component("vevent");
  // The true asks for UTC, so the file needs no zone definitions.
  const moment = (date: Date): ICAL.Time => ICAL.Time.fromJSDate(date, true);
  event.addPropertyWithValue("uid", uidOf(appointment));
  event.addPropertyWithValue("dtstamp", moment(new Date()));
  event.addPropertyWithValue("dtstart", moment(toDate(start)));
  event.addPropertyWithValue("dtend", moment(toDate(end)));
  event.addPropertyWithValue("summary", htmlToText(title));
  if (description) event.addPropertyWithValue("description", htmlToText(description));
  event.addPropertyWithValue("categories", type);
  // The import reads the code back out of this address, and takes "x" for a patient without a
  // number.
  const attendee = event.addPropertyWithValue("attendee", `mailto:${code || "x"}@code`);
  if (patient) attendee.setParameter("cn", patient);
  // Must come after the other properties, because the marks are read from the event itself. The id
  // stands last, so that it may contain spaces.
  event.addPropertyWithValue(originProperty, [...marksOf(new ICAL.Event(event)), id].join(" "));
  return event;
}
