import { evaluateArithmetic } from "../arithmetic.ts";
import { Field, type FieldInput, type FormattedValue } from "./field.ts";
import { typedText } from "./typed-text.ts";

/** A whole number, typed as a number or as an arithmetic expression. */
export class FieldN extends Field {
  static override _our = "FieldN";
  _decimals = 0;
  _appendZeros = false;
  #unit: RegExp | undefined;

  decimals(count: number): this {
    this._decimals = count;
    return this;
  }

  /**
   * May be written behind the number, in any of these spellings. Any other unit would make it a wrong number, and stays
   * no number.
   */
  unit(...spellings: string[]): this {
    // Also "mm Hg", "/ min" and "kg.".
    const unit = spellings.map((spelling) => [...spelling, ""].join("\\s*")).join("|");
    this.#unit = new RegExp(`(?<=\\d)\\s*(?:${unit})\\.?$`, "i");
    return this;
  }

  override _committedText(html: string): string {
    const text = typedText(html);
    return this.#unit ? text.replace(this.#unit, "") : text;
  }

  /** The rounded number as fixed-point text, and as shown: with a comma, by default without closing zeros. */
  _formatNumber(number: number): { fixed: string; shown: string } {
    // Always from the fixed-point text: rounded separately, 1.005 would be shown as 1,01 and stored as 1.00.
    const fixed = number.toFixed(this._decimals).replace(/^-(?=[0.]+$)/, "");
    const shown = this._appendZeros || !this._decimals ? fixed : fixed.replace(/\.?0+$/, "");
    return { fixed, shown: shown.replace(".", ",") };
  }

  /** Nothing for an empty text, and for a calculation that has no result. */
  _readNumber(value: Exclude<FieldInput, object>): ReturnType<FieldN["_formatNumber"]> | undefined {
    if (typeof value === "number") return Number.isFinite(value) ? this._formatNumber(value) : undefined;
    const text = this._committedText(String(value ?? ""));
    return text ? this._formatNumber(evaluateArithmetic(text)) : undefined;
  }

  /** The field-editor key works the typed expression out in place. */
  override handleHotkey(key: string, action: string | undefined, event: Event): boolean {
    const { node, editor } = this;
    if (!node || key !== editor?.getKbd()["fieldEditor"] || this.isReadonly) {
      return super.handleHotkey(key, action, event);
    }
    event.preventDefault();
    if (node.classList.contains("edit-expr")) return true;
    this._commit();
    editor.focusEditable(node);
    return true;
  }

  override _formatValue(value: FieldInput): FormattedValue {
    if (typeof value === "object" && value !== null) return value;
    return { value: this._readNumber(value)?.shown ?? null };
  }
}
