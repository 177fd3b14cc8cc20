/** Runs the rules of the section kinds on the sections of the record, and keeps track of groups. */
import { selectedHtml, selectedRange, selectRange, selectRangeBackwards } from "../caret.ts";
import type { Field } from "../fields/index.ts";
import { END_GROUP_ON_OTHER_GROUP } from "../sections/index.ts";
import type { ChangedField } from "../sections/section.ts";
import type { EditorMultiCtl } from "./editor-multi.ts";
import {
  codeOf,
  containsHtml,
  fieldsOf,
  idOf,
  isCollapsedGroup,
  membersOf,
  neighbourSection,
  sectionAt,
  sectionsOf,
} from "./record-dom.ts";

export class Evaluation {
  readonly #editor: EditorMultiCtl;

  constructor(editor: EditorMultiCtl) {
    this.#editor = editor;
  }

  /** `changed`: the changed field, true for all of them, false when nothing changed but the section is shown anew. */
  evaluateSection(section: HTMLElement, changed: ChangedField = true): void {
    const names =
      typeof changed === "object"
        ? [changed.name]
        : changed
          ? (this.#editor.kinds.of(section)?.fields.map(({ name }) => name) ?? [])
          : [];
    this.#evaluate(section, changed, names);
  }

  /** A section that arrives filled in (pasted, from a template or the history): expressions first, then all rules. */
  evaluateInserted(section: HTMLElement): void {
    const kind = this.#editor.kinds.of(section);
    if (!kind) return;
    this.evaluateFieldExpr(section);
    const names = kind.fields.map(({ name }) => name).filter((name) => !kind.keptOnInsert.includes(name));
    this.#evaluate(section, true, names);
  }

  #evaluate(section: HTMLElement, changed: ChangedField, names: string[]): void {
    const { kinds, context } = this.#editor;
    const kind = kinds.of(section);
    if (!kind) return;
    kind.node = section;
    kind.evaluateFields(section);
    if (names.length) kind.evaluateCalcOnChange(section, names);
    kind.evaluateValidate(section, changed);
    // The definition serves the section that the doctor is in.
    if (kinds.of(context.section) === kind) kind.node = context.section;
  }

  /** A field that was not stored as it is hidden has its default when a correction makes it appear. */
  fillHidden(section: HTMLElement): void {
    for (const element of fieldsOf(section)) {
      if (!element.classList.contains("hidden") || element.textContent) continue;
      const field = this.#editor.kinds.fieldOf(element);
      if (!field) continue;
      field.node = element;
      field.setValue(field.newValue(), true);
      this.markFilled(field);
    }
  }

  /** Views that are no editor hide fields without a value; a record may become one as it stands. */
  markFilled(field: Field): void {
    const node = field.node as HTMLElement | undefined;
    if (!node || field._showOnlyInEditor) return;
    const isEmpty = !node.textContent;
    const before = node.previousElementSibling;
    const label = before?.getAttribute("data-for") === field.name ? before : undefined;
    for (const element of [node, label]) {
      if (element && element.classList.contains("_noval") !== isEmpty) element.classList.toggle("_noval");
    }
  }

  /**
   * Computes the stored expressions anew. On loading a record only those bound to a variable of a template are:
   * a stored date must not move each day that the record is opened.
   */
  evaluateFieldExpr(section: HTMLElement, onlyBound = false): void {
    const { kinds } = this.#editor;
    for (const element of fieldsOf(section)) {
      const expression = element.getAttribute("data-expr");
      const isBound = element.hasAttribute("data-bound-var");
      const field = expression === null || (onlyBound && !isBound) ? undefined : kinds.fieldOf(element);
      if (!field) continue;
      field.node = element;
      field.setValue(field.evalExpr(expression!), true);
      this.markFilled(field);
      if (isBound) {
        element.removeAttribute("data-bound-var");
        element.removeAttribute("data-expr");
      }
    }
  }

  // Groups

  findSectionsInGroup(group: HTMLElement): HTMLElement[] {
    const { kinds } = this.#editor;
    const kind = kinds.of(group);
    if (!kind) return [];
    const { endGroupWith } = kind;
    const preferred = endGroupWith === END_GROUP_ON_OTHER_GROUP ? false : kind.getPreferredSections();
    const isMember = (section: HTMLElement): boolean => {
      const code = codeOf(section);
      if (Array.isArray(endGroupWith)) {
        return !endGroupWith.includes(code) && !kinds.byCode.get(code)?.groupSection;
      }
      return preferred ? code === "t" || preferred.includes(code) : !kinds.byCode.get(code)?.groupSection;
    };
    const members: HTMLElement[] = [];
    let next = group.nextElementSibling as HTMLElement | null;
    while (next?.tagName === "SECTION" && isMember(next)) {
      members.push(next);
      next = next.nextElementSibling as HTMLElement | null;
    }
    return members;
  }

