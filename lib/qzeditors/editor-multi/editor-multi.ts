/**
 * The record editor: it makes an editable element of a page a keyboard-driven editor of sections. The record HTML
 * in that element is the only copy of the record. This class holds the parts together and is what hosts, fields and
 * sections call; the work is done in the modules beside it.
 */
import { cleanHtml } from "../../../shared/clean-html.ts";
import { escapeHtml } from "../../../shared/html-text.ts";
import { isComposingKey } from "../../../shared/keys.ts";
import type { DekurzJSON, SectionEntry } from "../../../shared/types/record.ts";
import { breaksAfterCaret, caretPosition, selectedHtml, selectedRange, textAroundCaret } from "../caret.ts";
import { dekurzToJSON, parseValue } from "../data/index.ts";
import type {
  AppDataProvider,
  EditorTemplate,
  FieldPlace,
  InsertPosition,
  KeyTable,
  RecordEditor,
  UiMessage,
} from "../editor-interface.ts";
import { Field, FieldList } from "../fields/index.ts";
import { hideMessage, showMessage } from "../message.ts";
import type { Section } from "../sections/index.ts";
import { CaretRule } from "./caret-rule.ts";
import { SectionClipboard } from "./clipboard.ts";
import { EditingContext } from "./context.ts";
import { ContinueWith } from "./continue-with.ts";
import { Evaluation } from "./evaluation.ts";
import { Host } from "./host.ts";
import { executeEditorAction, executeFieldAction, type HostAction } from "./host-actions.ts";
import { InputGuard } from "./input-guard.ts";
import { EditorKeyHandler } from "./keys.ts";
import { SectionKinds } from "./kinds.ts";
import { RecordMarkup } from "./markup.ts";
import { showContextMenu } from "./menu.ts";
import { CaretMoves } from "./moves.ts";
import { SectionOperations } from "./operations.ts";
import { Pickers } from "./pickers.ts";
import { Pointer } from "./pointer.ts";
import {
  codeOf,
  containsHtml,
  fieldByName,
  fieldsOf,
  findSectionById,
  idOf,
  isCollapsedGroup,
  isField,
  membersOf,
  sectionAt,
  sectionsOf,
} from "./record-dom.ts";
import type {
  EditorMultiOptions,
  EditorServices,
  FieldHtmlHandler,
  OpenDropdown,
  SectionEventDetail,
} from "./types.ts";
import { UndoHistory } from "./undo.ts";

const SCROLL_PAUSE = 500;

export class EditorMultiCtl implements RecordEditor {
  readonly el: HTMLElement;
  /** A passive editor has none until its user points it at a rendered record. */
  elEdit: HTMLElement;
  readonly injected: EditorServices | undefined;
  readonly options: EditorMultiOptions;
  scrollContainer: HTMLElement;
  /** What an open dropdown or menu of the editor is; false for none. */
  _dropdownOpened: OpenDropdown | false = false;
  /** Names the record; answers that arrive when it has changed are for another patient. */
  recordKey: unknown = Symbol("new record");

  readonly host: Host;
  readonly kinds = new SectionKinds();
  readonly context: EditingContext;
  readonly caret: CaretRule;
  readonly moves: CaretMoves;
  readonly operations: SectionOperations;
  readonly evaluation: Evaluation;
  readonly input: InputGuard;
  readonly clipboard: SectionClipboard;
  readonly pickers: Pickers;
  readonly continueWith: ContinueWith;
  // An editor without an editable element has none of these.
  undo!: UndoHistory;
  markup!: RecordMarkup;
  keys: EditorKeyHandler | undefined;
  editorInfo: HTMLElement | undefined;

  #lastSectionId = 0;
  readonly #asInserted = new WeakMap<Element, Map<string, string>>();
  #pointer: Pointer | undefined;
  #fieldHtmlHandler: FieldHtmlHandler | undefined;
  #lastFocused: { field: Field; place: FieldPlace } | undefined;
  /** Remembered places follow them. */
  readonly #newIds: ReadonlyMap<string, number>[] = [];
  readonly #handlers = new AbortController();

