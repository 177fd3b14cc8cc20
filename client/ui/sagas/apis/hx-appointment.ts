/*
 * Reads, saves and deletes appointments on the data server. Stored appointments pass through
 * apiToValues on their way in, and the work runs inside orErr, which hands a failure back as a
 * value. The mode decides under which path an appointment is saved or deleted, and its id comes
 * from the appointment itself or from its section.
 */
import { UiError } from "../../libs/ui-error.ts";
import type { Appointment, DateRange } from "../../reducers/appointments.ts";
import { apiToValues, orErr } from "./api-helpers.ts";
import { apiS } from "./endpoint.ts";

/** "session": kept by a record's appointment section; "calendar": made in the calendar. */
export type AppointmentMode = "session" | "calendar";

/**
 * Callers have to look for `err` before they use the result.
 */
type Failable<T> = Promise<T | { err: unknown }>;

interface WithSection {
  section?: { data?: { obj?: readonly SectionOfAppointment[] }; obj?: readonly SectionOfAppointment[] };
}
interface SectionOfAppointment {
  props?: { objId?: string };
}

/**
 * Only the first entry of the section is read; a missing link on the way gives undefined.
 */
const objIdOf = (appointment: Appointment): string | undefined => {
  const section = (appointment as WithSection).section;
  return section?.obj?.[0]?.props?.objId;
};

export const hxFetchAppointments = (range: DateRange, patientData = false): Failable<Appointment[]> =>
  orErr(async () => {
    // Both ends go out in UTC; an invalid date throws here, before anything is requested.
    const dateFrom = new Date(range.start).toISOString();
    const dateTo = new Date(range.end).toISOString();
    const list = await apiS.get<Appointment[]>(["appointments", "query"], { dateFrom, dateTo, patientData });
    return list.map(apiToValues);
  });

/** Nothing when it has been deleted. */
export const hxFetchAppointment = (id: string): Failable<Appointment | undefined> =>
  orErr(async () => {
    try {
      return apiToValues(await apiS.get<Appointment>(["appointments", id]));
    } catch (error) {
      // Only "not found" means deleted; other failures must not look like it.
      if (error instanceof UiError && error.details.statusCode === 404) return undefined;
      throw error;
    }
  });

/** The given appointment takes the id of the stored one, so that saving it again changes that one. */
export const hxUpsertAppointment = (appointment: Appointment, mode?: string): Failable<Appointment> =>
  orErr(async () => {
    const objId = objIdOf(appointment);
    // A session appointment is changed under its section's id; a calendar one is changed if it has
    // an id and created otherwise. Other combinations send nothing.
    if (mode === "session" && objId) {
      const answer = await apiS.put<Appointment>(["appointments", "session", objId], { body: appointment });
      appointment.id = answer.id;
    } else if (mode === "calendar" && appointment.id) {
      await apiS.put(["appointments", "calendar", appointment.id], { body: appointment });
    } else if (mode === "calendar") {
      const answer = await apiS.post<Appointment>(["appointments", "calendar"], appointment);
      appointment.id = answer.id;
    }
    return apiToValues(appointment);
  });

export const hxDeleteAppointment = (appointment: Appointment, mode: string): Failable<Appointment | false> =>
  orErr(async () => {
    // The appointment's own id goes before the section's. Without either nothing is sent and the
    // answer is false.
    const id = appointment.id ?? objIdOf(appointment);
    if (!id) return false;
    await apiS.delete(["appointments", mode, id]);
    return appointment;
  });

/** Names the calendar as a source of the search bar without listing anything. */
export const appointmentSearch = (_query: unknown) => ({
  sources: [{ all: true, src: "kalendar" }],
  items: [],
});
