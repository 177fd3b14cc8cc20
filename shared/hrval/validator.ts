import type { HrHelper } from "../hr-helper.ts";
import type { TdLogEntry } from "../td-disp-state.ts";
import type { Hr, Patient } from "../types/record.ts";

/** What a validator reads of the patient information that is kept beside the records. */
export interface SummaryForValidators {
  tdLog?: readonly TdLogEntry[] | null;
}

/** Whoever knows more of the doctor than his code says it. */
export interface SpecialistOption {
  isSpecialist: boolean;
}

/**
 * Resolves when the record keeps the rule. Rejects with an error whose message the user reads, as HTML,
 * or with one of empty message whose `data` lists such errors.
 */
export type Validator<Options = Record<string, never>> = (
  patient: Patient,
  hr: Hr,
  hrHelper: HrHelper,
  options?: Partial<Options> | null,
  patientInfo?: SummaryForValidators | null,
) => Promise<void>;

export class ValidationErrors extends Error {
  readonly data: Error[];

  constructor(messages: string[]) {
    super("");
    this.name = "ValidationErrors";
    this.data = messages.map((message) => new Error(message));
  }
}

/** Fails with all messages at once; passes when there is none. */
export function failWithAll(messages: string[]): void {
  if (messages.length > 0) throw new ValidationErrors(messages);
}
