import { Map as ImmutableMap, type MapOf } from "immutable";
import { appoTypes } from "../../../shared/cs.ts";
import type { Appointment as StoredAppointment } from "../../../shared/types/appointments.ts";
import { derived } from "../libs/derived.ts";
import { createAction } from "./create-action.ts";
import { assign, createReducer } from "./create-reducer.ts";
import { redCuSetIdentity, selCurrentUserIdentity } from "./current-user.ts";
import type { RootState } from "./index.ts";

export interface DateRange {
  start: string | Date;
  end: string | Date;
}

/** Also one that is being planned. */
export interface Appointment extends Partial<StoredAppointment> {
  id?: string;
  section?: unknown;
  [key: string]: unknown;
}

export interface AppointmentType {
  id: string;
  label: string;
  duration: number;
  display: number;
  style?: number;
  how?: number;
  keyShortcut?: string;
  /** Calendars to choose with it: those of a week, or also that of the month. */
  cals?: readonly string[] | Partial<ChosenCals>;
}

export interface ChosenCals {
  readonly week: readonly string[];
  readonly month: string | null;
}

/** Whom and what the next appointment is planned for. */
export interface ForPatient {
  id: string | null;
  code: string | null;
  patient: string | null;
  /** Index of the appointment type. */
  type?: number;
  duration?: number;
  display?: number;
  style?: number;
}

/** What a calendar asks for; with their patients, whose state in the waiting room it shows. */
export interface AppointmentsRequest {
  dateRange?: DateRange;
  patientData?: boolean;
}

type AppointmentsShape = {
  mode: string;
  events: readonly Appointment[];
  calendarDateRange: DateRange | null;
  dataDateRange: DateRange | null;
  /** What the shown calendar asked for by itself; null when it follows `calendarDateRange`. */
  request: AppointmentsRequest | null;
  forPatient: ForPatient;
  types: readonly AppointmentType[];
  cals: ChosenCals;
  appointmentToMove: Appointment | false;
  unsaved: readonly UnsavedAppointment[];
  patientSearch: string | false;
  /** "YYYY-M-D". */
  holidays: readonly string[];
};
export type AppointmentsState = MapOf<AppointmentsShape>;

export const redSetAppointmentsMode = createAction<string>("RED_SET_APPOINTMENTS_MODE");
export const redSetCalendarDateRange = createAction<DateRange>("RED_SET_CALENDAR_DATE_RANGE");
export const redChangeDefaultPatient = createAction<Partial<ForPatient>>("RED_CHANGE_DEFAULT_PATIENT");
export const redSetAppointmentCals = createAction<Partial<ChosenCals>>("RED_SET_APPOINTMENT_CALS");
export const redSetAppointmentToMove = createAction<Appointment | false | undefined>(
  "RED_SET_APPOINTMENT_TO_MOVE",
);
export const redSetAppointmentPatientSearch = createAction<string | false>(
  "RED_SET_APPOINTMENT_PATIENT_SEARCH",
);
export const redSetAppointmentTypes = createAction<readonly AppointmentType[]>("RED_SET_APPOINTMENT_TYPES");
export const redSetAppointments = createAction<{
  events: readonly Appointment[];
  dateRange?: DateRange | null;
}>("RED_SET_APPOINTMENTS");
/** One of the loaded appointments has changed. */
export const redReplaceAppointment = createAction<Appointment>("RED_REPLACE_APPOINTMENT");
export const redSetHolidays = createAction<readonly string[]>("RED_SET_HOLIDAYS");

/** What was typed and is not saved, until its form is open again. The server has refused it, or else: */
export interface UnsavedAppointment extends Pick<SaveAppointment, "data" | "before"> {
  /** The server may have it all the same. */
  isUnanswered?: boolean;
  /** Nobody has tried to save it: its user went elsewhere in the middle of the form. */
  isLeft?: boolean;
}
export const redKeepUnsavedAppointment = createAction<UnsavedAppointment>("RED_KEEP_UNSAVED_APPOINTMENT");
export const redTakeUnsavedAppointment = createAction<UnsavedAppointment>("RED_TAKE_UNSAVED_APPOINTMENT");

/** Without a range, what is shown is loaded again. */
export const sagaFetchAppointments = createAction<AppointmentsRequest | undefined>("SAGA_FETCH_APPOINTMENTS");

export interface SaveAppointment {
  data: Appointment;
  /** The appointment as the user saw it when he began to change it: what differs from it is his change. */
  before?: Appointment;
  source?: string;
  /** It comes from a form, which opens again when the appointment can't be saved. */
  isTyped?: boolean;
}
export const sagaSaveAppointment = createAction<SaveAppointment>("SAGA_SAVE_APPOINTMENT");
export const sagaDeleteAppointment = createAction<{ data: Appointment; source?: string }>(
  "SAGA_DELETE_APPOINTMENT",
);
export const sagaCleanAppointments = createAction("SAGA_CLEAN_APPOINTMENTS");

