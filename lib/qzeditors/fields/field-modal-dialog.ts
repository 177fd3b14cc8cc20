import { Field } from "./field.ts";

/** Edited in a wizard that the editor's host opens. */
export class FieldModalDialog extends Field {
  static override _our = "FieldModalDialog";
  _usedWizardId: string | undefined;

  useWizard(wizardId: string): this {
    this._usedWizardId = wizardId;
    return this;
  }

  override _openCustomEditor(_payload?: unknown): void {}
}
