/** What others ask of the view in which a visit record is written. */
import type { SectionEntry } from "../../../shared/types/record.ts";
import { getVmRef, vmRegister } from "./ui-state.ts";

/**
 * `session.vue` registers itself with these members while it is shown, in the modes "session" and "split". The
 * patient page mounts it as `<Session :patient-model="patientDataModel" />`.
 */
export interface SessionView {
  /** Shows what the record model holds; without `force` only when that did not come from this editor. */
  sync(force?: boolean): void;
  /** Writes what is typed into the record model, and gives it; nothing when nothing could be read. */
  pushEditorToModel(): string | undefined;
  /** The same, and the record is queued for saving; with `force` it is saved at once. */
  signalPushModelToHX(force?: boolean): void;
  /** Whether the model holds the record that the editor shows; null while it shows none. */
  isOkWithModel(): boolean | null;
  /** Puts a section at the record's end; false when nothing can be written there now. */
  append(section: SectionEntry): boolean;
  /** Shows the stored text again when all was deleted from it, and says why; true when that was so. */
  restoreEmptied(): boolean;
  /** Says that the time typed below the text can't be read; true when that is so. The record has its old one. */
  tellOfUnreadTime(): boolean;
  /** The keys go into the record's text. */
  hasFocus(): boolean;
  /** The text of the record that is open, once it is shown; all of the page where nothing can be written. */
  place(): HTMLElement | undefined;
  /** At the next turn, unless a dialog is open by then. */
  focusEditor(): void;
}

/** The view, while a record is written. */
export const getSessionView = (): SessionView | undefined =>
  (getVmRef(vmRegister.session) || undefined) as SessionView | undefined;
