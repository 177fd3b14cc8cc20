import { cleanHtml } from "../../../shared/clean-html.ts";
import { pasteHtmlAtCaret } from "../caret.ts";
import type { DomElement } from "../dom.ts";
import type { MenuEntry } from "../editor-interface.ts";
import { fieldsOf, isDisplayed, sectionAt } from "../editor-multi/record-dom.ts";
import {
  ADD_SECTION_CHAR,
  ADD_SECTION_OPEN_HISTORY,
  ADD_SECTION_OPEN_SEARCH,
  ADD_TEMPLATE_CHAR,
  TYPED,
} from "./constants.ts";
import { Field, type FieldInput } from "./field.ts";
import { takeBack } from "./value-before.ts";

/** The text that was last begun by its shortcut, and the signs that did it. */
let begunText: { node: DomElement | false; signs: string } | undefined;

/** Text of several lines with simple formatting, stored exactly as edited. */
export class FieldHtml extends Field {
  static override _our = "FieldHtml";
  _autoInsert = false;

  /** Shortcuts of sections and templates typed into this field are carried out, wherever it stands. */
  handleAutoInsert(handle = true): this {
    this._autoInsert = handle;
    return this;
  }

  /** Writes the text and tells nobody: the editor follows typing in such fields by itself. */
  override setValue(value: FieldInput): this {
    if (!this.node) {
      this._value = value;
      return this;
    }
    const html = typeof value === "object" && value !== null ? value.value : value;
    this.node.innerHTML = cleanHtml(String(html || ""));
    return this;
  }

  appendHtml(html: string): this {
    const text = this.node?.textContent?.trim();
    return this.setValue(text ? this.node!.innerHTML + html : html);
  }

  // Editing

  /** A text of several lines that happens to begin with "=" is a text. */
  override _parseExpr(html: string): string | false {
    return !/<br[^>]*>./i.test(html) && super._parseExpr(html);
  }

  /** The text is its own value; only an expression is worked out. */
  override _commit(): void {
    const { node } = this;
    if (!node || takeBack(node)) return;
    node.removeAttribute(TYPED);
    if (node.getAttribute("data-expr") === null && this._parseExpr(node.innerHTML)) super._commit();
    this.#closeWithBreak(node);
  }

  override openEditor(node: DomElement, force?: boolean, payload?: unknown): void {
    super.openEditor(node, force, payload);
    this.#closeWithBreak(node);
  }

  override get _hasMoreThanText(): boolean {
    return this.node?.getAttribute("data-expr") !== null;
  }

  override handleInput(): void {
    super.handleInput();
    if (this.node) this.#closeWithBreak(this.node);
  }

