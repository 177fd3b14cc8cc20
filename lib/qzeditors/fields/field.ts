import { escapeHtml, htmlToExactText } from "../../../shared/html-text.ts";
import { hasColumns } from "../../../shared/in-columns.ts";
import type { FieldValue, Scalar, SectionEntry } from "../../../shared/types/record.ts";
import { flattenObject } from "../data/names.ts";
import { parseValue, type SectionData } from "../data/read.ts";
import { deepMerge } from "../deep-merge.ts";
import { type DomElement, findFieldElement, isPage, newElement, setStyle } from "../dom.ts";
import {
  type AppDataProvider,
  fireEditorEvent,
  type InsertPosition,
  type MenuEntry,
  type RecordEditor,
} from "../editor-interface.ts";
import { hideMessage, showMessage, toggleMessage } from "../message.ts";
import type { Section } from "../sections/section.ts";
import { Title } from "../title.ts";
import {
  INVISIBLE_CHAR,
  OPEN_ALWAYS,
  OPEN_IF_EMPTY,
  OPEN_ON_HOTKEY,
  type OpenMode,
  TYPED,
  VISITED,
} from "./constants.ts";
import { typedText } from "./typed-text.ts";
import {
  bringBack,
  giveUpExprEditing,
  isEditingExpr,
  markTyped,
  noteEntered,
  noteWritten,
  takeBack,
  valueBefore,
} from "./value-before.ts";

/** What a class's formatting gives: like a `FieldValue`, but nothing has to be there. */
export type FormattedValue = Partial<Omit<FieldValue, "value">> & { value?: string | null };

/** What `setValue` accepts: display HTML, a value object, an id or item of a list, a number, or nothing. */
export type FieldInput = Scalar | undefined | (FormattedValue & { [key: string]: unknown });

// A field is declared with its own class in a chain, so callbacks name that class where they need it.
// biome-ignore lint/suspicious/noExplicitAny: a callback may expect any of the field classes
export type AnyField = any;

/** Gives the new value; nothing (null or undefined) leaves the field as it is. */
export type CalcFn = (data: SectionData, field: AnyField, force: boolean) => FieldInput;
export type ShowFieldRule = (data: SectionData, field: AnyField) => unknown;

export type Highlight = boolean | string | string[] | null | undefined;

function highlightClasses(config: Highlight): string {
  if (!config) return "";
  if (config === true) return "highlight";
  return [config]
    .flat()
    .map((word) => `highlight-${word}`)
    .join(" ");
}

/** What the host asks of a field: sections found in the history to insert, or what its class adds. */
export interface FieldCommand {
  action: string;
  section?: SectionEntry | SectionEntry[];
  [detail: string]: unknown;
}

const INSERT_COMMANDS: { [action: string]: InsertPosition | undefined } = {
  insert_section: undefined,
  append_section: "last",
  substitute_section: "replace",
};

/** Shared by all editors of a page; see `Field.openHistorySearch`. */
export let OPEN_HISTORY_SEARCH = false;

function errorBubble(node: DomElement, field: Field | undefined): string {
  const error = node.getAttribute("data-error");
  return escapeHtml(error && field ? field._explainError(error) : error);
}

/**
 * The definition of one field of a section kind. It serves all sections of the kind in all records: nothing
 * that belongs to one section may stay on it, only `node` points at the element of the current operation.
 */
export class Field {
  /** Class name: the first CSS class of the element. A class that registers none has its parent's. */
  static _our = "Field";

  name: string;
  type: string;
  parent: Section | undefined;
  editor: RecordEditor | undefined;
  /** The element of the current operation. After an `await` it may belong to another section. */
  node: DomElement | undefined;
  /** Search fields keep their value history here. */
  history: unknown = false;

