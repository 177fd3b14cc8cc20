/** Where the keys go that were typed while something was under way. */
import { Store } from "../features/store-adaptor.ts";
import { isFocusFree, returnFocus } from "../libs/focus.ts";
import { placeToGoOn } from "../libs/keep-writing.ts";
import { type Goal, openUnasked } from "../libs/key-line.ts";
import { currentPatientKey } from "../libs/ref-key.ts";
import { getSessionView } from "../libs/session-view.ts";
import { getVmRef, vmRegister } from "../libs/ui-state.ts";
import { selRouteName } from "../reducers/app.ts";
import { selCurrentPatientId, selCurrentPatientMode, selSeesSessionEditor } from "../reducers/patient.ts";
import { selSearchIsOpen } from "../reducers/search.ts";
import { currentPrintKeys, presentKeys } from "./current-data-for-print.ts";
import { leaveSearch } from "./ui-helpers.ts";

const state = () => Store.instance.getState();

/** What of the page has the focus, also when that was taken away for the work; nothing while it is still drawn. */
function focusedInPage(): HTMLElement | undefined {
  if (isFocusFree() && !returnFocus() && !selSearchIsOpen(state())) leaveSearch();
  const list = selRouteName(state()) === "stack" && getVmRef(vmRegister.stackPage);
  if (list && isFocusFree()) list.mainFocus?.();
  if (!isFocusFree()) return document.activeElement as HTMLElement;
  if (selRouteName(state()) === "stack" && !list) return undefined;
  return selSeesSessionEditor(state()) ? getSessionView()?.place() : document.body;
}

/** The page that is shown then. */
export const shownPage = (): Goal => ({ isOpen: () => true, place: focusedInPage });

/** The record in which the patient is written about, else the first field or row of his page. */
export function openPatient(patientId: string): Goal {
  const mode = selCurrentPatientMode(state());
  const isOpen = (): boolean =>
    selCurrentPatientId(state()) === currentPatientKey(patientId) && selCurrentPatientMode(state()) === mode;
  const place = () => (selSeesSessionEditor(state()) ? getSessionView()?.place() : focusedInPage());
  return { isOpen, place };
}

/** The place where the user is now, as long as the same record is open there. */
export function samePlace(): Goal {
  const [route, mode, keys] = [selRouteName(state()), selCurrentPatientMode(state()), currentPrintKeys()];
  const isOpen = (): boolean => {
    const [before, now] = [presentKeys(keys), presentKeys(currentPrintKeys())];
    const isSameRecord = before.patientKey === now.patientKey && before.sessionKey === now.sessionKey;
    return isSameRecord && route === selRouteName(state()) && mode === selCurrentPatientMode(state());
  };
  return { isOpen, place: focusedInPage };
}

export const isWritable = (element: HTMLElement | null): boolean =>
  element !== null && (element.isContentEditable || element.matches("input, textarea"));

/** For what comes by itself, behind `handsRest`. Whoever is writing all the same finds his words where he was. */
export const openBesideText = <Result>(open: () => Promise<Result>): Promise<Result> =>
  openUnasked(isWritable(placeToGoOn()) ? samePlace() : undefined, open);
