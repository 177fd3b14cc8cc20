/** The visit record for which something was asked that takes its time, such as a measurement. */
import type { OpenRecord } from "../../../shared/types/desktop.ts";
import { Store } from "../features/store-adaptor.ts";
import { currentKey } from "../libs/ref-key.ts";
import { sessionDataModel } from "../models/index.ts";
import { selCurrentPatient } from "../reducers/patient.ts";

export function openRecord(): OpenRecord {
  const { firstName, lastName } = selCurrentPatient(Store.instance.getState()) ?? {};
  return {
    patient: [firstName, lastName].filter(Boolean).join(" "),
    key: sessionDataModel.refKey,
    state: sessionDataModel.slice?.state ?? null,
  };
}

/** Neither another one, nor closed meanwhile. A new record has got its id from the server by then. */
export function isStillOpen({ key, state }: OpenRecord): boolean {
  const now = openRecord();
  return key !== null && now.key !== null && currentKey(key) === currentKey(now.key) && state === now.state;
}