  default: FieldInput | ((field: AnyField) => FieldInput);
  nextLine = false;
  _allowUserOverride: boolean | undefined;
  _lock = false;
  _readonly: boolean | ((field: AnyField) => boolean) = false;
  /** Told to whoever writes there all the same. */
  _whyReadonly = "Tento údaj sa vypĺňa sám";
  _dontCopy = false;
  /** An official number: it stands on one document alone, so that copies begin without it. */
  _isDocumentNumber = false;
  /** It belongs to the one case, person or day for which it was written. */
  _isOfOneCase = false;
  /** What was found out about the patient: his drugs, his address, a measured value. */
  _isOfPatient: boolean | undefined;
  /** Whoever takes the value out of a section and pastes that elsewhere finds no default there. */
  _staysEmpty = false;
  _showOnlyInEditor = false;
  _info: string | false = false;
  _invisible = false;
  _minor = false;
  _useLastValue: boolean | undefined;
  _checkValueValid = false;
  _maxText: number | false = false;
  _minText: number | false = false;
  _keepsColumns = false;
  _highlight = { field: "", label: "" };
  _onSetValue: ((value: FormattedValue, field: AnyField) => void) | undefined;
  _showIfFn: ShowFieldRule | undefined;
  /** What the doctor is told that he typed wrong. */
  _noun = "Údaj";
  /** Stands behind a text that can't be read where nothing stood before. */
  _whenUnread: FieldInput = "";
  _autoOpen: OpenMode = OPEN_IF_EMPTY;
  _ignoreCustomEditWhenVisited = false;
  _calcFn: CalcFn | undefined;
  /** The calculation counts from the record's time, in sections for which this holds. */
  _followsTimeIf: ShowFieldRule | undefined;

  _value: FieldInput;
  _error: string | false = false;
  _mergeValueWith: FormattedValue | undefined;
  _postParentCalc: [basedOn: string[], calcFn: CalcFn][] = [];
  _leftEmpty = false;
  readonly #title: Title<Field>;
  #help = "";

  constructor(name: string, title: string | Title<Field> = "", help = "", type = "text") {
    this.name = name;
    this.#title = (title instanceof Title ? title : new Title<Field>(title)).setParent(this);
    this.help = help;
    this.type = type;
  }

  /** While on, a field that opens its editor starts the history search of its section instead. */
  static openHistorySearch(flag: boolean): void {
    OPEN_HISTORY_SEARCH = flag;
  }

  /** The status bar shows it while the field is edited. */
  get help(): string {
    return this.#help;
  }

  set help(text: string) {
    this.#help = text;
  }

  // Declaration

  setDefault(value: FieldInput | ((field: AnyField) => FieldInput)): this {
    this.default = value;
    return this;
  }

  allowUserOverride(value = true): this {
    this._allowUserOverride = value;
    return this;
  }

  setLock(lock = true): this {
    this._lock = lock;
    return this;
  }

  readonly(readonly: boolean | ((field: AnyField) => boolean) = true, why = this._whyReadonly): this {
    this._readonly = readonly;
    this._whyReadonly = why;
    return this;
  }

  dontCopy(dontCopy = true): this {
    this._dontCopy = dontCopy;
    return this;
  }

  documentNumber(): this {
    this._isDocumentNumber = true;
    return this;
  }

  /** A document that is written anew from this one begins without it; what is pasted keeps it. */
  ofOneCase(): this {
    this._isOfOneCase = true;
    return this;
  }

  /** A template that is made of a visit leaves it out; what is written on the template's own page stays. */
  ofPatient(flag = true): this {
    this._isOfPatient = flag;
    return this;
  }

  showOnlyInEditor(flag = true): this {
    this._showOnlyInEditor = flag;
    return this;
  }

  info(info: string | false): this {
    this._info = info;
    return this;
  }

  invisible(flag = true): this {
    this._invisible = flag;
    return this;
  }

  highlight(config: Highlight | { field?: Highlight; label?: Highlight } = true): this {
    if (typeof config === "object" && config !== null && !Array.isArray(config)) {
      this._highlight = { field: highlightClasses(config.field), label: highlightClasses(config.label) };
    } else {
      this._highlight = { ...this._highlight, field: highlightClasses(config) };
    }
    return this;
  }

  minor(flag = true): this {
    this._minor = flag;
    return this;
  }

  useLastValue(flag = true): this {
    this._useLastValue = flag;
    return this;
  }

