import { escapeHtml, htmlToText, textToValue } from "../../../shared/html-text.ts";
import { asText, sameText } from "../../../shared/scalar.ts";
import { deepMerge } from "../deep-merge.ts";
import type { DomElement } from "../dom.ts";
import { Dropdown, type DropdownItem, type DropdownOptions } from "../dropdown.ts";
import type { FieldPlace } from "../editor-interface.ts";
import type { Title } from "../title.ts";
import { Field, type FieldInput, type FormattedValue } from "./field.ts";
import { FieldSearch } from "./field-search.ts";
import { typedText } from "./typed-text.ts";

export interface ListItem {
  /** An object is stored member by member. */
  id: string | number | null | { [member: string]: string };
  /** Plain text. */
  label: string;
  /** Stands beside the label in the list, and is no part of the value. */
  hint?: string;
  /** Opens when the item is chosen; its value is laid over the item's. */
  action?: FieldSearch;
}

/** Values chosen earlier, offered beside the items (`ExpandHistory`). */
export interface HistorySource {
  getValues(): Promise<FormattedValue[]>;
  addValue(value: FormattedValue): Promise<void>;
  removeValue(value: FormattedValue): Promise<void>;
}

export type ListEntry = ListItem | HistorySource;

/** A value that was chosen earlier, and the histories' memory of it. */
type RememberedValue = FormattedValue & { historySource?: HistorySource };
type Choice = ListItem | RememberedValue;

/** The entries, a function giving them, or the name of the application data that does. */
// biome-ignore lint/suspicious/noExplicitAny: the function may expect its own field class
export type ListValues = ListEntry[] | ((field: any) => ListEntry[]) | string;

export function isListItem(entry: ListEntry): entry is ListItem {
  return !("getValues" in entry);
}

/** A remembered value may have lost its class; an id has it from a search in any case. */
function wasFoundBy(search: FieldSearch | undefined, { ids }: FormattedValue): boolean {
  const classId = asText(ids?.["classid"]);
  if (!search || !asText(ids?.["id"])) return false;
  return !classId || search.isResultTypeValid({ classId });
}

/** One value of a list, chosen from a dropdown or by cycling through the items. */
export class FieldList extends Field {
  static override _our = "FieldList";
  #values: ListValues;
  /** Laid over the dropdown's own options. */
  _options: DropdownOptions<Choice>;
  _cycleValues = false;
  _cycleOnDblClick = false;
  _dropdown: Dropdown<Choice> | undefined;
  /** A choice belongs there, whatever this definition served since the list opened. */
  #openedAt: FieldPlace | undefined;

  constructor(
    name: string,
    title: string | Title<Field> = "",
    help = "",
    values: ListValues = [],
    options: DropdownOptions<Choice> = {},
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

  #formatItem(item: ListItem): FormattedValue {
    return { value: textToValue(item.label), props: { value: item.id } };
  }

