import type { Hr } from "../types/record.ts";

/** What the validators that run only in the user interface read from its store, as plain data. */
export interface ValidatorStore {
  /** The current patient's records that the page holds, by record id. */
  currentPatientSessions(): { [hrId: string]: Hr };
  currentUserIdentity(): {
    info?: {
      specialization?: string;
      code?: string;
      config?: { prescrObmedzenia?: string[] | null } | null;
    } | null;
  } | null;
}

let store: ValidatorStore | undefined;

/** Called once when the user interface starts. The server never calls it and never runs those validators. */
export function setUpValidatorStore(given: ValidatorStore): void {
  store = given;
}

export function getValidatorStore(): ValidatorStore {
  if (!store)
    throw new Error("setUpValidatorStore was not called: this validator runs in the user interface");
  return store;
}
