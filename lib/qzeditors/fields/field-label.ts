import { Field } from "./field.ts";

/** A caption without a value: nothing of it reaches the stored record. */
export class FieldLabel extends Field {
  static override _our = "FieldLabel";
  _heading = false;

  /** On a line of its own. */
  heading(): this {
    this._heading = true;
    return this;
  }

  override toHtml(): string {
    const label = this.title()
      .setCssClass(this._heading ? "FieldLabel" : "")
      .toHtml();
    return this._heading ? `<br />${label}<br />` : this._separator(label) + label;
  }
}
