/**
 * The one gate for all that changes text: keys, spelling corrections, input methods, the browser's own menus.
 * Text goes into fields only, into one at a time, and only where the field takes it.
 */
import { isComposingKey, matchesKey } from "../../../shared/keys.ts";
import { hasSelectedContent, selectedRange, setCaret } from "../caret.ts";
import { type Field, FieldSearch, FieldSwitch } from "../fields/index.ts";
import { hideMessage, showMessage } from "../message.ts";
import { MOVES_CARET } from "./caret-rule.ts";
import type { EditorMultiCtl } from "./editor-multi.ts";
import { fieldAt, fieldsOf, isField, sectionAt } from "./record-dom.ts";

const FORMATS = new Set(["formatBold", "formatItalic", "formatUnderline"]);

/** Their keys offer what can be inserted. In fields with a list of their own, the first one is that list's. */
const PICKERS = ["sectionDropdown", "templateDropdown", "snippetDropdown"];

/** Nobody reads why a letter was refused, and decides what to do, in less time. */
const GLANCE = 600;

const MODIFIERS = new Set(["Shift", "Control", "Alt", "AltGraph", "Meta", "CapsLock"]);

/** A letter, or an accent that waits for its letter. */
function isSign(event: KeyboardEvent): boolean {
  const isPlain = !event.ctrlKey && !event.altKey && !event.metaKey;
  const isWritten = [...event.key].length === 1 || event.key === "Dead" || event.key === "Process";
  return isWritten && (isPlain || event.getModifierState("AltGraph"));
}

/** How the value is changed in a place that takes no letters. */
function reasonOf(element: HTMLElement, field: Field | undefined, isListOpen: boolean): string {
  if (field && element.classList.contains("readonly")) return field._whyReadonly;
  if (element.classList.contains("locked")) return "Zamknuté, odomkne Alt+L";
  if (field instanceof FieldSearch) return "F2 hľadá";
  if (field instanceof FieldSwitch) return "Prepína medzerník";
  if (!field?._openCustomEditor) return "Sem sa nepíše";
  return isListOpen ? "Vyberte šípkami" : "F2 ukáže možnosti";
}

/** Left to the browser, an element may go with all that it holds, and a field would be missing in the record. */
function isWholeText(
  element: HTMLElement,
  { startContainer, startOffset, endContainer, endOffset }: AbstractRange,
) {
  const range = document.createRange();
  range.setStart(startContainer, startOffset);
  range.setEnd(endContainer, endOffset);
  const breaks = element.querySelectorAll("br").length - range.cloneContents().querySelectorAll("br").length;
  return !range.collapsed && range.toString() === element.textContent && breaks <= 1;
}

export class InputGuard {
  readonly #editor: EditorMultiCtl;
  #restore: (() => void) | undefined;
  #isComposingNew = false;
  /** What has the bubble that says why a letter was refused. */
  #explained: HTMLElement | undefined;
  #refusedAt = Number.NEGATIVE_INFINITY;

  constructor(editor: EditorMultiCtl) {
    this.#editor = editor;
  }

  /** Whether the doctor may change the text of the field by hand. Cut and paste ask here too. */
  takesText(element: Element): boolean {
    if (element.classList.contains("readonly") || element.classList.contains("locked")) return false;
    return this.#editor.kinds.fieldOf(element)?._allowUserOverride !== false;
  }

  /** Before the browser or the editor carries out a key. A selection that is still being made stays as it is. */
  beforeKey(event: KeyboardEvent): void {
    if (isComposingKey(event) || MODIFIERS.has(event.key)) return;
    this.endExplaining();
    if (!isSign(event) && event.key !== "Backspace") this.#refusedAt = Number.NEGATIVE_INFINITY;
    if (event.shiftKey && MOVES_CARET.test(event.key)) return;
    const { caret, context } = this.#editor;
    caret.settle();
    context.update();
    const kbd = this.#editor.getKbd();
    if (isSign(event)) {
      caret.makeRoom(event.key);
      // From an icon on, nothing is editable: the browser doesn't even ask whether the letter fits.
      if (!fieldAt(selectedRange()?.startContainer)) this.#explain(selectedRange());
    } else if (
      PICKERS.some((name) => kbd[name] && matchesKey(event, kbd[name])) &&
      !caret.allows("options")
    ) {
      // Whoever has clicked below the record looks for something new there, and not for another value of its last field.
      this.#editor.insertEmptySectionAtEnd();
    }
  }