  /** Without a line break at its end, the caret can't stand in a new last line. */
  #closeWithBreak(node: DomElement): void {
    const element = node as unknown as HTMLElement;
    let last: Node | null = element.lastChild;
    while (last?.lastChild) last = last.lastChild;
    if (last?.nodeName !== "BR") element.append(document.createElement("br"));
  }

  override insertLineBreak(): void {
    const { node, editor } = this;
    pasteHtmlAtCaret("<br>");
    if (!node || !editor) return;
    editor.triggerInput(node);
    const closing = (node as unknown as HTMLElement).lastElementChild;
    if (editor.isLastLine(node)) closing?.scrollIntoView({ block: "nearest" });
  }

  override handleHotkey(key: string, action: string | undefined, event: Event): boolean {
    const { editor, node } = this;
    if (!editor || !node) return false;
    const kbd = editor.getKbd();
    // The caret moves between the lines of the text as long as it is in it.
    if (action === "_handleFocusNext" || action === "_handleFocusPrev") return editor.getContext() === node;
    if (key === kbd["snippetDropdown"]) editor.openSnippetDropdown();
    else if (key === kbd["sectionDropdown"]) editor.openSectionDropdown();
    else if (key === kbd["templateDropdown"]) editor.openTemplateDropdown();
    else {
      // The browser carries these out as typing.
      const isTyping = key === kbd["newLine"] && !this.isReadonly;
      const isFormat = [kbd["textBold"], kbd["textItalic"], kbd["textUnderline"]].includes(key);
      return isTyping || isFormat || super.handleHotkey(key, action, event);
    }
    return true;
  }

  override getContextMenu(node: DomElement): MenuEntry[] {
    const kbd = this.editor?.getKbd() ?? {};
    const pickers = [kbd["sectionDropdown"], kbd["templateDropdown"], kbd["snippetDropdown"]];
    return super
      .getContextMenu(node)
      .flatMap((entry) =>
        entry === kbd["fieldEditor"] ? pickers.filter((key) => key !== undefined) : [entry],
      );
  }

  // Shortcuts of sections and templates, typed as the last line

  override handleTyping(text: string): boolean {
    const { node, editor } = this;
    if (!node || !editor || ![...ADD_SECTION_CHAR, ...ADD_TEMPLATE_CHAR].includes(text)) return false;
    const section = sectionAt(node as unknown as Node);
    const isLastField = section && fieldsOf(section).findLast(isDisplayed) === (node as unknown as Node);
    if (!this._autoInsert && !isLastField) return false;
    if (editor.getTextAroundCaret(node).after.trim() || !editor.isLastLine(node)) return false;

    const { text: shortcut, replace } = this.getTextBeforeColon(node);
    const isText = section?.getAttribute("data-type") === "t";
    const where = replace && isText ? "replace" : "after";
    if (ADD_TEMPLATE_CHAR.includes(text)) {
      if (shortcut) this.#insertTemplate(shortcut, where, node);
      else editor.openTemplateDropdown();
      return false;
    }
    if (!shortcut) {
      editor.openSectionDropdown();
      return false;
    }
    if (begunText?.node === node && replace && /^\p{L}$/u.test(shortcut)) {
      this.#completeAbbreviation(node);
      return false;
    }
    if (!editor.hasSectionShortcut(shortcut)) return false;
    // "t.č.": another text has no caption either, so that only the two signs would be gone.
    const beginsText =
      text === ADD_SECTION_OPEN_SEARCH && shortcut.toLowerCase() === editor.sectionCodeToShortcut("t");
    if (beginsText && isText) return false;
    // Written first, so that undo gives it back: "P:" may also begin a text.
    pasteHtmlAtCaret(text);
    editor.triggerInput(node);
    Field.openHistorySearch(text === ADD_SECTION_OPEN_HISTORY && !editor.options.disableHistorySearch);
    try {
      editor.asOneStep(() => {
        if (editor.autocompleteSection(shortcut, where)) this.removeAutocompletedText(node);
      });
    } finally {
      Field.openHistorySearch(false);
    }
    begunText = beginsText ? { node: editor.getContext(), signs: shortcut + text } : undefined;
    return true;
  }

  /** Behind "t." that has led out of another section came "č.", or the "r." of "t.r.". */
  #completeAbbreviation(node: DomElement): void {
    const first = document.createTreeWalker(node as unknown as Node, NodeFilter.SHOW_TEXT).nextNode();
    (first as Text | null)?.insertData(0, begunText?.signs ?? "");
    begunText = undefined;
    this.editor?.triggerInput(node);
  }

  #insertTemplate(shortcut: string, where: "replace" | "after", node: DomElement): void {
    const place = this.editor?.placeOf(node);
    this.editor
      ?.autocompleteTemplate(shortcut, where)
      .then((isInserted) => {
        const element = isInserted && place?.find();
        if (element) this.removeAutocompletedText(element);
      })
      .catch((error) => console.error("Template could not be inserted", error));
  }

  /** The last line, and whether it is the whole text. */
  getTextBeforeColon(node: DomElement): { text: string; replace: boolean } {
    const { line, before } = lastLineOf(node);
    return {
      text: line
        .toString()
        .replace(/[\u200b\u00a0]/g, " ")
        .trim(),
      replace: !before,
    };
  }

  /** Takes the last line away; false when there is none. */
  removeAutocompletedText(node: DomElement): boolean {
    const { line, before, closing } = lastLineOf(node);
    if (!before && !closing) return false;
    line.deleteContents();
    // The break before the line closes the text from now on.
    if (before) closing?.remove();
    this.editor?.triggerInput(node);
    return true;
  }
}

/** The last line, which may begin or end inside formatted text, with the breaks around it. */
function lastLineOf(node: DomElement): { line: Range; before?: Element; closing?: Element } {
  const element = node as unknown as HTMLElement;
  const breaks = [...element.querySelectorAll("br")];
  const line = document.createRange();
  line.selectNodeContents(element);
  const last = breaks.at(-1);
  if (last) line.setStartAfter(last);
  const closing = last && !line.toString() ? last : undefined;
  const before = breaks.at(closing ? -2 : -1);
  line.selectNodeContents(element);
  if (before) line.setStartAfter(before);
  if (closing) line.setEndBefore(closing);
  return { line, ...(before && { before }), ...(closing && { closing }) };
}
