/** What follows when the doctor moves on from the last field of the record. */
import type { EditorTemplate } from "../editor-interface.ts";
import type { Section } from "../sections/index.ts";
import type { EditorMultiCtl } from "./editor-multi.ts";

export class ContinueWith {
  readonly #editor: EditorMultiCtl;

  constructor(editor: EditorMultiCtl) {
    this.#editor = editor;
  }

  toggleContinueWithSectionMode(): void {}

  /** The code that follows the section being left; false for none. Asking has its effects, see the rules. */
  getContinueWithSection(_kind: Section | undefined): string | false {
    return false;
  }

  setContinueWithVzor(_template: EditorTemplate | false): void {}

  /** Inserts the template's next section; false when the walk has ended. */
  continueWithVzorNext(): boolean {
    return false;
  }
}
