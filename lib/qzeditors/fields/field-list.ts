import { textToValue } from "../../../shared/html-text.ts";
import { sameText } from "../../../shared/scalar.ts";
import type { Title } from "../title.ts";
import { Field, type FieldInput, type FormattedValue } from "./field.ts";
import { typedText } from "./typed-text.ts";

export interface ListItem {
  /** An object is stored member by member. */
  id: string | number | null | { [member: string]: string };
  /** Plain text. */
  label: string;
  /** A search field that opens when the item is chosen. */
  action?: Field;
}

/** Values chosen earlier, offered beside the items (`ExpandHistory`). */
export interface HistorySource {
  getValues(): Promise<FormattedValue[]>;
  addValue(value: FormattedValue): Promise<void>;
  removeValue(value: FormattedValue): Promise<void>;
}

export type ListEntry = ListItem | HistorySource;

/** The entries, a function giving them, or the name of the application data that does. */
// biome-ignore lint/suspicious/noExplicitAny: the function may expect its own field class
export type ListValues = ListEntry[] | ((field: any) => ListEntry[]) | string;

export function isListItem(entry: ListEntry): entry is ListItem {
  return !("getValues" in entry);
}

/** One value of a list, chosen from a dropdown or by cycling through the items. */
export class FieldList extends Field {
  static override _our = "FieldList";
  #values: ListValues;
  /** Laid over the dropdown's own options. */
  _options: { [option: string]: unknown };
  _cycleValues = false;
  _cycleOnDblClick = false;

  constructor(
    name: string,
    title: string | Title<Field> = "",
    help = "",
    values: ListValues = [],
    options: { [option: string]: unknown } = {},
  ) {
    super(name, title, help);
    this.#values = values;
    this._options = options;
    this.allowUserOverride(false);
  }

  setValues(values: ListValues): this {
    this.#values = values;
    return this;
  }

  /** Asked for once and then kept. */
  get values(): ListEntry[] {
    if (typeof this.#values === "function") this.#values = this.#values(this);
    if (typeof this.#values === "string") this.#values = this.getAppData(this.#values)() ?? [];
    return this.#values as ListEntry[];
  }

  /** Space, and a double click if wanted, moves on to the next item. */
  setCycleValues(cycle = true, onDblClick = false): this {
    this._cycleValues = cycle;
    this._cycleOnDblClick = onDblClick;
    return this;
  }

  override _openCustomEditor(): void {}

  #formatItem(item: ListItem): FormattedValue {
    return { value: textToValue(item.label), props: { value: item.id } };
  }

  #dropUnknown(value: FormattedValue): FormattedValue {
    const id = value.props?.["value"];
    if (!this._checkValueValid || !id) return value;
    const known = this.values.some((item) => isListItem(item) && sameText(item.id, id));
    return known ? value : { value: "" };
  }

  override _formatValue(value: FieldInput): FormattedValue {
    if (typeof value === "object" && value !== null) {
      const isComplete = "props" in value || "historySource" in value;
      return this.#dropUnknown(isComplete ? value : this.#formatItem(value as unknown as ListItem));
    }
    // Typed text arrives as the element's HTML.
    const text = typeof value === "string" ? typedText(value) : value;
    const chosen = this.values.find((item) => isListItem(item) && (item.id === value || item.id === text));
    if (chosen) return this.#formatItem(chosen as ListItem);
    return { value: this._allowUserOverride ? String(value ?? "") : "" };
  }
}
