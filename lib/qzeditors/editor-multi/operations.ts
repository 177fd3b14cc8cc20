/** What changes the list of sections: inserting, removing, moving, folding, priorities. */
import { textAroundCaret } from "../caret.ts";
import type { InsertPosition } from "../editor-interface.ts";
import { ADD_SECTION_CHAR } from "../fields/index.ts";
import { SECTION_PRIORITIES, type Section, SectionText } from "../sections/index.ts";
import type { EditorMultiCtl } from "./editor-multi.ts";
import { elementOf } from "./elements.ts";
import { codeOf, lastFocusTarget, neighbourSection, sectionsOf } from "./record-dom.ts";

/**
 * Insertions, but for the initial ones, meet in #place. They and the removals run as one step, so
 * a single undo also covers the followers or members that went along. Moving puts the same
 * elements elsewhere and builds no new ones. Where no section is given, the editor's context or
 * its selection says which is meant.
 */
export class SectionOperations {
  readonly #editor: EditorMultiCtl;

  constructor(editor: EditorMultiCtl) {
    this.#editor = editor;
  }

  /** Replaces the current section only when nobody has written anything into it. */
  #defaultPosition(): InsertPosition {
    const { section } = this.#editor.context;
    if (!section) return "last";
    const { before, after } = textAroundCaret(section);
    // At most one sign may stand before the caret, and nothing but blanks behind it. A lone "."
    // gives "replace"; with the caret at the start of "text" the part before is empty, but the
    // part behind is not, which gives "after".
    const isUnwritten = ["", ...ADD_SECTION_CHAR].includes(before.trim()) && !after.trim();
    return isUnwritten ? "replace" : "after";
  }

  insert(definition: Section | string, where?: InsertPosition): HTMLElement | undefined {
    const editor = this.#editor;
    const kind = typeof definition === "string" ? editor.kinds.byCode.get(definition) : definition;
    if (editor.options.disableInsertSection || !kind) return undefined;
    // The definition may still hold values, so it is reset before its markup is made; insertFilled
    // called directly keeps them.
    const section = this.insertFilled(kind.reset(), where);
    if (section) editor.noteAsInserted(section);
    return section;
  }

  /** Inserts a section with the values that its definition holds. */
  insertFilled(kind: Section, where: InsertPosition = this.#defaultPosition()): HTMLElement | undefined {
    const editor = this.#editor;
    const { elEdit } = editor;
    if (editor.options.disableInsertSection) return undefined;
    const section = elementOf(kind.toHtml(editor));
    // An initial section is just appended: no step of undo, no event, no caret and no followers.
    if (where === "initial") elEdit.append(section);
    else editor.asOneStep(() => this.#place(section, kind, where));
    return section;
  }

  #place(section: HTMLElement, kind: Section, where: InsertPosition): void {
    const editor = this.#editor;
    const current = editor.context.section;
    if (current && where === "before") current.before(section);
    else if (current && where === "after") current.after(section);
    else if (current && where === "replace") current.replaceWith(section);
    else editor.elEdit.append(section);

    editor.moves.section(section);
    editor.evaluation.evaluateSection(section);
    editor.host.fire("section-inserted", editor.host.describe(section));
    // Followers come only where nothing stands behind; a section put into the middle of the record
    // gets none.
    if (!section.nextElementSibling) {
      let last = section;
      for (const appended of [kind.sectionToAppend ?? []].flat()) {
        // The insertion with "after" goes by the context, so that is set to the section placed
        // last, wherever the caret went meanwhile. A follower that cannot be inserted is passed
        // over, and the next one goes behind the last that could.
        editor.context.section = last;
        last = this.insert(appended, "after") ?? last;
      }
      if (last !== section) editor.moves.section(section);
    }
    editor.caret.expectWords();
    editor.pickers.closeSectionDropdown();
  }

  insertEmpty(where: InsertPosition): HTMLElement | undefined {
    return this.insert(this.#editor.kinds.byCode.get("t") ?? this.#textKind(), where);
  }

  /** Fixed forms may lack the text section; free text has to go somewhere all the same. */
  #textKind(): Section {
    // This kind is not among the registered ones, so it and its fields have to be given the editor
    // here.
    const kind = new SectionText();
    kind.setEditor(this.#editor);
    for (const field of kind.fields) field.setEditor(this.#editor);
    return kind;
  }

  /** To the empty text section that closes the record, or to a new one. */
  insertEmptyAtEnd(): HTMLElement | undefined {
    const last = sectionsOf(this.#editor.elEdit).at(-1);
    const isFree = last && codeOf(last) === "t" && !last.textContent?.trim();
    if (!isFree || last === this.#editor.context.section) return this.insertEmpty("last");
    this.#editor.moves.section(last);
    return last;
  }

  /** A new section of the same kind, without the values. */
  duplicate(section = this.#editor.context.section, where: InsertPosition = "after"): void {
    const kind = this.#editor.kinds.of(section);
    if (kind) this.insert(kind, where);
  }

  remove(sections: HTMLElement[]): void {
    const editor = this.#editor;
    if (editor.options.disableRemoveSection || !sections.length) return;
    // The neighbours are looked up while the sections still stand in the record; once removed they
    // have none. The sections have to come in document order, since the search goes behind the
    // last and before the first.
    const next = neighbourSection(sections.at(-1)!, 1);
    const neighbour = next ?? neighbourSection(sections[0]!, -1);
    editor.asOneStep(() => {
      // Collected before anything is removed. A member that was itself selected is left out, so it
      // is not removed and reported twice.
      const members = sections
        .flatMap((group) => editor.evaluation.foldedMembersOf(group))
        .filter((member) => !sections.includes(member));
      for (const section of [...members, ...sections]) {
        editor.host.cleanMessages(section);
        section.remove();
      }
      const removed = sections.map((section) => editor.host.describe(section));
      if (removed.length === 1) editor.host.fire("section-removed", removed[0]);
      else editor.host.fire("section-removed-bulk", removed);
      // Their appointments would stay in the calendar.
      const appointments = members.filter((member) => codeOf(member) === "obj");
      if (appointments.length) {
        const details = appointments.map((section) => editor.host.describe(section));
        editor.host.fire("section-removed-bulk", details);
      }
      // A neighbour that went along as a member can take no caret. Going on behind enters the
      // first field, going back the last one.
      if (neighbour?.isConnected) this.#goOnIn(neighbour, next ? undefined : "last");
      else editor.fixVisual();
    });
  }

  /**
   * A sentence means no value that stands beside what was removed, and a key that is held deletes no more. Digits go on
   * in the next section's number: those of an earlier visit are written over so.
   */
  #goOnIn(neighbour: HTMLElement, which: "last" | undefined): void {
    // Only going back asks whether the last field is written; if so, the choice is "nobody". Into
    // the section behind it is "removed", whatever is written there.
    const isWritten = which && lastFocusTarget(neighbour)?.textContent;
    this.#editor.moves.section(neighbour, which, isWritten ? "nobody" : "removed");
  }

  // Moving

  /** Members of a folded group go wherever its head goes. */
  #withMembers(sections: HTMLElement[]): HTMLElement[] {
    const { evaluation } = this.#editor;
    const all = sections.flatMap((section) => [section, ...evaluation.foldedMembersOf(section)]);
    // A selected member comes twice, by itself and with its head: [2, 3, 3] becomes [2, 3], in the
    // order of first mention.
    return [...new Set(all)];
  }

  #move(place: (moved: HTMLElement[]) => void, selected: HTMLElement[]): void {
    const editor = this.#editor;
    const moved = this.#withMembers(selected);
    const caret = selected.length === 1 ? editor.caret.remember() : undefined;
    editor.context.clean();
    place(moved);
    if (!editor.caret.restore(caret)) editor.evaluation.selectSections(selected[0]!, selected.at(-1));
    editor.context.update(undefined, true);
  }

  moveUp(): void {
    const selected = this.#editor.evaluation.getSelectedSections();
    const anchor = selected[0] && neighbourSection(selected[0], -1);
    if (!anchor || this.#editor.options.disableMoveSection) return;
    this.#move((moved) => anchor.before(...moved), selected);
  }

  moveDown(): void {
    const selected = this.#editor.evaluation.getSelectedSections();
    const below = selected.length ? neighbourSection(selected.at(-1)!, 1) : undefined;
    if (!below || this.#editor.options.disableMoveSection) return;
    // A folded group below is passed as a whole: with 2 folded over 3, moving 1 down gives 2, 3,
    // 1. Placed right behind the head, it would fall among the hidden members.
    const anchor = this.#editor.evaluation.foldedMembersOf(below).at(-1) ?? below;
    this.#move((moved) => anchor.after(...moved), selected);
  }

  // Folding

  setCollapsed(collapsed: boolean, section = this.#editor.context.section): void {
    const editor = this.#editor;
    if (!section?.classList.contains("can-collapse")) return;
    section.classList.toggle("collapsed", collapsed);
    // A group hides its members and leaves the caret alone unless it stood in one of them. Any
    // other section, when folded, sends the caret on to what follows or to a new text at the end,
    // and takes it back when unfolded.
    if (editor.kinds.of(section)?.groupSection) {
      const members = editor.evaluation.membersOf(section);
      for (const member of members) member.classList.toggle("hidden", collapsed);
      // Nobody would see what is typed there.
      if (collapsed && members.includes(editor.context.section!))
        editor.moves.section(section, undefined, "nobody");
      return;
    }
    const next = section.nextElementSibling as HTMLElement | null;
    if (!collapsed) editor.moves.section(section);
    else if (next) editor.moves.section(next, undefined, "nobody");
    else this.insertEmpty("last");
  }

  // Priorities

  stepPriority(step: 1 | -1, section = this.#editor.context.section): void {
    const kind = this.#editor.kinds.of(section);
    const priority = Number.parseInt(section?.getAttribute("data-priority") ?? "0", 10) || 0;
    const at = SECTION_PRIORITIES.findIndex(({ val }) => val === priority);
    // A value between the levels goes to the next one in its direction.
    const level =
      at >= 0
        ? SECTION_PRIORITIES[at + step]
        : step > 0
          ? SECTION_PRIORITIES.find(({ val }) => val > priority)
          : SECTION_PRIORITIES.findLast(({ val }) => val < priority);
    // A step beyond the first or last level finds none, and the priority stays as it is. A missing
    // or unreadable one counts as 0.
    if (kind && level) kind.setPriority(level.val, section);
  }

  editComment(section = this.#editor.context.section): void {
    const instance = this.#editor.kinds.of(section);
    if (instance) this.#editor.host.request("open-section-comment-editor", { instance, node: section });
  }

  showInMaskPanel(section = this.#editor.context.section): void {
    if (section) this.#editor.host.request("set-section-to-mask-panel", section);
  }
}
