/** Where the doctor is working: the element under the caret, its section and its field. */
import { hasSelectedContent } from "../caret.ts";
import type { Field } from "../fields/index.ts";
import type { EditorMultiCtl } from "./editor-multi.ts";
import { isField, sectionAt } from "./record-dom.ts";
import { ShownFields } from "./shown-fields.ts";

/** More sections than a screen shows to either side of the caret, with what the browser draws ahead. */
const NEAR = 60;

export class EditingContext {
  readonly #editor: EditorMultiCtl;
  readonly shownFields = new ShownFields();
  section: HTMLElement | undefined;
  element: HTMLElement | undefined;
  #field: Field | undefined;
  #textOnEntry: string | undefined = "";
  #isForMenu = false;

  constructor(editor: EditorMultiCtl) {
    this.#editor = editor;
  }

  /** The element that holds the caret now; anything inside a field stands for the field. */
  read(): HTMLElement | undefined {
    const { elEdit } = this.#editor;
    const anchor = document.getSelection()?.anchorNode;
    if (!anchor || !elEdit?.contains(anchor)) return undefined;
    const element = (anchor instanceof Element ? anchor : anchor.parentElement) as HTMLElement;
    const field = element.closest<HTMLElement>("div[data-name]");
    return field && elEdit.contains(field) ? field : element;
  }

  /** The host switches editing off, as for a closed record; clicks must not open anything there. */
  #isEnabled(): boolean {
    return this.#editor.elEdit.getAttribute("contenteditable") !== "false";
  }

  /** The current field, bound to its element. */
  get field(): Field | undefined {
    if (this.#field && isField(this.element)) this.#field.node = this.element;
    return this.#field;
  }

  /** Whether the text of the current section differs from what it was when the caret came into it. */
  sectionChanged(section = this.section): boolean {
    return (
      section !== undefined &&
      this.#editor.elEdit.contains(section) &&
      section === this.section &&
      section.textContent !== this.#textOnEntry
    );
  }

  /** After a change was reported: it counts from here on. */
  noteText(): void {
    this.#textOnEntry = this.section?.textContent ?? "";
  }

  /** The section counts as changed when it is left. */
  markChanged(): void {
    this.#textOnEntry = undefined;
  }

  update(event?: Event, fromOutside = false): void {
    const element = this.#isEnabled() ? this.read() : undefined;
    if (!element) return;
    if (event instanceof KeyboardEvent) {
      if (isField(this.element) && this.#editor.caret.beginIn(this.element)) return;
      if (this.#editor.caret.isLost) {
        this.#leaveForField(element, event.key);
        return;
      }
    }
    if (element === this.element) return;
    this.#enter(element, fromOutside);
    // The browser's own way of the caret, as from a text downwards, may lead into a number.
    const { caret, elEdit } = this.#editor;
    // The key may have opened a gallery, which has the focus by now.
    const isHere = elEdit.contains(document.activeElement);
    const isByKey = event instanceof KeyboardEvent && isHere && !fromOutside && !hasSelectedContent();
    if (isByKey && this.element === element && caret.isOneValue(element)) caret.enter(element);
  }

  /** The caret came to rest on a label, an icon or the section itself. */
  #leaveForField(element: HTMLElement, key: string): void {
    const { moves } = this.#editor;
    const left = this.element;
    const wasText = isField(left) && left.classList.contains("FieldHtml");
    this.clean();
    if (wasText && key === "ArrowUp") moves.previousEditable(left);
    else if (wasText && key === "ArrowDown") moves.nextEditable(left);
    else moves.nextEditable(element);
  }

  #enter(element: HTMLElement, fromOutside: boolean): void {
    const editor = this.#editor;
    const { kinds } = editor;
    const leftField = this.field;
    const leftElement = this.element;
    const leftSection = this.section;
    this.element = element;
    const section = sectionAt(element);
    this.shownFields.of(section);
    editor.pickers.closeTextPickers();

    const hasChanged = section !== leftSection && this.sectionChanged();
    this.section = section;
    if (section !== leftSection) {
      this.noteText();
      editor.evaluation.evaluateGroups();
      if (leftSection) this.updateMinorFields(leftSection);
    }

    if (leftField) {
      if (isField(leftElement)) leftField.node = leftElement;
      leftField.closeEditor(editor.contains(leftElement));
    }
    // Closing takes over what was typed, and that may have put the caret somewhere else.
    if (this.element !== element) return;
    this.#clearMarks();
    const kind = kinds.of(this.section);
    if (kind) kind.node = this.section;
    this.#field = isField(element) ? kinds.fieldOf(element) : undefined;
    if (isField(element)) {
      element.classList.add("_focus");
      this.section?.classList.add("_focus");
      if (this.section) this.#markNear(this.section);
    }
    // Once all has its place: the browser reckons with the record only once.
    editor.moves.scrollIntoView(element);
    if (isField(element)) {
      if (fromOutside || this.#isForMenu) this.#field?.openEditor(element, false);
      else this.#field?.openEditor(element);
    }
    if (hasChanged && leftSection) editor.host.fire("section-changed", editor.host.describe(leftSection));
    editor.host.fire("context-changed", element);
  }

  #clearMarks(): void {
    for (const marked of this.#editor.elEdit.querySelectorAll("._focus")) marked.classList.remove("_focus");
  }

  /**
   * The sections around the caret are always laid out. They stay the same until it comes to their edge: each change
   * would have the page draw them anew.
   */
  #markNear(section: HTMLElement): void {
    const around = [section.previousElementSibling, section, section.nextElementSibling];
    if (around.every((one) => !one || one.classList.contains("_near"))) return;
    const all = [...this.#editor.elEdit.children];
    const place = all.indexOf(section);
    for (const [at, one] of all.entries()) {
      const isNear = Math.abs(at - place) <= NEAR;
      if (isNear !== one.classList.contains("_near")) one.classList.toggle("_near", isNear);
    }
  }

  /** Forgets where the doctor was, and takes over what he typed last. */
  clean(): void {
    const field = this.field;
    if (this.section) this.updateMinorFields(this.section);
    this.section = undefined;
    this.element = undefined;
    this.#field = undefined;
    this.#clearMarks();
    field?.closeEditor(this.#editor.contains(field.node as Node | undefined));
  }

  /** Forgets it as well, but leaves the text as it is: the record is about to be another one, or an earlier state. */
  drop(): void {
    const field = this.field;
    this.section = undefined;
    this.element = undefined;
    this.#field = undefined;
    field?.closeEditor(false);
  }

  /** Minor fields are passed over again, or, with false, reachable until the section is left. */
  updateMinorFields(section = this.section, passedOver = true): void {
    const [from, to] = passedOver ? ["_minor", "minor"] : ["minor", "_minor"];
    for (const field of section?.querySelectorAll(`.${from}`) ?? []) field.classList.replace(from!, to!);
  }

  /** Icons have their own effect. */
  watchClick(clicked: Element, top: number, isDrag = false): void {
    if (this.#isEnabled() && !clicked.closest("aside")) this.#editor.caret.click(clicked, top, isDrag);
  }

  /** The menu is what was asked for: an empty field opens neither its list nor the search over it. */
  watchMenu(clicked: Element, top: number): void {
    this.#isForMenu = true;
    this.watchClick(clicked, top);
    this.#isForMenu = false;
  }
}
