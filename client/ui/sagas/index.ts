/** All background workflows. Each module's root runs detached: the end of one must not end the others. */
import { spawn } from "typed-redux-saga";
import appSagas from "./app-sagas.ts";
import appointmentSagas from "./appointment-sagas.ts";
import currentUserSagas from "./current-user-sagas.ts";
import dataSagas from "./data-sagas.ts";
import detailSagas from "./detail-sagas.ts";
import messagesSagas from "./messages-sagas.ts";
import monthSagas from "./month-sagas.ts";
import patientSagas from "./patient-sagas.ts";
import realtimeSagas from "./realtime-sagas.ts";
import storeChangesSaga from "./saving/store-changes-saga.ts";
import searchSagas from "./search-sagas.ts";
import serialSagas from "./serial-sagas.ts";
import stackSagas from "./stack-sagas.ts";
import templateSagas from "./template-sagas.ts";
import toolboxSagas from "./toolbox-sagas.ts";

/**
 * A module's sagas run only if its root is listed here. The roots are started in this order, each
 * running up to its first wait before the next one starts.
 */
const modules = [
  appSagas,
  appointmentSagas,
  currentUserSagas,
  dataSagas,
  detailSagas,
  messagesSagas,
  monthSagas,
  patientSagas,
  realtimeSagas,
  searchSagas,
  serialSagas,
  stackSagas,
  storeChangesSaga,
  templateSagas,
  toolboxSagas,
];

/**
 * Spawn does not wait, so the loop finishes at once while the roots live on. An error thrown in
 * one of them reaches neither this saga nor its siblings; with fork it would abort them all.
 */
export default function* rootSaga() {
  for (const saga of modules) yield* spawn(saga);
}
