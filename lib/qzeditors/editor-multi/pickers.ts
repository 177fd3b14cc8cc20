/** The four pickers (sections, templates, snippets, actions), and what a choice or a typed shortcut inserts. */
import type { SectionEntry } from "../../../shared/types/record.ts";
import type { EditorTemplate, InsertPosition } from "../editor-interface.ts";
import type { EditorMultiCtl } from "./editor-multi.ts";

export class Pickers {
  readonly #editor: EditorMultiCtl;

  constructor(editor: EditorMultiCtl) {
    this.#editor = editor;
  }

  /** Items and search index of the section picker, after `editor.kinds` got other sections. */
  setupSections(): void {}

  /** Those that follow the text at the caret: it went somewhere else. */
  closeTextPickers(): void {
    this.closeSectionDropdown();
    this.closeTemplateDropdown();
    this.closeSnippetDropdown();
  }

  openSectionDropdown(_all = false): void {}
  closeSectionDropdown(): void {}
  openTemplateDropdown(): void {}
  closeTemplateDropdown(): void {}
  openSnippetDropdown(): void {}
  closeSnippetDropdown(): void {}
  openActionDropdown(): void {}
  closeActionDropdown(): void {}

  autocompleteSection(_text: string, _where: InsertPosition = "replace"): boolean {
    return false;
  }

  async autocompleteTemplate(_text: string, _where: InsertPosition = "replace"): Promise<boolean> {
    return false;
  }

  async insertTemplate(
    _template: EditorTemplate,
    _where?: InsertPosition,
    _section?: HTMLElement,
  ): Promise<void> {}

  /** Rendered by the host, its expressions expanded; nothing when the host can't. */
  async getTemplateContent(_template: EditorTemplate): Promise<string | undefined> {
    return undefined;
  }

  searchSectionHistory(_section?: HTMLElement): void {}

  async insertSectionsFromHistory(_sections: SectionEntry[], _where?: "last" | "replace"): Promise<void> {}
}
