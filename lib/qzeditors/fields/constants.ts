/** When a field's own editor opens by itself. */
export const OPEN_ON_HOTKEY = 0;
export const OPEN_IF_EMPTY = 1;
export const OPEN_ALWAYS = 2;
export type OpenMode = typeof OPEN_ON_HOTKEY | typeof OPEN_IF_EMPTY | typeof OPEN_ALWAYS;

/** A zero-width space, as stored records hold it: without the semicolon. */
export const INVISIBLE_CHAR = "&#8203";

/** Typed after a shortcut at the end of a text. */
export const ADD_SECTION_OPEN_SEARCH = ".";
export const ADD_SECTION_OPEN_HISTORY = ":";
export const ADD_SECTION_CHAR = [ADD_SECTION_OPEN_SEARCH, ADD_SECTION_OPEN_HISTORY];
export const ADD_TEMPLATE_CHAR = ["#"];

/**
 * On a field whose text was typed and not taken over yet. It stands in the markup because undo may bring such a text
 * back. Attributes that begin with "data-ignore" are never stored.
 */
export const TYPED = "data-ignore-typed";
/** The doctor was in the field; its own editor does not open by itself again. */
export const VISITED = "data-ignore-visited";
