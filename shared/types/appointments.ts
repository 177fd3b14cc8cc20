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
  /** What the section of its record said last, wherever the calendar has moved it since. */
  sectionTimes?: Pick<PatientAppointment, "start" | "end">;
}

/** A repeated event of a calendar file, of which only the first date is stored. */
export interface CutSeries {
  title: string;
  /** How many dates were left out; null when it has no end. */
  left: number | null;
}

/** What the import of a calendar file tells the window, when there is something to tell. */
export interface CalendarImport {
  series: CutSeries[];
}
