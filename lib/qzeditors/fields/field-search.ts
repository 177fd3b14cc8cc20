import { textToValue } from "../../../shared/html-text.ts";
import type { FieldValue } from "../../../shared/types/record.ts";
import { deepMerge } from "../deep-merge.ts";
import { ExpandHistory } from "../expand-history.ts";
import type { Title } from "../title.ts";
import { type AnyField, Field, type FieldInput, type FormattedValue } from "./field.ts";

/** What the search bar gives back for a field: an item of a code list, a person, a section or a template. */
export interface SearchItem extends FormattedValue {
  classId?: string;
  /** Source and code: "diagnoza/I10". */
  itemId?: string;
  displayName?: string;
  displayCode1?: string;
  displayCode2?: string;
  payloadSlim?: { ids?: FieldValue["ids"]; props?: FieldValue["props"] | null };
  [key: string]: unknown;
}

/**
 * How a search is opened that shows the present value: none, the value's id alone, a hint that the id follows
 * ("kod=..."), or a query of its own.
 */
export type CurrentValueFilter = boolean | string | ((value: FieldValue) => string);

/** Show the name alone, one code before it, or both. */
export type SearchFormatter = 0 | 1 | 2;

/** One item chosen in the application's search bar. */
export class FieldSearch extends Field {
  static override _our = "FieldSearch";
  acceptResultTypes: string[];
  /** The query with which the search bar opens; `_startFilter` keeps the declared one while another is used. */
  startFilter: string;
  _startFilter: string;
  currentValueFilter: CurrentValueFilter;
  searchContext: string | undefined;
  override history: ExpandHistory | false = false;
  /** The list field that opened this one as one of its values. */
  parentField: Field | undefined;
  _formatter: SearchFormatter = 1;
  _moveToNextOnSelect = true;
  /** After a choice the focus neither returns nor moves on. */
  _noRefocus = false;
  _onSearchSelect: ((value: SearchItem, field: AnyField) => void) | undefined;

  constructor(
    name: string,
    title: string | Title<Field> = "",
    help = "",
    acceptResultTypes: string[] = [],
    startFilter = "",
    currentValueFilter: CurrentValueFilter = true,
  ) {
    super(name, title, help);
    this.acceptResultTypes = acceptResultTypes;
    this.startFilter = startFilter;
    this._startFilter = startFilter;
    this.currentValueFilter = currentValueFilter;
    this.setMaxText(50).allowUserOverride(false).ignoreCustomEditorWhenVisited(true);
  }

  setFormatter(formatter: SearchFormatter): this {
    this._formatter = formatter;
    return this;
  }

  setSearchContext(name: string): this {
    this.searchContext = name;
    return this;
  }

  onSearchSelect(callback: (value: SearchItem, field: AnyField) => void): this {
    this._onSearchSelect = callback;
    return this;
  }

  moveToNextOnSelect(flag: boolean): this {
    this._moveToNextOnSelect = flag;
    return this;
  }

  /** Values that the user chooses are remembered and offered first. */
  override expandHistory(key: string): this {
    const history = new ExpandHistory(key);
    this.history = history;
    return this.onSetValue((value) => {
      const { expandHistory: _mark, ...kept } = value as FormattedValue & { expandHistory?: boolean };
      history.addValue(kept).catch((error) => console.error("Search history could not be stored", error));
    });
  }

  override _openCustomEditor(): void {}

  #displayText({ displayName, displayCode1, displayCode2 }: SearchItem): string {
    const codes = [displayCode1, this._formatter === 2 && displayCode2].filter(Boolean).join("/");
    return this._formatter && codes ? `[${codes}] ${displayName ?? ""}` : (displayName ?? "");
  }

  override _formatValue(value: FieldInput): FormattedValue {
    if (typeof value !== "object" || value === null) return { value: String(value ?? "") };
    const item: SearchItem = value;
    const merged = deepMerge(item, item.payloadSlim ?? {});
    return merged.value ? merged : { ...merged, value: textToValue(this.#displayText(merged)) };
  }
}

/** Takes a value over from an earlier section of the patient. */
export class FieldSearchHistory extends FieldSearch {
  static override _our = "FieldSearchHistory";
  sectionCodes: string[];
  /** Makes the value from the found section, where the field of the same name doesn't serve. */
  _mapFn: ((item: SearchItem) => SearchItem) | undefined;

  constructor(
    name: string,
    title: string | Title<Field> = "",
    help = "",
    sectionCodes: string[] = [],
    acceptResultTypes: string[] = ["zz_section"],
    mapFn?: (item: SearchItem) => SearchItem,
  ) {
    super(name, title, help, acceptResultTypes);
    this.sectionCodes = sectionCodes;
    this._mapFn = mapFn;
  }
}

/** Inserts the chosen template and keeps no value itself. */
export class FieldSearchTemplate extends FieldSearch {
  static override _our = "FieldSearchTemplate";

  constructor(
    name = "",
    title: string | Title<Field> = "",
    help = "",
    acceptResultTypes: string[] = ["vzor"],
    startFilter = "@vzor ",
    currentValueFilter: CurrentValueFilter = true,
  ) {
    super(name, title, help, acceptResultTypes, startFilter, currentValueFilter);
    this._noRefocus = true;
  }

  override setValue(item: FieldInput): this {
    const { node, editor } = this;
    const template = typeof item === "object" && item?.props;
    if (node && editor && template) {
      const section = editor.getParentSection(node);
      editor.focusEditable(node);
      editor
        .insertTemplate(template, undefined, section)
        .catch((error) => console.error("Template could not be inserted", error));
    }
    return this;
  }
}

export class FieldSearchLekar extends FieldSearch {
  static override _our = "FieldSearchLekar";

  constructor(name: string, title: string | Title<Field> = "", help = "") {
    super(name, title, help, ["lekar"], "@lekar ", "kod");
    this.setFormatter(2);
  }
}

export class FieldSearchPacient extends FieldSearch {
  static override _our = "FieldSearchPacient";

  constructor(name: string, title: string | Title<Field> = "", help = "") {
    super(name, title, help, ["pacient"], "@pacient ", "rc");
    this.setFormatter(2);
  }
}

/** A patient of the practice, or any name. */
export class FieldSearchPacientEditable extends FieldSearchPacient {
  static override _our = "FieldSearchPacientEditable";
  override _allowUserOverride: boolean | undefined = true;
}
