import type { FieldValue, SectionEntry } from "../../../shared/types/record.ts";
import { propNameToDataName, quoteattr, typedValue } from "../data/names.ts";
import { adjustProps, parseValue, type SectionData } from "../data/read.ts";
import { type DomElement, elementsIn, findFieldElement } from "../dom.ts";
import type { AppDataProvider, MenuEntry, RecordEditor } from "../editor-interface.ts";
import type { Field } from "../fields/field.ts";
import { FieldAction } from "../fields/field-action.ts";
import { FieldHtml } from "../fields/field-html.ts";
import { Title } from "../title.ts";
import { ContinueWithSectionBuilder } from "./continue-with-section.ts";
import { END_GROUP_ON_NOT_PREFERRED, type EndGroupRule } from "./groups.ts";
import { SECTION_PRIORITIES } from "./priorities.ts";

/** An entry of the editor's action dropdown. Without a callback the host hears of `event`. */
export interface SectionAction {
  label: string;
  callback?: (arg: { section: Section; action: SectionAction; data: SectionData }) => void;
  event?: string;
  isAvailable?: (data: SectionData) => boolean;
}

/** An entry of the section's menu in the patient's history. `action` names the host's callback factory. */
export interface SectionHistoryAction {
  label: string;
  action: string;
  payload?: (data: SectionData, section: DomElement) => unknown;
  dialog?: {
    view: string;
    fields: { name: string; label: string }[];
    payload: (values: { [name: string]: string }, data: SectionData, section: DomElement) => unknown;
  };
  isAvailable?: (data: SectionData, section: DomElement) => boolean;
}

export type CalcTrigger = (section: Section, element: DomElement, changed: string[]) => void;
/** The changed field, true when the whole section is evaluated, false when it was only loaded. */
export type ChangedField = Field | boolean;
// biome-ignore lint/suspicious/noExplicitAny: a validator may expect its own section class
export type Validator = (data: SectionData, section: any, changed: ChangedField) => void;

/** A text, or code and shortcut. */
export type CodeAndShortcut = string | [code: string, shortcut: string];
export type SectionToAppend = Section | string | (Section | string)[];

/**
 * The definition of one section kind: fields, rules and actions. One object serves all sections of the kind;
 * it is bound to an element (`node`) for one operation only.
 */
export class Section {
  code = "";
  shortcut = "";
  description: string;
  fields: Field[];
  fieldTriggers: { [fieldName: string]: CalcTrigger[] } = {};

  hideLabel = false;
  isCollapsible = false;
  defaultCollapse = false;
  sectionInfo: string | false = false;
  showIfFn: { [sectionId: string]: (data: SectionData) => unknown } = {};
  validateFn: Validator[] = [];
  constraintOnce = false;
  constraintNever = false;
  /** It tells of one patient alone: a template that is made of his visit has no such section. */
  isOfPatient = false;

  /** Fields whose calculations wait for the doctor: a section that is inserted filled in keeps what they give. */
  keptOnInsert: string[] = [];

  groupSection = false;
  endGroupWith: EndGroupRule | undefined;
  sectionToAppend: SectionToAppend | undefined;
  /** How many continuations the current chain of this kind has produced. */
  repeats = 0;

  node: DomElement | undefined;
  editor: RecordEditor | undefined;
  context: { appData?: { [key: string]: AppDataProvider } } | undefined;

  _title: Title<Section>;
  _props: { [key: string]: unknown } = {};
  _actions: SectionAction[] = [];
  _historyActions: SectionHistoryAction[] = [];
  _lastValue: SectionEntry | false = false;
  _searchKeywords: string | string[] | false = false;
  _preferSections: string[] | ((section: Section) => string[]) | undefined;
  _continueWithSection: ContinueWithSectionBuilder | undefined;
  _fieldsIdx: { [fieldName: string]: Field } | undefined;

  constructor(code: CodeAndShortcut, title: string | Title<Section>, description = "", fields: Field[] = []) {
    this.setCodeAndShortcut(code);
    this._title = this.#ownTitle(title);
    this.description = description;
    this.fields = fields;
    this.setupFields();
  }

