/** Appointments: loading the shown days, saving and deleting, and whom the next one is planned for. */
import { call, put, select } from "typed-redux-saga";
import { cleanAppointmentTypes } from "../../../shared/clever-data.ts";
import {
  type Appointment,
  type DateRange,
  redChangeDefaultPatient,
  redSetAppointments,
  redSetAppointmentTypes,
  sagaDeleteAppointment,
  sagaFetchAppointments,
  sagaSaveAppointment,
  selCalendarDateRange,
} from "../reducers/appointments.ts";
import { cuIdentityChanged, cuLoaded, cuUpdated, selCurrentUserIdentity } from "../reducers/current-user.ts";
import type { RootState } from "../reducers/index.ts";
import { sagaSwitchCurrentPatientDone, selCurrentPatient, selCurrentPatientId } from "../reducers/patient.ts";
import { hasErr } from "./apis/api-helpers.ts";
import { hxDeleteAppointment, hxFetchAppointments, hxUpsertAppointment } from "./apis/hx-appointment.ts";
import {
  debounceWorkerTrailing,
  dispatchErrorMessage2Ui,
  handleErrorFromSaga,
  takeEvery,
} from "./saga-helpers.ts";

function* takeOverTypes() {
  const identity = selCurrentUserIdentity((yield* select()) as RootState);
  const types = cleanAppointmentTypes(identity?.info.config?.["appointmentTypes"] as never);
  yield* put(redSetAppointmentTypes(types as never));
  const { duration, style, display } = types[0] ?? {};
  yield* put(redChangeDefaultPatient({ type: 0, duration, style, display } as never));
}

function* takeOverPatient() {
  const state = (yield* select()) as RootState;
  const patient = selCurrentPatient(state);
  yield* put(
    redChangeDefaultPatient({
      id: patient ? selCurrentPatientId(state) : null,
      code: patient?.code ?? null,
      patient: patient ? `${patient.lastName ?? ""} ${patient.firstName ?? ""}` : null,
    }),
  );
}

export function* workSagaFetchAppointments({
  payload,
}: {
  payload?: { dateRange?: DateRange; patientData?: boolean };
}) {
  const dateRange = payload?.dateRange ?? selCalendarDateRange((yield* select()) as RootState);
  if (!dateRange) return;
  const events = yield* call(hxFetchAppointments, dateRange, payload?.patientData);
  if (hasErr(events)) {
    yield* call(handleErrorFromSaga, "watchFetchAppointments", events.err);
    return;
  }
  yield* call(dispatchErrorMessage2Ui, "watchFetchAppointments");
  yield* put(redSetAppointments({ events, dateRange }));
}

interface Save {
  payload: { data: Appointment; source?: string };
}

export function* workSagaSaveAppointment({ payload: { data, source = "calendar" } }: Save) {
  const answer = yield* call(hxUpsertAppointment, { ...data }, source);
  if (hasErr(answer)) yield* call(handleErrorFromSaga, "watchSaveAppointment", answer.err);
  else yield* put(sagaFetchAppointments());
}

export function* workSagaDeleteAppointment({ payload: { data, source = "calendar" } }: Save) {
  const answer = yield* call(hxDeleteAppointment, data, source);
  if (hasErr(answer)) yield* call(handleErrorFromSaga, "watchDeleteAppointment", answer.err);
  else yield* put(sagaFetchAppointments());
}

export default function* appointmentSagas() {
  yield* takeEvery([cuLoaded, cuUpdated, cuIdentityChanged], takeOverTypes);
  yield* takeEvery(sagaSwitchCurrentPatientDone, takeOverPatient);
  yield* debounceWorkerTrailing(sagaFetchAppointments, workSagaFetchAppointments, 10);
  yield* takeEvery(sagaSaveAppointment, workSagaSaveAppointment);
  yield* takeEvery(sagaDeleteAppointment, workSagaDeleteAppointment);
}