  checkValueValid(flag = true): this {
    this._checkValueValid = flag;
    return this;
  }

  setMaxText(length: number | false): this {
    this._maxText = length;
    return this;
  }

  setMinText(length: number | false): this {
    this._minText = length;
    return this;
  }

  /** Laboratories set tables with blanks: a value of several lines is shown as one. */
  keepColumns(): this {
    this._keepsColumns = true;
    return this;
  }

  onNextLine(value = true): this {
    this.nextLine = value;
    return this;
  }

  onSetValue(callback: (value: FormattedValue, field: AnyField) => void): this {
    this._onSetValue = callback;
    return this;
  }

  showIf(rule: ShowFieldRule): this {
    this._showIfFn = rule;
    return this;
  }

  setAutoOpen(mode: OpenMode): this {
    this._autoOpen = mode;
    return this;
  }

  ignoreCustomEditorWhenVisited(flag = true): this {
    this._ignoreCustomEditWhenVisited = flag;
    return this;
  }

  setEditor(editor: RecordEditor | undefined): this {
    this.editor = editor;
    return this;
  }

  setParent(section: Section): this {
    this.parent = section;
    for (const [basedOn, calcFn] of this._postParentCalc) this.#registerCalc(section, basedOn, calcFn);
    this._postParentCalc = [];
    return this;
  }

  /** The next value set is laid over this one. */
  mergeValueWith(value: FormattedValue): void {
    this._mergeValueWith = value;
  }

  expandHistory(_fieldName: string): this {
    throw new Error("Expanding history is only supported in FieldSearch");
  }

  title(): Title<Field> {
    return this.#title;
  }

  getAppData(type: string): AppDataProvider {
    return this.parent?.getAppData(type) ?? (() => null);
  }

  // Classes with an editor of their own (a list, a picker, a wizard) have this method.
  _openCustomEditor?(payload?: unknown): void;

  _closeCustomEditor(): void {}

  /** Of the section to which the present element belongs. */
  _sectionData(): SectionData {
    const section = this.node && this.editor?.getParentSection(this.node);
    return section ? parseValue(section.innerHTML) : {};
  }

  // Rendering

  reset(): this {
    this._value = undefined;
    this._error = false;
    this._leftEmpty = false;
    this.node = undefined;
    return this;
  }

  /** The next rendering shows neither last value nor default: what was not stored is not shown as if it were. */
  leaveEmpty(): void {
    this._leftEmpty = true;
  }

