import type { Title } from "../title.ts";
import { OPEN_ON_HOTKEY } from "./constants.ts";
import { Field, type FieldInput, type FormattedValue } from "./field.ts";

/** A small gallery; its files are the properties `f0`, `f1`, ... */
export class FieldFiles extends Field {
  static override _our = "FieldFiles";
  _defaultText = "galéria súborov";
  _filesCount = 1;
  /** Both are handed to the file panel as they are. */
  _validator: { fn: string; [setting: string]: unknown } | null = null;
  _saver: { fn: string; [setting: string]: unknown } | null = null;

  constructor(name: string, title: string | Title<Field> = "", help = "") {
    super(name, title, help);
    this.setDefault(this._defaultText).allowUserOverride(false).setAutoOpen(OPEN_ON_HOTKEY);
  }

  defaultText(text: string): this {
    this._defaultText = text;
    return this;
  }

  filesCount(count: number): this {
    this._filesCount = count;
    return this;
  }

  validator(validator: FieldFiles["_validator"]): this {
    this._validator = validator;
    return this;
  }

  saver(saver: FieldFiles["_saver"]): this {
    this._saver = saver;
    return this;
  }

  override _openCustomEditor(): void {}

  override _formatValue(value: FieldInput): FormattedValue {
    if (typeof value === "object" && value !== null) return { ...value, value: this._defaultText };
    return { value: String(value ?? "") };
  }
}
