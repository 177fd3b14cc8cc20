/** What others ask of the patient's history. */
import { getVmRef, vmRegister } from "../../libs/ui-state.ts";
import type { HistoryEntry } from "./history-entries.ts";

export interface HistoryView {
  /** Place of the record under the cursor; false while there is none. */
  readonly focusedSessionIdx: number | false;
  readonly focusedSession: HistoryEntry | false;
  /** Ids of the ticked records; false when none is ticked. */
  getChosenHrs(): string[] | false;
  /** Brings a record into sight; `true` and "lazy" give it the keyboard too. */
  uiSetFocusToSessionIdx(index: number, focus?: boolean | "lazy"): void;
}

export const getHistoryView = (): HistoryView | undefined =>
  (getVmRef(vmRegister.history) || undefined) as HistoryView | undefined;
