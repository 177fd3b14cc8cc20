/*
 * Turns a patient's appointments into the event entries that `deriveInfo` puts into the
 * information of each doctor. Each appointment gives one event or none, and the doctor's own
 * `appointmentTypes` supply the type text, so the same appointment can read differently for two
 * doctors. An event carries its text twice: plain in `title`, with markup in `html`.
 */
import { cleanHtml } from "../../shared/clean-html.ts";
import { getAppoType } from "../../shared/clever-data.ts";
import { escapeHtml, htmlToText } from "../../shared/html-text.ts";
import { sameText } from "../../shared/scalar.ts";
import { toDate } from "../../shared/time-helper.ts";
import { formatDateTime } from "../qzeditors/date-time.ts";
import { humanDuration } from "../utils.ts";
import type { AppoEvent, Doctor, PatientAppointment } from "./types.ts";

/**
 * The appointments as events, the earliest first. Their times carry the offset of the season, so moments are kept
 * in UTC: those can be compared as texts.
 */
export function appointmentEvents(
  appointments: PatientAppointment[],
  { appointmentTypes }: Doctor,
  now = new Date(),
): AppoEvent[] {
  const events = appointments.flatMap((appointment): AppoEvent[] => {
    const start = toDate(appointment.start);
    // This has to come before `toISOString`, which throws on an invalid date: one unreadable start
    // would otherwise end the rebuild of the patient.
    if (Number.isNaN(start.getTime()) || sameText(appointment.display, 0)) return [];
    const type = getAppoType(appointmentTypes, appointment) ?? "";
    const { description, title, end, ref } = appointment;
    const d = start.toISOString();
    const label = escapeHtml(type) + (description ? ` - ${cleanHtml(description)}` : "");
    const length = toDate(end).getTime() - start.getTime();
    // An end that is unreadable, equal to the start or before it gives NaN, 0 or a negative
    // length; none of them is above 0, so the duration is left out.
    const duration = length > 0 ? `, ${humanDuration(length)}` : "";
    // A start at exactly 00:00 local time gets `t` null, while `d` still holds the moment for
    // sorting.
    return [
      {
        d,
        t: start.getHours() === 0 && start.getMinutes() === 0 ? null : d,
        title: type + (description ? ` - ${htmlToText(description)}` : ""),
        html: `${formatDateTime(start, "DD.MM.YYYY HH:mm")} ${label}${duration}<br/>${cleanHtml(title ?? "")}`,
        data: {
          tag: "event:OBJ",
          ...(ref?.hrId && { hrId: ref.hrId }),
          ...(ref?.objId && { sectionId: ref.objId }),
          priority: start > now ? 10 : 0,
        },
      },
    ];
  });
  return events.sort((a, b) => (a.d < b.d ? -1 : a.d > b.d ? 1 : 0));
}