  constructor(el: HTMLElement, injected?: EditorServices, options: EditorMultiOptions = {}) {
    this.el = el;
    this.injected = injected;
    this.options = options;
    this.elEdit = el.querySelector<HTMLElement>("[contenteditable]") as HTMLElement;
    this.scrollContainer = this.elEdit;
    this.host = new Host(this, injected);
    this.context = new EditingContext(this);
    this.caret = new CaretRule(this);
    this.moves = new CaretMoves(this);
    this.operations = new SectionOperations(this);
    this.evaluation = new Evaluation(this);
    this.input = new InputGuard(this);
    this.clipboard = new SectionClipboard(this);
    this.pickers = new Pickers(this);
    this.continueWith = new ContinueWith(this);
    if (this.elEdit) this.init();
  }

  init(): void {
    this.editorInfo = document.createElement("div");
    this.editorInfo.id = "editor-info";
    this.editorInfo.hidden = true;
    this.el.append(this.editorInfo);
    this.markup = new RecordMarkup(this.elEdit);
    this.undo = new UndoHistory(this);
    this._setupSections();
    this._resetLastSectionId();
    this.fixVisual(true);
    this.#attachEvents();
    this.keys = new EditorKeyHandler(this);
  }

  destroy(): void {
    this.closeOpenDropdown();
    this.#handlers.abort();
    this.markup?.disconnect();
    this.keys?.unbind();
  }

  #attachEvents(): void {
    const { signal } = this.#handlers;
    const { elEdit } = this;
    const on = <Name extends keyof HTMLElementEventMap>(
      name: Name,
      handler: (event: HTMLElementEventMap[Name]) => void,
      capture = false,
    ) => elEdit.addEventListener(name, handler, { signal, capture });
    const later = (action: () => void) => setTimeout(action);
    const cancel = (event: Event) => event.preventDefault();

