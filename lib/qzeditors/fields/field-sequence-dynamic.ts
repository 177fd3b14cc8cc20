import type { FieldValue } from "../../../shared/types/record.ts";
import { fireEditorEvent } from "../editor-interface.ts";
import type { Title } from "../title.ts";
import { OPEN_ON_HOTKEY } from "./constants.ts";
import type { Field, FieldInput, FormattedValue } from "./field.ts";
import { FieldModalDialog } from "./field-modal-dialog.ts";
import { patternHelp, requestNumber, SEQUENCE_HELP } from "./field-sequence.ts";

/** A number of the sequence that another field of the section chooses; the choice stands in its properties. */
export class FieldSequenceDynamic extends FieldModalDialog {
  static override _our = "FieldSequenceDynamic";
  override _isDocumentNumber = true;
  options: { [option: string]: unknown };
  _commingFromCustomEditor = false;
  #chooseSequence: ((field: FieldSequenceDynamic) => void) | undefined;

  constructor(
    name: string,
    title: string | Title<Field> = "",
    help = SEQUENCE_HELP,
    options: { [option: string]: unknown } = {},
  ) {
    super(name, title, help);
    this.options = options;
    this.useWizard("SequenceDynamic").setAutoOpen(OPEN_ON_HOTKEY);
    this.onSetValue((value) => this.#reportChange(value));
  }

  #setProp(name: string, value: string | boolean | null): this {
    if (value === null) this.node?.removeAttribute(`data-prop-${name}`);
    else this.node?.setAttribute(`data-prop-${name}`, String(value));
    return this;
  }

  setPatchable(flag: boolean | null): this {
    return this.#setProp("p", flag);
  }

  setPattern(pattern: string | null): this {
    return this.#setProp("pattern", pattern);
  }

  setSequenceName(name: string | null): this {
    return this.#setProp("name", name);
  }

  /** Called when a number is asked for where none stands. */
  onNewNumber(chooseSequence: (field: FieldSequenceDynamic) => void): this {
    this.#chooseSequence = chooseSequence;
    return this;
  }

  #prepareNumber(): void {
    if (!this.node?.textContent?.trim()) this.#chooseSequence?.(this);
  }

  /** The time of the edited record, to which the date parts of the number belong. */
  get dateValue(): unknown {
    return this.getAppData("sessionModel")()?.time;
  }

  #currentProps(): NonNullable<FieldValue["props"]> {
    return (this.getValue() as FieldValue | null | undefined)?.props ?? {};
  }

  override get help(): string {
    return patternHelp(this.#currentProps()["pattern"] as string | undefined) ?? "";
  }

  override set help(text: string) {
    super.help = text;
  }

  /** A number alone keeps the sequence that it belongs to. */
  override _formatValue(value: FieldInput): FormattedValue {
    if (this.node && typeof value === "string") return { value, props: this.#currentProps() };
    return super._formatValue(value);
  }

  #requestNumber(): void {
    const { name, pattern } = this.#currentProps();
    if (name && pattern) requestNumber(this, String(name), String(pattern), this.dateValue);
  }

  override _openCustomEditor(payload?: { event?: KeyboardEvent }): void {
    this.#prepareNumber();
    if (payload?.event?.shiftKey) this.#requestNumber();
    else super._openCustomEditor(payload);
  }

  /** The wizard has told the practice itself, or was asked not to. */
  override editorSubmitted(response: FieldInput | false): void {
    this._commingFromCustomEditor = true;
    try {
      super.editorSubmitted(response);
    } finally {
      this._commingFromCustomEditor = false;
    }
  }

  /** The key of the wizard with Shift asks for the next number at once. */
  override handleHotkey(key: string, action: string | undefined, event: Event): boolean {
    if (key !== this.editor?.getKbd()["openCurrentValue"] || this.isReadonly) {
      return super.handleHotkey(key, action, event);
    }
    event.preventDefault();
    this.#prepareNumber();
    this.#requestNumber();
    return true;
  }

  #reportChange(value: FormattedValue): void {
    const isPatchable = String(value.props?.["p"]) === "true";
    if (this._commingFromCustomEditor || !this.editor || !isPatchable || !value.value) return;
    fireEditorEvent(this.editor, "dispatch-sequence-change", { field: this, value });
  }
}
