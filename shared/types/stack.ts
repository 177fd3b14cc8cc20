/** The waiting room of the day: entries by the query that finds their patient, and the two lists made of them. */
export interface StackPatient {
  code?: string;
  title?: string;
  firstName?: string;
  lastName?: string;
  birthDate?: string | Date | null;
  reason?: string;
  query?: string;
  order?: number;
  past?: boolean;
}

export interface StackPatients {
  readonly [query: string]: StackPatient;
}

/** The day as the server keeps and sends it; the lists are left out once changes were posted. */
export interface StackData {
  patients?: StackPatients;
  patientsList?: readonly string[];
  pastPatientsList?: readonly string[];
}