const initial: AppointmentsState = ImmutableMap<AppointmentsShape>({
  mode: "agendaWeek",
  events: [],
  calendarDateRange: null,
  dataDateRange: null,
  request: null,
  forPatient: { id: null, code: null, patient: null },
  types: appoTypes as readonly AppointmentType[],
  cals: { week: [], month: null },
  appointmentToMove: false,
  unsaved: [],
  patientSearch: false,
  holidays: [],
});

export const appointments = createReducer<AppointmentsState>(initial, (on) => {
  on(redSetAppointmentsMode, (state, mode) => state.set("mode", mode));
  on(redSetCalendarDateRange, (state, range) => assign(state, { calendarDateRange: range, request: null }));
  on(sagaFetchAppointments, (state, request) => (request?.dateRange ? state.set("request", request) : state));
  on(redChangeDefaultPatient, (state, patch) =>
    state.update("forPatient", (forPatient) => ({ ...forPatient, ...patch })),
  );
  on(redSetAppointmentCals, (state, { week, month }) =>
    state.update("cals", (cals) => ({
      week: week ?? cals.week,
      month: month === undefined ? cals.month : month,
    })),
  );
  // Another doctor has calendars of his own.
  on(redCuSetIdentity, (state, ci, root) =>
    ci === root.get("currentUser").get("user")?.ci ? state : state.set("cals", initial.get("cals")),
  );
  on(redSetAppointmentToMove, (state, appointment) => state.set("appointmentToMove", appointment || false));
  on(redSetAppointmentPatientSearch, (state, text) => state.set("patientSearch", text));
  on(redSetAppointmentTypes, (state, types) => state.set("types", types));
  on(redSetAppointments, (state, { events, dateRange }) =>
    assign(state, { events, dataDateRange: dateRange }),
  );
  on(redReplaceAppointment, (state, appointment) =>
    state.update("events", (events) =>
      events.map((event) => (event.id === appointment.id ? appointment : event)),
    ),
  );
  on(redKeepUnsavedAppointment, (state, one) => state.update("unsaved", (list) => [...list, one]));
  on(redTakeUnsavedAppointment, (state, taken) =>
    state.update("unsaved", (list) => list.filter((one) => one !== taken)),
  );
  on(sagaCleanAppointments, (state) => assign(state, { events: [], request: null }));
  on(redSetHolidays, (state, holidays) => state.set("holidays", holidays));
});

const slice = (state: RootState): AppointmentsState => state.get("appointments");

export const selAppointments = (state: RootState) => slice(state).get("events");
export const selAppointmentsMode = (state: RootState) => slice(state).get("mode");
export const selForPatient = (state: RootState) => slice(state).get("forPatient");
export const selAppointmentTypes = (state: RootState) => slice(state).get("types");
export const selAppointmentToMove = (state: RootState) => slice(state).get("appointmentToMove");
export const selUnsavedAppointments = (state: RootState) => slice(state).get("unsaved");
export const selAppointmentPatientSearch = (state: RootState) => slice(state).get("patientSearch");
export const selCalendarDateRange = (state: RootState) => slice(state).get("calendarDateRange");
export const selAppointmentsRequest = (state: RootState): AppointmentsRequest | null => {
  const dateRange = selCalendarDateRange(state);
  return slice(state).get("request") ?? (dateRange && { dateRange });
};
export const selHolidays = (state: RootState) => slice(state).get("holidays");

export interface AppointmentCals {
  readonly [key: string]: { label: string };
}
/** The configuration keeps a list, so that the calendars have an order; readers look labels up by key. */
const calsByKey = derived(
  (stored: unknown): AppointmentCals =>
    Array.isArray(stored)
      ? Object.fromEntries(stored.map(({ key, label }: { key: string; label: string }) => [key, { label }]))
      : ((stored as AppointmentCals | undefined) ?? {}),
);
export const selAppointmentCals = (state: RootState): AppointmentCals =>
  calsByKey(selCurrentUserIdentity(state)?.info.config?.["appointmentCals"]);

/** A calendar that the identity doesn't have counts as not chosen. */
const knownCals = derived(
  ({ week, month }: ChosenCals, cals: AppointmentCals): ChosenCals => ({
    week: week.filter((key) => Object.hasOwn(cals, key)),
    month: month !== null && Object.hasOwn(cals, month) ? month : null,
  }),
);
export const selAppointmentSelectedCals = (state: RootState): ChosenCals =>
  knownCals(slice(state).get("cals"), selAppointmentCals(state));

interface AppointmentSearchItem {
  itemId?: string;
  payloadSlim?: { ids?: { [key: string]: unknown }; props?: { [key: string]: unknown } };
  [key: string]: unknown;
}

/** An appointment as the calendar edits it, from a result of the search bar: the loaded one when there is one. */
export function prepareAppoItem(state: RootState, item: AppointmentSearchItem): Appointment {
  const loaded = selAppointments(state).find(
    (appointment) => appointment.id && appointment.id === item.itemId,
  );
  if (loaded) return { ...loaded };
  const { ids, props } = item.payloadSlim ?? {};
  const id = ids?.["id"] ?? item.itemId;
  return { ...props, ...(item["itemData"] as object), ...(id ? { id: String(id) } : {}) } as Appointment;
}
