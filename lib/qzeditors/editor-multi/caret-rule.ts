/**
 * Where the caret may stand in a record, and what a selection may cover. Everything that moves them asks here: mouse,
 * keys, undo, the program. What is typed appears where the caret is seen, and a key deletes what is seen selected.
 */
import { escapeHtml } from "../../../shared/html-text.ts";
import {
  hasSelectedContent,
  pasteHtmlAtCaret,
  selectedRange,
  selectNode,
  setCaret,
  setCaretAtStart,
} from "../caret.ts";
import type { FieldPlace } from "../editor-interface.ts";
import { ADD_SECTION_CHAR, ADD_TEMPLATE_CHAR, FieldN } from "../fields/index.ts";
import { bringBack, valueBefore } from "../fields/value-before.ts";
import type { EditorMultiCtl } from "./editor-multi.ts";
import { findPlace, type MarkupPlace, placeIn } from "./markup-place.ts";
import {
  fieldAt,
  fieldsOf,
  findSectionById,
  firstFocusTarget,
  idOf,
  isDisplayed,
  isField,
  lastFocusTarget,
  sectionAt,
  sectionsOf,
} from "./record-dom.ts";

/**
 * What a key may do to the value that has the caret, by whoever has led there when the doctor has not chosen it just now.
 * What isn't allowed is written in a line of its own, as a sentence mostly is.
 * - words: they replace words, as the finding of a template. A number or a diagnosis isn't answered by a sentence
 * - digits: they replace a number, and every typed value that begins with one, as a date or a dosage
 * - blank: it may precede these digits
 * - switch: Space switches
 * - delete: Backspace, Delete and Cut empty the value
 * - options: the keys that offer something do so for this field
 */
const ALLOWED = {
  /** The doctor himself, before a search. */
  earlier: ["digits", "switch", "delete", "options"],
  /** The program, behind a choice. */
  led: ["words", "digits", "blank", "delete", "options"],
  /** The program, beside what was removed. */
  removed: ["digits", "options"],
  /** A visit that opens, or sections that were pasted. */
  nobody: ["options"],
  /** A click below the record. */
  below: [],
} satisfies { [choice: string]: Deed[] };

type Deed = "words" | "digits" | "blank" | "switch" | "delete" | "options";

type Unsure = keyof typeof ALLOWED;

/** By whom a place was chosen: "chosen" is by the doctor, and just now. */
export type Choice = Unsure | "chosen";

const allows = (choice: Unsure, deed: Deed): boolean => (ALLOWED[choice] as Deed[]).includes(deed);

interface PlaceInSection {
  section: string;
  within: MarkupPlace;
}

/** What is selected, for when the sections have moved or been written anew. */
export interface SelectionPlace {
  start: PlaceInSection;
  end: PlaceInSection;
  choice: Choice;
}

interface SeenLetters {
  text: Text;
  from: number;
  to: number;
}

/** They keep captions apart from values, and a browser selects them. */
const SIGNS_UNSEEN = /[\u200b\u2060]/g;

/** With Shift, they extend a selection. */
export const MOVES_CARET = /^(?:Arrow|Home|End|Page)/;

/** Signs between the parts of a value, and how many parts it has at most: a day's doses, hours and minutes. */
const PARTED: { [sign: string]: { most: number; earlier: RegExp; later: RegExp } } = {
  "-": { most: 4, earlier: /(?:\d+[-/,.])*$/, later: /^(?:[-/,.]\d+)*/ },
  ":": { most: 2, earlier: /(?:\d+:)*$/, later: /^(?::\d+)*/ },
};

const isFreeText = (field: Element) => field.classList.contains("FieldHtml");

/** Whole sections are selected from their very beginning, where no mouse and no key begins. */
function isOfSections({ startContainer, startOffset }: Range): boolean {
  let first: Node | undefined = sectionAt(startContainer);
  while (first?.firstChild) first = first.firstChild;
  return startOffset === 0 && first === startContainer && !fieldAt(first);
}

