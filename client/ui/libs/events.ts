import { isFocusFree } from "./focus.ts";

/** Named events between parts of the page that know nothing of each other. */
export const EVENT_SEARCH_RESULT_SELECTED = "search_result_selected";
export const EVENT_SEARCH_RESULT_ACTION = "search_result_action";
/** To the record editor: a field takes a value, a template, a section. */
export const EDITOR_FIELD_ACTION = "editor_field_action";
export const EVENT_SEARCH_BLUR = "EVENT_SEARCH_BLUR";
export const EVENT_SESSION_EDITOR_BLUR = "EVENT_SESSION_EDITOR_BLUR";
/** Sections of the open record have got other ids, and stay where they are. */
export const SECTIONS_RENUMBERED = "sections_renumbered";
export const EVENT_SECTION_EDITOR_SET_VALUE = "section_editor_set_value";
export const TEMPLATE_DELETED = "TEMPLATE_DELETED";
export const MASK_DELETED = "MASK_DELETED";
export const TOOLBOX_CLOSED = "toolbox_closed";
export const TOGGLE_SESSION_JSON = "toggleSessionJson";
export const SELECT_IDENTITY = "select_identity";
export const EVENT_QUICK_SETTING_SET = "quick_setting_set";
export const EVENT_HISTORY_POSITION_CHANGE = "history_position_change";
export const EVENT_CALENDAR_GOTO_DATE = "calendar_goto_date";
export const BARCODE_SCANNER_RESULT = "barcode_scanner_result";
export const FOCUS_DEMOGRAPHICS_ADRESA = "focus-demographics-adresa";

// biome-ignore lint/suspicious/noExplicitAny: each event has its own payload, known to both of its sides
type Listener = (payload: any) => void;
const listeners = new Map<string, Set<Listener>>();

/** The function that comes back ends the subscription. */
export function subscribe(name: string, listener: Listener): () => void {
  const all = listeners.get(name) ?? new Set();
  listeners.set(name, all.add(listener));
  return () => all.delete(listener);
}

/**
 * When the search has closed, whoever is shown takes the focus at once, or the next letter would find nobody; and once
 * more afterwards, if the search has given it up meanwhile. Opened anew by then, it keeps it.
 */
export function afterSearch(takeFocus: () => void): () => void {
  return subscribe(EVENT_SEARCH_BLUR, () => {
    takeFocus();
    setTimeout(() => isFocusFree() && takeFocus());
  });
}

export function publish(name: string, payload?: unknown): void {
  for (const listener of [...(listeners.get(name) ?? [])]) listener(payload);
}
