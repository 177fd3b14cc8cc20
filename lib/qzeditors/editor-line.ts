/**
 * A line of text in which every word that begins with "@" is a mark, completed from a list of words. The search
 * bar writes its queries in one; the record editor builds on it.
 */
import { textToValue } from "../../shared/html-text.ts";
import * as caret from "./caret.ts";
import { base64Decode, base64Encode, PASTE_PREFIX } from "./clipboard-text.ts";
import { parseHtml } from "./dom.ts";
import { Dropdown } from "./dropdown.ts";

export interface EditorLineOptions {
  /** The words offered for marks. */
  dropdownItems?: string[];
}

const MARK = /((?<!\S)@\S*)/;

export class EditorLineCtl<Injected = unknown, Options extends object = EditorLineOptions> {
  readonly el: HTMLElement;
  readonly injected: Injected;
  readonly options: Options;
  readonly dropdownItems: string[];
  /** Without an editable element the object stays passive. */
  readonly elEdit: HTMLElement | undefined;
  readonly pastePrefix = PASTE_PREFIX;
  dropdown: Dropdown<string> | undefined;
  _parentNode: HTMLElement | undefined;
  /**
   * The HTML of the line at the last keydown. `fixNode` does nothing while the line still equals
   * it; `populateItem` empties it to force a rebuild.
   */
  _prevValue = "";
  /** Ends all listeners of this editor and no others. */
  protected readonly listeners = new AbortController();
  /**
   * Separate from `listeners`, because it is replaced with each new parent node while the other
   * listeners stay.
   */
  #focusRelay: AbortController | undefined;

  constructor(el: HTMLElement, injected: Injected, options: Options = {} as Options) {
    this.el = el;
    this.injected = injected;
    this.options = options;
    this.dropdownItems = (options as EditorLineOptions).dropdownItems ?? [];
    this.elEdit = el.querySelector<HTMLElement>("[contenteditable]") ?? undefined;
    // A derived editor has its own members only after this constructor, so it calls its `init` itself.
    if (new.target === EditorLineCtl && this.elEdit) this.init();
  }

  /**
   * Needs `elEdit`. Text that is already in the element gets its marks first, before any key is
   * pressed.
   */
  init(): void {
    const edit = this.elEdit;
    if (!edit) return;
    const { signal } = this.listeners;
    this.fixVisual();
    edit.addEventListener("keydown", (event) => this.handleKey(event), { signal });
    edit.addEventListener(
      "input",
      (event) => {
        // An accent that waits for its letter is no text yet; rebuilding the line would lose it.
        if (!(event as InputEvent).isComposing) this.handleChange();
      },
      { signal },
    );
    // The input events of a composition were passed over, so the finished text is handled here.
    edit.addEventListener("compositionend", () => this.handleChange(), { signal });
    // Put off by a timer, so that the selection is read after the browser has finished with the
    // event.
    for (const name of ["keyup", "click", "focusout"]) {
      edit.addEventListener(name, () => this._queueEvent(() => this.handleContextChange()), { signal });
    }
    edit.addEventListener("paste", (event) => this.paste(event), { signal });
    for (const name of ["dragstart", "drop"]) {
      edit.addEventListener(name, (event) => event.preventDefault(), { signal });
    }
    this.dropdown = new Dropdown<string>({
      wrapper: edit.parentElement,
      items: this.dropdownItems,
      onSelect: (word) => this.populateItem(word),
      closeOnOutsideClick: true,
    });
  }

  /**
   * Aborting `listeners` also stops callbacks that `_queueEvent` has already put in a timer, since
   * they look at the same signal.
   */
  destroy(): void {
    this.listeners.abort();
    this.#focusRelay?.abort();
    this.dropdown?.close();
  }

  setParentNode(node: HTMLElement): void {
    this._parentNode = node;
    // Without this a second call would leave the old pair of listeners, and each focus would be
    // told twice.
    this.#focusRelay?.abort();
    this.#focusRelay = new AbortController();
    const { signal } = this.#focusRelay;
    this.elEdit?.addEventListener("focus", () => this._fireEvent("focus"), { signal });
    this.elEdit?.addEventListener("blur", () => this._fireEvent("blur"), { signal });
  }

  _fireEvent(eventName: string, data?: unknown): void {
    const target = this._parentNode ?? this.elEdit;
    target?.dispatchEvent(new CustomEvent(eventName, data === undefined ? {} : { detail: data }));
  }

  _queueEvent<E>(callback: (event: E | undefined) => void, event?: E): void {
    setTimeout(() => {
      if (!this.listeners.signal.aborted) callback(event);
    });
  }