/** What somebody sees of a text within the range: neither captions nor hidden values. */
function lettersOf(text: Text, range: Range): SeenLetters | undefined {
  const from = text === range.startContainer ? range.startOffset : 0;
  const to = text === range.endContainer ? range.endOffset : text.length;
  if (!text.data.slice(from, to).replace(SIGNS_UNSEEN, "") || !fieldAt(text)) return undefined;
  const part = document.createRange();
  part.setStart(text, from);
  part.setEnd(text, to);
  const isSeen = [...part.getClientRects()].some(({ width, height }) => width > 0 && height > 0);
  return isSeen ? { text, from, to } : undefined;
}

/** The first letters of the range that are seen, or with -1 the last ones. */
function outerLetters(range: Range, step: 1 | -1): SeenLetters | undefined {
  const { commonAncestorContainer: common } = range;
  const walker = document.createTreeWalker(common, NodeFilter.SHOW_TEXT);
  const texts: Text[] = common instanceof Text ? [common] : [];
  while (walker.nextNode()) texts.push(walker.currentNode as Text);
  if (step < 0) texts.reverse();
  for (const text of texts) {
    const letters = range.intersectsNode(text) ? lettersOf(text, range) : undefined;
    if (letters) return letters;
  }
  return undefined;
}

function textBefore(field: HTMLElement, { startContainer, startOffset }: Range): string {
  const range = document.createRange();
  range.setStart(field, 0);
  range.setEnd(startContainer, startOffset);
  return range.toString();
}

/** Before the line break that closes a free text. */
function setCaretBehind(field: HTMLElement): void {
  setCaret(field, field.childNodes.length - (field.lastChild?.nodeName === "BR" ? 1 : 0));
}

export class CaretRule {
  readonly #editor: EditorMultiCtl;
  /** The selection that was made where nobody has chosen the place; any other one is the doctor's. */
  #offered: { range: Range; field: HTMLElement; text: string | null; choice: Unsure } | undefined;
  /** Words have just been written over what the program has led to. */
  #overwritten: HTMLElement | undefined;
  /** What stood before and behind the part of a value that a double click has selected last. */
  #besidePart: { place: FieldPlace; before: string; behind: string } | undefined;

  constructor(editor: EditorMultiCtl) {
    this.#editor = editor;
  }

  /**
   * A value of one line is selected when it is entered: a digit typed before the "80" of a blood pressure would make
   * another one of it, and nobody would notice.
   */
  isOneValue(node: Node | null | undefined): node is HTMLElement {
    return isField(node) && !isFreeText(node) && node.textContent !== "";
  }

