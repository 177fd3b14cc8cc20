import { textToValue } from "../../../shared/html-text.ts";
import { type DateValue, toDate } from "../../../shared/time-helper.ts";
import type { DekurzJSON } from "../../../shared/types/record.ts";
import { parseValue, type SectionData } from "../data/read.ts";
import { dateEval } from "../date-eval.ts";
import { DatePicker } from "../date-picker.ts";
import { formatDateTime, isValidDate } from "../date-time.ts";
import type { DomElement } from "../dom.ts";
import type { FieldPlace } from "../editor-interface.ts";
import { firstDayOf, type Lies, stringToDate } from "../string-to-date.ts";
import { OPEN_ON_HOTKEY, type OpenMode } from "./constants.ts";
import { type AnyField, Field, type FieldInput, type FormattedValue } from "./field.ts";
import { FieldSearchOnce } from "./field-search-once.ts";
import { typedText } from "./typed-text.ts";
import { valueBefore } from "./value-before.ts";

/** Beside a typed text: a date, true for now, or seconds since 1970. */
export type DateInput = FieldInput | Date;

export type ReferenceDate =
  DateValue | ((data: SectionData, field: AnyField) => DateValue | null | undefined);

/** A point in time: shown in the Slovak form, with the exact instant as the property `value`. */
export class FieldDateTime extends Field {
  static override _our = "FieldDateTime";
  override _noun = "Termín";
  format = "DD.MM.YYYY HH:mm";
  /** Typed digits are a time rather than a date. */
  preferTime = false;
  override _autoOpen: OpenMode = OPEN_ON_HOTKEY;
  override _allowUserOverride: boolean | undefined = true;
  override _staysEmpty = true;
  _lies: Lies | undefined;
  _takesYear = false;
  _defaultTime: string | (() => string) | undefined;
  _searchInCalendar: string | ((data: SectionData) => string) | undefined;
  _refDate: ReferenceDate | undefined;
  #picker: DatePicker | undefined;

  /** Typed without a year, a day is today or the next such one. */
  ahead(): this {
    this._lies = "ahead";
    return this;
  }

  /** Typed without a year, a day is today or the last such one. */
  behind(): this {
    this._lies = "behind";
    return this;
  }

  /** Of what was years ago, often the year alone is known, or the month: that is shown, and its first day stored. */
  yearWillDo(): this {
    this._takesYear = true;
    return this.behind();
  }

  /** The time of a day chosen in the calendar where none stands yet. */
  defaultTime(time: string | (() => string)): this {
    this._defaultTime = time;
    return this;
  }

  searchInCalendar(search: string | ((data: SectionData) => string)): this {
    this._searchInCalendar = search;
    return this;
  }

  /** The date from which typed durations ("2 dni") count, instead of now. */
  refDate(reference: ReferenceDate): this {
    this._refDate = reference;
    return this;
  }

  override setDefault(value: DateInput | ((field: AnyField) => DateInput)): this {
    return super.setDefault(value as FieldInput);
  }

  override setCalc(
    basedOn: string[],
    calcFn: (data: SectionData, field: AnyField, force: boolean) => DateInput,
  ): this {
    return super.setCalc(basedOn, calcFn as (data: SectionData) => FieldInput);
  }

  override setValue(value: DateInput, defaultValue = false): this {
    return super.setValue(value as FieldInput, defaultValue);
  }

  // The calendar

  override _openCustomEditor(): void {
    const { node, editor } = this;
    if (!node || !editor) return;
    this.takeOver();
    this.node = node;
    const place = editor.placeOf(node);
    const day = new Date(node.getAttribute("data-prop-value") ?? "");
    this.#picker?.close();
    const picker = new DatePicker(node as unknown as Element, {
      day: isValidDate(day) ? day : undefined,
      onChoose: (chosen) => this.#setChosenDay(place, chosen),
      onClose: () => {
        if (editor._dropdownOpened === picker) editor._dropdownOpened = false;
      },
    });
    this.#picker = picker;
    editor._dropdownOpened = picker;
  }

  override _closeCustomEditor(): void {
    this.#picker?.close();
  }

