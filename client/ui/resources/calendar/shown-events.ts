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

export interface Shown {
  types: readonly AppointmentType[];
  /** The calendars of the identity. With one or none nothing is filtered. */
  cals: AppointmentCals;
  /** Keys of the chosen ones; none means all. */
  selected: readonly string[];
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

function classNamesOf(appointment: Appointment, mark: Shown["mark"]): string {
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

/** The appointments of the chosen calendars. */
export function shownEvents(
  appointments: readonly Appointment[],
  { types, cals, selected, isLabelled, mark }: Shown,
): ShownEvent[] {
  const isChoice = Object.keys(cals).length > 1;
  const isShown = (appointment: Appointment): boolean =>
    !isChoice ||
    selected.length === 0 ||
    selected.includes(appointment.cal ?? "") ||
    isAlwaysVisible(appointment);
  return appointments.filter(isShown).map((appointment) => {
    const { id = "", start = "", end = "", cal = "", title, description } = appointment;
    const calLabel = Object.hasOwn(cals, cal) ? (cals[cal]?.label ?? "") : "";
    const ownTitle = isPerson(appointment) ? title : getAppoType(types, appointment);
    return {
      id,
      start,
      end,
      title: (isAlwaysVisible(appointment) && calLabel) || htmlToText(ownTitle),
      cal: isChoice && isLabelled ? calLabel : "",
      note: htmlToText(description).trim(),
      className: classNamesOf(appointment, mark),
    };
  });
}
