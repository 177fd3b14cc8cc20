import { defineModel, type Model } from "../../../lib/rest/index.ts";

export interface AppointmentType {
  code: string;
  name: string;
  /** Minutes, as text. */
  duration: string;
  /** Of the entry in the calendar, and of the text on it. */
  bgColor: string;
  color: string;
}

declare module "../../../lib/application.ts" {
  interface Models {
    appointmentTypes: Model<AppointmentType>;
  }
}

/** A kind of appointment that the practice offers. */
export const appointmentTypes = defineModel<AppointmentType>({
  name: "appointmentTypes",
  plural: "appointmentTypes",
  database: "amb-info",
  tag: "appo-type",
  required: ["code", "name", "duration", "bgColor", "color"],
});