  // Keys

  handleNewLine(event: KeyboardEvent): void {
    // Enter never breaks the line, with or without Ctrl; with Ctrl the host is told as well.
    if (event.key !== "Enter") return;
    event.preventDefault();
    if (event.ctrlKey) this.onEnter();
  }

  onEnter(): void {
    this.el.dispatchEvent(new Event("ctrlEnter"));
  }

  handleKey(event: KeyboardEvent): void {
    // Must be noted at keydown, before the browser changes the text; `fixNode` compares with it
    // after the input.
    this._prevValue = this.elEdit?.innerHTML ?? "";
    // Keys may come faster than the list of scopes closes behind its word: they are the line's again.
    if (!this.getContext()) this.dropdown?.close();
    const movesList = event.ctrlKey && (event.key === "End" || event.key === "Home");
    const isUpOrDown = event.key === "ArrowUp" || event.key === "ArrowDown";
    if (isUpOrDown || (movesList && this.dropdown?.isOpen())) event.preventDefault();
    this.handleNewLine(event);
  }

  /**
   * The order matters: `#partWords` puts the missing blank into the mark, and the rebuild in
   * `fixNode` then ends the mark at that blank.
   */
  handleChange(): void {
    this.#partWords();
    this.fixNode(getSelection()?.anchorNode ?? null);
  }