  /** Until the next key or click, wherever the mouse rests. */
  get isExplaining(): boolean {
    return this.#explained !== undefined;
  }

  endExplaining(): void {
    if (this.#explained) hideMessage(this.#explained);
    this.#explained = undefined;
  }

  /**
   * Who writes where no letters are taken notices it late: the space behind a word would switch "áno" to "nie", and a
   * letter that is corrected would take a diagnosis with it.
   */
  isWithinRefused({ key, timeStamp }: KeyboardEvent): boolean {
    const refusedAt = this.#refusedAt;
    const range = selectedRange();
    if (timeStamp - refusedAt > GLANCE || this.#fieldAt(range)) return false;
    this.#explain(range);
    // Only letters make a sentence: whoever presses the space key again and again means to switch.
    if (key === " ") this.#refusedAt = refusedAt;
    return true;
  }

  /** A letter that vanished without a word would be typed again and again. */
  #explain(range: AbstractRange | undefined): void {
    this.#refusedAt = performance.now();
    const element = fieldAt(range?.startContainer);
    const isOneField = element && element === fieldAt(range?.endContainer);
    this.#explained = element ?? sectionAt(range?.startContainer);
    if (!this.#explained) return;
    const several = "Označených je viac údajov, písať sa dá do jedného";
    const reason = isOneField
      ? reasonOf(element, this.#editor.kinds.fieldOf(element), Boolean(this.#editor._dropdownOpened))
      : several;
    showMessage(this.#explained, "info", reason);
  }

  /** A key that deletes leaves what nobody has chosen, as one that writes does. */
  keepsUnchosen(): boolean {
    if (this.#editor.caret.allows("delete")) return false;
    const field = fieldAt(selectedRange()?.startContainer);
    this.#explained = field;
    if (field?.textContent) showMessage(field, "info", "Najprv kliknite na údaj");
    return true;
  }

  #rangeOf(event: InputEvent): AbstractRange | undefined {
    const [target] = event.getTargetRanges();
    const selection = document.getSelection();
    return target ?? (selection?.rangeCount ? selection.getRangeAt(0) : undefined);
  }

  beforeInput(event: InputEvent): void {
    const type = event.inputType;
    this.#editor.undo.flush();
    if (type === "historyUndo" || type === "historyRedo") {
      event.preventDefault();
      if (type === "historyUndo") this.#editor.undo.undo();
      else this.#editor.undo.redo();
      return;
    }
    // Dictated words and picked signs come without a key.
    const isComposed = type === "insertCompositionText" && this.#isComposingNew;
    const isNew = type === "insertText" || isComposed;
    const isElsewhere = isNew && this.#editor.caret.makeRoom(event.data ?? "");
    if (isComposed) this.#beginComposition();
    const range = isElsewhere ? selectedRange() : this.#rangeOf(event);
    const element = this.#fieldAt(range);
    if (!range || !element || !this.#isFitting(type, element)) {
      event.preventDefault();
      if (type === "insertText") this.#explain(range);
      return;
    }
    // A blank alone takes no value away: digits may follow, or behind a choice a sentence. Delete empties a field.
    const isAll = !element.textContent || isWholeText(element, range);
    if (/^\s+$/.test(event.data ?? "") && isAll && !element.classList.contains("FieldHtml")) {
      event.preventDefault();
      return;
    }
    const isLineBreak = type === "insertParagraph" || type === "insertLineBreak";
    const kind = type.startsWith("delete") ? "delete" : "insert";
    // What is being composed is selected with each of its letters.
    const isReplacing = hasSelectedContent() && type !== "insertCompositionText";
    const beginsStep = isLineBreak || isReplacing || /\s/.test(event.data ?? "");
    this.#editor.undo.beforeTyping(element, kind, beginsStep);
    const field = this.#editor.kinds.fieldOf(element);
    if (field) field.node = element;
    if (event.data) this.#editor.caret.writeAllParts(element, event.data);
    if (isLineBreak) {
      event.preventDefault();
      field?.insertLineBreak();
    } else if (kind === "delete") {
      if (range.collapsed) event.preventDefault();
      if (!isWholeText(element, range)) return;
      event.preventDefault();
      this.empty(element);
    } else if (event.data && field?.handleTyping(event.data)) {
      // A shortcut at the end of a text has inserted a section in place of the sign that ends it.
      event.preventDefault();
    } else if (event.data && !event.isComposing && (isElsewhere || isWholeText(element, range))) {
      event.preventDefault();
      this.#replaceText(element, event.data);
    } else if (isComposed && isWholeText(element, range)) this.#fill(element, "");
  }

  /** The one field that holds the range, if it takes text. */
  #fieldAt(range: AbstractRange | undefined): HTMLElement | undefined {
    const element = fieldAt(range?.startContainer);
    const isOneField = element && element === fieldAt(range?.endContainer);
    return isOneField && this.#editor.elEdit.contains(element) && this.takesText(element)
      ? element
      : undefined;
  }

  #isFitting(type: string, element: HTMLElement): boolean {
    const isText = element.classList.contains("FieldHtml");
    if (type.startsWith("format")) return isText && FORMATS.has(type);
    if (type === "insertParagraph" || type === "insertLineBreak") return isText;
    return (
      !["insertFromDrop", "deleteByDrag", "insertFromPaste"].includes(type) && !/List|Rule|Link/.test(type)
    );
  }

  /** Counts as typing. The element stays, with the caret behind the text. */
  #replaceText(element: HTMLElement, text: string): void {
    this.#fill(element, text);
    this.#editor.triggerInput(element);
  }

  #fill(element: HTMLElement, text: string): void {
    const isText = element.classList.contains("FieldHtml");
    const [first = "", ...lines] = isText ? text.split("\n") : [text];
    element.replaceChildren(first);
    for (const line of lines) element.append(document.createElement("br"), line);
    const end = text ? element.childNodes.length : 0;
    if (isText) element.append(document.createElement("br"));
    setCaret(element, end);
  }