  #ownTitle(title: string | Title<Section>): Title<Section> {
    return (title instanceof Title ? title : new Title<Section>(title)).setParent(this);
  }

  // Declaration

  setCodeAndShortcut(code: CodeAndShortcut): void {
    if (Array.isArray(code) && code.length !== 2) {
      console.error("Wrong section code/shortcut configuration", code);
      throw new Error(
        "Section code/shortcut configuration must be either a string or array of exactly 2 values",
      );
    }
    [this.code, this.shortcut] = Array.isArray(code) ? code : [code, code];
  }

  /** For subclasses that are another section kind with some changes. */
  _modify(
    code: CodeAndShortcut,
    title: string | Title<Section>,
    description: string,
    changeFields?: (fields: Field[]) => void,
  ): this {
    this.setCodeAndShortcut(code);
    this._title = this.#ownTitle(title);
    this.description = description;
    if (changeFields) {
      changeFields(this.fields);
      this.setupFields();
    }
    return this;
  }

  setupFields(): void {
    let nameless = 0;
    for (const field of this.fields) {
      if (!field.name) {
        if (nameless++) console.error("only one default field allowed", this.code);
        field.name = this.code;
      }
      field.setParent(this);
    }
  }

  /** The picker offers the section only while the record has none. */
  once(yes = true): this {
    this.constraintOnce = yes;
    return this;
  }

  /** The picker never offers the section. */
  never(yes = true): this {
    this.constraintNever = yes;
    return this;
  }

  noLabel(yes = true): this {
    this.hideLabel = yes;
    return this;
  }

  collapsible(yes = true, defaultCollapse = false): this {
    this.isCollapsible = yes;
    this.defaultCollapse = defaultCollapse;
    return this;
  }

  info(info: string | false): this {
    this.sectionInfo = info;
    return this;
  }

  /** Shows or hides another section of the edited record. */
  showIf(sectionId: string | number, rule: (data: SectionData) => unknown): this {
    this.showIfFn[sectionId] = rule;
    return this;
  }

  validate(validators: Validator | Validator[]): this {
    this.validateFn.push(...[validators].flat());
    return this;
  }

  addActions(actions: SectionAction | SectionAction[]): this {
    this._actions.push(...[actions].flat());
    return this;
  }

  setHistoryActions(actions: SectionHistoryAction[]): this {
    this._historyActions = actions;
    return this;
  }

  searchKeywords(words: string | string[]): this {
    this._searchKeywords = words;
    return this;
  }

  /** For all fields declared so far that don't say otherwise themselves. */
  useLastValue(flag = true): this {
    for (const field of this.fields) field._useLastValue ??= flag;
    return this;
  }

  ofPatient(yes = true): this {
    this.isOfPatient = yes;
    return this;
  }

  /** Its values were measured or found on one patient. Longer texts are the doctor's words, as a conclusion. */
  findings(): this {
    for (const field of this.fields) field._isOfPatient ??= !(field instanceof FieldHtml);
    return this;
  }

  /** Opens a group of the sections that follow; see `groups.ts` for how it ends. */
  makeGroupable(endGroupWith: EndGroupRule = END_GROUP_ON_NOT_PREFERRED): this {
    this.groupSection = true;
    this.endGroupWith = endGroupWith;
    if (!this.fields.length) {
      this.fields.push(new FieldAction("action"));
      this.setupFields();
    }
    return this.collapsible().appendSection();
  }

  preferSections(sections: string[] | ((section: Section) => string[])): this {
    if (!this.groupSection) {
      console.warn(`preferSections() can't be used on group ${this.code}, call makeGroupable() first`);
    } else if (!Array.isArray(sections) && typeof sections !== "function") {
      console.warn("preferSections() accepts only array or function as parameter");
    } else {
      this._preferSections = sections;
    }
    return this;
  }

  getPreferredSections(): string[] | false {
    const preferred = this._preferSections;
    return (typeof preferred === "function" ? preferred(this) : preferred) ?? false;
  }

  /** What the editor adds behind this section when it is the last one; true stands for a text section. */
  appendSection(section: true | SectionToAppend = true): this {
    this.sectionToAppend = section === true ? new SectionText() : section;
    return this;
  }

  /** What the editor adds when the doctor moves on from the record's last field. */
  continueWithSection(code: string | ((builder: ContinueWithSectionBuilder) => void)): this {
    const builder = new ContinueWithSectionBuilder(this);
    if (typeof code === "function") code(builder);
    else builder.code(code);
    this._continueWithSection = builder;
    return this;
  }

  setEditor(editor: RecordEditor | undefined): void {
    this.editor = editor;
  }

  /** Application data for a definition that is used without an editor. */
  setContext(context: Section["context"]): void {
    this.context = context;
  }

  title(): Title<Section> {
    return this._title;
  }

  getAppData(key: string): AppDataProvider {
    if (this.editor) return this.editor.getAppData(key);
    return this.context?.appData?.[key] ?? (() => null);
  }

  getHistoryActions(): SectionHistoryAction[] {
    return this._historyActions;
  }

  getActions(section = this.editor?.getCurrentSection()): SectionAction[] {
    let data: SectionData | undefined;
    return this._actions.filter((action) => {
      if (!action.isAvailable) return true;
      data ??= parseValue(section?.innerHTML ?? "");
      return action.isAvailable(data);
    });
  }

  // Use for one section

  reset(): this {
    this.node = undefined;
    this._props = {};
    for (const field of this.fields) field.reset();
    return this;
  }

  byName(): { [fieldName: string]: Field };
  // biome-ignore lint/suspicious/noExplicitAny: the caller knows the class of its field
  byName<F extends Field = any>(name: string): F;
  /** The field of that name, bound to its element when the section is in an editor. */
  byName(name?: string): Field | { [fieldName: string]: Field } | undefined {
    this._fieldsIdx ??= Object.fromEntries(this.fields.map((field) => [field.name, field]));
    if (name === undefined) return this._fieldsIdx;
    const field = Object.hasOwn(this._fieldsIdx, name) ? this._fieldsIdx[name] : undefined;
    if (field && this.editor) {
      const section = this.node ?? this.editor.getCurrentSection();
      field.node = section && findFieldElement(section, name);
    }
    return field;
  }

  getErrors(): Field[] {
    return this.fields.filter((field) => field.getError());
  }

  hasError(): boolean {
    return this.getErrors().length > 0;
  }

  /** The same field in the patient's newest other section of this kind. */
  findLastValue(fieldName: string): FieldValue | false {
    if (!this._lastValue) {
      const helpers = this.getAppData("editorHelpers")();
      this._lastValue = helpers?.findLastSectionInHistory?.(this.code) || false;
    }
    const stored = this._lastValue ? this._lastValue.value?.[fieldName] : undefined;
    return stored ? adjustProps(stored) : false;
  }

  /** What a new section of the patient takes over, outside of a rendering: the next one may be another patient's. */
  carriedOn(fieldName: string): FieldValue | false {
    const last = this.findLastValue(fieldName);
    this._lastValue = false;
    return last;
  }

  // Rendering

  /** Takes an id, or the editor, which then gives the next one. */
  toHtml(idOrEditor?: string | number | Pick<RecordEditor, "_getNextSectionId">): string {
    const id = (typeof idOrEditor === "object" ? idOrEditor._getNextSectionId() : idOrEditor) || "";
    const classes = [
      this.isCollapsible && "can-collapse",
      this.isCollapsible && this.defaultCollapse && "collapsed",
      this.groupSection && "group-parent",
    ].filter(Boolean);
    const attributes = new Map([
      ["data-x-id", String(id)],
      ["data-type", this.code],
    ]);
    if (this.groupSection) attributes.set("data-group", "true");
    attributes.set("class", classes.join(" "));
    for (const [key, value] of Object.entries(this._props)) {
      const text = propToText(value);
      if (text === undefined) attributes.delete(propToAttribute(key));
      else attributes.set(propToAttribute(key), text);
    }

    const parts = [this._toHtmlIcons(this._props), this.hideLabel ? "" : this._title.toHtml()];
    this._toHtmlFields(parts, id);
    this._lastValue = false;
    const tag = [...attributes].map(([name, value]) => ` ${name}="${quoteattr(value)}"`).join("");
    return `<section${tag}>${parts.join("")}</section>`;
  }

  /** Sections with a layout of their own override this. */
  _toHtmlFields(parts: string[], _id: string | number): void {
    for (const field of this.fields) parts.push(field.toHtml());
  }

  #icons({ priority, comment }: { priority?: unknown; comment?: unknown }): string {
    const icon = (classes: string, name: string, title = "") =>
      `<i class="material-icons ${classes}"${title && ` title="${title}"`}>${name}</i>`;
    const level = Number(priority ?? 0);
    let html = "";
    if (level) {
      html += icon(
        `priority ${level >= 20 ? "important" : level >= 10 ? "warn" : "normal"}`,
        "priority_high",
      );
    }
    if (comment) html += icon("comment", "comment");
    if (this.isCollapsible) {
      html += icon("section-collapse", "remove_circle", "Skryť");
      html += icon("section-uncollapse", "add_circle", "Ukázať");
    }
    return html;
  }

  _toHtmlIcons(props: { [key: string]: unknown }): string {
    return `<aside>${this.#icons(props)}</aside>`;
  }

  _reRenderIcons(section: DomElement | undefined): void {
    const aside = section && elementsIn(section, "aside")[0];
    if (!aside) return;
    aside.innerHTML = this.#icons({
      priority: section.getAttribute("data-priority"),
      comment: section.getAttribute("data-comment"),
    });
  }

  // Properties: of an element when one is given, else for the next rendering

  setProp(key: string, value: unknown, section?: DomElement): this {
    if (!section) {
      this._props[key] = value;
      return this;
    }
    const text = propToText(value);
    if (text === undefined) section.removeAttribute(propToAttribute(key));
    else section.setAttribute(propToAttribute(key), text);
    return this;
  }

  // biome-ignore lint/suspicious/noExplicitAny: the shape of a property is known to who set it
  getProp(key: string, section?: DomElement): any {
    if (!section) return this._props[key];
    const text = section.getAttribute(propToAttribute(key));
    return key === "data" && text ? typedValue(text) : (text ?? undefined);
  }

  setProps(props: { [key: string]: unknown }, section?: DomElement): this {
    for (const [key, value] of Object.entries(props)) this.setProp(key, value, section);
    return this;
  }

  setPriority(priority: number, section?: DomElement): void {
    this.setProp("priority", priority, section)._reRenderIcons(section);
  }

  setComment(comment: string, section?: DomElement): void {
    this.setProp("comment", comment, section)._reRenderIcons(section);
  }

  /** Keys of the key table, and entries of its own. */
  getContextMenu(section: DomElement): MenuEntry[] {
    const kbd = this.editor?.getKbd() ?? {};
    const priorityOf = (element: DomElement) => Number.parseInt(this.getProp("priority", element) ?? "0", 10);
    const raiseAll = () => {
      const higher = SECTION_PRIORITIES[1].val;
      for (const other of this.editor ? elementsIn(this.editor.elEdit, "section") : []) {
        if (other.getAttribute("data-type") === this.code && priorityOf(other) < higher) {
          this.setPriority(higher, other);
        }
      }
    };
    const isCollapsed = section.classList.contains("collapsed");
    const keys = (...names: string[]) => names.map((name) => kbd[name]).filter((key) => key !== undefined);
    return [
      ...(this.getActions(section).length ? keys("openActionDropdown") : []),
      ...keys("editSectionComment"),
      ...SECTION_PRIORITIES.filter(({ val }) => val !== priorityOf(section)).map(({ val, label }) => ({
        label,
        callback: () => this.setPriority(val, section),
      })),
      { label: "Označ všetky sekcie ako táto vyššou prioritou", callback: raiseAll },
      ...keys(
        "setSectionToMaskPanel",
        "addNewSection",
        "addNewSectionBefore",
        "addNewSectionToEnd",
        "delete",
      ),
      ...keys("duplicateSection", "moveSectionUp", "moveSectionDown", "copyNormal", "copyPlain"),
      ...keys("pasteNormal", "pastePlain", "undo", "redo", "selectNextSection", "selectPreviousSection"),
      // Not by their keys: those step through the priorities.
      ...(this.isCollapsible
        ? [
            {
              label: isCollapsed ? "Ukázať sekciu" : "Skryť sekciu",
              callback: () => this.editor?.setCollapsed(!isCollapsed, section),
            },
          ]
        : []),
    ];
  }

  // Evaluation, called by the editor in this order

  evaluateFields(section: DomElement): void {
    // All rules see the section as it was before any of them hid something.
    let data: SectionData | undefined;
    const show = <Args extends unknown[]>(
      rule: (data: SectionData, ...args: Args) => unknown,
      ...args: Args
    ) => {
      data ??= parseValue(section.innerHTML);
      return Boolean(rule(data, ...args));
    };
    for (const [id, rule] of Object.entries(this.showIfFn)) {
      const visible = show(rule);
      for (const other of this.editor ? elementsIn(this.editor.elEdit, "section") : []) {
        if (other.getAttribute("data-x-id") === id) other.classList.toggle("hidden", !visible);
      }
    }
    for (const field of this.fields) {
      if (!field._showIfFn) continue;
      const visible = show(field._showIfFn, field);
      for (const div of elementsIn(section, "div")) {
        if (div.getAttribute("data-name") !== field.name) continue;
        div.classList.toggle("hidden", !visible);
        const before = field.title().text ? div.previousElementSibling : null;
        if (before?.tagName === "LABEL") before.classList.toggle("hidden", !visible);
      }
    }
  }

  addCalc(basedOn: string[], trigger: CalcTrigger): void {
    for (const name of basedOn) {
      this.fieldTriggers[name] ??= [];
      this.fieldTriggers[name].push(trigger);
    }
  }

  evaluateCalcOnChange(section: DomElement, changed: string[] = []): void {
    for (const name of changed) {
      for (const trigger of this.fieldTriggers[name] ?? []) trigger(this, section, changed);
    }
  }

  evaluateValidate(section: DomElement, changed: ChangedField): void {
    // Read anew for each, so that it sees the errors that the ones before it set.
    for (const validate of this.validateFn) validate(parseValue(section.innerHTML), this, changed);
  }
}

function propToAttribute(key: string): string {
  return `data-${propNameToDataName(key)}`;
}

/** Nothing for a value that is not written. */
function propToText(value: unknown): string | undefined {
  if (!value) return undefined;
  // A page reads "{...}" and "[...]" as what they denote, also in a comment.
  return typeof value === "object" ? JSON.stringify(value) : String(value);
}

/** The plain text section, which the editor makes for all free text. */
export class SectionText extends Section {
  constructor() {
    super("t", "Text", "", [new FieldHtml("").handleAutoInsert()]);
    this.never().noLabel();
  }
}
