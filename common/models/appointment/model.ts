import type { PatientAppointment } from "../../../lib/info/types.ts";
import { defineModel, type Model } from "../../../lib/rest/index.ts";

export interface Appointment extends PatientAppointment {
  title: string;
  type: string;
  /** The calendar into which it is booked. */
  cal?: string;
  /** Display name "<surname> <first name>". */
  patient?: string;
  style?: number;
}

declare module "../../../lib/application.ts" {
  interface Models {
    appointment: Model<Appointment>;
  }
}

/** A booked slot. */
export const appointment = defineModel<Appointment>({
  name: "appointment",
  plural: "appointments",
  database: "amb-appointments",
  tag: "appo",
  required: ["title", "type", "start", "end"],
});
