import { OneAfterAnother } from "../../../lib/one-after-another.ts";
import { type CallOptions, defineModel, type Instance, type Model } from "../../../lib/rest/index.ts";
import type { Appointment, CalendarImport } from "../../../shared/types/appointments.ts";
import { rebuildInfo } from "./hooks.ts";
import { exportIcal } from "./ical-export.ts";
import { type IcalParams, importIcal } from "./ical-import.ts";
import * as methods from "./methods.ts";
import { type AppointmentWithPatient, queryAppointments } from "./query.ts";
import { createFrom, deleteFrom, noteSectionTimes, replaceFrom } from "./sources.ts";

export type { Appointment };

export interface AppointmentOperations {
  /** `source` is "calendar" for a whole appointment, or "session" for one described by a record's section. */
  sourceCreate(source: string, data: object, options?: CallOptions): Promise<Instance<Appointment>>;
  sourceReplaceById(source: string, data: object, options?: CallOptions): Promise<Instance<Appointment>>;
  /** Nothing when there was nothing to delete. `id` is the appointment's own, or the section's `objId`. */
  sourceDeleteById(source: string, id: string, options?: CallOptions): Promise<{ count: number } | undefined>;
  /** Gives appointments of earlier versions the times that their sections say. */
  noteSectionTimes(): Promise<void>;
  /** What touches the range, bounds included; each is a day or a moment. */
  queryAppointments(
    dateFrom: string,
    dateTo: string,
    patientData?: boolean,
  ): Promise<AppointmentWithPatient[]>;
  /** Writes the appointments of the days into a calendar file; usually those of the next three months. */
  exportIcal(dateFrom?: string, dateTo?: string, file?: string): Promise<void>;
  /** Stores each event of a calendar file; the same file again updates them. */
  importIcal(filepath: string, params?: IcalParams, prefix?: string): Promise<CalendarImport | undefined>;
}

declare module "../../../lib/application.ts" {
  interface Models {
    appointment: Model<Appointment> & AppointmentOperations;
  }
}

/** A booked slot, made in the calendar or by the appointment section of a visit record. */
export const appointment = defineModel<Appointment, AppointmentOperations>({
  name: "appointment",
  plural: "appointments",
  database: "amb-appointments",
  tag: "appo",
  required: ["title", "type", "start", "end"],
  hooks: { afterSave: rebuildInfo, afterDelete: rebuildInfo },
  methods,
  operations: (model) => {
    const turns = new OneAfterAnother();
    return {
      sourceCreate: (source, data, options) => createFrom(model, source, data, options),
      sourceReplaceById: (source, data, options) => replaceFrom(model, turns, source, data, options),
      sourceDeleteById: (source, id, options) => deleteFrom(model, turns, source, id, options),
      noteSectionTimes: () => noteSectionTimes(model),
      queryAppointments: (dateFrom, dateTo, patientData) =>
        queryAppointments(model, dateFrom, dateTo, patientData),
      // Two at a time would write into the same file.
      exportIcal: (dateFrom, dateTo, file) =>
        turns.run("export", () => exportIcal(model, dateFrom, dateTo, file)),
      // Two imports of one file at a time would store each event twice.
      importIcal: (filepath, params, prefix) =>
        turns.run("import", () => importIcal(model, filepath, params, prefix)),
    };
  },
});
