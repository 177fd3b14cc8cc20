import { cleanHtml } from "../../../shared/clean-html.ts";
import { Field, type FieldInput } from "./field.ts";

/** Text of several lines with simple formatting, stored exactly as edited. */
export class FieldHtml extends Field {
  static override _our = "FieldHtml";
  _autoInsert = false;

  /** Shortcuts of sections and templates typed into this field are carried out, wherever it stands. */
  handleAutoInsert(handle = true): this {
    this._autoInsert = handle;
    return this;
  }

  /** Writes the text and tells nobody: the editor follows typing in such fields by itself. */
  override setValue(value: FieldInput): this {
    if (!this.node) {
      this._value = value;
      return this;
    }
    const html = typeof value === "object" && value !== null ? value.value : value;
    this.node.innerHTML = cleanHtml(String(html || ""));
    this._initialValue = this.node.innerHTML;
    return this;
  }

  appendHtml(html: string): this {
    const text = this.node?.textContent?.trim();
    return this.setValue(text ? this.node!.innerHTML + html : html);
  }
}
