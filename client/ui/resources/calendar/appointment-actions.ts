/** What can be done with appointments and free times, wherever in the calendar it is asked for. */
import { nextTick } from "vue";
import { formatDateTime } from "../../../../lib/qzeditors/date-time.ts";
import { localIso } from "../../../../shared/time-helper.ts";
import { createCbDeleteAppo, createCbGotoPatient, createCbUpsertAppo } from "../../commands/callbacks.ts";
import { router } from "../../commands/router.ts";
import { pendingForm, SectionsEditor } from "../../commands/sections-editor.ts";
import { handsRest } from "../../commands/ui-helpers.ts";
import { Store } from "../../features/store-adaptor.ts";
import { selRouteName } from "../../reducers/app.ts";
import {
  type Appointment,
  redSetAppointmentToMove,
  redTakeUnsavedAppointment,
  selAppointmentSelectedCals,
  selAppointmentsMode,
  selAppointmentTypes,
  selForPatient,
  selUnsavedAppointments,
  type UnsavedAppointment,
} from "../../reducers/appointments.ts";
import { sagaShowPatientInfo } from "../../reducers/patient.ts";
import { endCharacter, sagaSearchEmit } from "../../reducers/search.ts";
import { dispatch } from "../elements/use-store.ts";
import {
  confirmDeletion,
  DONT_CREATE_HR,
  type Draft,
  openNewAppointment,
  openStoredAppointment,
} from "./appointment-form.ts";

const state = () => Store.instance.getState();

const endMove = (): void => dispatch(redSetAppointmentToMove());

/** Saves a stored appointment with what differs from `before`. */
export function change(appointment: Appointment, before: Appointment, isTyped = false): void {
  createCbUpsertAppo(appointment, "calendar", { before, isTyped })();
  endMove();
}

/** Without asking. */
function remove(appointment: Appointment): void {
  createCbDeleteAppo(appointment, "calendar")();
  endMove();
}

export async function deleteAppointment(appointment: Appointment): Promise<void> {
  if (await confirmDeletion()) remove(appointment);
}

/** Milliseconds; whatever the browser does, what is booked must be saved. */
const longestReturn = 2000;

/** The form left the calendar, and the browser takes its time to come back. Booking may lead away again. */
async function backToCalendar(): Promise<void> {
  const isBack = new Promise<void>((resolve) => {
    const end = (): void => {
      stop();
      clearTimeout(timer);
      resolve();
    };
    const stop = router.onNavigated(end);
    const timer = setTimeout(end, longestReturn);
  });
  SectionsEditor.leave();
  await isBack;
  await nextTick();
}

/** The person and kind that are being planned for; the values of a prepared appointment win. */
function draftOf(time: Date | null, { id: _id, ...item }: Appointment & { duration?: number }): Draft {
  const { id, patient, type = 0, duration, display, style } = selForPatient(state());
  const { week, month } = selAppointmentSelectedCals(state());
  const cal = selAppointmentsMode(state()) === "month" ? month : week[0];
  const planned = {
    type: selAppointmentTypes(state())[type]?.id,
    cal,
    minutes: item.duration ?? duration,
    display,
    style,
    patient,
  };
  const known = Object.entries(planned).filter(([, value]) => value !== undefined && value !== null);
  const start = time ? { start: localIso(time) } : {};
  const isForLast = !item.ref && item.patient === undefined;
  return { ref: { patientId: id }, ...Object.fromEntries(known), ...item, ...start, isForLast };
}

async function book(draft: Draft, back?: UnsavedAppointment): Promise<void> {
  const { booking, wasNavigatedAway } = await openNewAppointment(draft, back);
  if (!wasNavigatedAway) await backToCalendar();
  if (!booking) return;
  const { appointment, createHr = DONT_CREATE_HR } = booking;
  createCbUpsertAppo(appointment, "calendar", { createHr, isTyped: true })();
  endMove();
}
export const createAppointment = (time: Date | null, item: Appointment = {}): Promise<void> =>
  book(draftOf(time, item));

async function edit(appointment: Appointment, before: Appointment, back?: UnsavedAppointment): Promise<void> {
  const { booking, isDeleted, wasNavigatedAway } = await openStoredAppointment(appointment, back);
  if (!wasNavigatedAway) await backToCalendar();
  if (isDeleted) remove(before);
  else if (booking) change(booking.appointment, before, true);
}
export const editAppointment = (appointment: Appointment): Promise<void> => edit(appointment, appointment);

/** The form opens again with what is not saved. One that is open by now comes first. */
export async function openUnsaved(): Promise<void> {
  if (selUnsavedAppointments(state()).length === 0) return;
  await handsRest();
  const [unsaved] = selUnsavedAppointments(state());
  if (!unsaved || pendingForm.value || selRouteName(state()) !== "calendar") return;
  dispatch(redTakeUnsavedAppointment(unsaved));
  const { data, before } = unsaved;
  void (before ? edit(data, before, unsaved) : book(data, unsaved));
}

/** The search bar lists the free times of the day. */
export function suggestTime(day: Date): void {
  const query = `@kalendar ? ${formatDateTime(day, "DD.MM.YY")}${endCharacter}`;
  dispatch(sagaSearchEmit({ isOpen: true, focusEditor: true, query }));
}

export const openPatient = (patientId: string): void => createCbGotoPatient(patientId)();
export const showPatientInfo = (patientId: string): void => dispatch(sagaShowPatientInfo({ patientId }));
