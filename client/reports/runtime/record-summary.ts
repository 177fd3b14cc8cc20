import { HrHelper, type SectionHelper } from "../../../shared/hr-helper.ts";
import { htmlToText } from "../../../shared/html-text.ts";
import type { PrintRecord } from "../../../shared/types/print.ts";
import { html, type Markup } from "./html.ts";

const cut = (text: string, max: number): string => (text.length > max ? `${text.slice(0, max)}...` : text);

/** Short texts about one record after another, for lists. */
export class DekurzSummary {
  readonly #record = new HrHelper();

  useData(record: PrintRecord): this {
    this.#record.useData(record);
    return this;
  }

  /** Codes of the reported diagnoses. */
  renderListVD(): string {
    return this.#codes("vd");
  }

  /** Codes of the reported procedures. */
  renderListVV(): string {
    return this.#codes("vv");
  }

  /** What the section says, field by field. */
  renderSectionSummary(section: SectionHelper, separator = ", ", max = 40): string {
    return Object.values(section.data.value)
      .map(({ value }) => htmlToText(value).trim())
      .filter(Boolean)
      .map((text) => cut(text, max))
      .join(separator);
  }

  /** The sections of these codes in the record's order, each behind its code. */
  renderDekurzSummary(codes: readonly string[] | undefined, separator = html`<br>`): Markup {
    const entries = this.#sections(codes).map((section) => {
      const code = section.sectionType.toUpperCase();
      return html`<span class="_hrsec-${code}">${code}</span>:${this.renderSectionSummary(section)}`;
    });
    return html`${entries.map((entry, index) => (index ? html`${separator}${entry}` : entry))}`;
  }

  /** Adds them to the row of a table: one column for each code, and all of them in `_detail`. */
  addDekurzSummary<Row extends object>(row: Row, codes: readonly string[] | undefined): Row {
    if (!codes) return row;
    const columns: { [name: string]: string } = {};
    for (const code of codes) columns[`_detail_${code}`] = "";
    const lines = this.#sections(codes).map((section) => {
      const text = this.renderSectionSummary(section, "\n", 500);
      columns[`_detail_${section.sectionType}`] = text;
      return `${section.sectionType.toUpperCase()}: ${text}`;
    });
    return Object.assign(row, columns, { _detail: lines.join("\n") });
  }

  #sections(codes: readonly string[] = []): SectionHelper[] {
    return this.#record.getSectionsByOrder().filter(({ sectionType }) => codes.includes(sectionType));
  }

  #codes(type: "vd" | "vv"): string {
    const sections = this.#record.getSectionsByType(type) || [];
    return sections
      .map((section) => section.getIdFromField("id", "id"))
      .filter(Boolean)
      .join(", ");
  }
}
