import { selectedRange } from "../caret.ts";
import { isField } from "./record-dom.ts";

/**
 * A triple click selects a text and everything up to the next field, but nothing of that field's text. Copied or
 * deleted, it would count as a selection of both sections; so it ends with the text.
 */
export function trimSelection(): void {
  const range = selectedRange();
  const start = range?.startContainer;
  const field = (start instanceof Element ? start : start?.parentElement)?.closest("div[data-name]");
  if (!range || !isField(field) || field.contains(range.endContainer)) return;
  const [, ...others] = range.cloneContents().querySelectorAll("div[data-name]");
  if (others.some(({ textContent }) => textContent)) return;
  const end = field.childNodes.length - (field.lastChild?.nodeName === "BR" ? 1 : 0);
  getSelection()?.setBaseAndExtent(range.startContainer, range.startOffset, field, end);
}