  /** Marks the members of all groups anew. Writes only what differs: undo compares sections by their markup. */
  evaluateGroups(root: Element = this.#editor.elEdit): void {
    const parents = new Map<HTMLElement, string>();
    for (const group of root.querySelectorAll<HTMLElement>(".group-parent")) {
      for (const member of this.findSectionsInGroup(group)) parents.set(member, idOf(group));
    }
    for (const section of sectionsOf(root)) {
      const parent = parents.get(section);
      if (section.classList.contains("group-child") !== (parent !== undefined)) {
        section.classList.toggle("group-child", parent !== undefined);
      }
      if (parent === undefined) section.removeAttribute("data-parent");
      else if (section.getAttribute("data-parent") !== parent) section.setAttribute("data-parent", parent);
    }
  }

  /** As the sections stand now, whichever way they came there. */
  membersOf(group: HTMLElement): HTMLElement[] {
    this.evaluateGroups();
    return membersOf(this.#editor.elEdit, group);
  }

  /** What goes wherever a folded group goes. Sections that were written behind it since are seen, and stay. */
  foldedMembersOf(group: HTMLElement): HTMLElement[] {
    if (!isCollapsedGroup(group)) return [];
    return this.membersOf(group).filter((member) => member.classList.contains("hidden"));
  }

  // Selecting whole sections

  selectSections(first: HTMLElement, last = first, addRange = true): Range {
    let start: Node = first;
    while (start.firstChild) start = start.firstChild;
    let end: Node = last;
    while (end.lastChild) end = end.lastChild;
    const range = document.createRange();
    range.setStart(start, 0);
    range.setEndAfter(end);
    if (addRange) selectRange(range);
    return range;
  }

  /** From the section that holds the start of the selection to its end, which may stand in another record. */
  getSelectedSections(): HTMLElement[] {
    const editor = this.#editor;
    const range = selectedRange();
    const first = sectionAt(range?.startContainer);
    if (!range || !first || !editor.contains(first)) return [];
    // Released beside the history, the mouse has marked all that follows, out of sight too: he meant this record.
    const isBeside = !editor.contains(range.endContainer);
    // What was claimed in place of a record stands below it in the history, and says the same once more.
    const isClaimed = (section: HTMLElement) => section.closest(".preview-reporting") !== null;
    const sections = sectionsOf(editor.elEdit ?? editor.el);
    return sections
      .slice(sections.indexOf(first))
      .filter((section) => range.intersectsNode(section) && isClaimed(section) === isClaimed(first))
      .filter((section) => !isBeside || section.parentElement === first.parentElement);
  }

  /**
   * The section, then with each call one more in the direction of `step`; back over selected ones the selection
   * shrinks. Upwards it is laid backwards, so that the next step starts from its top.
   */
  #extendSelection(step: 1 | -1, current: HTMLElement): void {
    // A selected word is no selection of sections yet.
    if (!containsHtml(selectedHtml() ?? "")) {
      if (isCollapsedGroup(current)) this.selectGroup(current);
      else this.selectSections(current);
      return;
    }
    const sections = this.getSelectedSections().filter((section) => !section.classList.contains("hidden"));
    const [fixed, moving] = step > 0 ? [sections[0], sections.at(-1)] : [sections.at(-1), sections[0]];
    if (!fixed || !moving) return;
    const isGrowing = fixed === current || sections.length === 1;
    if (isGrowing) {
      const next = neighbourSection(moving, step);
      if (next) this.#select(step > 0 ? [fixed, next] : [next, fixed], step < 0);
    } else {
      const rest = step > 0 ? sections.slice(1) : sections.slice(0, -1);
      this.#select([rest[0]!, rest.at(-1)!], step > 0);
    }
  }

  #select([first, last]: [HTMLElement, HTMLElement], backwards: boolean): void {
    const range = this.selectSections(first, last, !backwards);
    if (backwards) selectRangeBackwards(range);
  }

  selectNext(section = this.#editor.context.section): void {
    if (section) this.#extendSelection(1, section);
  }

  selectPrevious(section = this.#editor.context.section): void {
    if (section) this.#extendSelection(-1, section);
  }

  selectGroup(section = this.#editor.context.section): void {
    if (!section) return;
    const { elEdit } = this.#editor;
    const head = section.classList.contains("group-parent")
      ? section
      : sectionsOf(elEdit).find((other) => idOf(other) === section.getAttribute("data-parent"));
    if (head) this.selectSections(head, this.membersOf(head).at(-1));
    else this.selectNext(section);
  }

  selectAll(): void {
    const sections = sectionsOf(this.#editor.elEdit);
    if (sections[0]) this.selectSections(sections[0], sections.at(-1));
  }
}
