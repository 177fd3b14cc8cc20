import { getAppoType } from "../../../../shared/clever-data.ts";
import { htmlToText } from "../../../../shared/html-text.ts";
import type { Appointment, AppointmentCals, AppointmentType } from "../../reducers/appointments.ts";

/** An appointment as a calendar draws it: all of it is text, and none of it markup. */
export interface ShownEvent {
  id: string;
  start: string;
  end: string;
  title: string;
  /** Follows the time. */
  cal: string;
  note: string;
  className: string;
}

export interface Looks {
  types: readonly AppointmentType[];
  cals: AppointmentCals;
  /** Says of each appointment into which calendar it belongs. */
  isLabelled: boolean;
  /** Further classes. */
  mark?: (appointment: Appointment) => string | undefined;
}

/** Concerns everybody, whatever calendar is chosen. */
export const isAlwaysVisible = ({ patient }: Appointment): boolean => patient?.endsWith("!!!") ?? false;

/** Otherwise its kind stands in the calendar, as for an absence of the doctor. */
export const isPerson = ({ display }: Appointment): boolean => Number(display ?? 1) !== 0;

const classOf = (prefix: string, value: unknown): string =>
  `${prefix}-${String(value ?? "").replace(/[^\p{L}\p{N}_-]+/gu, "-")}`;

function classNamesOf(appointment: Appointment, mark: Looks["mark"]): string {
  const { type, style, patient, ref } = appointment;
  return [
    classOf("code", type),
    Number(style) ? classOf("style", style) : "",
    isAlwaysVisible(appointment) ? "always-visible" : "",
    patient && !ref?.patientId ? "no-patient" : "",
    mark?.(appointment),
  ]
    .filter(Boolean)
    .join(" ");
}

/** The appointments of the chosen calendars; without a choice, or with one calendar alone, all of them. */
export function ofCals(
  appointments: readonly Appointment[],
  cals: AppointmentCals,
  chosen: readonly string[],
): readonly Appointment[] {
  if (Object.keys(cals).length < 2 || chosen.length === 0) return appointments;
  return appointments.filter(
    (appointment) => chosen.includes(appointment.cal ?? "") || isAlwaysVisible(appointment),
  );
}

export function shownEvents(
  appointments: readonly Appointment[],
  { types, cals, isLabelled, mark }: Looks,
): ShownEvent[] {
  return appointments.map((appointment) => {
    const { id = "", start = "", end = "", cal = "", title, description } = appointment;
    const calLabel = Object.hasOwn(cals, cal) ? (cals[cal]?.label ?? "") : "";
    const ownTitle = isPerson(appointment) ? title : getAppoType(types, appointment);
    return {
      id,
      start,
      end,
      title: (isAlwaysVisible(appointment) && calLabel) || htmlToText(ownTitle),
      cal: isLabelled && Object.keys(cals).length > 1 ? calLabel : "",
      note: htmlToText(description).trim(),
      className: classNamesOf(appointment, mark),
    };
  });
}