  /**
   * Of a text with several lines, as it is dictated, the browser makes a field for each of them. The record keeps one of
   * each name: the last line would be all that is stored.
   */
  joinLines(): void {
    const range = selectedRange();
    const section = sectionAt(range?.startContainer);
    if (!range || !section) return;
    let { startContainer, startOffset } = range;
    let joined: HTMLElement | undefined;
    for (const line of fieldsOf(section)) {
      const field = line.previousElementSibling;
      if (!isField(field) || field.dataset["name"] !== line.dataset["name"]) continue;
      joined = field;
      if (field.classList.contains("FieldHtml")) {
        if (field.lastChild?.nodeName !== "BR") field.append(document.createElement("br"));
        if (startContainer === line) {
          startContainer = field;
          startOffset += field.childNodes.length;
        }
        field.append(...line.childNodes);
      } else {
        field.replaceChildren(`${field.textContent} ${line.textContent}`.trim());
        [startContainer, startOffset] = [field, 1];
      }
      line.remove();
    }
    if (!joined) return;
    setCaret(startContainer, startOffset);
    this.#editor.triggerInput(joined);
  }

  empty(element: HTMLElement): void {
    this.#replaceText(element, "");
  }

  // Accents that wait for their letter, and other input methods: their text can't be refused, only taken back.

  get isRefusing(): boolean {
    return this.#restore !== undefined;
  }

  /** What it will write is known with its first text, before that stands there. */
  compositionStart(): void {
    this.#isComposingNew = true;
  }

  #beginComposition(): void {
    this.#isComposingNew = false;
    const element = this.#fieldAt(selectedRange());
    if (element) {
      this.#editor.undo.beforeTyping(element, "insert", hasSelectedContent());
      return;
    }
    // A sentence may be composed in several parts, and the first one stands there until the last is over.
    this.#restore ??= this.#editor.undo.remember();
    // Whole sections would be gone until then.
    if (hasSelectedContent()) getSelection()?.collapseToStart();
  }

  /** The record is another one: what stood there must not come back. */
  forget(): void {
    this.#restore = undefined;
    this.#refusedAt = Number.NEGATIVE_INFINITY;
  }

  /** Not before the composition is over: the browser may still write then. */
  takeBack(): void {
    if (!this.#restore) return;
    this.#restore();
    this.#restore = undefined;
    this.#explain(selectedRange());
  }
}
