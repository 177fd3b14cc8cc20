/**
 * Who writes keeps the keyboard, whatever the mouse does. A click on something that takes no text doesn't end the
 * writing: the caret comes back at once, or with the next letter where a button or a row has the focus by then. Whoever
 * goes on from there by Tab or arrows is where these lead him.
 */
import { isModifierKey } from "../../../shared/keys.ts";
import { focusedPlace, isFocusFree } from "./focus.ts";
import { isAccent, isPasting, isSilent, isText, isWriting, pressKey } from "./press-key.ts";

interface Place {
  text: HTMLElement;
  /** It follows what is written anew when a field is left. */
  selection: Range | undefined;
}

/** Where somebody wrote when he took the mouse. */
let place: Place | undefined;
/** What the click gave the focus to. */
let clicked: EventTarget | null = null;
let isPressed = false;
/** The text that had the focus last, until something else has it. */
let left: HTMLElement | undefined;

export const forgetWriting = (): void => {
  place = undefined;
  left = undefined;
};

/** The search line is closed by a click, and has no place for more letters then. */
const isOfSearch = (element: Element): boolean => element.closest(".search-bar") !== null;
const isWritten = (element: Element | null): element is HTMLElement =>
  element !== null && isText(element) && !isOfSearch(element);

const isUnder = (text: HTMLElement, layers: string): boolean =>
  [...document.querySelectorAll(layers)].some((layer) => layer.checkVisibility() && !layer.contains(text));

/** What lies over the text has the keys for itself. */
function isBehindPanel(text: HTMLElement): boolean {
  const dialog = [...document.querySelectorAll(".dialog-frame")].at(-1);
  return dialog ? !dialog.contains(text) : isUnder(text, ".search-bar.open, .side-bar, .toolbox");
}
const isCovered = (text: HTMLElement): boolean => isBehindPanel(text) || isUnder(text, ".editor-dropdown");

const isShown = ({ text }: Place): boolean => isText(text) && text.checkVisibility() && !isCovered(text);

/**
 * For menus: who doesn't choose but writes on has the key in his text as soon as the menu has gone. One that was opened
 * by keyboard has left him the focus there.
 */
export function givesWay(event: KeyboardEvent, menu: { close(): void }): boolean {
  const { activeElement } = document;
  const isInText = activeElement !== null && isText(activeElement);
  if (!isInText && (!place || isBehindPanel(place.text))) return false;
  if (!isWriting(event) && !isAccent(event)) return false;
  menu.close();
  return true;
}

async function goOn({ text, selection }: Place): Promise<void> {
  forgetWriting();
  text.focus({ preventScroll: true });
  // A record puts its caret behind that.
  await undefined;
  const isOfText = selection && text.isContentEditable && text.contains(selection.commonAncestorContainer);
  if (!isOfText || selection.collapsed) return;
  getSelection()?.removeAllRanges();
  getSelection()?.addRange(selection);
}

/** Where the user goes on when what he opens now is closed again. */
export const placeToGoOn = (): HTMLElement | null => (place && isShown(place) ? place.text : focusedPlace());

/** The program has taken the focus away, and is about to give it back. */
const interrupted = (): Place | undefined =>
  left && isFocusFree() ? { text: left, selection: undefined } : undefined;

// The mouse

function notePlace(): void {
  const { activeElement } = document;
  const selection = getSelection();
  if (isWritten(activeElement)) {
    const range = selection?.rangeCount ? selection.getRangeAt(0).cloneRange() : undefined;
    place = { text: activeElement, selection: range };
    clicked = null;
  } else place ??= interrupted();
}

function onMousedown({ target }: MouseEvent): void {
  isPressed = true;
  notePlace();
  // Whoever clicks into a text that is only read means that one, and no field beside it.
  if ((target as Element).closest('[role="textbox"][contenteditable="false"]')) forgetWriting();
  // The next words are not meant for the reason of another patient's visit.
  const line = (target as Element).closest(".patient-line");
  if (line && !line.contains(place?.text ?? null)) forgetWriting();
}

/** Neither Tab nor arrows lead to these, and nobody goes on from there. */
const isForMouse = (element: Element | null): boolean =>
  isFocusFree() || element?.matches('button[tabindex="-1"], .dialog-frame > *') === true;

/** Somebody may want to copy a name. */
function isSelecting({ text }: Place): boolean {
  const selection = getSelection();
  return selection?.isCollapsed === false && !text.contains(selection.anchorNode);
}

function onMouseup(): void {
  // The click is still to come, and may open something.
  setTimeout(() => {
    isPressed = false;
    if (isWritten(document.activeElement)) forgetWriting();
    if (place && isForMouse(document.activeElement) && isShown(place) && !isSelecting(place))
      void goOn(place);
  });
}

function onFocusout({ target }: FocusEvent): void {
  if (isWritten(target as Element)) left = target as HTMLElement;
}

function onFocusin({ target }: FocusEvent): void {
  // Whoever clicks the search away goes on where he has begun it.
  if (left && isOfSearch(target as Element) && !isPressed) {
    place = { text: left, selection: undefined };
    clicked = target;
  }
  left = undefined;
  if (!place || isCovered(place.text)) return;
  if (isPressed) clicked = target;
  else if (target !== clicked) forgetWriting();
}

// The keyboard

/** A box in the form of the text is ticked and cleared by a space as well. Letters say nothing to it. */
const isTicking = (element: Element | null, { key }: KeyboardEvent, { text }: Place): boolean =>
  key === " " &&
  element?.matches("[type=checkbox], [type=radio]") === true &&
  element.closest("form, .dialog-frame")?.contains(text) === true;

/** An open calendar has them for its date. */
const isForCalendar = ({ key }: KeyboardEvent): boolean =>
  /^\d$/.test(key) && document.querySelector(".date-picker") !== null;

/** Neither a button nor a row has a use for it. The function keys are those that begin or fill a section. */
const isForText = (event: KeyboardEvent): boolean =>
  isWriting(event) || (/^(Backspace|F[1-49])$/.test(event.key) && !event.ctrlKey && !event.altKey);

function onKeydown(event: KeyboardEvent): void {
  // Whoever has dragged something has never let it go here.
  isPressed = false;
  const { activeElement } = document;
  const meant = place ?? interrupted();
  if (!meant || event.defaultPrevented || isModifierKey(event) || isForCalendar(event)) return;
  if (activeElement?.matches("select") || isWritten(activeElement) || isTicking(activeElement, event, meant))
    return;
  if (!(isForText(event) || isSilent(event) || isPasting(event)) || !isShown(meant)) return;
  const going = goOn(meant);
  // The browser joins an accent and its letter by itself, and pastes: a name that was copied goes where he writes.
  if (!isForText(event)) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  const { key, code, shiftKey } = event;
  void going.then(() => pressKey({ key: { key, code, shiftKey }, ...(isWriting(event) && { sign: key }) }));
}

/** Before the page opens its first menu, which hears the keys first from then on. */
export function keepWriting(): void {
  window.addEventListener("mousedown", onMousedown, true);
  window.addEventListener("mouseup", onMouseup, true);
  document.addEventListener("focusout", onFocusout, true);
  document.addEventListener("focusin", onFocusin, true);
  window.addEventListener("keydown", onKeydown, true);
  // Once more, when a menu has had the key and given way.
  window.addEventListener("keydown", onKeydown);
}
