import { textToValue } from "../../../shared/html-text.ts";
import { evaluateArithmetic, splitUnit } from "../arithmetic.ts";
import type { SectionData } from "../data/read.ts";
import { markerAlone } from "../templates/markers.ts";
import { Field, type FieldInput, type FormattedValue } from "./field.ts";
import { typedText } from "./typed-text.ts";
import { inUnit, type Units } from "./units.ts";

/** A whole number, typed as a number or as an arithmetic expression. */
export class FieldN extends Field {
  static override _our = "FieldN";
  override _noun = "Číslo";
  override _whenUnread = 0;
  _decimals = 0;
  _appendZeros = false;
  #units: Units | ((data: SectionData) => Units) | undefined;
  #otherUnits: RegExp | undefined;

  decimals(count: number): this {
    this._decimals = count;
    return this;
  }

  /**
   * The units that may be written behind the number, which then is converted. Any other unit would make it a wrong
   * number, and stays no number. Where nothing is declared, whatever stands behind a number is ignored: "2 bal".
   */
  measuredIn(units: Units | ((data: SectionData) => Units)): this {
    this.#units = units;
    return this;
  }

  /** Units of what the field doesn't count: ignored, "1 krabička" would be one cigarette. */
  notIn(units: RegExp): this {
    this.#otherUnits = units;
    return this;
  }

  override _committedText(html: string): string {
    return typedText(html);
  }

  /** Those of the section to which the present element belongs, the field's own first. */
  get units(): Units | undefined {
    return typeof this.#units === "function" ? this.#units(this._sectionData()) : this.#units;
  }

  /** In the field's own unit. Nothing for a text that is no number. */
  #evaluate(text: string): number | undefined {
    const { expression, unit } = splitUnit(text);
    if (this.#otherUnits?.test(unit)) return undefined;
    const units = unit ? this.units : undefined;
    const count = units ? inUnit(units, unit) : 1;
    const number = evaluateArithmetic(expression);
    return number === undefined || count === undefined ? undefined : number * count;
  }

  /** "={{ var.davka }}": each visit gets the number that a template shows so. */
  #markerIn(text: string): string | undefined {
    const expression = this._parseExpr(text);
    return expression && markerAlone(expression)?.sign === "" ? expression.trim() : undefined;
  }

  /** Where nobody has worked it out there is no number, and 0 would be one. */
  override _evalExpr(text: string): FormattedValue | false {
    const marker = this.#markerIn(text);
    if (marker === undefined) return super._evalExpr(text);
    return { value: this.editor?.options.isTemplate ? textToValue(marker) : null };
  }

  override _canRead(typed: string): boolean {
    if (this.editor?.options.isTemplate && this.#markerIn(typed) !== undefined) return true;
    return this.#evaluate(this._parseExpr(typed) || typed) !== undefined;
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
    return text ? this._formatNumber(this.#evaluate(text) ?? 0) : undefined;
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
