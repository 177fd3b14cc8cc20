/** Appointments: loading the shown days, saving and deleting, and whom the next one is planned for. */
import { buffers } from "redux-saga";
import { actionChannel, call, delay, fork, put, race, select, take } from "typed-redux-saga";
import { cleanAppointmentTypes } from "../../../shared/clever-data.ts";
import { createError, normalizeError } from "../libs/ui-error.ts";
import {
  type Appointment,
  redChangeDefaultPatient,
  redKeepUnsavedAppointment,
  redReplaceAppointment,
  redSetAppointments,
  redSetAppointmentTypes,
  type SaveAppointment,
  sagaDeleteAppointment,
  sagaFetchAppointments,
  sagaSaveAppointment,
  selAppointmentsRequest,
  selAppointmentTypes,
  selForPatient,
} from "../reducers/appointments.ts";
import { cuIdentityChanged, cuLoaded, cuUpdated, selCurrentUserIdentity } from "../reducers/current-user.ts";
import type { RootState } from "../reducers/index.ts";
import {
  redRefreshStoreKey,
  sagaSwitchCurrentPatientDone,
  selCurrentPatientId,
  selPatient,
} from "../reducers/patient.ts";
import { hasErr, orErr } from "./apis/api-helpers.ts";
import {
  hxDeleteAppointment,
  hxFetchAppointment,
  hxFetchAppointments,
  hxUpsertAppointment,
} from "./apis/hx-appointment.ts";
import { mergeAppointment } from "./appointment-merge.ts";
import { guarded, handleErrorFromSaga, takeEvery, turns, type Worker } from "./saga-helpers.ts";
import { findCreated, isUnanswered, noteAnswer, noteCreate } from "./saving/write-document.ts";

function* takeOverTypes() {
  const state = (yield* select()) as RootState;
  const identity = selCurrentUserIdentity(state);
  const types = cleanAppointmentTypes(identity?.info.config?.["appointmentTypes"] as never);
  // Another setting was saved: the kind and length that were chosen for the next appointment stay.
  const isKnown = JSON.stringify(types) === JSON.stringify(selAppointmentTypes(state));
  if (isKnown && selForPatient(state).type !== undefined) return;
  yield* put(redSetAppointmentTypes(types as never));
  const { duration, style, display } = types[0] ?? {};
  yield* put(redChangeDefaultPatient({ type: 0, duration, style, display } as never));
}

function* planFor(id: string | null) {
  const patient = selPatient((yield* select()) as RootState, id);
  yield* put(
    redChangeDefaultPatient({
      id: patient ? id : null,
      code: patient?.code ?? null,
      patient: patient ? `${patient.lastName ?? ""} ${patient.firstName ?? ""}` : null,
    }),
  );
}
function* takeOverPatient() {
  yield* call(planFor, selCurrentPatientId((yield* select()) as RootState));
}
/** A new patient has got his code and is stored: without his id, he would be booked as a stranger. */
function* followStored({ payload }: ReturnType<typeof redRefreshStoreKey>) {
  const { id } = selForPatient((yield* select()) as RootState);
  if (payload.type === "patient" && payload.patientId === id) yield* call(planFor, payload.id);
}

export function* workSagaFetchAppointments() {
  const request = selAppointmentsRequest((yield* select()) as RootState);
  if (!request?.dateRange) return;
  const { dateRange, patientData } = request;
  const events = yield* call(hxFetchAppointments, dateRange, patientData);
  // Other days are shown by now: their appointments are on the way.
  if (selAppointmentsRequest((yield* select()) as RootState)?.dateRange !== dateRange) return;
  yield* call(handleErrorFromSaga, "watchFetchAppointments", hasErr(events) ? events.err : undefined);
  if (!hasErr(events)) yield* put(redSetAppointments({ events, dateRange }));
}

/** Milliseconds between two fetches. */
const pause = 10;

/** One fetch at a time. What is asked for meanwhile follows it, or the last days would stay empty. */
function* watchFetch() {
  const asked = yield* actionChannel(sagaFetchAppointments.type, buffers.sliding(1) as never);
  while (true) {
    yield* take(asked);
    yield* call(guarded, workSagaFetchAppointments);
    yield* delay(pause);
  }
}

/**
 * Who books the same person for the same time again, after an error, means the same appointment. So does who corrects
 * it in the form that has come back: that one keeps its `objId`.
 */
const bookingKeys = ({ start, patient, ref }: Appointment): string[] =>
  [`${start}_${ref?.patientId ?? patient}`, ref?.objId ?? []].flat().map((key) => `appointment_${key}`);

/** A new one takes the id under which the server has stored it, when only the answer was lost. */
const withLostId = (data: Appointment) =>
  orErr(async () => {
    for (const key of bookingKeys(data)) {
      const stored = await findCreated(key, "appointment", "appointments");
      if (stored) return { ...data, id: stored.id };
    }
    return { ...data };
  });

