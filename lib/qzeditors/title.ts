import { quoteattr } from "./data/names.ts";

/** What a title needs to know of the section or field that it stands before. */
export interface TitleOwner {
  /** Only fields have a name of their own. */
  name?: string;
  sectionInfo?: unknown;
}

/** The label of a section or field. Its text is markup. */
export class Title<Owner extends TitleOwner = TitleOwner> {
  text: string;
  _maxText: number | false = false;
  _cssClass = "";
  _parent: Owner | undefined;

  constructor(text: string) {
    this.text = text;
  }

  setParent(parent: Owner): this {
    this._parent = parent;
    return this;
  }

  setMaxText(width: number): this {
    this._maxText = width;
    return this;
  }

  setCssClass(cssClass: string): this {
    this._cssClass = cssClass;
    return this;
  }

  toString(): string {
    return this.text;
  }

  /** Leads a chain of calls back to the section or field. */
  parent(): Owner | undefined {
    return this._parent;
  }

  toHtml(hasValue = true): string {
    if (!this.text) return "";
    const fieldName = this._parent?.name;
    const isField = fieldName !== undefined;
    const classes = [
      !isField && "section-label",
      this._maxText && "truncate",
      this._cssClass,
      !hasValue && "_noval",
      !isField && this._parent?.sectionInfo && "has-info",
    ].filter(Boolean);
    const name = isField ? ` data-for="${quoteattr(fieldName)}"` : "";
    const width = this._maxText ? ` title="${quoteattr(this.text)}" style="width:${this._maxText}ch"` : "";
    return `<label${name} class="${classes.join(" ")}"${width}>${this.text}${isField ? "" : ":"}</label>`;
  }
}
