/** Copying, cutting and pasting, and the one way by which record HTML enters an edited record. */
import type { EditorTemplate, InsertPosition } from "../editor-interface.ts";
import type { EditorMultiCtl } from "./editor-multi.ts";

export class SectionClipboard {
  readonly #editor: EditorMultiCtl;

  constructor(editor: EditorMultiCtl) {
    this.#editor = editor;
  }

  copy(_event: ClipboardEvent): void {}

  /** The next copy puts plain text on the clipboard. */
  copyText(_event?: Event): void {}

  paste(_event: ClipboardEvent): void {}

  /** The next paste inserts plain text. */
  pasteText(): void {}

  pastePlain(_text: string): void {}

  insertHtml(_html: string, _where?: InsertPosition | null, _section?: HTMLElement): void {}

  async insertTemplateAsText(_template: EditorTemplate, _atCaret = false): Promise<void> {}
}