function* send(appointment: Appointment, source: string) {
  const keys = bookingKeys(appointment);
  const body = { ...appointment };
  if (source === "calendar" && !appointment.id) for (const key of keys) noteCreate(key, body);
  const answer = yield* call(hxUpsertAppointment, appointment, source);
  const error = hasErr(answer) && (yield* call(normalizeError, answer.err));
  if (!error || !isUnanswered(error)) keys.forEach(noteAnswer);
  return answer;
}

/** A stored appointment gets only what was changed here. Nothing when it has been deleted meanwhile. */
function* withStored({ data, before = {} }: SaveAppointment) {
  if (!data.id) return yield* call(withLostId, data);
  const stored = yield* call(hxFetchAppointment, data.id);
  return hasErr(stored) ? stored : stored && mergeAppointment(stored, before, data);
}

const wait = turns();
const longestSave = 60_000;

/** A change is laid over the appointment as the last one has left it. One without an answer holds back no other. */
const inTurn = (worker: Worker): Worker =>
  wait(function* save(...args: unknown[]) {
    const { done, late } = yield* race({ done: call(worker, ...args), late: delay(longestSave) });
    if (!late) return done;
    const error = createError("Server neodpovedá. Pozrite si, či sa zmena objednania uložila.");
    yield* call(handleErrorFromSaga, "watchSaveAppointment", error);
    return undefined;
  });

/** Gives what has become of it; nothing when no answer came in time. */
const saveInTurn = inTurn(function* save(payload: SaveAppointment) {
  const { data, before, source = "calendar" } = payload;
  const appointment = source === "calendar" ? yield* withStored(payload) : { ...data };
  const answer = appointment && !hasErr(appointment) ? yield* call(send, appointment, source) : appointment;
  const gone = createError("medzitým ho niekto zmazal.");
  const error = hasErr(answer) ? answer.err : answer ? undefined : gone;
  if (error && before) yield* put(redReplaceAppointment(before));
  yield* call(handleErrorFromSaga, "watchSaveAppointment", error);
  if (!hasErr(answer)) yield* put(sagaFetchAppointments());
  if (!error) return "saved";
  if (error === gone) return "gone";
  return isUnanswered(yield* call(normalizeError, error)) ? undefined : "refused";
});

/** What the section of a record says last, by its `objId`, until the calendar has it. */
const ofSections = new Map<unknown, SaveAppointment>();
const objIdIn = (data: Appointment): unknown => (data as { objId?: unknown }).objId;
const pauseOfSections = 10_000;

/** The record keeps its section whatever happens, and the patient comes at that time: the calendar must follow. */
function* saveOfSection(payload: SaveAppointment) {
  const objId = objIdIn(payload.data);
  ofSections.set(objId, payload);
  while (ofSections.get(objId) === payload) {
    if (yield* call(saveInTurn, payload)) {
      if (ofSections.get(objId) === payload) ofSections.delete(objId);
      return;
    }
    yield* delay(pauseOfSections);
  }
}

export function* workSagaSaveAppointment({ payload }: { payload: SaveAppointment }) {
  const { data, before, isTyped } = payload;
  if (payload.source === "session") {
    yield* call(saveOfSection, payload);
    return;
  }
  // The calendar shows it where it was dropped, until the server says otherwise.
  if (before) yield* put(redReplaceAppointment(data));
  const outcome = yield* call(saveInTurn, payload);
  if (!isTyped || outcome === "saved") return;
  const asNew = { ...data, id: undefined, ref: { patientId: data.ref?.patientId } };
  const unsaved = { data, before, isUnanswered: outcome === undefined };
  yield* put(redKeepUnsavedAppointment(outcome === "gone" ? { data: asNew } : unsaved));
}

export function* workSagaDeleteAppointment({
  payload: { data, source = "calendar" },
}: {
  payload: SaveAppointment;
}) {
  if (source === "session") ofSections.delete(objIdIn(data));
  const answer = yield* call(hxDeleteAppointment, data, source);
  yield* call(handleErrorFromSaga, "watchDeleteAppointment", hasErr(answer) ? answer.err : undefined);
  if (!hasErr(answer)) yield* put(sagaFetchAppointments());
}

export default function* appointmentSagas() {
  yield* takeEvery([cuLoaded, cuUpdated, cuIdentityChanged], takeOverTypes);
  yield* takeEvery(sagaSwitchCurrentPatientDone, takeOverPatient);
  yield* takeEvery(redRefreshStoreKey, followStored);
  yield* fork(watchFetch);
  yield* takeEvery(sagaSaveAppointment, workSagaSaveAppointment);
  yield* takeEvery(sagaDeleteAppointment, inTurn(workSagaDeleteAppointment));
}
