import { endComposition } from "./composed-sign.ts";

const active = (): HTMLElement | null =>
  typeof document === "undefined" ? null : (document.activeElement as HTMLElement | null);

const isFocused = (element: HTMLElement | null): element is HTMLElement =>
  element !== null && element !== document.body;

/** Nothing that takes keys has the focus: the page may give it to what they are most likely meant for. */
export const isFocusFree = (): boolean => !isFocused(active()) || (active()?.matches("main") ?? false);

/** What lost the focus to the program, until something else has it. */
let interrupted: HTMLElement | null = null;
export const forgetFocus = (): void => {
  interrupted = null;
};

/** True when something had the focus; `returnFocus` gives it back. */
export function blurActiveElement(): boolean {
  endComposition();
  const element = active();
  if (!isFocused(element)) return false;
  interrupted = element;
  document.addEventListener("focusin", forgetFocus, { once: true, capture: true });
  element.blur();
  return true;
}

/** Where the user is, also when the program has just taken the focus from there. */
export function focusedPlace(): HTMLElement | null {
  endComposition();
  const element = active();
  return isFocused(element) ? element : interrupted;
}

/** False when nothing has the focus: what had it has gone or is hidden. */
export function returnFocus(): boolean {
  if (!isFocused(active())) interrupted?.focus({ preventScroll: true });
  return isFocused(active());
}

const focusable = "a[href], button, input, select, textarea, [tabindex], [contenteditable]";

/** What Tab reaches inside the element, in its order. */
const focusablesIn = (root: HTMLElement): HTMLElement[] =>
  [...root.querySelectorAll<HTMLElement>(focusable)].filter(
    (element) =>
      element.tabIndex >= 0 &&
      !(element as HTMLButtonElement).disabled &&
      element.getClientRects().length > 0,
  );

/** As the browser's own Tab comes there: typing replaces what stands in a field. */
export function enterField(element: HTMLElement | null | undefined): void {
  element?.focus();
  if (element instanceof HTMLInputElement) element.select();
}

/** As Tab would do it, of which the browser takes no notice when a program presses it. */
export function focusNext(from: HTMLElement, isBackwards = false): void {
  const all = focusablesIn(document.body);
  enterField(all[all.indexOf(from) + (isBackwards ? -1 : 1)]);
}

/** Tab stays inside the element: from the last control it leads to the first one, and back. */
export function goRound(event: KeyboardEvent, root: HTMLElement): void {
  const ring = focusablesIn(root);
  const [first, last] = [ring[0], ring.at(-1)];
  const { activeElement } = document;
  // A text around the controls may have the focus, or something outside.
  const isAround = activeElement !== first && activeElement?.contains(first ?? null);
  const isOnWay = root.contains(activeElement) && !isAround;
  if (isOnWay && activeElement !== (event.shiftKey ? first : last)) return;
  event.preventDefault();
  enterField(event.shiftKey ? last : first);
}

/**
 * Focuses the first control inside the element, else the element itself. Waits a moment, so that a dialog which
 * is just opening has drawn it.
 */
export function focusElement(element: HTMLElement | null | undefined): void {
  setTimeout(() => {
    if (!element) return;
    const control = element.matches("input, select, textarea, button")
      ? element
      : element.querySelector<HTMLElement>("input, select, textarea, button");
    const target = control ?? element;
    target.focus();
    if (target instanceof HTMLInputElement && target.type === "file") target.click();
  }, 10);
}

/** Brings an element that is not wholly visible, or with `force` any, near the top of its container. */
export function scrollIntoView(
  element: HTMLElement | null | undefined,
  container: HTMLElement | null | undefined,
  force = false,
): void {
  if (!element || !container) return;
  const inner = element.getBoundingClientRect();
  const outer = container.getBoundingClientRect();
  const isVisible = inner.top >= outer.top && inner.bottom <= outer.bottom;
  if (isVisible && !force) return;
  // At once: the next key may already mean what is in sight by then.
  container.scrollBy({ top: inner.top - outer.top - 10, behavior: "instant" });
}
