/** The four pickers (sections, templates, snippets, actions), and what a choice or a typed shortcut inserts. */
import MiniSearch from "minisearch";
import { escapeHtml, textToValue } from "../../../shared/html-text.ts";
import { matchesKey } from "../../../shared/keys.ts";
import { removeAccents } from "../../../shared/remove-accents.ts";
import type { DekurzJSON, SectionEntry } from "../../../shared/types/record.ts";
import { caretPosition, restoreSelection, selectedRange, textAroundCaret } from "../caret.ts";
import { JSONSectionToHtml, parseValue, sectionEntries } from "../data/index.ts";
import { Dropdown, type DropdownItem, type DropdownOptions, type ItemSearch } from "../dropdown.ts";
import type { EditorTemplate, InsertPosition } from "../editor-interface.ts";
import { Field, FieldHtml, FieldSearchTemplate, OPEN_HISTORY_SEARCH } from "../fields/index.ts";
import {
  repeatedSections,
  type Section,
  type SectionAction,
  SectionText,
  writtenAnew,
} from "../sections/index.ts";
import type { EditorMultiCtl } from "./editor-multi.ts";
import { codeOf, findSectionById, sectionsOf } from "./record-dom.ts";
import { type Snippet, snippets } from "./snippets.ts";
import { loadTemplates } from "./templates.ts";

/** A full-text index of sections or templates; its words are in lower case and without diacritics. */
export type TextIndex = Pick<MiniSearch, "search">;

/**
 * The status bar shows it as markup while the section picker is open and narrowed to the preferred
 * sections.
 */
const ALL_SECTIONS_HINT = "Pre zobrazenie všetkých sekcií stlačte <kbd>Ctrl</kbd> + <kbd>medzera</kbd>";

/** Below the line that holds the caret. */
const LINE_HEIGHT = 25;
/**
 * What is typed and what it is compared with must both lose case and accents. "Výš" becomes "vys",
 * and so finds an item written with or without the accents.
 */
const plain = (text: string) => removeAccents(text.toLowerCase());
const BOOST = { title: 2, shortcut: 2, keywords: 2, description: 1 };

/**
 * Each picker goes through the same steps. An open method fills its items and notes the text
 * around the caret, the search compares what has been typed since then, and a choice takes that
 * text away before it inserts. `#aroundTyped` is shared by the pickers, which works because
 * opening one first asks the editor to close the open one.
 */
export class Pickers {
  readonly #editor: EditorMultiCtl;
  readonly sectionDropdown: Dropdown<Section>;
  readonly templateDropdown: Dropdown<EditorTemplate | FieldSearchTemplate>;
  readonly snippetDropdown: Dropdown<Snippet>;
  readonly actionsDropdown: Dropdown<SectionAction>;
  #sectionIndex: TextIndex = new MiniSearch({ fields: [] });
  /** The section picker offers only what the current group prefers. */
  #arePreferred = false;
  /** The text around the caret when the picker opened: what has come between is what was typed to find an item. */
  #aroundTyped = { before: "", after: "" };

