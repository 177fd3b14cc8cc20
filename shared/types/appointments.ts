/** A booked slot of a patient. */
export interface PatientAppointment {
  start: string;
  end: string;
  title?: string;
  description?: string;
  type?: string;
  typeText?: string;
  /** 0: not shown among the patient's events. */
  display?: number | string;
  /** Where it comes from; `hrId` is the record that holds its section. */
  ref?: { source?: string; hrId?: string; patientId?: string | null; objId?: string; extId?: string };
}

/** As the calendar keeps it. */
export interface Appointment extends PatientAppointment {
  title: string;
  type: string;
  /** The calendar into which it is booked. */
  cal?: string;
  /** Display name "<surname> <first name>". */
  patient?: string;
  style?: number;
}
