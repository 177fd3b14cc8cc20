/** A key that was held back is pressed again by the program: its listeners hear it, and what the browser does with it is done here. */
import { isModifierKey } from "../../../shared/keys.ts";
import { focusNext } from "./focus.ts";

/** A key that was pressed, with the sign that it writes. */
export interface HeldKey {
  key: KeyboardEventInit & { key: string };
  pressedAt?: number;
  sign?: string;
  /** What the clipboard held, by type: later, a page may not read it. */
  pasted?: { [type: string]: string };
  /** A click that had to wait for the words before it. */
  click?: () => void;
}

export const isText = (element: Element): boolean =>
  element.matches(
    "[contenteditable=true], textarea, input:not([type=checkbox], [type=radio], [type=button])",
  );

/** `execCommand` doesn't announce what it does, and it is by this announcement that the editor knows "r." for a drug. */
function edit(target: Element, inputType: string, command: string, data?: string): void {
  const init = { inputType, data: data ?? null, bubbles: true, cancelable: true, composed: true };
  if (target.dispatchEvent(new InputEvent("beforeinput", init))) document.execCommand(command, false, data);
}

function write(target: Element, sign: string): void {
  if (sign === "\n") edit(target, "insertParagraph", "insertParagraph");
  else edit(target, "insertText", "insertText", sign);
}

function remove(target: Element, isBackwards: boolean, isWord: boolean): void {
  const selection = getSelection();
  // In the fields of a form, the page sees no selection.
  const isEmpty = target instanceof HTMLElement && target.isContentEditable && selection?.isCollapsed;
  if (isEmpty || isWord) {
    selection?.modify("extend", isBackwards ? "backward" : "forward", isWord ? "word" : "character");
  }
  const direction = isBackwards ? "Backward" : "Forward";
  edit(target, `delete${isWord ? "Word" : "Content"}${direction}`, isBackwards ? "delete" : "forwardDelete");
  if (isEmpty && !selection?.isCollapsed) {
    if (isBackwards) selection?.collapseToEnd();
    else selection?.collapseToStart();
  }
}

/** The editors take it with its markup, other fields as text. */
function paste(target: Element, pasted: { [type: string]: string }): void {
  const clipboardData = new DataTransfer();
  for (const [type, text] of Object.entries(pasted)) clipboardData.setData(type, text);
  const init = { clipboardData, bubbles: true, cancelable: true, composed: true };
  const isFree = target.dispatchEvent(new ClipboardEvent("paste", init));
  if (isFree && isText(target)) edit(target, "insertFromPaste", "insertText", pasted["text/plain"]);
}

const moves: { [key: string]: readonly [direction: string, granularity: string, byWord: string] } = {
  ArrowLeft: ["left", "character", "word"],
  ArrowRight: ["right", "character", "word"],
  ArrowUp: ["backward", "line", "paragraph"],
  ArrowDown: ["forward", "line", "paragraph"],
  Home: ["backward", "lineboundary", "documentboundary"],
  End: ["forward", "lineboundary", "documentboundary"],
};

/** What the browser does with a key in which nobody else was interested. False when a program can't do it. */
function carryOut(target: HTMLElement, { key: event, sign }: HeldKey): boolean {
  const { key, ctrlKey = false, altKey = false, shiftKey = false } = event;
  if (key === "Tab") {
    focusNext(target, shiftKey);
    return true;
  }
  // Those of the clipboard, and of the browser itself.
  if (ctrlKey && /^[cvxpasfo]$/i.test(key)) {
    if (key.toLowerCase() !== "a") return false;
    document.execCommand("selectAll");
    return true;
  }
  if (target.matches("select")) return key === "Enter" || key === "Escape" || ctrlKey || altKey;
  if (target.matches("button, a, summary, [type=checkbox], [type=radio], [type=button]")) {
    const isClick = key === " " || (key === "Enter" && !target.matches("[type=checkbox], [type=radio]"));
    if (isClick) target.click();
    return isClick || sign === undefined;
  }
  if (!isText(target)) return sign === undefined || sign === "\n";
  if (sign !== undefined) write(target, sign);
  else if (key === "Backspace" || key === "Delete") remove(target, key === "Backspace", ctrlKey);
  else if (moves[key] && !altKey) {
    const [direction, granularity, byWord] = moves[key];
    getSelection()?.modify(shiftKey ? "extend" : "move", direction, ctrlKey ? byWord : granularity);
  } else if (ctrlKey && /^[zy]$/i.test(key))
    document.execCommand(shiftKey || /y/i.test(key) ? "redo" : "undo");
  return true;
}

const focused = (): HTMLElement => (document.activeElement ?? document.body) as HTMLElement;

/**
 * As the keyboard would do it: each event goes to what has the focus by then. False when this key has no effect that a
 * program could have.
 */
export function pressKey(held: HeldKey): boolean {
  if (held.click) {
    held.click();
    return true;
  }
  if (held.pasted) {
    // Of the key itself the record editor would take notice, too: its menu pastes by such a one.
    paste(focused(), held.pasted);
    return true;
  }
  const event = { ...held.key, bubbles: true, cancelable: true, composed: true };
  const isFree =
    focused().dispatchEvent(new KeyboardEvent("keydown", event)) &&
    (held.sign === undefined || focused().dispatchEvent(new KeyboardEvent("keypress", event)));
  const isDone = !isFree || carryOut(focused(), held);
  focused().dispatchEvent(new KeyboardEvent("keyup", event));
  return isDone;
}

/**
 * The browser writes it by itself, into what has the focus. A tablet's keyboard on the screen names no key at all: only
 * the old number tells that a text comes.
 */
export const isComposed = ({ key, keyCode }: KeyboardEvent): boolean =>
  key === "Process" || (key === "Unidentified" && keyCode === 229);
/** Its letter comes with the next key. */
export const isAccent = (event: KeyboardEvent): boolean => event.key === "Dead" || isComposed(event);

/** Writes a sign, which comes with the `keypress` that follows: also an accent that was pressed before it stands there. */
export const isWriting = (event: KeyboardEvent): boolean =>
  event.key.length === 1 &&
  (event.getModifierState("AltGraph") || !(event.ctrlKey || event.altKey || event.metaKey));

/** The browser reads the clipboard, and tells of it by an event of its own. */
export const isPasting = ({ key, ctrlKey, altKey, shiftKey }: KeyboardEvent): boolean =>
  !altKey && (ctrlKey ? /^v$/i.test(key) : shiftKey && key === "Insert");

/** Says nothing alone. */
export const isSilent = (event: KeyboardEvent): boolean => isModifierKey(event) || isAccent(event);

const repeating = /^(Escape|Backspace|Delete|Arrow(Left|Right|Up|Down)|Home|End|Page(Up|Down)|Tab)$/;

/** Held down, a key goes on writing, deleting, moving and undoing. What it opens or begins, it opens once. */
export function repeats(event: KeyboardEvent): boolean {
  const { key, ctrlKey, target } = event;
  if (isWriting(event) || isSilent(event) || repeating.test(key)) return true;
  if (key === "Enter") return (target as Element).matches?.(".dekurz, textarea");
  return ctrlKey && /^[zyv]$/i.test(key);
}