  constructor(editor: EditorMultiCtl) {
    this.#editor = editor;
    const searchSections: ItemSearch<Section> = (_context, items) => {
      // The search knows a section by its code, the same property that `setupSections` gives the
      // index as its id field.
      const found = this.#search(this.#sectionIndex, items, ({ code }) => code);
      // "recept" is a section's whole name, and another one's first word.
      const isNamed = (at: number) => items[at] && plain(items[at].value.title().text) === plain(found.text);
      // `best` is the place in the list of the first found item whose title equals the searched
      // text, and undefined when no title does. Every other match stays in `indexes`.
      return { ...found, best: found.indexes.find(isNamed) };
    };
    this.sectionDropdown = this.#createPicker<Section>({
      name: "sections",
      mode: "filter",
      sort: true,
      adjustExactPosition: LINE_HEIGHT,
      itemSearch: searchSections,
      onSelect: (kind) => this.#insertChosenSection(kind),
      keyHandler: (event) => this.#handleSectionKey(event),
    });
    this.templateDropdown = this.#createPicker<EditorTemplate | FieldSearchTemplate>({
      name: "templates",
      mode: "filter",
      adjustExactPosition: LINE_HEIGHT,
      itemSearch: (_context, items) => {
        // The index is asked for at each search. Without one nothing is found, even when nothing
        // has been typed.
        const index = this.#templateIndex();
        return index
          ? this.#search(index, items, (template) => (template as EditorTemplate)["_id"])
          : { indexes: [], text: "" };
      },
      onSelect: (template, event) => this.#insertChosenTemplate(template, event),
      keyHandler: (event) => this.#handleTemplateKey(event),
    });
    this.snippetDropdown = this.#createPicker<Snippet>({
      name: "snippets",
      adjustExactPosition: LINE_HEIGHT,
      itemSearch: (_context, items) => {
        // Snippets need no index: an item matches when its key begins with the typed text. Typed
        // "Vy" matches a key "výška", but "ska" does not. With nothing typed no item counts as
        // found.
        const text = plain(this.#typedText().trim());
        const isMeant = (at: number) => text && items[at] && plain(items[at].key).startsWith(text);
        return { indexes: [...items.keys()].filter(isMeant), text };
      },
      keyHandler: (event) => this.#endsUnfound(event, this.snippetDropdown),
      onSelect: (run) => {
        // The snippet is a function that works on the editor, so the letters typed to find it go
        // first and the picker is closed before it runs.
        const element = editor.getContext();
        if (element) this.#removeTypedText(element);
        this.closeSnippetDropdown();
        run(editor);
      },
    });
    this.actionsDropdown = this.#createPicker<SectionAction>({
      name: "actions",
      onSelect: (action) => this.#runAction(action),
    });
  }

  /**
   * The shared settings stand before the spread, so a picker may override them. `onOpen` and
   * `onClose` stand after it, so the record of which dropdown is open can't be replaced by a
   * picker's own options.
   */
  #createPicker<Value>(options: DropdownOptions<Value>): Dropdown<Value> {
    const editor = this.#editor;
    const picker: Dropdown<Value> = new Dropdown<Value>({
      closeOnEsc: true,
      closeOnOutsideClick: true,
      advancedPositionCalculation: true,
      ...options,
      onOpen: () => {
        // The previous dropdown is closed before this one is registered. In the other order the
        // editor would be asked to close the picker that is just opening.
        editor.closeOpenDropdown();
        editor._dropdownOpened = picker;
        if (options.name === "sections" && this.#arePreferred) this.#showHint(ALL_SECTIONS_HINT);
      },
      onClose: () => {
        // Another dropdown may have been registered by now, and closing this one late must not
        // wipe that out.
        if (editor._dropdownOpened === picker) editor._dropdownOpened = false;
        // The hint is withdrawn under the same flag that showed it, so the flag may change only
        // after the picker has closed.
        if (options.name === "sections" && this.#arePreferred) this.#showHint(false);
      },
    });
    return picker;
  }

  /** Enter behind letters that match nothing: they are a text. */
  #endsUnfound(event: KeyboardEvent, picker: Pick<Dropdown, "$selected" | "close">): boolean {
    // With an item selected, Enter belongs to the dropdown. True tells the caller that the key has
    // been dealt with here.
    if (picker.$selected || !matchesKey(event, "enter")) return false;
    event.preventDefault();
    event.stopPropagation();
    picker.close();
    return true;
  }

  #showHint(text: string | false): void {
    // For false the request carries false itself instead of a message, which is how the hint is
    // withdrawn.
    this.#editor.host.request("show-statusbar-message", text && { message: { text } });
  }

  #openAtCaret(picker: { open: Dropdown["open"] }): void {
    const field = this.#editor.getContext();
    // This must be noted at the moment of opening, because `#typedText` measures everything from
    // here. Without a field both sides are empty.
    this.#aroundTyped = field ? textAroundCaret(field) : { before: "", after: "" };
    picker.open(this.#editor.getCurrentSection(), caretPosition());
  }

  /** Closes what belongs to the place that the caret leaves. */
  closeTextPickers(): void {
    // The actions picker is not closed here, as it works on a whole section and not on typed text.
    this.closeSectionDropdown();
    this.closeTemplateDropdown();
    this.closeSnippetDropdown();
  }

  // Search

  /** Follows the last line of the text; above it, only what was typed for the picker. */
  #search<Value>(
    index: TextIndex,
    items: readonly (DropdownItem<Value> | undefined)[],
    refOf: (value: Value) => unknown,
  ): { indexes: number[]; text: string } {
    // With nothing typed, or no field at the caret, every item is offered. The empty `text` tells
    // that no search took place.
    const typed = this.#typedText().trim();
    const element = this.#editor.getContext();
    if (!element || !typed) return { indexes: [...items.keys()], text: "" };
    const field = this.#editor.getCurrentField();
    const isLine = field instanceof FieldHtml && this.#editor.isLastLine(element);
    // If "re" stood on the last line before the picker opened and "ce" was typed since, the line
    // gives "rece" and finds "recept", which "ce" alone would miss. In other fields, or above the
    // last line, the typed letters are all there is to go by.
    const line = isLine ? field.getTextBeforeColon(element).text : typed;
    // A word may have been begun before the picker opened, or a text written that has nothing to do with it.
    for (const text of [line.toLowerCase(), typed.toLowerCase()]) {
      // The line is tried first, then the typed letters. After a written "bez zmeny rec" the whole
      // line finds nothing when no item has all those words, and "rec" alone gets its turn.
      const found = this.#find(index, text);
      const isFound = (item: DropdownItem<Value> | undefined) => item && found.has(refOf(item.value));
      // The result keeps the order of the list and not the ranking of the index, since the index
      // only tells which items belong to it.
      const indexes = [...items.keys()].filter((at) => isFound(items[at]));
      if (indexes.length) return { indexes, text };
    }
    return { indexes: [], text: typed };
  }

  #typedText(): string {
    const text = (this.#editor.getContext() || undefined)?.textContent ?? "";
    const { before, after } = this.#aroundTyped;
    // With "abc " before and "x" after, the text "abc rex" yields "re". If either side has changed
    // since the opening, the typed part can't be told apart and counts as empty, so nothing is
    // deleted by mistake. Should the two sides overlap in a text that became shorter, `slice`
    // gives an empty string too.
    const isAround = text.startsWith(before) && text.endsWith(after);
    return isAround ? text.slice(before.length, text.length - after.length) : "";
  }

  #removeTypedText(element: HTMLElement): void {
    // The length is taken untrimmed, unlike in the searches, so that spaces typed for the picker
    // go as well.
    const { length } = this.#typedText();
    if (!length) return;
    const start = this.#aroundTyped.before.length;
    restoreSelection(element, { start, end: start + length });
    selectedRange()?.deleteContents();
    // Deleting through a range fires no input event, so the editor has to be told of the change.
    this.#editor.triggerInput(element);
  }

  #find(index: TextIndex, text: string): Set<unknown> {
    // Every typed word must begin some word of the entry: "bo hl" finds "bolesti hlavy", while "bo
    // xy" does not. The ids come back as a set, for membership tests.
    return new Set(
      index.search(plain(text), { boost: BOOST, prefix: true, combineWith: "AND" }).map(({ id }) => id),
    );
  }

  /**
   * Takes the line away by which the doctor looked for the item, and tells where the item goes then. A written text
   * stays: a line counts as typed for the picker when it is a trigger sign alone, or finds what was chosen.
   */
  #takeTypedLine(index: TextIndex | undefined, ref: unknown): InsertPosition | undefined {
    const editor = this.#editor;
    const field = editor.getCurrentField();
    const element = editor.getContext();
    if (field instanceof FieldHtml && element && editor.input.takesText(element)) {
      const isLastLine = editor.isLastLine(element);
      // A function and not a value, because the line is read twice: once to see whether it finds
      // the choice, and again after the typed letters may have been removed.
      const textOfLine = () => field.getTextBeforeColon(element).text;
      const isFound = isLastLine && index && this.#find(index, textOfLine()).has(ref);
      // Beside a written text, the letters that were typed for the picker go alone.
      if (!isFound) this.#removeTypedText(element);
      // If "#rec" does not find the chosen item, "rec" is removed first and the "#" that is left
      // counts as a trigger sign alone, so the line goes. An empty last line goes too, but a line
      // with other words stays.
      if (isFound || (isLastLine && /^[.:#]?$/.test(textOfLine()))) field.removeAutocompletedText(element);
    }
    // Read after the removal: a section that held nothing but the typed line is empty by now and
    // gets replaced. The same answer is given when there is no current section. Otherwise the
    // place is left to the method that inserts.
    return editor.getCurrentSection()?.textContent?.trim() ? undefined : "replace";
  }

  // Sections

  /** What the picker shows of a section, as markup. */
  textOf(kind: Section): string {
    // The keywords may be a single string, a list or missing; all three end as one string.
    const keywords = [kind._searchKeywords || []].flat().join(" ");
    const text = `${escapeHtml(kind.shortcut)}: ${kind.title().text}`;
    return keywords ? `${text}<span class="search-keywords">${escapeHtml(keywords)}</span>` : text;
  }

  /** Items and search index of the section picker, after `editor.kinds` got other sections. */
  setupSections(): void {
    // MiniSearch lowers the case of its terms by default, so only the accents are removed here. It
    // refuses a second document with the same id, so each code may occur once among the kinds.
    const index = new MiniSearch({ idField: "code", fields: ["title", "keywords"] });
    index.addAll(
      [...this.#editor.kinds.byShortcut.values()].map((kind) => ({
        code: kind.code,
        title: removeAccents(`${kind.shortcut}: ${kind.title().text}`),
        keywords: removeAccents([kind._searchKeywords || []].flat().join(" ")),
      })),
    );
    // Set after all sections were added: if adding them throws, the picker keeps its earlier
    // index.
    this.#sectionIndex = index;
  }

  openSectionDropdown(all = false): void {
    const editor = this.#editor;
    if (editor.options.disableInsertSection) return;
    // A kind that may occur once is left out when the record already has a section with its code.
    const present = new Set(sectionsOf(editor.elEdit).map(codeOf));
    const preferred = !all && this.#preferredCodes();
    const kinds = [...editor.kinds.byShortcut.values()].filter(
      (kind) =>
        !kind.constraintNever &&
        !(kind.constraintOnce && present.has(kind.code)) &&
        (!preferred || preferred.includes(kind.code)),
    );
    // The order matters: closing withdraws the hint under the old value of `#arePreferred`, the
    // new value is set next, and opening then shows the hint if it applies.
    this.sectionDropdown.close();
    this.#arePreferred = Boolean(preferred);
    this.sectionDropdown.setItems(
      kinds.map((kind) => ({ key: this.textOf(kind), value: kind, options: {} })),
    );
    this.#openAtCaret(this.sectionDropdown);
  }

  closeSectionDropdown(): void {
    this.sectionDropdown.close();
  }

  /** What the group of the current section prefers; false when it takes all. */
  #preferredCodes(): string[] | false {
    const { elEdit, kinds } = this.#editor;
    const current = this.#editor.getCurrentSection();
    // A child section of a group has no say here; the preference is that of the parent named in
    // `data-parent`. Any other section is asked itself.
    const parent = current?.classList.contains("group-child") && current.getAttribute("data-parent");
    const group = parent ? findSectionById(elEdit, parent) : current;
    return kinds.of(group)?.getPreferredSections() ?? false;
  }

  #insertChosenSection(kind: Section): void {
    const editor = this.#editor;
    // Taking the typed line away and inserting the section belong together as one step. The line
    // goes first, because whether the section is then empty decides the place.
    editor.asOneStep(() => {
      const where = this.#takeTypedLine(this.#sectionIndex, kind.code);
      editor.insertSection(kind, where);
    });
    this.closeSectionDropdown();
  }

  #handleSectionKey(event: KeyboardEvent): boolean {
    if (this.#endsUnfound(event, this.sectionDropdown)) return true;
    const kbd = this.#editor.getKbd();
    const isKey = (name: string) => Boolean(kbd[name]) && matchesKey(event, kbd[name]!);
    const isPrevious = isKey("searchInPrevSession");
    // Read before any branch closes the picker, as the choice is still needed afterwards.
    const kind = this.sectionDropdown.getItem();
    if (isKey("searchSectionHistory")) {
      // The first field of the new section asks for its history instead of opening its own editor.
      Field.openHistorySearch(true);
      try {
        if (kind) this.#insertChosenSection(kind);
        this.closeSectionDropdown();
      } finally {
        // The switch is static and so shared by all fields. It must be turned back even when
        // inserting throws, or later fields would ask for the history too.
        Field.openHistorySearch(false);
      }
    } else if (isPrevious || isKey("searchInAllSessions")) {
      this.closeSectionDropdown();
      if (kind) this.#insertFromRecords(kind, isPrevious);
    } else if (isKey("sectionDropdown") && this.#arePreferred) {
      this.openSectionDropdown(true);
    } else {
      return false;
    }
    event.preventDefault();
    event.stopPropagation();
    return true;
  }

  /** A text that the host's templates turn into the sections of that kind from the patient's other records. */
  #insertFromRecords({ code }: Section, onlyLast: boolean): void {
    const editor = this.#editor;
    const where = this.#takeTypedLine(this.#sectionIndex, code);
    // For a code "x" the text becomes `{{< sessions|getSections("x")}}`, and with `onlyLast` `{{<
    // sessions|getSections("x")|where("d.isLast")}}`.
    const condition = onlyLast ? '|where("d.isLast")' : "";
    const text = new SectionText();
    text.setEditor(editor);
    for (const field of text.fields) {
      field.setEditor(editor);
      field.setValue(textToValue(`{{< sessions|getSections("${code}")${condition}}}`));
    }
    // It goes the way of a template, since that is where the expression is expanded before
    // anything is inserted.
    this.#report(this.insertTemplate({ content: text.toHtml(editor) }, where));
  }

  autocompleteSection(text: string, where: InsertPosition = "replace"): boolean {
    // Unlike the picker, this takes the complete shortcut and no beginnings of it. False means
    // that the shortcut is unknown or that nothing was inserted.
    const kind = this.#editor.kinds.byShortcut.get(text.toLowerCase());
    return kind !== undefined && this.#editor.insertSection(kind, where) !== undefined;
  }

  // Templates

  #templateIndex(): TextIndex | undefined {
    const index = this.#editor.getAppData("templateIndex")();
    // The app data may hold the index itself or a function that returns it; null becomes
    // undefined.
    return (typeof index === "function" ? index() : index) ?? undefined;
  }

  openTemplateDropdown(): void {
    const editor = this.#editor;
    if (editor.options.disableInsertSection) return;
    const element = editor.getContext();
    const show = (templates: EditorTemplate[] | undefined) => {
      // The doctor may have gone on meanwhile.
      if (!templates || editor.getContext() !== element) return;
      const titleOf = ({ title }: EditorTemplate) => (title ?? "").toLowerCase();
      // Templates without a shortcut are not offered. `filter` makes a new array, so sorting
      // leaves the loaded list in its own order.
      const offered = templates
        .filter(({ shortcut }) => shortcut)
        .sort((a, b) => titleOf(a).localeCompare(titleOf(b), "sk"));
      this.templateDropdown.close();
      this.templateDropdown.setItems([
        { key: "hľadanie vzoru", value: new FieldSearchTemplate("id", "") },
        ...offered.map((template) => ({
          key: escapeHtml(`${template.shortcut}: ${template.title ?? ""}`),
          value: template,
        })),
      ]);
      // The text around the caret is noted only now, after loading. Letters typed while waiting
      // count as text from before, and can still be found through the last line.
      this.#openAtCaret(this.templateDropdown);
    };
    this.#report(editor.host.whileBusy(() => loadTemplates(editor).then(show)));
  }

  closeTemplateDropdown(): void {
    this.templateDropdown.close();
  }

  #insertChosenTemplate(template: EditorTemplate | FieldSearchTemplate, event: Event): void {
    const editor = this.#editor;
    this.closeTemplateDropdown();
    if (template instanceof FieldSearchTemplate) {
      const element = editor.getContext();
      // The search for a template is a field with its own editor, opened at the caret. What was
      // typed stays in place here.
      if (element) template.setEditor(editor).openEditor(element, true);
      return;
    }
    // The typed line goes in both cases, but its answer about the place is used only when the
    // template is inserted as sections.
    const where = this.#takeTypedLine(this.#templateIndex(), template["_id"]);
    const asText = (event as KeyboardEvent | MouseEvent).shiftKey;
    this.#report(asText ? editor.insertTemplateAsText(template, true) : this.insertTemplate(template, where));
  }

  #handleTemplateKey(event: KeyboardEvent): boolean {
    if (this.#endsUnfound(event, this.templateDropdown)) return true;
    const editor = this.#editor;
    const kbd = editor.getKbd();
    const isKey = (name: string) => Boolean(kbd[name]) && matchesKey(event, kbd[name]!);
    const isWalk = isKey("toggleContinueWithSectionMode");
    if (!isWalk && !isKey("insertTemplateAsText")) return false;
    const template = this.templateDropdown.getItem();
    // The key for inserting as text loses its default action even when no template is selected,
    // while the other key keeps its own in that case.
    if (!isWalk) event.preventDefault();
    if (!template || template instanceof FieldSearchTemplate) return false;
    event.preventDefault();
    event.stopPropagation();
    this.#takeTypedLine(this.#templateIndex(), template["_id"]);
    if (isWalk) editor.setContinueWithVzor(template);
    else this.#report(editor.insertTemplateAsText(template, true));
    this.closeTemplateDropdown();
    return true;
  }

  autocompleteTemplate(text: string, where: InsertPosition = "replace"): Promise<boolean> {
    // Remembered before the waiting starts. If another record has been loaded by the time the
    // templates arrive, the shortcut must not be expanded into it.
    const { host, recordKey } = this.#editor;
    const shortcut = text.toLowerCase();
    return host.whileBusy(async () => {
      const templates = await loadTemplates(this.#editor);
      // The sign that ends the shortcut is written first; it goes with its line.
      await new Promise((written) => setTimeout(written));
      const template = templates?.find((one) => one.shortcut === shortcut);
      if (!template || this.#editor.recordKey !== recordKey) return false;
      return this.#insertTemplate(template, where);
    });
  }

  /** Rendered by the host, its expressions expanded; nothing when the host can't. */
  async getTemplateContent(template: EditorTemplate): Promise<string | undefined> {
    const stored = await this.#editor.host.templateToHtml(template);
    // The host may return nothing; `parseTemplate` is called all the same and decides on the
    // content.
    const html = stored && writtenAnew(stored, this.#editor.kinds.all(), "template");
    return (await this.#editor.getAppData("parseTemplate")(html, template, this.#editor)) ?? undefined;
  }

  async insertTemplate(
    template: EditorTemplate,
    where?: InsertPosition,
    section?: HTMLElement,
  ): Promise<void> {
    await this.#insertTemplate(template, where, section);
  }

  /** False when another record was loaded before the host had rendered it. */
  #insertTemplate(template: EditorTemplate, where?: InsertPosition, section?: HTMLElement): Promise<boolean> {
    const editor = this.#editor;
    const { recordKey } = editor;
    return editor.host.whileBusy(async () => {
      const content = await this.getTemplateContent(template);
      // Rendering takes time, so the record is compared again right before the insertion. Missing
      // content is inserted as an empty string, and the event is still fired.
      if (editor.recordKey !== recordKey) return false;
      editor.insertTemplateHtml(content ?? "", where, section);
      this.closeTemplateDropdown();
      editor.host.fire("template-inserted", template);
      return true;
    });
  }

  // Snippets

  openSnippetDropdown(): void {
    const { disableHistorySearch } = this.#editor.options;
    this.snippetDropdown.close();
    // With the history search disabled the picker still opens, but without items.
    this.snippetDropdown.setItems(disableHistorySearch ? [] : snippets);
    this.#openAtCaret(this.snippetDropdown);
  }

  closeSnippetDropdown(): void {
    this.snippetDropdown.close();
  }

  // Actions of the current section

  openActionDropdown(): void {
    const editor = this.#editor;
    const section = editor.getCurrentSection();
    const actions = editor.kinds.of(section)?.getActions(section) ?? [];
    const menu = editor.host.getContextMenu()?.dropdown;
    const list = menu?.isOpen?.() ? document.querySelector(".editor-dropdown.context-menu") : undefined;
    // An open context menu is measured before the picker opens, because opening asks the editor to
    // close the open dropdown. The box is relative to the window, so the scroll is added: top 120
    // with the page scrolled by 300 gives 420.
    const box = list?.getBoundingClientRect();
    this.actionsDropdown.close();
    this.actionsDropdown.setItems(
      actions.map((action) => ({ key: escapeHtml(action.label), value: action })),
    );
    this.actionsDropdown.open(
      editor.getContext() || undefined,
      box && { left: box.left + scrollX, top: box.top + scrollY },
    );
  }

  closeActionDropdown(): void {
    this.actionsDropdown.close();
  }

  #runAction(action: SectionAction): void {
    const editor = this.#editor;
    const current = editor.getCurrentSection();
    const section = editor.kinds.of(current);
    if (current && section) {
      // The data are parsed from the markup as it stands when the action is chosen. A callback
      // takes precedence over an event, and an action with neither just closes the picker.
      const chosen = { section, action, data: parseValue(current.innerHTML) };
      if (action.callback) action.callback(chosen);
      else if (action.event) editor.host.request("execute-section-action", chosen);
    }
    this.closeActionDropdown();
  }

  // History

  searchSectionHistory(section = this.#editor.getCurrentSection()): void {
    const instance = this.#editor.kinds.of(section);
    if (this.#editor.options.disableHistorySearch || !instance) return;
    // Behind a colon the section has only begun: the words that follow may be its own.
    const isBegun = OPEN_HISTORY_SEARCH;
    this.#editor.host.request("open-section-history-search", { node: section, instance, isBegun });
  }

  async insertSectionsFromHistory(sections: SectionEntry[], where?: "last" | "replace"): Promise<void> {
    if (!sections.length) return;
    const editor = this.#editor;
    const { recordKey } = editor;
    await editor.host.whileBusy(async () => {
      const html = await this.#htmlOfToday(sections, "section");
      // A result that arrives after another record was loaded is dropped silently.
      if (editor.recordKey === recordKey) editor.insertHtml(html, where);
    });
  }

  /** All of an earlier record, written anew. Like a template, it leaves what was measured today. */
  insertRecord(content: DekurzJSON, section?: HTMLElement): void {
    const editor = this.#editor;
    const { recordKey } = editor;
    // The entries are put in the order of the earlier record first, as the markup is later joined
    // in the order of this list.
    const sections = sectionEntries(content).sort((a, b) => a.order - b.order);
    const insert = async () => {
      const html = await this.#htmlOfToday(sections, "visit");
      if (editor.recordKey === recordKey) editor.insertTemplateHtml(html, null, section);
    };
    this.#report(editor.host.whileBusy(insert));
  }

  /** New documents, with the code-list values of today. */
  async #htmlOfToday(sections: SectionEntry[], source: "visit" | "section"): Promise<string> {
    const { kinds, options } = this.#editor;
    // The values are looked up before the markup is made, since they are part of it. A section
    // that yields no markup adds an empty string, and `writtenAnew` gets all sections joined in
    // one pass.
    const patched = await this._patchHistorySections(repeatedSections(sections, source));
    const html = patched.map((one, at) => JSONSectionToHtml(undefined, one, at, options.sections) ?? "");
    return writtenAnew(html.join(""), kinds.all(), source);
  }

  /** The host looks up code-list values again that may have changed since. */
  async _patchHistorySections(sections: SectionEntry[]): Promise<SectionEntry[]> {
    const helpers = this.#editor.getAppData("editorHelpers")();
    // Without the helper, or when it returns nothing, the sections are used with the values they
    // were stored with.
    return (await helpers?.patchHistorySections?.(sections)) ?? sections;
  }

  #report(task: Promise<void>): void {
    // The callers don't wait for these tasks, so a failure has to be caught here or it would end
    // as an unhandled rejection. It is logged and goes no further.
    task.catch((error) => console.error("Template could not be inserted", error));
  }
}