  #isNumber(field: Element): boolean {
    return this.#editor.kinds.fieldOf(field) instanceof FieldN;
  }

  /** Whether a text that nobody has meant for the field would harm it, or be lost there. */
  #hasOwnUse(field: HTMLElement, choice: Unsure): boolean {
    if (this.isOneValue(field) || !this.#editor.input.takesText(field)) return true;
    // A sentence in the empty pressure of a child would be one of 0.
    return !isFreeText(field) && (!allows(choice, "digits") || this.#isNumber(field));
  }

  isEntered(field: HTMLElement): boolean {
    return this.isOneValue(field) && selectedRange()?.toString() === field.textContent;
  }

  enter(node: Node, choice: Choice = "chosen"): void {
    if (this.isOneValue(node)) selectNode(node, true);
    else setCaretAtStart(node);
    this.#offer(choice);
  }

  #offer(choice: Choice): void {
    const range = selectedRange()?.cloneRange();
    const field = range && fieldAt(range.startContainer);
    const isOffered = choice !== "chosen" && field && this.#hasOwnUse(field, choice);
    this.#offered = isOffered ? { range, field, text: field.textContent, choice } : undefined;
  }

  /** Whether the selection is still the one that was offered. */
  #isOffered(): boolean {
    const { range, field, text } = this.#offered ?? {};
    const now = selectedRange();
    if (!range || !now || !this.#editor.contains(field) || field?.textContent !== text) return false;
    return (
      this.#editor.contains(now.startContainer) &&
      !range.compareBoundaryPoints(Range.START_TO_START, now) &&
      !range.compareBoundaryPoints(Range.END_TO_END, now)
    );
  }

  /** As a double click does whose second press missed the number, since the first one has moved the lines. */
  selectNumber(field: HTMLElement | undefined): void {
    if (this.isOneValue(field) && this.#isNumber(field)) this.enter(field);
  }

  /**
   * After a double click, of which the browser takes the place between two signs: from the right half of a digit on, it
   * selects nothing or the dash that follows, and from that of a dash on, the next digit. `left` is where the mouse was.
   */
  selectAt(field: HTMLElement | undefined, left: number): void {
    const selection = getSelection();
    const range = selectedRange();
    if (!selection || !range || !this.isOneValue(field) || !this.#takesDigits(field)) return;
    const hasWord = () => /[\p{L}\p{N}]/u.test(selection.toString());
    const isBehind = left < range.getBoundingClientRect().left;
    if (!hasWord() || isBehind) {
      const isOfWord = isBehind && !hasWord();
      selection.collapseToStart();
      if (isOfWord) selection.modify("extend", "backward", "word");
      if (this.#isNumber(field) || !hasWord()) this.enter(field);
    }
    const before = textBefore(field, selectedRange()!);
    const behind = field.textContent!.slice(before.length + selection.toString().length);
    this.#besidePart = { place: this.#editor.placeOf(field), before, behind };
  }

  /**
   * Before a sign is typed: who has selected one part of "1-0-0" or "8:30" by a double click, and writes "2-0-2" or
   * "9:15", means all of it. Behind the last part the sign adds another one, as long as there can be so many.
   */
  writeAllParts(field: HTMLElement, sign: string): void {
    const parted = PARTED[sign];
    const { place, before = "", behind = "" } = this.#besidePart ?? {};
    const text = field.textContent ?? "";
    const range = selectedRange();
    if (!parted || place?.find() !== field || !range?.collapsed || !text.startsWith(before)) return;
    const typed = textBefore(field, range).slice(before.length);
    if (!/^\d[\d/,.:-]*$/.test(typed) || before + typed + behind !== text) return;
    const [earlier] = parted.earlier.exec(before)!;
    const [later] = parted.later.exec(behind)!;
    if (!later && `${earlier}${typed}${sign}`.split(sign).length <= parted.most) return;
    const start = before.slice(0, before.length - earlier.length) + typed;
    field.replaceChildren(start + behind.slice(later.length));
    setCaret(field.firstChild!, start.length);
    this.#besidePart = undefined;
  }

  /**
   * As after a search: to where the doctor was in a text. A number is selected again, as is what he has only entered, and
   * the part of a dosage or date that he had selected to write over it.
   */
  comeBack(
    field: HTMLElement,
    place: [Node, number] | undefined,
    choice: Choice,
    until?: [Node, number],
  ): void {
    const now = choice === "chosen" ? "earlier" : choice;
    const isEntered =
      !allows(now, "digits") ||
      this.#isNumber(field) ||
      (place?.[1] === 0 && !until && this.isOneValue(field));
    if (!place || isEntered) this.enter(field, now);
    else getSelection()?.setBaseAndExtent(...place, ...(until ?? place));
  }

  /** Whether a key has left neither a caret in a field nor anything that is seen selected. */
  get isLost(): boolean {
    const range = selectedRange();
    if (!range || fieldAt(getSelection()?.anchorNode)) return false;
    return range.collapsed || (!isOfSections(range) && !outerLetters(range, 1));
  }

  /** A selection by keys that began at the end of this value: the browser lets it begin beside the field. */
  beginIn(field: HTMLElement): boolean {
    const selection = getSelection();
    const { anchorNode, anchorOffset, focusNode, focusOffset } = selection ?? {};
    const range = selectedRange();
    const isBeside = range && !range.collapsed && !fieldAt(anchorNode) && !isOfSections(range);
    if (!isBeside || !this.#editor.contains(field)) return false;
    const value = document.createRange();
    value.selectNodeContents(field);
    const isBehind = value.comparePoint(anchorNode!, anchorOffset!) > 0;
    selection!.setBaseAndExtent(field, isBehind ? field.childNodes.length : 0, focusNode!, focusOffset!);
    return true;
  }

  /** The selection covers what is seen of it, and stays in the field whose letters alone it holds. */
  settle(): void {
    // Who has been elsewhere meanwhile has come back by himself.
    if (!this.#isOffered()) this.#offered = undefined;
    const selection = getSelection();
    const range = selectedRange();
    if (!selection || !range || range.collapsed) return;
    const field = fieldAt(range.startContainer);
    const isInField = field && field === fieldAt(range.endContainer);
    const { elEdit } = this.#editor;
    // A record that is only shown has no caret.
    if (isInField || !elEdit?.contains(range.commonAncestorContainer) || isOfSections(range)) return;
    const first = outerLetters(range, 1);
    const last = outerLetters(range, -1);
    if (!first || !last) {
      if (fieldAt(selection.anchorNode)) selection.collapse(selection.anchorNode, selection.anchorOffset);
      else if (fieldAt(selection.focusNode)) selection.collapse(selection.focusNode, selection.focusOffset);
      else this.#enterNear(this.#editor.context.element ?? range.startContainer);
      return;
    }
    const isBackwards =
      selection.anchorNode === range.endContainer && selection.anchorOffset === range.endOffset;
    if (isBackwards) selection.setBaseAndExtent(last.text, last.to, first.text, first.from);
    else selection.setBaseAndExtent(first.text, first.from, last.text, last.to);
  }

  #enterNear(node: Node): void {
    const section = sectionAt(node);
    const field = fieldAt(node) ?? (section && firstFocusTarget(section));
    if (field) this.enter(field);
  }

  /**
   * Behind a choice, or with a new section, the program may lead into a number that is right as it is: words are the
   * next sentence then.
   */
  expectWords(): void {
    const field = fieldAt(selectedRange()?.startContainer);
    if (field && this.#isNumber(field)) this.#offer("led");
  }

  // The mouse

  /** After a click or a drag; `pressed` is the element under its first press. */
  click(pressed: Element, top: number, isDrag: boolean): void {
    this.#offered = undefined;
    this.settle();
    const selection = getSelection();
    // A name may still be selected beside the record.
    const isSelected = hasSelectedContent() && this.#editor.contains(selection?.anchorNode);
    if (isDrag && isSelected) return;
    const field = fieldAt(pressed);
    if (field) {
      if (!field.contains(selection?.anchorNode ?? null)) setCaretBehind(field);
      return;
    }
    // A double click in the white selects the nearest word, at which nobody has pointed.
    if (hasSelectedContent()) selection?.collapseToEnd();
    this.#clickBeside(pressed, top);
  }

  /**
   * Captions lead into their field, the white beside a text into its line, that beside values to the first of them. So
   * does a section's name, but whoever clicks that may only mean the section.
   */
  #clickBeside(clicked: Element, top: number): void {
    const { elEdit, moves, context } = this.#editor;
    const isBeside = (one: HTMLElement) => isDisplayed(one) && one.getBoundingClientRect().bottom > top;
    const section = sectionAt(clicked) ?? sectionsOf(elEdit).find(isBeside);
    const at = fieldAt(getSelection()?.anchorNode);
    const caption = clicked.closest("label");
    const isBehind = (field: HTMLElement) =>
      Boolean(caption && caption.compareDocumentPosition(field) & Node.DOCUMENT_POSITION_FOLLOWING);
    const target =
      section &&
      (fieldsOf(section).find((one) => isDisplayed(one) && isBehind(one)) ?? firstFocusTarget(section));
    if (!target) this.#clickBelow();
    else if (caption?.classList.contains("section-label")) moves.editable(target, "earlier", false);
    else if (caption) moves.editable(target);
    else if (at && isFreeText(at) && section.contains(at)) context.update();
    else if (target.textContent) moves.editable(target, "nobody");
    else moves.editable(target, "earlier", false);
  }

  #clickBelow(): void {
    const { elEdit, moves, context } = this.#editor;
    const last = sectionsOf(elEdit).findLast(isDisplayed);
    const target = last && lastFocusTarget(last);
    if (!target) return;
    if (isFreeText(target)) {
      setCaretBehind(target);
      context.update();
    } else moves.editable(target, "below");
  }

  /** Whether the point lies on selected text: a menu that opens there is meant for all of it. */
  isSelectedAt(x: number, y: number): boolean {
    const boxes = hasSelectedContent() ? selectedRange()!.getClientRects() : [];
    return [...boxes].some(
      ({ left, right, top, bottom }) => left <= x && x <= right && top <= y && y <= bottom,
    );
  }

  // What is typed

  /** By whom the field that has the caret was chosen. */
  get choice(): Choice {
    return (this.#isOffered() && this.#offered?.choice) || "chosen";
  }

  /** Whether a key may do this to the value that has the caret. Forms without free lines have no other place for a text. */
  allows(deed: Deed): boolean {
    const { choice } = this;
    return choice === "chosen" || this.#editor.options.disableInsertSection || allows(choice, deed);
  }

  /** A number, or a value that was typed and begins with one. */
  #takesDigits(field: HTMLElement): boolean {
    const isTyped = this.#editor.input.takesText(field) && /^\s*\d/.test(field.textContent ?? "");
    return isTyped || this.#isNumber(field);
  }

  #isMeant(text: string, field: HTMLElement): boolean {
    const takesText = this.#editor.input.takesText(field);
    if (text === " " && !takesText) return this.allows("switch");
    if (!this.#takesDigits(field))
      return text !== "" && takesText && field.classList.contains("Field") && this.allows("words");
    const deed = text === " " ? "blank" : /^[\d=]/.test(text) && "digits";
    return Boolean(deed) && this.allows(deed as Deed);
  }

  /** "vd." behind a template begins a diagnosis, though its first letter has replaced what the template says. */
  #giveWayToShortcut(sign: string): boolean {
    const field = this.#overwritten;
    const before = field && fieldAt(selectedRange()?.startContainer) === field && valueBefore(field);
    const shortcut = field?.textContent?.trim() ?? "";
    const isShortcut =
      (ADD_SECTION_CHAR.includes(sign) && this.#editor.hasSectionShortcut(shortcut)) ||
      (ADD_TEMPLATE_CHAR.includes(sign) && /^\S+$/.test(shortcut));
    if (!before || !isShortcut) return false;
    this.#overwritten = undefined;
    this.#editor.asOneStep(() => {
      bringBack(field, before);
      const line = this.#editor.insertEmptySectionAtEnd();
      pasteHtmlAtCaret(escapeHtml(shortcut));
      if (line) this.#editor.triggerInput(firstFocusTarget(line));
    });
    return true;
  }

  /** Before a text comes, which nobody may have meant for the value that stands there. True for a new line. */
  makeRoom(text = ""): boolean {
    if (this.#giveWayToShortcut(text)) return true;
    const field = this.#isOffered() && this.#offered?.field;
    if (!field || this.#editor.options.disableInsertSection) return false;
    const isMeant = this.#isMeant(text, field);
    this.#overwritten = isMeant && !this.#takesDigits(field) ? field : undefined;
    if (!isMeant) this.#editor.insertEmptySectionAtEnd();
    // Behind a blank, a sentence may follow as well as digits.
    else if (text !== " ") this.#offered = undefined;
    return !isMeant;
  }

  // The same place, though sections have moved or their markup was written anew

  remember(): SelectionPlace | undefined {
    const range = selectedRange();
    const placeOf = (node: Node, offset: number): PlaceInSection | undefined => {
      const section = sectionAt(node);
      const within = section && this.#editor.contains(section) ? placeIn(section, node, offset) : undefined;
      return section && within && { section: idOf(section), within };
    };
    const start = range && placeOf(range.startContainer, range.startOffset);
    const end = range && placeOf(range.endContainer, range.endOffset);
    return start && end && { start, end, choice: this.choice };
  }

  /** False when the place is gone. */
  restore(place: SelectionPlace | undefined): boolean {
    const find = ({ section: id, within }: PlaceInSection) => {
      const section = findSectionById(this.#editor.elEdit, id);
      return section && findPlace(section, within);
    };
    const start = place && find(place.start);
    const end = place && find(place.end);
    if (!start || !end) return false;
    getSelection()?.setBaseAndExtent(...start, ...end);
    this.settle();
    this.#offer(place!.choice);
    return true;
  }
}
