/** What workflows and pages do with the page as a whole. */
import { hotkeyMap } from "../configs/hotkey-map.ts";
import { Store } from "../features/store-adaptor.ts";
import { dialogActive } from "../libs/dialogs.ts";
import { EVENT_SEARCH_BLUR, FOCUS_DEMOGRAPHICS_ADRESA, publish } from "../libs/events.ts";
import { blurActiveElement, returnFocus } from "../libs/focus.ts";
import { typingPause } from "../libs/key-line.ts";
import { matchesKey } from "../libs/keys.ts";
import { exclusiveTimeout } from "../libs/texts.ts";
import { actionDropdownActive, getVmRef, type VmName, vmRegister } from "../libs/ui-state.ts";
import { redSetSpeedDialTag, type SpeedDialItem, selBusy, selSpeedDialTagFilter } from "../reducers/app.ts";
import { redAddUiMessage, type UiMessage } from "../reducers/messages.ts";
import { patientModes, type SwitchPatient, sagaSwitchCurrentPatient } from "../reducers/patient.ts";
import { selSearchIsOpen } from "../reducers/search.ts";

export { blurActiveElement, focusElement, scrollIntoView } from "../libs/focus.ts";
export {
  copyToClipboard,
  durationFromString,
  exclusiveTimeout,
  millisecondsToStr,
  promisesSettle,
  textSearch,
} from "../libs/texts.ts";
export {
  actionDropdownActive,
  getVmRef,
  setVmRef,
  unsetVmRef,
  type ViewModel,
  vmRegister,
} from "../libs/ui-state.ts";
export { dialogActive };

/**
 * At the next turn the focus is where the user was, unless something takes it on purpose; when that place has gone, the
 * page that is shown takes it. Without it, the next words would be typed into nothing.
 */
export function regainFocus(): void {
  setTimeout(() => {
    const state = Store.instance.getState();
    // What runs or is open now gives it back at its own end.
    if (selBusy(state).active > 0 || dialogActive() || actionDropdownActive()) return;
    if (!returnFocus() && !selSearchIsOpen(state)) leaveSearch();
  });
}

/** Ends when nobody types, chooses or answers anything: what opens unasked would get his next keys. */
export async function handsRest(): Promise<void> {
  const isOccupied = (): boolean => {
    const state = Store.instance.getState();
    return dialogActive() || actionDropdownActive() || selSearchIsOpen(state) || selBusy(state).active > 0;
  };
  do await typingPause();
  while (isOccupied());
}

/** Takes the focus away for a moment, so that the focused field hands over what is typed in it. */
export function blurEditors(): void {
  if (blurActiveElement()) regainFocus();
}

const editors: readonly VmName[] = [vmRegister.demog, vmRegister.session, vmRegister.reporting];

/** The editors that are shown write their content into their form models. */
export function pushEditorsToModel(): void {
  for (const name of editors) {
    const view = getVmRef(name);
    if (view) view.pushEditorToModel?.();
  }
}

/** What is typed goes into the form models. */
export function flushEditors(): void {
  blurEditors();
  pushEditorsToModel();
}

export function qzDispatchUiMessage(
  textOrMessage: string | UiMessage,
  id?: string,
  processId?: string,
  severity?: number,
  modal?: boolean,
): void {
  const message: UiMessage =
    typeof textOrMessage === "string"
      ? {
          text: textOrMessage,
          ...(id ? { id } : {}),
          ...(processId ? { processId } : {}),
          ...(modal ? { modal } : {}),
          ...(severity ? { severity } : {}),
        }
      : { ...textOrMessage, ...(severity ? { severity } : {}) };
  Store.instance.dispatch(redAddUiMessage(message));
}

/** Opens what the doctor asks for. What he types from now on is meant for it. */
export const askForPatient = (request: SwitchPatient): void => {
  Store.instance.dispatch(sagaSwitchCurrentPatient({ ...request, isAsked: true }));
};
export const uiOpenPatient = (patientId: string, mode: string = patientModes.MODE_DEMOGRAPHICS): void =>
  askForPatient({ patientId, changeMode: mode });
export const uiOpenSession = (patientId: string, sessionId: string): void =>
  askForPatient({ patientId, sessionId, changeMode: patientModes.MODE_SESSION });

export const focusDemogrAdresa = (): void => publish(FOCUS_DEMOGRAPHICS_ADRESA);
export const leaveSearch = (): void => publish(EVENT_SEARCH_BLUR);

/** A speed-dial element that is shown; it registers itself under its store key "app" or "search". */
export interface SpeedDialElement {
  toggle(open?: boolean): void;
  rebuild(): void;
  isOpen(): boolean;
}
const speedDials = new Map<SpeedDialElement, string>();

export function registerSpeedDial(storeKey: string, element: SpeedDialElement): () => void {
  speedDials.set(element, storeKey);
  return () => speedDials.delete(element);
}
const speedDialsOf = (storeKey?: string | false): SpeedDialElement[] =>
  [...speedDials].filter(([, key]) => !storeKey || key === storeKey).map(([element]) => element);

export function uiToggleSpeeddial(storeKey?: string | false, open?: boolean): void {
  for (const element of speedDialsOf(storeKey)) element.toggle(storeKey === false ? false : open);
}
export function uiRebuildSpeedial(storeKey?: string): void {
  for (const element of speedDialsOf(storeKey)) element.rebuild();
}
export function uiToggleSpeeddialTagFilter(_scope: string, tag: string): void {
  const [dial, ...others] = speedDialsOf("app");
  if (!dial || others.length > 0 || !dial.isOpen()) return;
  const isFiltered = selSpeedDialTagFilter(Store.instance.getState()) !== "";
  Store.instance.dispatch(redSetSpeedDialTag({ tagFilter: isFiltered ? "" : tag }));
  exclusiveTimeout("speed-dial.reopen", () => dial.toggle(true), 0);
}

/** Runs the item that was asked for by id, or the first one whose key was pressed; true when one was found. */
export function checkSpeedDialHotkeys(
  event: KeyboardEvent | undefined,
  items: readonly SpeedDialItem[],
  itemId?: string,
): true | undefined {
  if (itemId) {
    const item = items.find(({ id }) => id === itemId);
    item?.action(event);
    return item ? true : undefined;
  }
  if (!event) return undefined;
  if (matchesKey(event, hotkeyMap.toggleSpeedialFlag)) {
    uiToggleSpeeddialTagFilter("app", "special");
    return true;
  }
  const item = items.find(
    ({ keyShortcut, isAvailable }) =>
      keyShortcut && matchesKey(event, keyShortcut) && (!isAvailable || isAvailable()),
  );
  item?.action(event);
  return item ? true : undefined;
}