  #chooseValue(): FieldInput {
    if (this._leftEmpty) return null;
    if (this._value !== undefined) return this._value;
    const last = this._useLastValue && this.parent?.findLastValue(this.name);
    if (last) return last as FieldInput;
    return this.newValue();
  }

  /** What the field of a new section holds. */
  newValue(): FieldInput {
    return typeof this.default === "function" ? this.default(this) : this.default;
  }

  #stateClasses(): string[] {
    const readonly = typeof this._readonly === "function" ? this._readonly(this) : this._readonly;
    return [
      (this.constructor as typeof Field)._our,
      this._openCustomEditor ? "hasActions" : "",
      readonly ? "readonly" : this._lock ? "locked" : "",
      this._dontCopy ? "dontCopy" : "",
      this._invisible ? "invisible" : "",
      this._minor ? "minor" : "",
      this._highlight.field,
    ].filter(Boolean);
  }

  /** What stands before a field: a new line, or a sign that keeps the label apart from the field before it. */
  _separator(label: string): string {
    if (this.nextLine) return "<br />";
    return label ? INVISIBLE_CHAR : "";
  }

  toHtml(): string {
    const node = newElement("div");
    node.className = this.#stateClasses().join(" ");
    node.setAttribute("data-name", this.name);
    if (this._minText) setStyle(node, "min-width", `${this._minText}ch`);

    const value = this.#chooseValue();
    const given = typeof value === "object" && value !== null ? value : undefined;
    if (value !== null) {
      this.node = node;
      if (given?.expr) this.setExpr(given.expr);
      this.setValue(value, true);
      if (given?.error) this.setError(given.error);
      this.node = undefined;
    }

    if (this._keepsColumns && hasColumns(node.innerHTML)) node.className += " in-columns";

    const content = given && "value" in given ? given.value : value;
    // An emptied field keeps a line break, which is no value.
    const hasValue = !this._showOnlyInEditor && Boolean(content) && content !== "<br>";
    if (!hasValue) node.className = `_noval ${node.className}`;
    const labelClasses = [this._invisible ? "invisible" : "", this._highlight.label]
      .filter(Boolean)
      .join(" ");
    const label = this.title().setCssClass(labelClasses).toHtml(hasValue);
    return this._separator(label) + label + node.outerHTML;
  }

  // Values

  /** Turns what `setValue` receives into the value to write. */
  _formatValue(value: FieldInput): FormattedValue {
    return typeof value === "object" && value !== null ? value : { value: value as string };
  }

  /** `defaultValue` true tells neither callback nor editor. */
  setValue(value: FieldInput, defaultValue = false): this {
    const { node } = this;
    if (!node) {
      this._value = value;
      return this;
    }
    node.removeAttribute("data-error");
    node.removeAttribute(TYPED);
    let formatted = this._formatValue(value ?? "");
    if (this._mergeValueWith) {
      formatted = deepMerge(this._mergeValueWith, formatted);
      this._mergeValueWith = undefined;
    }
    this._clearIdsAndProps();
    this.setIds(formatted.ids, formatted.itemId);
    this.setProps(formatted.props);
    this.setText(formatted.value);
    noteWritten(node);
    this._limitWidth(node);
    if (!defaultValue && this.editor) {
      this._onSetValue?.(formatted, this);
      fireEditorEvent(this.editor, "set-field-editor-value", this);
    }
    return this;
  }

  _clearIdsAndProps(): void {
    for (const attribute of this.node?.getAttributeNames() ?? []) {
      if (/^data-(?:id|prop)/.test(attribute)) this.node!.removeAttribute(attribute);
    }
  }

  setIds(ids: FormattedValue["ids"], itemId?: string): void {
    const all = ids ?? { id: itemId };
    for (const [key, value] of Object.entries(all)) {
      if (value === null || value === undefined) continue;
      this.node?.setAttribute(key === "id" ? "data-id" : `data-id-${key}`, String(value));
    }
  }

  setProps(props: FormattedValue["props"]): void {
    for (const [key, value] of Object.entries(flattenObject(props ?? {}))) {
      if (value !== null && value !== undefined) this.node?.setAttribute(`data-prop-${key}`, String(value));
    }
  }

  /** Shows the text of display HTML; whatever it names is neither loaded nor run. */
  setText(html: string | null | undefined): void {
    if (this.node) this.node.textContent = htmlToExactText(html);
  }

  /**
   * Only a page measures widths. A text that is short enough in any letters needs no edge where it is cut: of hundreds
   * of results, the browser would reckon with each one's at every key.
   */
  _limitWidth(node: DomElement): void {
    if (!this._maxText || !isPage()) return;
    const text = node.textContent;
    if (text) node.setAttribute("title", text);
    else node.removeAttribute("title");
    setStyle(node, "width", text ? `${this._maxText}ch` : undefined);
    const isShort = text && text.length * 1.5 <= this._maxText;
    setStyle(node, "overflow", isShort ? "visible" : undefined);
    node.classList.toggle("truncate", Boolean(text));
  }

  getValue(): FieldValue | null | Field["default"] {
    const section = this.node ? undefined : this.editor?.getCurrentSection();
    const node = this.node ?? (section && findFieldElement(section, this.name));
    if (!node) return this.default;
    const name = node.getAttribute("data-name");
    return name === null ? null : (parseValue(node.outerHTML)[name] ?? null);
  }

  /** Whether the doctor typed since the value was written. The element knows; this definition serves others too. */
  valueChanged(): boolean {
    return this.node !== undefined && this.node.getAttribute(TYPED) !== null;
  }

  setError(error: string | false | null | undefined): void {
    if (!this.node) this._error = error || false;
    else if (error) this.node.setAttribute("data-error", error);
    else this.node.removeAttribute("data-error");
  }

  getError(): string | false {
    return this.node ? this.node.getAttribute("data-error") || false : this._error;
  }

  /** What the doctor reads of the error that is stored. */
  _explainError(error: string): string {
    return error;
  }

  // Expressions: a text that begins with "=" is kept beside the value that it gives

  /** What follows the "="; false when the text is no expression. */
  _parseExpr(text: string): string | false {
    return /^=(.+)$/.exec(text)?.[1] ?? false;
  }

  _evalExpr(text: string): FormattedValue | false {
    const expression = this._parseExpr(text);
    return expression !== false && this._formatValue(expression);
  }

  /**
   * A committed text is the element's HTML. Fields that read numbers, dates or dosages from it override this
   * with `typedText`, or a blank at its end ("80&nbsp;") would spoil what the doctor typed.
   */
  _committedText(html: string): string {
    return html;
  }

  /** Gives the value to set for a committed text. */
  evalExpr(text: string): FieldInput {
    const committed = this._committedText(text);
    const result = this._evalExpr(committed);
    this.setExpr(result && committed);
    return result || text;
  }

  setExpr(text: string | false): void {
    if (text) this.node?.setAttribute("data-expr", text);
    else this.node?.removeAttribute("data-expr");
  }

  // Calculations

  /** `force` is true when the user asks for the calculation of this field. */
  setCalc(basedOn: string[], calcFn: CalcFn): this {
    this._calcFn = calcFn;
    if (this.parent) this.#registerCalc(this.parent, basedOn, calcFn);
    else this._postParentCalc.push([basedOn, calcFn]);
    return this;
  }

  #registerCalc(section: Section, basedOn: string[], calcFn: CalcFn): void {
    section.addCalc(basedOn, (_section, sectionElement) => {
      // A section that was made from another one may have replaced this field.
      if (section.fields.includes(this)) this._evalCalc(calcFn, sectionElement, false);
    });
  }

  _evalCalc(calcFn: CalcFn, section: DomElement, force: boolean): void {
    const node = findFieldElement(section, this.name);
    if (!node) return;
    this.node = node;
    const result = calcFn(parseValue(section.innerHTML), this, force);
    if (result !== undefined && result !== null) {
      // The calculation may have bound this definition elsewhere, as by setting another field.
      this.node = node;
      this.setValue(result);
    }
  }

  /** The calculation counts from the record's time, which may change when the section is written. */
  followsTime(rule: ShowFieldRule = () => true): this {
    this._followsTimeIf = rule;
    return this;
  }

  /** Whether the calculated value stands there, and none that somebody has chosen. */
  isFromTime(node: DomElement): boolean {
    const section = this.editor?.getParentSection(node);
    if (!section || !node.textContent || !this._calcFn || !this._followsTimeIf) return false;
    this.node = node;
    const data = parseValue(section.innerHTML);
    if (!this._followsTimeIf(data, this)) return false;
    return this._formatValue(this._calcFn(data, this, true)).value === node.textContent;
  }

  recalc(): void {
    const section = this.node && this.editor?.getParentSection(this.node);
    if (this._calcFn && section) this._evalCalc(this._calcFn, section, true);
  }

  // Editing. The editor calls these for the field that holds the caret

  /** `field` is the definition of the node. */
  static showError(node: DomElement, field?: Field): void {
    showMessage(node, "error", errorBubble(node, field));
  }

  static hideError(node: DomElement): void {
    hideMessage(node);
  }

  static toggleError(node: DomElement, field?: Field): void {
    toggleMessage(node, "error", errorBubble(node, field));
  }

  /** Neither typing nor the field's own editor may change it. */
  get isReadonly(): boolean {
    const classes = this.node?.classList;
    return Boolean(classes?.contains("readonly") || classes?.contains("locked"));
  }

  /** `force`: true for the field-editor key, false when the focus came from outside the editor. */
  openEditor(node: DomElement, force?: boolean, payload?: unknown): void {
    this.node = node;
    noteEntered(node);
    if (this.editor) fireEditorEvent(this.editor, "open-field-editor", this);
    if (OPEN_HISTORY_SEARCH) this.editor?.searchSectionHistory();
    else if (this.#opensOwnEditor(node, force)) this._openCustomEditor?.(payload);
    if (this._ignoreCustomEditWhenVisited) node.setAttribute(VISITED, "true");
  }

  #opensOwnEditor(node: DomElement, force: boolean | undefined): boolean {
    if (force) return true;
    if (this.isReadonly || this._autoOpen === OPEN_ON_HOTKEY) return false;
    if (this._autoOpen === OPEN_ALWAYS) return true;
    return force !== false && node.getAttribute(VISITED) === null && !node.textContent?.trim();
  }

  /** `takesOver` false leaves the typed text as it is: the record is about to be another one. */
  closeEditor(takesOver = true): void {
    const { node } = this;
    if (this.editor) fireEditorEvent(this.editor, "close-field-editor", this);
    if (!node) return;
    this.#endExprEditing(false);
    if (takesOver) this.takeOver();
    this.node = node;
    this._closeCustomEditor();
    hideMessage(node);
  }

  /** Makes what was typed the value. */
  takeOver(): void {
    if (this.valueChanged()) this._commit();
  }

  _commit(): void {
    const { node } = this;
    if (!node || takeBack(node)) return;
    const text = node.innerHTML;
    const typed = typedText(text);
    if (typed && !this._canRead(typed)) this.#refuse(node, text);
    else this.setValue(node.getAttribute("data-expr") === null ? this.evalExpr(text) : text);
  }

  /** Whether the field can make a value of what was typed. */
  _canRead(_typed: string): boolean {
    return true;
  }

  /** The value before the typed text comes back, if there was any, and the doctor is told. */
  #refuse(node: DomElement, html: string): void {
    const before = valueBefore(node);
    if (before && typedText(before.html)) bringBack(node, before);
    else this.setValue(this._whenUnread);
    this._tellOfTyped(node, typedText(html), `sa nedá prečítať, ostáva ${node.textContent || "prázdny"}`);
  }

  /** The field holds something else than was typed there. The hand is in the next one by now. */
  _tellOfTyped(node: DomElement, typed: string, whatBecame: string): void {
    const section = this.editor?.getParentSection(node);
    this.editor?.uiMessage({
      id: `unreadable-${section?.getAttribute("data-x-id")}-${this.name}`,
      text: `${this._noun} "${escapeHtml(typed)}" ${escapeHtml(whatBecame)}.`,
      severity: 5,
      autoremove: 12_000,
      stays: true,
    });
  }

  /** Codes, an expression, or somebody who is told of new values: a stray key must not cost them. */
  get _hasMoreThanText(): boolean {
    return true;
  }

  /** The doctor changed the text by hand. An expression that is being edited is no value yet. */
  handleInput(): void {
    const { node } = this;
    if (!node || isEditingExpr(node)) return;
    markTyped(node, this._hasMoreThanText);
    if (this._allowUserOverride) this._clearIdsAndProps();
    node.removeAttribute("data-error");
    node.removeAttribute("data-expr");
  }

  /** Before a text is typed; true when the field has carried it out itself. */
  handleTyping(_text: string): boolean {
    return false;
  }

  handleDoubleClick(_event: Event): void {}

  /** Only texts of several lines have any. */
  insertLineBreak(): void {}

  #startExprEditing(node: DomElement): void {
    node.classList.add("edit-expr");
    node.setAttribute("data-expr-value", node.textContent ?? "");
    node.textContent = htmlToExactText(node.getAttribute("data-expr"));
  }

  /** The value is there again. With `applies`, the edited expression counts as typed over it. */
  #endExprEditing(applies: boolean): void {
    const { node } = this;
    if (!node || !isEditingExpr(node)) return;
    const typed = node.innerHTML;
    giveUpExprEditing(node);
    noteEntered(node);
    if (!applies) return;
    node.removeAttribute("data-expr");
    markTyped(node);
    node.innerHTML = typed;
  }

  openCurrentValue(): void {
    this._openCurrentValue?.();
  }

  // Classes that can show more of their value than its text have this method.
  _openCurrentValue?(): void;

  /** `key` is a text of the editor's key table; true when the field has taken it. */
  handleHotkey(key: string, _action: string | undefined, event: Event): boolean {
    const { node, editor } = this;
    if (!node || !editor) return false;
    const kbd = editor.getKbd();
    const { isReadonly } = this;
    const taken = () => {
      event.preventDefault();
      return true;
    };
    if (key === kbd["fieldEditor"] && !isReadonly) {
      event.preventDefault();
      this.#endExprEditing(false);
      this.openEditor(node, true, { event });
      return true;
    }
    if (key === kbd["openCurrentValue"] && !isReadonly) {
      this.openCurrentValue();
      return true;
    }
    const isEditing = isEditingExpr(node);
    if (key === kbd["editFieldExpr"] && node.getAttribute("data-expr") !== null) {
      if (isEditing) this.#endExprEditing(false);
      else this.#startExprEditing(node);
      return taken();
    }
    if (isEditing && (key === kbd["esc"] || key === kbd["newLine"])) {
      this.#endExprEditing(key === kbd["newLine"]);
      return false;
    }
    if ([kbd["newLine"], kbd["next"], kbd["previous"]].includes(key) && !isReadonly) {
      // An unchanged value stays as it was given: set again, it would lose files or report an old number as new.
      this.takeOver();
      return false;
    }
    if (key === kbd["lockField"] && !node.classList.contains("readonly")) {
      node.classList.toggle("locked");
      return false;
    }
    if (key === kbd["toggleFieldError"]) {
      Field.toggleError(node, this);
      return taken();
    }
    if (key === kbd["toggleFieldInfo"] && this._info) {
      toggleMessage(node, "info", this._info);
      return taken();
    }
    if (key === kbd["toggleSectionInfo"]) {
      const section = editor.getParentSection(node);
      const info = editor.getParentSectionObj(node)?.sectionInfo;
      if (!section || !info) return false;
      toggleMessage(section, "info", info);
      return taken();
    }
    if ([kbd["textBold"], kbd["textItalic"], kbd["textUnderline"]].includes(key)) return taken();
    return (isReadonly || this._allowUserOverride === false) && this.#handleUntypedKey(key, event);
  }

  /** A value that isn't typed goes as a whole. */
  #handleUntypedKey(key: string, event: Event): boolean {
    if (!["backspace", "shift+backspace", "ctrl+backspace", "del"].includes(key)) return false;
    if (this.editor?.containsHtml(this.editor.getSelectedHtml() ?? "")) return false;
    event.preventDefault();
    if ((key === "backspace" || key === "del") && !this.isReadonly) this.setValue(null);
    return true;
  }

  executeAction(command: FieldCommand): void {
    const { node, editor } = this;
    if (!Object.hasOwn(INSERT_COMMANDS, command.action) || !node || !editor) return;
    editor.focusEditable(node);
    if (!command.section) return;
    editor
      .insertSectionsFromHistory(
        [command.section].flat(),
        INSERT_COMMANDS[command.action] as "last" | "replace",
      )
      .catch((error) => console.error("Sections could not be inserted", error));
  }

  /** The menu of the section, the field's own entries behind those that concern the whole section. */
  getContextMenu(node: DomElement): MenuEntry[] {
    const section = this.editor?.getParentSection(node);
    const entries = (section && this.parent?.getContextMenu(section)) ?? [];
    const kbd = this.editor?.getKbd() ?? {};
    const own = [kbd["fieldEditor"], this._openCurrentValue && kbd["openCurrentValue"]];
    const all = [...own, kbd["searchSectionHistory"], kbd["lockField"]].filter((key) => key !== undefined);
    const behind = entries.indexOf(kbd["setSectionToMaskPanel"] ?? "");
    return entries.toSpliced(behind < 0 ? entries.length : behind, 0, ...all);
  }
}
