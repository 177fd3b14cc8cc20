import { FieldHelper, HrHelper, type SectionHelper } from "../../../shared/hr-helper.ts";
import { htmlToText, textToValue } from "../../../shared/html-text.ts";
import { type DateValue, toDate } from "../../../shared/time-helper.ts";
import type { PrintRecord } from "../../../shared/types/print.ts";
import type { FieldOf } from "../../../shared/types/record.ts";
import { cleanMarkup, type Markup } from "./html.ts";

/**
 * One section of the printed record, or none: then all its fields are missing. What a missing field counts as is said
 * for the whole section or for one field. Where nothing is said it is empty, and the page waits for somebody to look.
 */
export class SectionReader<Code extends string = string> {
  readonly section: SectionHelper<Code> | undefined;
  readonly #missing: string | undefined;
  readonly #report: () => void;
  readonly #printed: Set<string> | undefined;

  /** `printed` takes the names of the fields that stand on the paper. */
  constructor(
    section: SectionHelper<Code> | undefined,
    missing: string | undefined,
    report: () => void,
    printed?: Set<string>,
  ) {
    this.section = section;
    this.#missing = missing;
    this.#report = report;
    this.#printed = printed;
  }

  /** To print, with the doctor's formatting. */
  markup(field: FieldOf<Code>, missing?: string): Markup {
    this.#printed?.add(field);
    return cleanMarkup(this.#field(field, missing).getValue() ?? "");
  }

  /** To compare, to cut, to ask whether there is anything. */
  text(field: FieldOf<Code>, missing?: string): string {
    return htmlToText(this.#field(field, missing).getValue()).trim();
  }

  /** The code of what was found in a code list; "pzs" asks for the provider's beside the doctor's. */
  id(field: FieldOf<Code>, kind?: string): string {
    return String(this.#field(field).getId(kind));
  }

  /** What was chosen in a list, "1" for a switch that is on; with `member` one value of a choice that holds several. */
  choice(field: FieldOf<Code>, member?: string): string {
    return String(this.#field(field).getProperty(member ? `value_${member}` : "value") ?? "");
  }

  date(field: FieldOf<Code>): Date | undefined {
    const date = toDate(this.#field(field).getProperty("value") as DateValue);
    return Number.isNaN(date.getTime()) ? undefined : date;
  }

  #field(name: FieldOf<Code>, missing = this.#missing): FieldHelper {
    const field = this.section?.getField(name);
    if (field) return field;
    if (missing === undefined) this.#report();
    return new FieldHelper({ value: textToValue(missing) });
  }
}

/** Nobody sees an added blank, and a line may end elsewhere. */
const isSameButBlanks = (one: string, other: string): boolean =>
  one.replace(/\s+/g, " ") === other.replace(/\s+/g, " ");

/** Of these, a paper names those that count for it. */
const NEVER_MISSED = ["vd", "zfp"];

/** Reads the printed record, so that no page has to know how it is stored. */
export class RecordReader {
  readonly #record: HrHelper;
  /** By code: what the paper has of the first section. */
  readonly #printedOfFirst = new Map<string, Set<string>>();
  readonly #readWhole = new Set(NEVER_MISSED);
  /** A field was missing, and nothing said what that means. */
  isIncomplete = false;

  constructor(record: PrintRecord) {
    this.#record = new HrHelper(record);
  }

  has(code: string): boolean {
    return this.#all(code).length > 0;
  }

  all<Code extends string>(code: Code, missing?: string): SectionReader<Code>[] {
    this.#readWhole.add(code);
    return this.#all(code, missing);
  }

  /** For a paper with room for one. */
  first<Code extends string>(code: Code, missing?: string): SectionReader<Code> {
    const printed = this.#printedOfFirst.get(code) ?? new Set();
    this.#printedOfFirst.set(code, printed);
    return this.#all(code, missing, printed)[0] ?? this.#reader<Code>(undefined, missing);
  }

  /** What further sections say where the paper has only the first one's text. */
  get leftOut(): string[] {
    return [...this.#printedOfFirst].flatMap(([code, fields]) => {
      const [first, ...others] = this.#readWhole.has(code) ? [] : this.#all(code, "");
      return others.flatMap((other) =>
        [...fields].flatMap((field) => {
          const text = other.text(field);
          return first && isSameButBlanks(text, first.text(field)) ? [] : text;
        }),
      );
    });
  }

  /** The nearest section of this code that stands before the other one. */
  before<Code extends string>(code: Code, other: SectionReader, missing?: string): SectionReader<Code> {
    return this.#reader(this.#record.findBefore(code, other.section) || undefined, missing);
  }

  #all<Code extends string>(code: Code, missing?: string, printed?: Set<string>): SectionReader<Code>[] {
    const sections = this.#record.getSectionsByType(code) || [];
    return sections.map((section) => this.#reader(section, missing, printed));
  }

  #reader<Code extends string>(
    section: SectionHelper<Code> | undefined,
    missing: string | undefined,
    printed?: Set<string>,
  ): SectionReader<Code> {
    const report = () => {
      this.isIncomplete = true;
    };
    return new SectionReader(section, missing, report, printed);
  }
}
