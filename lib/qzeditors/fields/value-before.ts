/**
 * What stood in a field before somebody typed into it. A stray key that is taken back changes nothing: codes, properties,
 * expression and error belong to the text again. It stands on the element, since one definition serves all sections and
 * undo writes the elements anew.
 */
import { htmlToText } from "../../../shared/html-text.ts";
import type { DomElement } from "../dom.ts";
import { TYPED } from "./constants.ts";

export interface ValueBefore {
  html: string;
  attributes: { [name: string]: string };
}

const belongsToValue = /^data-(?:id|prop|error$|expr$)/;

/** The elements' markup since they were entered or last written by the program. */
const shown = new WeakMap<DomElement, string>();

export function noteEntered(node: DomElement): void {
  shown.set(node, node.innerHTML);
}

/** Rendering writes thousands of fields in which nobody types. */
export function noteWritten(node: DomElement): void {
  if (shown.has(node)) noteEntered(node);
}

/** Before anything of the value is dropped. `keepsValue` false: the text is all that there is. */
export function markTyped(node: DomElement, keepsValue = true): void {
  if (node.getAttribute(TYPED) !== null) return;
  const html = keepsValue ? shown.get(node) : undefined;
  const names = node.getAttributeNames().filter((name) => belongsToValue.test(name));
  const attributes = Object.fromEntries(names.map((name) => [name, node.getAttribute(name) ?? ""]));
  const before: ValueBefore | true = html === undefined || { html, attributes };
  node.setAttribute(TYPED, JSON.stringify(before));
}

/** Nothing when it isn't known, or nothing was typed. */
export function valueBefore(node: DomElement): ValueBefore | undefined {
  const before: ValueBefore | true | null = JSON.parse(node.getAttribute(TYPED) ?? "null");
  return before === true ? undefined : (before ?? undefined);
}

export function bringBack(node: DomElement, { html, attributes }: ValueBefore): void {
  for (const name of node.getAttributeNames()) {
    if (belongsToValue.test(name)) node.removeAttribute(name);
  }
  for (const [name, value] of Object.entries(attributes)) node.setAttribute(name, value);
  // Written anew, the text would lose its caret.
  if (node.innerHTML !== html) node.innerHTML = html;
  node.removeAttribute(TYPED);
  noteWritten(node);
}

/** Whether the typed text reads like the one before it; then all of that is there again. Nobody sees an added blank. */
export function takeBack(node: DomElement): boolean {
  const before = valueBefore(node);
  const typed = htmlToText(node.innerHTML);
  if (!before || ![typed, typed.trim()].includes(htmlToText(before.html))) return false;
  bringBack(node, before);
  return true;
}

export const isEditingExpr = (node: DomElement): boolean => node.classList.contains("edit-expr");

/** The value that the expression has given stands there again. */
export function giveUpExprEditing(node: DomElement): void {
  node.textContent = node.getAttribute("data-expr-value");
  node.removeAttribute("data-expr-value");
  node.classList.remove("edit-expr");
}
