import { textToValue } from "../../../shared/html-text.ts";
import type { FieldValue, SectionEntry } from "../../../shared/types/record.ts";
import { adjustProps } from "../data/read.ts";
import { deepMerge } from "../deep-merge.ts";
import type { DomElement } from "../dom.ts";
import { type EditorTemplate, type FieldPlace, fireEditorEvent } from "../editor-interface.ts";
import { ExpandHistory } from "../expand-history.ts";
import type { Title } from "../title.ts";
import { OPEN_ON_HOTKEY } from "./constants.ts";
import { type AnyField, Field, type FieldCommand, type FieldInput, type FormattedValue } from "./field.ts";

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
  /** Where the search was asked for. The answer belongs there, wherever the doctor is by then. */
  #askedFrom: FieldPlace | undefined;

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

  // Searching

  override openEditor(node: DomElement, force?: boolean, payload?: unknown): void {
    if (this.editor?.injected?.prefs?.autoSearch === 0) this.setAutoOpen(OPEN_ON_HOTKEY);
    super.openEditor(node, force, payload);
  }

  override _openCustomEditor(): void {
    const { node, editor } = this;
    if (!node || !editor) return;
    this.#askedFrom = editor.placeOf(node);
    fireEditorEvent(editor, "open-field-search-editor", this);
  }

  /** Another query than the declared one, for one opening. */
  #searchFor(query: string): void {
    this.startFilter = query;
    try {
      this._openCustomEditor();
    } finally {
      this.startFilter = this._startFilter;
    }
  }

  override _openCurrentValue(): void {
    const value = this.currentValueFilter && (this.getValue() as FieldValue | null);
    if (!value) return;
    if (typeof this.currentValueFilter === "function") {
      this.#searchFor(this.currentValueFilter(value));
      return;
    }
    const id = value.ids?.["id"];
    const hint = typeof this.currentValueFilter === "string" ? `${this.currentValueFilter}=` : "";
    this.#searchFor(id ? `${this._startFilter} ${hint}${id}` : this._startFilter);
  }

  isResultTypeValid(item: SearchItem | null | undefined): item is SearchItem {
    return Boolean(item && this.acceptResultTypes.includes(item.classId ?? ""));
  }

  /**
   * The field element that an answer of the search is for, with this definition bound to it. Nothing when another
   * record was loaded since, or the section is gone.
   */
  _bindToRequest(): DomElement | undefined {
    const node = this.#askedFrom ? this.#askedFrom.find() : this.node;
    if (node) this.node = node;
    return node;
  }

  /** The host's answer with the chosen item. */
  searchSelect(item: SearchItem | null): void {
    const node = this._bindToRequest();
    const { editor } = this;
    if (!node || !editor) return;
    if (!this.isResultTypeValid(item)) {
      this.closeEditor();
      editor.focusEditable(node, true);
      return;
    }
    const { classId } = item;
    const value: SearchItem = deepMerge(deepMerge(item, item.payloadSlim ?? {}), {
      ids: { classid: classId },
    });
    // The payload must not be laid over the class again.
    delete value.payloadSlim;
    if (!this._noRefocus) editor.focusEditable(node, true);
    // The caret's way may have bound the definition to other sections.
    this.node = node;
    this.setValue(value);
    this.node = node;
    this._onSearchSelect?.(value, this);
    this.node = node;
    if (this.parentField) this.#tellParent(this.parentField, node);
    this.closeEditor();
    if (!this._noRefocus && this._moveToNextOnSelect) editor.moveOnFromChoice();
  }

  /** The list that opened this search sees its own value changed. */
  #tellParent(parent: Field, node: DomElement): void {
    parent.node = node;
    if (this.editor) fireEditorEvent(this.editor, "set-field-editor-value", parent);
  }

  /** The host asks to forget a remembered value. */
  searchDelete(item: SearchItem | null): void {
    if (!item || !this.history) return;
    this.history
      .removeValue(item)
      .catch((error) => console.error("Search history could not be stored", error));
  }

  override executeAction(command: FieldCommand): void {
    if (command.action === "search") this.#searchFor(String(command["query"] ?? ""));
    else if (command.action === "search_history") {
      this.editor?.searchSectionHistory(this.node && this.editor.getParentSection(this.node));
    } else super.executeAction(command);
  }

  override handleHotkey(key: string, action: string | undefined, event: Event): boolean {
    const kbd = this.editor?.getKbd() ?? {};
    // A typed name is taken over when the field is left; a chosen item is the value already.
    if ([kbd["newLine"], kbd["next"], kbd["previous"]].includes(key)) return false;
    return super.handleHotkey(key, action, event);
  }

  #displayText({ displayName, displayCode1, displayCode2 }: SearchItem): string {
    const codes = [displayCode1, this._formatter === 2 && displayCode2].filter(Boolean).join("/");
    return this._formatter && codes ? `[${codes}] ${displayName ?? ""}` : (displayName ?? "");
  }

  override _formatValue(value: FieldInput): FormattedValue {
    if (typeof value !== "object" || value === null) return { value: String(value ?? "") };
    const item: SearchItem = value;
    // Doctors have no properties; such a null would win over those of the list item that asked for a doctor.
    const { props, ...merged } = deepMerge(item, item.payloadSlim ?? {});
    const formatted: SearchItem = props ? { ...merged, props } : merged;
    return formatted.value ? formatted : { ...formatted, value: textToValue(this.#displayText(formatted)) };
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

  override _openCustomEditor(): void {
    const { editor } = this;
    if (!editor || editor.options.disableHistorySearch) return;
    const shortcuts = this.sectionCodes.map((code) => editor.sectionCodeToShortcut(code));
    this._startFilter = `@zz t=s s=${shortcuts.join(",")}`;
    this.startFilter = this._startFilter;
    super._openCustomEditor();
  }

  /** The found section's field of the same name; nothing when it is empty. */
  #takeField(item: SearchItem): SearchItem | null {
    const section = item.payloadSlim?.props?.["section"] as SectionEntry | undefined;
    const stored = section?.value?.[this.name];
    if (!stored?.value) return null;
    const { error: _error, ...value } = adjustProps(stored);
    return { ...value, classId: String(value.ids?.["classid"] || item.classId) };
  }

  override searchSelect(item: SearchItem | null): void {
    const isSection = this.isResultTypeValid(item) && item.classId === "zz_section";
    if (!isSection) {
      super.searchSelect(item);
      return;
    }
    // The effect is told of the whole section that was found, not of the value alone.
    const effect = this._onSearchSelect;
    this._onSearchSelect = effect && ((_value, field) => effect(item, field));
    try {
      super.searchSelect(this._mapFn ? this._mapFn(item) : this.#takeField(item));
    } finally {
      this._onSearchSelect = effect;
    }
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
    this.ignoreCustomEditorWhenVisited(false);
  }

  /** The element is another field's. */
  override takeOver(): void {}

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

  #templateOf(item: SearchItem): EditorTemplate {
    return (item.payloadSlim?.props ?? {}) as EditorTemplate;
  }

  /** The host's answer: the template's sections one after another. */
  continueWithVzor(item: SearchItem): void {
    const node = this._bindToRequest();
    if (!node || !this.editor) return;
    this.editor.focusEditable(node, true);
    this.editor.setContinueWithVzor(this.#templateOf(item));
  }

  /** The host's answer: the template's free text alone. */
  insertAsText(item: SearchItem): void {
    const node = this._bindToRequest();
    if (!node || !this.editor) return;
    this.editor.focusEditable(node, true);
    this.editor
      .insertTemplateAsText(this.#templateOf(item))
      .catch((error) => console.error("Template could not be inserted", error));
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
