import type { Title } from "../title.ts";
import type { Field, FieldInput, FormattedValue } from "./field.ts";
import { FieldN } from "./field-n.ts";

/** A real number. Its machine value stands beside the shown text, with a decimal point. */
export class FieldR extends FieldN {
  static override _our = "FieldR";

  constructor(name: string, title: string | Title<Field> = "", help = "", decimals = 0) {
    super(name, title, help);
    this._decimals = decimals || 2;
  }

  appendZeros(flag = true): this {
    this._appendZeros = flag;
    return this;
  }

  override _formatValue(value: FieldInput): FormattedValue {
    if (typeof value === "object" && value !== null) return value;
    const number = this._readNumber(value);
    return { value: number?.shown ?? null, props: { value: number?.fixed ?? null } };
  }
}
