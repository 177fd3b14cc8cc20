/*
 * Builds the context menu of one appointment; its entries hand over to the appointment actions,
 * except moving, which only puts the appointment into the store.
 */
import { toDate } from "../../../../shared/time-helper.ts";
import { type Appointment, redSetAppointmentToMove } from "../../reducers/appointments.ts";
import type { ContextMenuEntry } from "../components/context-menu.ts";
import { dispatch } from "../elements/use-store.ts";
import {
  createAppointment,
  deleteAppointment,
  editAppointment,
  openPatient,
  showPatientInfo,
} from "./appointment-actions.ts";
import { isAlwaysVisible } from "./shown-events.ts";

export function appointmentMenu(appointment: Appointment): ContextMenuEntry[] {
  const { start, ref } = appointment;
  // Without a patient id, the two entries about the patient are left out.
  const patientId = isAlwaysVisible(appointment) ? undefined : ref?.patientId;
  // The new appointment takes only the start from this one; its person and type come from what is
  // being planned for at the moment.
  return [
    { label: "Upraviť", callback: () => editAppointment(appointment) },
    { label: "Zmazať", callback: () => deleteAppointment(appointment) },
    { label: "Pridať nový termín", callback: () => createAppointment(toDate(start)) },
    ...(patientId
      ? [
          { label: "Otvoriť pacienta", callback: () => openPatient(patientId) },
          { label: "Informácie", callback: () => showPatientInfo(patientId) },
        ]
      : []),
    { label: "Presunúť termín", callback: () => dispatch(redSetAppointmentToMove(appointment)) },
  ];
}