  /** Another day keeps the hour. Midnight is a day that was typed without one. */
  #timeFor(node: DomElement): string {
    const now = this.format.includes("HH") && /(\d\d:\d\d)$/.exec(node.textContent?.trim() ?? "")?.[1];
    if (now && now !== "00:00") return now;
    return (typeof this._defaultTime === "function" ? this._defaultTime() : this._defaultTime) ?? "";
  }

  #setChosenDay(place: FieldPlace, day: Date | undefined): void {
    const node = place.find();
    if (!node || !this.editor) return;
    this.node = node;
    this.setValue(day ? `${formatDateTime(day, "DD.MM.YYYY")} ${this.#timeFor(node)}` : "");
    node.removeAttribute("data-expr");
    if (day) this.editor.moveOnFromChoice();
    else this.editor.focusEditable(node);
  }

  /** Appointments of the calendar. One that came from a record brings its sections along. */
  override _openCurrentValue(): void {
    const { node, editor, _searchInCalendar: search } = this;
    const section = node && editor?.getParentSection(node);
    if (!node || !editor || !section) return;
    const query = typeof search === "function" ? search(parseValue(section.innerHTML)) : search;
    if (!query) return;
    new FieldSearchOnce(this, ["kalendar"], query, (item, element) => {
      const dekurz = (item.payloadSlim?.props ?? item.props)?.["dekurz"] as DekurzJSON | undefined;
      if (dekurz) editor.insertRecord(dekurz, editor.getParentSection(element));
      else editor.focusEditable(element, true);
    }).openEditor(node, true);
  }

  override _committedText(html: string): string {
    return typedText(html);
  }

  /** A time alone that is typed over a date with a time belongs to that day. */
  #withDay(text: string): string {
    const day = new Date((this.node && valueBefore(this.node)?.attributes["data-prop-value"]) ?? "");
    const isTime =
      /^\d{1,2}:\d{1,2}$/.test(text) && this.format.startsWith("DD") && this.format.endsWith("mm");
    return isTime && isValidDate(day) ? `${formatDateTime(day, "DD.MM.YYYY")} ${text}` : text;
  }

  /** "o 3 mesiace", "+14": a template has to say it, as its dates begin anew in each visit. */
  #countsFromToday(text: string): boolean {
    if (this._parseExpr(text) !== false || (this._takesYear && firstDayOf(text))) return false;
    const dateSeenFrom = (year: number) =>
      stringToDate(text, this.format, () => new Date(year, 0, 1), this.preferTime, this._lies).date;
    return dateSeenFrom(2001) !== dateSeenFrom(2002);
  }

  override evalExpr(text: string): FieldInput {
    const typed = this.#withDay(this._committedText(text));
    if (!this.editor?.options.isTemplate || !this.#countsFromToday(typed)) return super.evalExpr(typed);
    this.setExpr(typed);
    return { value: textToValue(typed) };
  }

  override _canRead(typed: string): boolean {
    return Boolean((this._evalExpr(typed) || this._formatValue(this.#withDay(typed))).value);
  }

  #referenceDate(): Date {
    const reference = this._refDate;
    if (reference === undefined) return new Date();
    if (typeof reference !== "function") return toDate(reference);
    return toDate(reference(this._sectionData(), this));
  }

  #formatDate(date: Date): FormattedValue {
    if (!isValidDate(date)) return { value: null, props: { value: null } };
    return { value: formatDateTime(date, this.format), props: { value: date.toISOString() } };
  }

  override _formatValue(value: DateInput): FormattedValue {
    if (value === true) return this.#formatDate(new Date());
    if (typeof value === "number") return this.#formatDate(new Date(value * 1000));
    if (value instanceof Date) return this.#formatDate(value);
    if (typeof value === "object" && value !== null) return value;
    const text = typedText(String(value || ""));
    if (!text) return { value: null, props: { value: null } };
    const monthOrYear = this._takesYear && firstDayOf(text);
    if (monthOrYear) return { value: text, props: { value: monthOrYear.toISOString() } };
    const reference = () => this.#referenceDate();
    const { display, date } = stringToDate(text, this.format, reference, this.preferTime, this._lies);
    return { value: display, props: { value: date } };
  }

  /** An expression that gives no date is a typed text like any other. */
  override _evalExpr(text: string): FormattedValue | false {
    const expression = this._parseExpr(text);
    if (expression === false) return false;
    try {
      const date = dateEval(expression);
      return isValidDate(date) && this.#formatDate(date);
    } catch {
      console.log("Invalid date expression:", expression);
      return false;
    }
  }
}
