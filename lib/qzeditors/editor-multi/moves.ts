/** The ways of the caret from field to field and from section to section. */
import type { Choice } from "./caret-rule.ts";
import type { EditorMultiCtl } from "./editor-multi.ts";
import {
  firstFocusTarget,
  isDisplayed,
  isField,
  lastFocusTarget,
  neighbourField,
  neighbourSection,
  sectionAt,
} from "./record-dom.ts";

export class CaretMoves {
  readonly #editor: EditorMultiCtl;
  /** The page hears of it with the next frame. */
  isScrolling = false;

  constructor(editor: EditorMultiCtl) {
    this.#editor = editor;
  }

  /** The caret enters the element, and the editing context follows it. */
  editable(node: Node, choice: Choice = "chosen", fromOutside = choice !== "chosen"): void {
    if (this.#editor.elEdit.contains(node)) this.#editor.caret.enter(node, choice);
    this.#editor.context.update(undefined, fromOutside);
  }

  section(section: HTMLElement, which?: "last", choice?: Choice): void {
    const target = which ? lastFocusTarget(section) : firstFocusTarget(section);
    this.editable(target ?? this.#editor.elEdit, choice, false);
  }

  /** The first field of the nearest displayed section behind (or the last one before) that has one. */
  #targetBeyond(section: HTMLElement | undefined, step: 1 | -1): HTMLElement | undefined {
    for (
      let other = section && neighbourSection(section, step);
      other;
      other = neighbourSection(other, step)
    ) {
      const target = step > 0 ? firstFocusTarget(other) : lastFocusTarget(other);
      if (target) return target;
    }
    return undefined;
  }

  #nextTarget(from: HTMLElement): HTMLElement | undefined {
    const section = sectionAt(from);
    const inSection =
      isField(from) && isDisplayed(from) ? neighbourField(from, 1) : section && firstFocusTarget(section);
    return inSection ?? this.#targetBeyond(section, 1);
  }

  nextEditable(node?: HTMLElement): void {
    const from = node ?? this.#editor.context.element;
    const target = (from && this.#nextTarget(from)) ?? node;
    if (target) this.editable(target);
  }

  previousEditable(node?: HTMLElement): void {
    const from = node ?? this.#editor.context.element;
    const inSection = isField(from) && isDisplayed(from) ? neighbourField(from, -1) : undefined;
    const target = inSection ?? this.#targetBeyond(sectionAt(from), -1) ?? node;
    if (target) this.editable(target);
  }

  /** To the next field; behind the last one of the record, the record goes on. */
  moveToNext(node = this.#editor.context.element): void {
    const editor = this.#editor;
    if (!node) return;
    if (!isField(node) || this.#nextTarget(node)) {
      this.nextEditable(node);
      return;
    }
    // Asking has its effects, as removing an empty section, whatever follows.
    const code = editor.continueWith.getContinueWithSection(editor.kinds.of(editor.context.section));
    if (editor.options.disableInsertSection) this.editable(node);
    else if (code) editor.insertSection(code, "after");
    else if (!editor.continueWith.continueWithVzorNext()) editor.insertEmptySection("last");
  }

  toSection(step: 1 | -1, node?: HTMLElement): void {
    const from = node ? sectionAt(node) : this.#editor.context.section;
    let section = from && neighbourSection(from, step);
    while (section && !firstFocusTarget(section)) section = neighbourSection(section, step);
    if (section) this.section(section);
  }

  /** Scrolls only when the element is out of sight, and never for one that is taller than the view. */
  scrollIntoView(element: HTMLElement): void {
    const { elEdit, scrollContainer } = this.#editor;
    if (!elEdit.contains(element) || element === elEdit) return;
    const view = scrollContainer.getBoundingClientRect();
    const box = element.getBoundingClientRect();
    const height = scrollContainer.clientHeight;
    const top = box.top - view.top;
    if (box.height < height && (top < 0 || top + box.height > height)) {
      element.scrollIntoView({ block: "end", inline: "nearest" });
      this.isScrolling = true;
      requestAnimationFrame(() => {
        this.isScrolling = false;
      });
    }
  }
}