    const pointer = new Pointer(this, signal);
    this.#pointer = pointer;
    // Keys may come faster than the timers below, and after the window had lost the focus.
    let lastKey: KeyboardEvent | undefined;
    /** By Tab or F1, before the last dictated words were certain: these take the caret back to where they stand. */
    let wentTo: HTMLElement | undefined;
    const catchUp = (event: KeyboardEvent) => {
      if (!isComposingKey(event)) this.input.takeBack();
      pointer.finish();
      this.undo.flush();
      this.context.update(lastKey, !this.context.element);
      this.input.beforeKey(event);
      lastKey = event;
      if (!event.isComposing || isComposingKey(event)) return;
      later(() => {
        wentTo = this.context.element;
      });
    };
    on("keydown", catchUp, true);
    on("beforeinput", (event) => this.input.beforeInput(event));
    on("compositionstart", () => this.input.compositionStart());
    on("compositionend", () =>
      later(() => {
        this.input.takeBack();
        this.input.joinLines();
        const isTakenBack = document.activeElement === elEdit && this.context.read() !== wentTo;
        if (wentTo?.isConnected && isTakenBack) this.moves.editable(wentTo);
        wentTo = undefined;
      }),
    );
    on("input", (event) => {
      const { isTrusted } = event;
      if (isTrusted && !(event as InputEvent).isComposing) this.input.joinLines();
      this.markWritten();
      if (isTrusted && !this.input.isRefusing) this.#handleInput(this.context.element);
    });
    on("paste", (event) => this.paste(event));
    // Where a record begins with icons, the browser takes what stands before the editor for the selection's beginning.
    const copy = (event: ClipboardEvent) => {
      if (elEdit.contains(selectedRange()?.startContainer ?? null)) this.copy(event);
    };
    document.addEventListener("copy", copy, { signal });
    document.addEventListener("cut", copy, { signal });
    on("focus", () => this.handleFocus());
    on("blur", () => this.handleBlur());
    on("dragstart", cancel);
    on("drop", cancel);
    const press = () => {
      lastKey = undefined;
      this.input.endExplaining();
      this.context.shownFields.press();
    };
    on("mousedown", press, true);
    on("keyup", (event) =>
      later(() => {
        // The host may have taken the focus for a moment, and leads back to the caret that it has noted.
        if (document.activeElement !== document.body) this.context.update(event);
        lastKey = undefined;
      }),
    );
    on("click", (event) => later(() => this.context.update(event)));
    on("focusout", (event) => {
      // The selection may still stand in a record that the doctor has left.
      if (elEdit.contains(event.relatedTarget as Node | null)) later(() => this.context.update(event));
    });
    on("contextmenu", (event) => this.showContextMenu(event));
    on("dblclick", (event) => this.#handleDoubleClick(event));
    elEdit.addEventListener(
      "multi-editor:set-field-editor-value",
      (event) => this.#handleValue((event as CustomEvent<Field>).detail),
      { signal },
    );

    on("click", ({ target }) => this.#foldByIcon(target as Element));
    on("mouseover", ({ target }) => this.#showHint(target as Element));
    on("mouseout", ({ target }) => this.#hideHint(target as Element));

    const scrolled = this.#whenScrolled(() => this.handleScroll());
    on("scroll", scrolled);
    window.addEventListener("scroll", scrolled, { signal });
  }

  // Value

  /**
   * `recordKey` names the record. It stays the same when the record is loaded again, also when a new one has just
   * got its id from the server; without it, the value counts as another record.
   */
  setValue(html: string, skipFocus = false, recordKey: unknown = Symbol("unnamed record")): void {
    if (!this.elEdit?.isConnected) return;
    if (recordKey !== this.recordKey) this.continueWith.setContinueWithVzor(false);
    this.recordKey = recordKey;
    this.input.forget();
    this.context.drop();
    this.closeOpenDropdown();
    this.elEdit.innerHTML = cleanHtml(html);
    this.markWritten();
    this._resetLastSectionId();
    for (const section of sectionsOf(this.elEdit)) {
      this.evaluation.evaluateFieldExpr(section, true);
      this.evaluation.evaluateSection(section, false);
      this.evaluation.fillHidden(section);
    }
    // Otherwise the first step into the record would change it.
    this.evaluation.evaluateGroups();
    this.undo.restart();
    // The caret would take the focus away from where it is.
    this.fixVisual(skipFocus);
    if (!skipFocus) this.focus();
    this.undo.restart();
  }

  /** Without the empty text sections at the end; false without an editable element. */
  getValue(): string | false {
    if (!this.elEdit) return false;
    const isFree = (node: ChildNode) =>
      node instanceof HTMLElement && codeOf(node) === "t" && !node.textContent?.trim();
    const last = [...this.elEdit.childNodes].findLastIndex((node) => !isFree(node));
    return this.markup
      .read()
      .slice(0, last + 1)
      .join("");
  }

  toJSON(): DekurzJSON {
    return dekurzToJSON(this.getValue() || "");
  }

  isEmpty(): boolean {
    return !this.elEdit.textContent?.trim();
  }

  /** An empty record has one empty text section to write into. */
  fixVisual(initial = false): void {
    if (!this.isEmpty() || this.options.disableInsertSection) return;
    this.elEdit.replaceChildren();
    this.insertEmptySection(initial ? "initial" : "first");
  }

  // Focus

  focus(): void {
    this.elEdit.focus({ preventScroll: true });
    const last = this.#lastFocused?.place.find() as HTMLElement | undefined;
    // A form may begin with a section that only explains.
    const first = sectionsOf(this.elEdit).find((section) => fieldsOf(section).length > 0);
    const target = last ?? (first && fieldsOf(first)[0]);
    if (target) this.caret.enter(target, last ? "earlier" : "nobody");
    this.context.update(undefined, true);
  }

  blur(): void {
    this.elEdit.blur();
    document.getSelection()?.removeAllRanges();
  }

  handleFocus(): void {
    if (!this.undo.manager.hasUndo()) this.undo.restart();
    setTimeout(() => {
      const isElsewhere = document.activeElement !== this.elEdit;
      if (this.context.element || this.#pointer?.isPressed || isElsewhere) return;
      const element = this.context.read();
      // From another field of the page the browser leads to the very beginning of the record.
      const last = this.#lastFocused?.place.find();
      if (last && last !== element) this.focus();
      else if (element?.tagName === "SECTION") this.focusSection(element);
      else this.context.update(undefined, true);
    });
  }

  handleBlur(): void {
    this.closeOpenDropdown();
    const field = this.getCurrentField();
    const element = this.context.element;
    // First what was typed last, so that the host hears of the values as they are stored.
    if (field && this.contains(element)) field.takeOver();
    const { section } = this.context;
    if (section && this.context.sectionChanged()) {
      this.host.fire("section-changed", this.getSectionEventDetail(section));
    }
    if (field && isField(element)) this.#lastFocused = { field, place: this.placeOf(element) };
    this.context.clean();
  }

  /** The field that the doctor left last, bound to its element; nothing when the record is another one. */
  get _lastFocusedField(): Field | undefined {
    const element = this.#lastFocused?.place.find();
    if (!element) return undefined;
    this.#lastFocused!.field.node = element;
    return this.#lastFocused!.field;
  }

  placeOf(node: HTMLElement): FieldPlace {
    const { recordKey } = this;
    const section = sectionAt(node);
    const id = section ? idOf(section) : "";
    const name = node.getAttribute("data-name") ?? "";
    const known = this.#newIds.length;
    return {
      find: () => {
        if (this.recordKey !== recordKey) return undefined;
        const newId = this.#newIds.slice(known).reduce((last, ids) => String(ids.get(last) ?? last), id);
        const found = findSectionById(this.elEdit, newId);
        return found && fieldByName(found, name);
      },
    };
  }

  /** Other ids for sections that stay where they are. */
  renumberSections(ids: ReadonlyMap<string, number>): void {
    for (const section of sectionsOf(this.elEdit)) {
      const id = ids.get(idOf(section));
      if (id !== undefined) section.setAttribute("data-x-id", String(id));
    }
    this.#newIds.push(ids);
  }

  // What happens in the page

  /** An empty record invites to write. Style sheets can't tell it, as a line break stays behind the typed text. */
  markWritten(): void {
    this.elEdit.classList.toggle("written", Boolean(this.elEdit.querySelector("section > div")?.textContent));
  }

  #handleInput(element: Element | undefined): void {
    const field = element && this.kinds.fieldOf(element);
    if (field) {
      field.node = element;
      field.handleInput();
      this.evaluation.markFilled(field);
    }
    this.undo.addSoon();
  }

  #handleValue(field: Field): void {
    const element = field.node as unknown as Element | undefined;
    const section = sectionAt(element);
    if (section && this.contains(section)) {
      this.evaluation.markFilled(field);
      this.evaluation.evaluateSection(section, field);
    }
    this.undo.addValueSoon(element);
  }

  /** On a busy page, the caret may still be in the field before. */
  #handleDoubleClick(event: MouseEvent): void {
    const element = this.#pointer?.field;
    const field = element && this.kinds.fieldOf(element);
    if (!field || this.elEdit.getAttribute("contenteditable") === "false") return;
    field.node = element;
    field.handleDoubleClick(event);
  }

  triggerInput(element?: Element): void {
    this.#handleInput(element);
    this.elEdit.dispatchEvent(new InputEvent("input", { bubbles: true }));
  }

  #foldByIcon(icon: Element): void {
    const section = icon.matches("aside *") ? sectionAt(icon) : undefined;
    if (!section) return;
    if (icon.classList.contains("section-collapse")) this.collapseSection(section);
    else if (icon.classList.contains("section-uncollapse")) this.uncollapseSection(section);
  }

