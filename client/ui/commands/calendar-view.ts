/** What others ask of the calendar. */
import type { Appointment } from "../reducers/appointments.ts";
import { getVmRef, vmRegister } from "./ui-helpers.ts";

/** The calendar's page registers itself with these members while it is shown. */
export interface CalendarView {
  /** Opens the form of a new appointment; the values of `appointment` win, its start serves without a time. */
  _createAppointemnt(time: Date | null, appointment?: Appointment): void;
  _editAppointment(event: Appointment, appointment: Appointment): void;
  /** Asks first. */
  doDeleteAppointment(appointment: Appointment): void;
}

/** The calendar, while it is shown. */
export const getCalendarView = (): CalendarView | undefined =>
  (getVmRef(vmRegister.calendarPage) || undefined) as CalendarView | undefined;
