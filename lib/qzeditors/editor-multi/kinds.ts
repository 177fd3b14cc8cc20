/** The kinds of sections that an editor supports: one definition for all sections of a kind. */
import type { Field } from "../fields/index.ts";
import { getOlvaSections } from "../olva-setup/index.ts";
import type { Section } from "../sections/index.ts";
import type { EditorMultiCtl } from "./editor-multi.ts";
import { codeOf, sectionAt } from "./record-dom.ts";

export class SectionKinds {
  byCode = new Map<string, Section>();
  byShortcut = new Map<string, Section>();

  /** Takes the kinds over from the editor's options. */
  setup(editor: EditorMultiCtl): void {
    const { options } = editor;
    options.sections ??= getOlvaSections();
    const { limitSections } = options;
    this.byCode.clear();
    this.byShortcut.clear();
    for (const kind of options.sections) {
      if (limitSections && !limitSections.includes(kind.code)) continue;
      // A passive editor only copies; it must not take shared definitions from one that is at work.
      if (editor.elEdit) {
        kind.setEditor(editor);
        for (const field of kind.fields) field.setEditor(editor);
      }
      this.byCode.set(kind.code, kind);
      if (kind.shortcut) this.byShortcut.set(kind.shortcut, kind);
    }
  }

  all(): Section[] {
    return [...this.byCode.values()];
  }

  of(section: Element | undefined): Section | undefined {
    return section && this.byCode.get(codeOf(section));
  }

  /** The definition of a field element. It is not bound to the element by this. */
  fieldOf(element: Element): Field | undefined {
    const name = element.getAttribute("data-name");
    return this.of(sectionAt(element))?.fields.find((field) => field.name === name);
  }
}