  #hintTarget(element: Element): HTMLElement | null {
    return element.closest<HTMLElement>("div[data-name], aside .comment, .section-label.has-info");
  }

  /** Errors and comments are texts; only the informations of the catalogue are markup. */
  #showHint(element: Element): void {
    const target = this.#hintTarget(element);
    const section = sectionAt(target);
    if (!target || !section) return;
    if (!isField(target)) {
      const isComment = target.classList.contains("comment");
      if (isComment) showMessage(target, "info", escapeHtml(section.getAttribute("data-comment")));
      else showMessage(section, "info", this.kinds.of(section)?.sectionInfo);
    } else if (target.hasAttribute("data-error")) {
      Field.showError(target, this.kinds.fieldOf(target));
    } else {
      const info = this.kinds.fieldOf(target)?._info;
      if (info) showMessage(target, "info", info);
    }
  }

  #hideHint(element: Element): void {
    const target = this.#hintTarget(element);
    if (target && !this.input.isExplaining) hideMessage(target);
  }

  setScrollContainer(node?: HTMLElement | null): void {
    if (!node) return;
    this.scrollContainer = node;
    let lastOffset = 0;
    const scrolled = this.#whenScrolled(() => {
      if (node.scrollTop === lastOffset) return;
      lastOffset = node.scrollTop;
      this.handleScroll();
    });
    node.addEventListener("scroll", scrolled, { signal: this.#handlers.signal });
  }

  /** By the doctor: a field that is scrolled into sight has just opened its list. */
  #whenScrolled(action: () => void): () => void {
    const limited = atMostEvery(SCROLL_PAUSE, action);
    return () => {
      if (!this.moves.isScrolling) limited();
    };
  }

  /** What hangs at a place of the text would stay behind. */
  handleScroll(): void {
    this.closeOpenDropdown();
    const field = this.getCurrentField();
    if (field?.node) Field.hideError(field.node);
    if (field instanceof FieldList) field._dropdown?.close();
  }

  closeOpenDropdown(): void {
    const open = this._dropdownOpened;
    if (open) open.close();
    this._dropdownOpened = false;
  }

  getOpenDropdown(): OpenDropdown | false {
    return this._dropdownOpened;
  }

  _showEditorInfo(html: string): void {
    if (!this.editorInfo) return;
    this.editorInfo.innerHTML = html;
    this.editorInfo.hidden = false;
  }

  _hideEditorInfo(): void {
    this.editorInfo?.replaceChildren();
    if (this.editorInfo) this.editorInfo.hidden = true;
  }

  // Settings and host

  setOption<Key extends keyof EditorMultiOptions>(key: Key, value: EditorMultiOptions[Key]): void {
    if (key === "sections") throw new Error("Changing section option is not supported");
    this.options[key] = value;
  }

  /** Again after the host has assigned other `sections` to the options. */
  _setupSections(): void {
    this.kinds.setup(this);
    this.pickers.setupSections();
  }

  /** A rich-text widget of the host. The editor keeps it and gives no text over to it. */
  setHandlerForFieldHtml(handler: FieldHtmlHandler | undefined): void {
    this.#fieldHtmlHandler = handler;
  }

  getHandlerForFieldHtml(): FieldHtmlHandler | undefined {
    return this.#fieldHtmlHandler;
  }

  setParentNode(node: HTMLElement): void {
    this.host.setParentNode(node);
  }

  getAppData(name: string): AppDataProvider {
    return this.host.getAppData(name);
  }

  getKbd(): KeyTable {
    return this.host.getKbd();
  }

  uiMessage(message: UiMessage): void {
    this.host.request("ui-message", message);
  }

  uiMessageClean(filter: Partial<UiMessage>): void {
    this.host.request("ui-message-clean", filter);
  }

  sectionCodeToShortcut(codeOrShortcut: string, reverse = false): string {
    return this.host.sectionCodeToShortcut(codeOrShortcut, reverse);
  }

  getSectionEventDetail(section: HTMLElement): SectionEventDetail {
    return this.host.describe(section);
  }

  async executeFieldAction(action: HostAction): Promise<void> {
    await executeFieldAction(this, action);
  }

  async executeEditorAction(action: HostAction): Promise<void> {
    await executeEditorAction(this, action);
  }

  // Sections and fields

  /** Nodes of a passive editor stand in its outer element. */
  contains(node: Node | null | undefined): boolean {
    return (this.elEdit ?? this.el).contains(node ?? null);
  }

  _getNextSectionId(): number {
    return ++this.#lastSectionId;
  }

  _resetLastSectionId(): void {
    const ids = sectionsOf(this.elEdit).map((section) => Number(idOf(section)));
    this.#lastSectionId = Math.max(0, ...ids.filter(Number.isFinite));
  }

  getCurrentSection(): HTMLElement | undefined {
    return this.context.section;
  }

  getCurrentField(): Field | undefined {
    return this.context.field;
  }

  getParentSection(node: Element): HTMLElement | undefined {
    return sectionAt(node.parentElement);
  }

  getParentSectionObj(node: Element): Section | null {
    return this.kinds.of(this.getParentSection(node)) ?? null;
  }

  getSectionsInGroup(section: HTMLElement): HTMLElement[] {
    return membersOf(this.elEdit, section);
  }

  sectionChanged(section?: HTMLElement): boolean {
    return this.context.sectionChanged(section);
  }

  /** A new section, after its calculations have run. */
  noteAsInserted(section: HTMLElement): void {
    this.#asInserted.set(section, valuesOf(section.innerHTML));
  }

  /** Whether any value that is shown differs from what the section was inserted with, or a new one would be. */
  sectionHasChanges(section = this.context.section): boolean {
    const kind = this.kinds.of(section);
    if (!section || !kind) return false;
    let before = this.#asInserted.get(section);
    if (!before) {
      kind.reset();
      // What was saved is written, also when it reads like the visit before.
      kind._lastValue = { value: {} } as SectionEntry;
      before = valuesOf(kind.toHtml());
      // The definition served the comparison; it belongs to the doctor's section again.
      kind.node = this.kinds.of(this.context.section) === kind ? this.context.section : undefined;
    }
    return [...valuesOf(section.innerHTML)].some(([name, value]) => value !== before.get(name));
  }

  insertSection(section: Section | string, where?: InsertPosition): HTMLElement | undefined {
    return this.operations.insert(section, where);
  }

  insertEmptySection(where: InsertPosition): HTMLElement | undefined {
    return this.operations.insertEmpty(where);
  }

  insertEmptySectionAtEnd(): HTMLElement | undefined {
    return this.operations.insertEmptyAtEnd();
  }

  duplicateSection(section?: HTMLElement, where?: InsertPosition): void {
    this.operations.duplicate(section, where);
  }

  removeSection(section = this.context.section): void {
    if (section) this.operations.remove([section]);
  }

  removeSections(sections: HTMLElement[]): void {
    this.operations.remove(sections);
  }

  moveSectionUp(): void {
    this.operations.moveUp();
  }

  moveSectionDown(): void {
    this.operations.moveDown();
  }

  setCollapsed(collapsed: boolean, section?: HTMLElement): void {
    this.operations.setCollapsed(collapsed, section);
  }

  collapseSection(section?: HTMLElement): void {
    this.setCollapsed(true, section);
  }

  uncollapseSection(section?: HTMLElement): void {
    this.setCollapsed(false, section);
  }

  _isCollapsedGroup(section: HTMLElement): boolean {
    return isCollapsedGroup(section);
  }

  increaseSectionPriority(section?: HTMLElement): void {
    this.operations.stepPriority(1, section);
  }

  decreaseSectionPriority(section?: HTMLElement): void {
    this.operations.stepPriority(-1, section);
  }

  editSectionComment(section?: HTMLElement): void {
    this.operations.editComment(section);
  }

  setSectionToMaskPanel(section?: HTMLElement): void {
    this.operations.showInMaskPanel(section);
  }

  getSelectedSections(): HTMLElement[] {
    return this.evaluation.getSelectedSections();
  }

  selectNextSection(section?: HTMLElement): void {
    this.evaluation.selectNext(section);
  }

  selectPreviousSection(section?: HTMLElement): void {
    this.evaluation.selectPrevious(section);
  }

  selectGroupSections(section?: HTMLElement): void {
    this.evaluation.selectGroup(section);
  }

  selectAllSections(): void {
    this.evaluation.selectAll();
  }

  _evaluateSectionGroups(root?: Element): void {
    this.evaluation.evaluateGroups(root);
  }

  updateMinorFields(section?: HTMLElement, enable = true): void {
    this.context.updateMinorFields(section, enable);
  }

  recalcField(): void {
    this.getCurrentField()?.recalc();
  }

  /** `change` gives the record another time. What was calculated from the old one follows. */
  changeTime(change: () => void): void {
    const following = fieldsOf(this.elEdit).flatMap((node) => {
      const field = this.kinds.fieldOf(node);
      return field?.isFromTime(node) ? { node, field } : [];
    });
    change();
    for (const { node, field } of following) {
      field.node = node;
      field.recalc();
    }
  }

  // The caret

  focusEditable(node: HTMLElement, fromOutside?: boolean): void {
    this.moves.editable(node, fromOutside ? "earlier" : "chosen");
  }

  focusSection(section: HTMLElement, which?: "last"): void {
    this.moves.section(section, which);
    this.caret.expectWords();
  }

  focusNextEditable(node?: HTMLElement): void {
    this.moves.nextEditable(node);
  }

  focusPreviousEditable(node?: HTMLElement): void {
    this.moves.previousEditable(node);
  }

  moveToNextEditable(node?: HTMLElement): void {
    this.moves.moveToNext(node);
  }

  moveOnFromChoice(): void {
    this.moves.moveToNext();
    this.caret.expectWords();
  }

  moveToPreviousEditable(node?: HTMLElement): void {
    this.moves.previousEditable(node);
  }

  moveToNextSection(node?: HTMLElement): void {
    this.moves.toSection(1, node);
  }

  moveToPreviousSection(node?: HTMLElement): void {
    this.moves.toSection(-1, node);
  }

  setCaretAtStart(node: HTMLElement): void {
    if (this.contains(node)) this.caret.enter(node);
  }

  getCaretPositionOnScreen(): { left: number; top: number } | undefined {
    return caretPosition();
  }

  getContext(): HTMLElement | false {
    return this.context.read() ?? false;
  }

  getTextAroundCaret(node: HTMLElement): { before: string; after: string } {
    return textAroundCaret(node);
  }

  isLastLine(node: HTMLElement): boolean {
    return breaksAfterCaret(node) <= 1;
  }

  getSelectedHtml(): string | undefined {
    return selectedHtml();
  }

  containsHtml(html: string): boolean {
    return containsHtml(html);
  }

  showContextMenu(event: Event, field?: Field): void {
    showContextMenu(this, event, field);
  }

  // Undo

  asOneStep(change: () => void): void {
    this.undo.asOneStep(change);
    this.markWritten();
  }

  addUndoEvent(force = false): void {
    this.undo.add(force);
  }

  resetUndoManager(): void {
    this.undo.restart();
  }

  // Clipboard, templates and history

  copy(event: ClipboardEvent): void {
    this.clipboard.copy(event);
  }

  copyText(event?: Event): void {
    this.clipboard.copyText(event);
  }

  paste(event: ClipboardEvent): void {
    this.clipboard.paste(event);
  }

  pasteText(): void {
    this.clipboard.pasteText();
  }

  insertHtml(html: string, where?: InsertPosition | null, section?: HTMLElement): void {
    this.clipboard.insertHtml(html, where, section);
  }

  /** The rendered template. */
  insertTemplateHtml(html: string, where?: InsertPosition | null, section?: HTMLElement): void {
    this.clipboard.insertHtml(html, where, section, true);
  }

  async insertTemplateAsText(template: EditorTemplate, atCaret?: boolean): Promise<void> {
    await this.clipboard.insertTemplateAsText(template, atCaret);
  }

  async insertTemplate(
    template: EditorTemplate,
    where?: InsertPosition,
    section?: HTMLElement,
  ): Promise<void> {
    await this.pickers.insertTemplate(template, where, section);
  }

  getTemplateContent(template: EditorTemplate): Promise<string | undefined> {
    return this.pickers.getTemplateContent(template);
  }

  async insertSectionsFromHistory(sections: SectionEntry[], where?: "last" | "replace"): Promise<void> {
    await this.pickers.insertSectionsFromHistory(sections, where);
  }

  insertRecord(content: DekurzJSON, section?: HTMLElement): void {
    this.pickers.insertRecord(content, section);
  }

  hasSectionShortcut(text: string): boolean {
    return this.kinds.byShortcut.has(text.toLowerCase());
  }

  autocompleteSection(text: string, where?: "replace" | "after"): boolean {
    return this.pickers.autocompleteSection(text, where);
  }

  autocompleteTemplate(text: string, where?: "replace" | "after"): Promise<boolean | undefined> {
    return this.pickers.autocompleteTemplate(text, where);
  }

  openSectionDropdown(all?: boolean): void {
    this.pickers.openSectionDropdown(all);
  }

  openTemplateDropdown(): void {
    this.pickers.openTemplateDropdown();
  }

  openSnippetDropdown(): void {
    this.pickers.openSnippetDropdown();
  }

  openActionDropdown(): void {
    this.pickers.openActionDropdown();
  }

  searchSectionHistory(section?: HTMLElement): void {
    this.pickers.searchSectionHistory(section);
  }

  // Continue modes

  toggleContinueWithSectionMode(): void {
    this.continueWith.toggleContinueWithSectionMode();
  }

  setContinueWithVzor(template: EditorTemplate | false): void {
    this.continueWith.setContinueWithVzor(template);
  }
}

/** The values of a section to compare; a free text has a line break at its end as soon as it was entered. */
function valuesOf(html: string): Map<string, string> {
  const values = Object.entries(parseValue(html, false));
  return new Map(values.map(([name, value]) => [name, JSON.stringify(value).replace('<br>"', '"')]));
}

/** Runs the action with the first call, and drops those that follow too soon. */
function atMostEvery(pause: number, action: () => void): () => void {
  let last = Number.NEGATIVE_INFINITY;
  return () => {
    const now = performance.now();
    if (now - last < pause) return;
    last = now;
    action();
  };
}