  #dropUnknown(value: FormattedValue): FormattedValue {
    const id = value.props?.["value"];
    if (!this._checkValueValid || !id) return value;
    const known = this.values.some((item) => isListItem(item) && sameText(item.id, id));
    return known ? value : { value: "" };
  }

  /**
   * Imports and older programs stored only what is shown, or what the search of an item has found: other fields depend
   * on which item that is.
   */
  #findItem(value: FormattedValue): FormattedValue {
    const text = typedText(value.value ?? "");
    if (!text || asText(value.props?.["value"])) return value;
    const item = this.values
      .filter(isListItem)
      .find(({ label, action }) => typedText(textToValue(label)) === text || wasFoundBy(action, value));
    return item ? { ...value, props: { ...value.props, value: item.id } } : value;
  }

  override _formatValue(value: FieldInput): FormattedValue {
    if (typeof value === "object" && value !== null) {
      const isComplete = "props" in value || "historySource" in value;
      return this.#dropUnknown(
        isComplete ? this.#findItem(value) : this.#formatItem(value as unknown as ListItem),
      );
    }
    // Typed text arrives as the element's HTML.
    const text = typeof value === "string" ? typedText(value) : value;
    const chosen = this.values.find((item) => isListItem(item) && (item.id === value || item.id === text));
    if (chosen) return this.#formatItem(chosen as ListItem);
    return { value: this._allowUserOverride ? String(value ?? "") : "" };
  }

  override setValue(value: FieldInput, defaultValue = false): this {
    if (
      this.node &&
      !defaultValue &&
      typeof value === "object" &&
      value !== null &&
      "historySource" in value
    ) {
      const { historySource: _source, ...kept } = value as RememberedValue;
      this.#remember(kept);
      return super.setValue(kept);
    }
    return super.setValue(value, defaultValue);
  }

  /** The item that searches; the histories hold what it has found. */
  get #searching(): ListItem | undefined {
    return this.values.filter(isListItem).find(({ action }) => action);
  }

  /** Search fields share the memory: the id of an item would stand there for the name that was found. */
  #remember(value: FormattedValue): void {
    const { value: _item, ...props } = value.props ?? {};
    const kept = this.#searching ? { ...value, props } : value;
    for (const source of this.values) {
      if (isListItem(source)) continue;
      source.addValue(kept).catch((error) => console.error("Value could not be remembered", error));
    }
  }

  // Editing

  override _openCustomEditor(_payload?: unknown): void {
    const { node, editor } = this;
    if (!node || !editor) return;
    this.#openedAt = editor.placeOf(node);
    this.#entries()
      .then((entries) => {
        // The histories take their time; the doctor may have gone on.
        if (editor.getCurrentField() !== this || this.node !== node) return;
        // The right button has opened a menu here: the keys are its own.
        const open = editor._dropdownOpened;
        if (open && open !== this._dropdown) return;
        this._dropdown ??= this.#createDropdown();
        this._dropdown.setItems(entries);
        this._dropdown.open(node as unknown as Element);
      })
      .catch((error) => console.error("List could not be opened", error));
  }

  override _closeCustomEditor(): void {
    this._dropdown?.close();
  }

  #createDropdown(): Dropdown<Choice> {
    const dropdown: Dropdown<Choice> = new Dropdown<Choice>({
      closeOnEsc: true,
      closeOnOutsideClick: false,
      advancedPositionCalculation: true,
      onSelect: (choice) => this.#choose(choice),
      onDelete: (choice) => {
        const { historySource, ...value } = choice as RememberedValue;
        historySource?.removeValue(value).catch((error) => console.error("Value was not removed", error));
      },
      ...this._options,
      onOpen: () => {
        if (this.editor) this.editor._dropdownOpened = dropdown;
      },
      onClose: () => {
        if (this.editor?._dropdownOpened === dropdown) this.editor._dropdownOpened = false;
      },
    });
    return dropdown;
  }

  #choose(choice: Choice): void {
    const { editor } = this;
    const node = this.#openedAt?.find();
    if (!node || !editor) return;
    this.node = node;
    this._dropdown?.close();
    if ("action" in choice && choice.action) {
      const search = this.#nestedSearch(choice as ListItem & { action: FieldSearch });
      search.openEditor(node, true);
      return;
    }
    this.setValue(choice as FieldInput);
    editor.moveOnFromChoice();
  }

  /** The search of an item, set up to give this list its value. */
  #nestedSearch(item: ListItem & { action: FieldSearch }): FieldSearch {
    const search = item.action;
    search.parentField = this;
    search.setEditor(this.editor);
    search.mergeValueWith(this.#formatItem(item));
    search.onSetValue((value) => this.#remember(value));
    return search;
  }

  async #entries(): Promise<DropdownItem<Choice>[]> {
    const nested = this.#searching;
    const search = nested?.action ?? new FieldSearch("");
    const entries = this.values.map(async (entry): Promise<DropdownItem<Choice>[]> => {
      if (isListItem(entry)) {
        const hint = entry.hint ? `<span class="search-keywords">${escapeHtml(entry.hint)}</span>` : "";
        return entry.label ? [{ key: escapeHtml(entry.label) + hint, value: entry, options: {} }] : [];
      }
      const values = await entry.getValues().catch((error) => {
        console.debug("No history", error);
        return [];
      });
      return values.map((remembered) => {
        const shown = search._formatValue(remembered);
        const value = nested ? deepMerge(this.#formatItem(nested), shown) : remembered;
        const key = escapeHtml(htmlToText((nested ? value : shown).value));
        return { key, value: { ...value, historySource: entry }, options: { removable: true } };
      });
    });
    return (await Promise.all(entries)).flat();
  }

  override _openCurrentValue(): void {
    const { node } = this;
    const id = node?.getAttribute("data-prop-value");
    if (!node || id === null) return;
    for (const item of this.values) {
      if (!isListItem(item) || !item.action || !sameText(item.id, id)) continue;
      this._dropdown?.close();
      const search = this.#nestedSearch(item as ListItem & { action: FieldSearch });
      search.node = node;
      search.openCurrentValue();
    }
  }

  /** Sets the item behind the present one, after the last one the first. */
  _setNextValue(): void {
    const { node, editor } = this;
    if (!node || this.isReadonly) return;
    const items = this.values.filter(isListItem);
    const id = node.getAttribute("data-prop-value");
    const text = node.textContent;
    const at = items.findIndex((item) => (id === null ? item.label === text : sameText(item.id, id)));
    const next = items[(at + 1) % items.length];
    if (!next) return;
    // A double click may have begun beside it; undone, the doctor is here again.
    editor?.setCaretAtStart(node);
    this.setValue(next as unknown as FieldInput);
    this.node = node;
    editor?.setCaretAtStart(node as DomElement);
  }

  override handleDoubleClick(event: Event): void {
    if (!this._cycleOnDblClick) return;
    event.preventDefault();
    this._setNextValue();
  }

  override handleHotkey(key: string, action: string | undefined, event: Event): boolean {
    const kbd = this.editor?.getKbd() ?? {};
    // Wherever the caret stands: a click puts it behind the letters of an item, which nobody types.
    if (this._cycleValues && key === kbd["space"] && !this.isReadonly) {
      event.preventDefault();
      this._setNextValue();
      return true;
    }
    // What was chosen is the value; there is nothing to take over.
    if ([kbd["newLine"], kbd["next"], kbd["previous"]].includes(key)) return false;
    return super.handleHotkey(key, action, event);
  }
}
