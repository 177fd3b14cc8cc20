import { parseValue } from "../data/read.ts";
import { type FieldPlace, fireEditorEvent } from "../editor-interface.ts";
import { Field, type FieldInput } from "./field.ts";

/** Edited in a wizard that the editor's host opens. */
export class FieldModalDialog extends Field {
  static override _our = "FieldModalDialog";
  _usedWizardId: string | undefined;
  /** The wizard's answer belongs there, wherever the doctor is by then. */
  #askedFrom: FieldPlace | undefined;

  useWizard(wizardId: string): this {
    this._usedWizardId = wizardId;
    return this;
  }

  override _openCustomEditor(_payload?: unknown): void {
    const { node, editor } = this;
    const section = node && editor?.getParentSection(node);
    if (!node || !editor || !section) return;
    // The wizard begins with what was typed.
    this.takeOver();
    this.node = node;
    this.#askedFrom = editor.placeOf(node);
    const sectionData = parseValue(section.innerHTML);
    fireEditorEvent(editor, "open-field-vm-editor", { field: this, sectionData });
  }

  /** The host's answer; false when the wizard was cancelled. */
  editorSubmitted(response: FieldInput | false): void {
    const node = this.#askedFrom?.find();
    this.#askedFrom = undefined;
    if (!node || !this.editor) return;
    this.editor.focusEditable(node, true);
    if (response === false) return;
    this.node = node;
    this.setValue(response);
    this.editor.moveOnFromChoice();
  }
}