  /** One Backspace too many takes the blank behind a mark, and the next word would go on in it. */
  #partWords(): void {
    const mark = this.getContext();
    if (!mark) return;
    const text = mark.textContent ?? "";
    const word = this.dropdownItems.find((item) => text.startsWith(item));
    if (!word || !text.slice(word.length).trim() || this.dropdownItems.some((item) => item.startsWith(text)))
      return;
    // Typing may have split the mark into several text nodes; `insertData` counts within the first
    // one, so they are joined before.
    mark.normalize();
    (mark.firstChild as Text).insertData(word.length, "\u00a0");
    // The last change has put it back, behind the caret.
    if (!mark.nextSibling?.textContent?.trim()) mark.nextSibling?.remove();
  }

  /** Marks what has become a word with "@" since the last key, and what no longer is one. */
  fixNode(node: Node | null): void {
    const edit = this.elEdit;
    if (!edit || !node || edit.innerHTML === this._prevValue) return;
    // The rebuild replaces all nodes, so the selection is kept for the whole line and set again
    // afterwards.
    const selection = this._saveSelection(edit);
    // The caret can stand in a mark element that `getContext` no longer accepts, because its text
    // has lost the "@" at the front. Such a mark becomes plain text.
    const broken = node.parentElement?.closest("mark");
    if (this.getContext()) {
      this.fixVisual();
      // Every mark gets exactly one no-break blank behind it, whatever blanks stood there: two
      // typed ones shrink to one, and a mark at the end of the line gets its own.
      for (const mark of edit.querySelectorAll("mark")) {
        const next = mark.nextSibling;
        if (next) next.textContent = `\u00a0${(next.textContent ?? "").trimStart()}`;
        else mark.after("\u00a0");
      }
    } else if (node.nodeType === Node.TEXT_NODE) {
      if (broken) broken.replaceWith(broken.textContent ?? "");
      else this.fixVisual();
    }
    this._restoreSelection(edit, selection);
    // A browser may leave a lone line break in an emptied element; the line is to be truly empty
    // then.
    if (edit.innerHTML === "<br>") edit.textContent = "";
  }

  fixVisual(): void {
    if (!this.elEdit) return;
    // Only the text counts: any markup in the line is dropped, and the pieces are escaped before
    // they become HTML again. The caret is lost here, so callers set it anew.
    const pieces = (this.elEdit.textContent ?? "").split(MARK);
    this.elEdit.innerHTML = pieces
      .map((text, index) => (index % 2 ? `<mark>${textToValue(text)}</mark>` : textToValue(text)))
      .join("");
  }

  /** The mark under the caret. */
  getContext(): HTMLElement | false {
    // The anchor may be a text node or the element itself. The mark must begin with "@" and lie in
    // this line, as the selection belongs to the whole document.
    const anchor = getSelection()?.anchorNode;
    const element = anchor instanceof HTMLElement ? anchor : anchor?.parentElement;
    const isMark = element?.tagName === "MARK" && element.textContent?.startsWith("@");
    return isMark && this.elEdit?.contains(element) ? element : false;
  }

  handleContextChange(): void {
    // A function is passed instead of the element, because each rebuild makes new marks. While a
    // range is selected in a mark, the list is neither opened nor closed.
    if (!this.getContext()) this.dropdown?.close();
    else if (getSelection()?.isCollapsed) this.dropdown?.open(() => this.getContext());
  }

  // Content

  populateItem(text: string): void {
    const mark = this.getContext();
    if (!mark) return;
    this._prevValue = "";
    mark.textContent = `${text}\u00a0`;
    this.setCaretAtEnd(mark.firstChild as Text);
    this.fixNode(mark.firstChild);
    this.dropdown?.close();
  }

  uiAppendSnippet(snippet: string): void {
    this.populateItem(snippet);
  }

  /**
   * Begins a new mark at the end of the line: "jan" becomes "jan", a no-break blank and "@"; an
   * empty line becomes "@" alone.
   */
  uiAppendSource(): void {
    if (!this.elEdit) return;
    this.dropdown?.close();
    const text = this.elEdit.textContent?.trim();
    this.elEdit.textContent = text ? `${text}\u00a0@` : "@";
    this.fixVisual();
    this.setCaretAtEnd();
  }

  paste(event: ClipboardEvent): void {
    event.preventDefault();
    let text = event.clipboardData?.getData("text/plain");
    if (text?.startsWith(this.pastePrefix)) {
      // A copy that can't be decoded gives nothing, and the paste ends at the check below with the
      // line unchanged.
      const html = this._base64Decode(text.slice(this.pastePrefix.length));
      text = html && (parseHtml(html).textContent ?? "");
    }
    if (!text) return;
    this.pasteHtmlAtCaret(textToValue(text));
    // Marks in the pasted text appear only with this rebuild. The caret then goes to the end of
    // the line, also when the paste was in its middle.
    this._queueEvent(() => {
      this.fixVisual();
      this.setCaretAtEnd();
    });
  }

  // Caret and selection

  focus(): void {
    this.elEdit?.focus();
    this.setCaretAtEnd();
  }

  blur(): void {
    this.elEdit?.blur();
    getSelection()?.removeAllRanges();
  }

  select(): void {
    if (this.elEdit) this.selectNode(this.elEdit, true);
  }

  _saveSelection(containerEl: Node): caret.SavedSelection | undefined {
    return caret.saveSelection(containerEl);
  }

  _restoreSelection(containerEl: Node, savedSel: caret.SavedSelection | undefined): void {
    caret.restoreSelection(containerEl, savedSel);
  }

  selectNode(node: Node, selectContents = false): Range {
    return caret.selectNode(node, selectContents);
  }

  /**
   * The element itself counts as held. The caret setters that ask this do nothing for a node
   * outside the line, such as one that a rebuild has replaced.
   */
  #holds(node: Node | undefined): node is Node {
    return node !== undefined && this.elEdit?.contains(node) === true;
  }

  setCaretAtStart(node: Node | undefined = this.elEdit): void {
    if (this.#holds(node)) caret.setCaretAtStart(node);
  }

  setCaretAtEnd(node: Node | undefined = this.elEdit): void {
    if (this.#holds(node)) caret.setCaretAtEnd(node);
  }

  setCaretAtPosition(node: Node, position: number): void {
    if (this.#holds(node)) caret.setCaret(node, position);
  }

  setCaretAfter(node: Node): void {
    const { parentNode } = node;
    if (!this.#holds(node) || !parentNode) return;
    // The caret offset in an element counts its children, so index plus one is the place right
    // behind the node.
    caret.setCaret(parentNode, [...parentNode.childNodes].indexOf(node as ChildNode) + 1);
  }

  selectRangeBackwards(range: Range): void {
    caret.selectRangeBackwards(range);
  }

  pasteHtmlAtCaret(html: string, setCaretToStart = false): void {
    caret.pasteHtmlAtCaret(html, setCaretToStart);
  }

  getCaretCharacterOffsetWithin(element: Node): number {
    return caret.caretOffsetWithin(element);
  }

  getTextAroundCaret(node: Node): { before: string; after: string } {
    return caret.textAroundCaret(node);
  }

  getSelectedHtml(): string | undefined {
    return caret.selectedHtml();
  }

  getSelectedText(): string {
    return caret.selectedText();
  }

  getCaretPositionOnScreen(): caret.ScreenPoint | undefined {
    return caret.caretPosition();
  }

  getCaretScreenPosition(): caret.ScreenPoint | undefined {
    return caret.caretPosition();
  }

  _base64Encode(text: string): string {
    return base64Encode(text);
  }

  _base64Decode(text: string): string | undefined {
    return base64Decode(text);
  }
}
