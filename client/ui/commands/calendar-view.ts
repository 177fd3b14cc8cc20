/** What others ask of the calendar. */
import { openDialog } from "../libs/dialogs.ts";
import type { Appointment } from "../reducers/appointments.ts";
import { blurActiveElement, getVmRef, vmRegister } from "./ui-helpers.ts";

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

/** Four months in which days are counted, over any page. */
export async function openCalendarView(): Promise<void> {
  const { default: dialog } = await import("../resources/calendar/prompt-calendar-view.vue");
  blurActiveElement();
  await openDialog(dialog);
}
