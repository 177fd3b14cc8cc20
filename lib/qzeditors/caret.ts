/**
 * The caret and the selection of an editable element. Places are kept as character offsets over the text nodes,
 * so that they survive a rebuild of the markup.
 */
import { cleanHtml } from "../../shared/clean-html.ts";

export interface SavedSelection {
  start: number;
  end: number;
}

export interface ScreenPoint {
  left: number;
  top: number;
}

export function selectedRange(): Range | undefined {
  const selection = getSelection();
  return selection?.rangeCount ? selection.getRangeAt(0) : undefined;
}

export function hasSelectedContent(): boolean {
  return selectedRange()?.collapsed === false;
}

export function selectRange({ startContainer, startOffset, endContainer, endOffset }: Range): void {
  getSelection()?.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset);
}

/** The anchor stands at the end, so that Shift with the arrows moves the start. */
export function selectRangeBackwards(range: Range): void {
  const { startContainer, startOffset, endContainer, endOffset } = range;
  getSelection()?.setBaseAndExtent(endContainer, endOffset, startContainer, startOffset);
}

export function selectNode(node: Node, selectContents = false): Range {
  const range = document.createRange();
  if (selectContents) range.selectNodeContents(node);
  else range.selectNode(node);
  selectRange(range);
  return range;
}

export function saveSelection(container: Node): SavedSelection | undefined {
  const range = selectedRange();
  if (!range) return undefined;
  const before = document.createRange();
  before.selectNodeContents(container);
  before.setEnd(range.startContainer, range.startOffset);
  const start = before.toString().length;
  return { start, end: start + range.toString().length };
}

/** A place between two text nodes belongs to the earlier one: to the end of a mark, not to the text behind it. */
export function restoreSelection(container: Node, saved: SavedSelection | undefined): void {
  if (!saved) return;
  const range = document.createRange();
  range.setStart(container, 0);
  range.collapse(true);
  const walker = document.createTreeWalker(container, NodeFilter.SHOW_TEXT);
  let passed = 0;
  let hasStart = false;
  for (let node = walker.nextNode() as Text | null; node; node = walker.nextNode() as Text | null) {
    const next = passed + node.length;
    if (!hasStart && saved.start <= next) {
      range.setStart(node, saved.start - passed);
      range.collapse(true);
      hasStart = true;
    }
    if (hasStart && saved.end <= next) {
      range.setEnd(node, saved.end - passed);
      break;
    }
    passed = next;
  }
  selectRange(range);
}

export function setCaret(node: Node, position: number): void {
  const range = document.createRange();
  range.setStart(node, position);
  range.collapse(true);
  selectRange(range);
}

export function setCaretAtStart(node: Node): void {
  setCaret(node, 0);
}

export function setCaretAtEnd(node: Node): void {
  const range = document.createRange();
  range.selectNodeContents(node);
  range.collapse(false);
  selectRange(range);
}

/** Replaces the selection; the caret comes to stand behind what was inserted, or before it. */
export function pasteHtmlAtCaret(html: string, setCaretToStart = false): void {
  // A copy: at each change of its own range the browser looks through the whole record.
  const range = selectedRange()?.cloneRange();
  if (!range) return;
  range.deleteContents();
  const content = document.createRange().createContextualFragment(cleanHtml(html));
  const { firstChild, lastChild } = content;
  if (!firstChild || !lastChild) return;
  range.insertNode(content);
  const caret = document.createRange();
  if (setCaretToStart) caret.setStartBefore(firstChild);
  else caret.setStartAfter(lastChild);
  caret.collapse(true);
  selectRange(caret);
}

/** The characters of the element's text before the end of the selection. */
export function caretOffsetWithin(element: Node): number {
  const range = selectedRange();
  if (!range) return 0;
  const before = document.createRange();
  before.selectNodeContents(element);
  before.setEnd(range.endContainer, range.endOffset);
  return before.toString().length;
}

export function textAroundCaret(node: Node): { before: string; after: string } {
  const text = node.textContent ?? "";
  const offset = caretOffsetWithin(node);
  return { before: text.slice(0, offset), after: text.slice(offset) };
}

