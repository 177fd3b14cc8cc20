/** The editor's keyboard: every key goes to the current field first, and then runs its action here. */
import type { EditorMultiCtl } from "./editor-multi.ts";

export class EditorKeyHandler {
  readonly editor: EditorMultiCtl;

  constructor(editor: EditorMultiCtl) {
    this.editor = editor;
    this.bind();
  }

  bind(): void {}

  unbind(): void {}

  handle(_key: string, _action: string | undefined, _event: KeyboardEvent): void {}
}
