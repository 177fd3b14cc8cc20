/*
 * Gives a dialog its keyboard behaviour through one listener on its root element. A key press
 * first goes through the Tab handling and then through the check for confirming and cancelling.
 * The returned function takes the listener off again.
 */
import { hotkeyMap } from "../configs/hotkey-map.ts";
import { focusElement } from "../libs/focus.ts";
import { matchesKey } from "../libs/keys.ts";
import { actionDropdownActive } from "../libs/ui-state.ts";

export interface SanitizeOptions {
  rootElement: HTMLElement;
  /**
   * Replaces the first element found as the start of the ring; null or nothing keeps the one
   * found.
   */
  firstFocusable?: HTMLElement | null;
  lastFocusable?: HTMLElement | null;
  onSubmit?: (event: KeyboardEvent) => void;
  onCancel?: (event: KeyboardEvent) => void;
}

const focusable = "a[href], button, input, select, textarea, [tabindex], [contenteditable]";

/** What Tab reaches inside the element, in its order. */
export const focusablesIn = (root: HTMLElement): HTMLElement[] =>
  [...root.querySelectorAll<HTMLElement>(focusable)].filter(
    (element) =>
      element.tabIndex >= 0 && !(element as HTMLButtonElement).disabled && element.offsetParent !== null,
  );

/**
 * The keys of every dialog: Tab goes round inside it, Ctrl+Enter confirms, Escape cancels unless an open menu wants
 * it. Gives back how to end it.
 */
export function sanitizeDialog(
  _viewModel: unknown,
  { rootElement, firstFocusable, lastFocusable, onSubmit, onCancel }: SanitizeOptions,
): () => void {
  const goRound = (event: KeyboardEvent): void => {
    // Collected anew at each Tab, because fields may be enabled, hidden or added while the dialog
    // is open.
    const ring = focusablesIn(rootElement);
    const first = firstFocusable ?? ring[0];
    const last = lastFocusable ?? ring.at(-1);
    const isOutside = !rootElement.contains(document.activeElement);
    const edge = event.shiftKey ? first : last;
    // Between the two ends the browser moves the focus itself; only at an end, on the root or
    // outside does the code step in.
    if (!isOutside && document.activeElement !== edge && document.activeElement !== rootElement) return;
    event.preventDefault();
    focusElement(event.shiftKey ? last : first);
  };
  const onKeydown = (event: KeyboardEvent): void => {
    // A key that an inner element has already dealt with is left alone.
    if (event.defaultPrevented) return;
    if (event.key === "Tab" && !event.ctrlKey && !event.altKey) goRound(event);
    const isSubmit = onSubmit && matchesKey(event, hotkeyMap.dialogSubmit);
    const isCancel = onCancel && matchesKey(event, hotkeyMap.dialogClose) && !actionDropdownActive();
    if (!isSubmit && !isCancel) return;
    event.preventDefault();
    event.stopPropagation();
    if (isSubmit) onSubmit(event);
    else onCancel?.(event);
  };
  rootElement.addEventListener("keydown", onKeydown);
  return () => rootElement.removeEventListener("keydown", onKeydown);
}