/** What the element holds before the caret, or before the selection. */
export function contentBeforeCaret(element: Node): DocumentFragment {
  const range = selectedRange();
  const before = document.createRange();
  before.selectNodeContents(element);
  if (range) before.setEnd(range.startContainer, range.startOffset);
  return before.cloneContents();
}

export function contentAfterCaret(element: Node): DocumentFragment {
  const range = selectedRange();
  const after = document.createRange();
  after.selectNodeContents(element);
  if (range) after.setStart(range.endContainer, range.endOffset);
  return after.cloneContents();
}

export function breaksAfterCaret(element: Node): number {
  return contentAfterCaret(element).querySelectorAll("br").length;
}

function selectedContent(): HTMLElement | undefined {
  const selection = getSelection();
  if (!selection?.rangeCount) return undefined;
  const content = document.implementation.createHTMLDocument("").createElement("div");
  for (let index = 0; index < selection.rangeCount; index++) {
    content.append(selection.getRangeAt(index).cloneContents());
  }
  return content;
}

export function selectedHtml(): string | undefined {
  return selectedContent()?.innerHTML;
}

/** Folded and masked parts, the labels of empty fields, and the names of icons. */
export function removeUnseen(content: Element): void {
  for (const unseen of content.querySelectorAll(".hidden, .invisible, ._noval, aside")) unseen.remove();
}

/** The source of a table has blanks and lines between its cells. */
export function removeTableBlanks(content: Element): void {
  for (const part of content.querySelectorAll("table, thead, tbody, tfoot, tr"))
    for (const blank of [...part.childNodes]) if (blank instanceof Text) blank.remove();
}

/** Stands between parts until it is known where their lines end. No text has it, and its own blanks may set a table. */
const PARTING = "\ue000";

/**
 * What the doctor sees of record HTML. Fields and the cells of a table stay apart, or a dosage and the number of packs
 * behind it would become one number.
 */
export function seenText(content: HTMLElement): string {
  removeUnseen(content);
  removeTableBlanks(content);
  for (const closing of content.querySelectorAll("div.FieldHtml > br:last-child")) closing.remove();
  for (const lineBreak of content.querySelectorAll("br")) lineBreak.replaceWith("\n");
  for (const table of content.querySelectorAll("table"))
    if (table.previousSibling?.textContent?.trim()) table.before("\n");
  // Below its caption, its heading stands over the right columns.
  for (const table of content.querySelectorAll("div.in-columns")) table.before("\n");
  const parts = content.querySelectorAll("label, div, section, td, th, tr");
  for (const part of parts) part.append(/^(SECTION|TR)$/.test(part.tagName) ? "\n" : PARTING);
  const text = (content.textContent ?? "").replaceAll("\u200b", "");
  if (!parts.length) return text;
  return text
    .replace(/^\ue000+|[\ue000 ]+$/gm, "")
    .replace(/\ue000+/g, " ")
    .trimEnd();
}

export function selectedText(): string {
  const content = selectedContent();
  return content ? seenText(content) : "";
}

/** Where a range without content stands when the browser gives it no box of its own, as beside a line break. */
function boxBeside({ startContainer, startOffset }: Range): DOMRect | undefined {
  const { childNodes } = startContainer;
  const next = childNodes[startOffset];
  if (next instanceof Element) return next.getBoundingClientRect();
  const previous = childNodes[startOffset - 1];
  if (previous instanceof Element) {
    const { right, top, height } = previous.getBoundingClientRect();
    return new DOMRect(right, top, 0, height);
  }
  const element = startContainer instanceof Element ? startContainer : startContainer.parentElement;
  return element?.getBoundingClientRect();
}

/** The caret's place in the document, at the top of its line. Nothing is touched: a selection stays as it is. */
export function caretPosition(): ScreenPoint | undefined {
  const range = selectedRange()?.cloneRange();
  if (!range) return undefined;
  range.collapse(true);
  const box = range.getClientRects()[0] ?? boxBeside(range);
  return box && { left: box.left + scrollX, top: box.top + scrollY };
}
