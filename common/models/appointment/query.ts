/*
 * Finds the appointments of a range and, when asked, adds a few details of their patients.
 * `findInRange` turns the inclusive range into the store's and makes failures into the app's own
 * errors; `loadPatients` fetches the patients in one batch.
 */
import { rangeEnd } from "../../../lib/day-range.ts";
import type { PatientItem } from "../../../lib/info/types.ts";
import type { Instance, Model } from "../../../lib/rest/index.ts";
import { makeHxError } from "../../../lib/utils.ts";
import { isTempPatientId } from "../../../shared/clever-data.ts";
import type { Patient } from "../../../shared/types/record.ts";
import type { Appointment } from "./model.ts";

const patientFields = ["rc", "code", "billTo", "birthDate"] as const;

export type AppointmentWithPatient = Instance<Appointment> & {
  patientData?: Partial<Pick<Patient, (typeof patientFields)[number]>>;
};

/** The store's ranges end before their bound. */
function behind(bound: string): string {
  // One millisecond more lets the last moment in: 21:59:59.999Z becomes 22:00:00.000Z. A bound
  // that is no date is passed on as it is, since `toISOString` would throw on it.
  const last = Date.parse(rangeEnd(bound));
  return Number.isNaN(last) ? bound : new Date(last + 1).toISOString();
}

export async function findInRange(
  model: Model<Appointment>,
  dateFrom: string,
  dateTo: string,
): Promise<Instance<Appointment>[]> {
  try {
    return await model.find({ where: { start: dateFrom, end: behind(dateTo) } });
  } catch (error) {
    throw makeHxError(error as Error);
  }
}

/** The patients of these appointments by their ids. */
export async function loadPatients(
  { app }: Model<Appointment>,
  appointments: Appointment[],
): Promise<Map<string, PatientItem["data"]>> {
  // Missing and empty ids fall out through the empty array, and the set asks for each patient
  // once.
  const ids = new Set(appointments.flatMap(({ ref }) => ref?.patientId || []));
  if (ids.size === 0) return new Map();
  const items = await app.models.patient.batchLoadPatientData([...ids].map((id) => ({ id })));
  return new Map(items.map(({ id, data }) => [id, data]));
}

export async function queryAppointments(
  model: Model<Appointment>,
  dateFrom: string,
  dateTo: string,
  patientData = false,
): Promise<AppointmentWithPatient[]> {
  const found: AppointmentWithPatient[] = (await findInRange(model, dateFrom, dateTo)).filter(
    ({ ref }) => !isTempPatientId(ref?.patientId),
  );
  if (!patientData) return found;
  const patients = await loadPatients(model, found);
  for (const appointment of found) {
    const patient = patients.get(appointment.ref?.patientId ?? "");
    // An appointment whose patient isn't found still goes out, only without `patientData`.
    if (!patient) continue;
    appointment.patientData = Object.fromEntries(patientFields.map((name) => [name, patient[name]]));
  }
  return found;
}
