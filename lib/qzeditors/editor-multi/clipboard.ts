/** Copying, cutting and pasting, and the one way by which record HTML enters an edited record. */
import { cleanHtml } from "../../../shared/clean-html.ts";
import { htmlToText, textToValue } from "../../../shared/html-text.ts";
import { endsInColumns, inColumns, isRow } from "../../../shared/in-columns.ts";
import {
  pasteHtmlAtCaret,
  removeTableBlanks,
  seenText,
  selectedHtml,
  selectedRange,
  selectedText,
} from "../caret.ts";
import { base64Decode, base64Encode, PASTE_PREFIX } from "../clipboard-text.ts";
import { dekurzToJSON } from "../data/index.ts";
import type { EditorTemplate, InsertPosition } from "../editor-interface.ts";
import { ADD_TEMPLATE_CHAR, FieldDateTime, FieldHtml, FieldN } from "../fields/index.ts";
import type { EditorMultiCtl } from "./editor-multi.ts";
import { giveNewIds, prepareHtml } from "./inserted-html.ts";
import { crossOut, endsCrossedOut, isCrossedOut, keepCrossings, showPaleLetters } from "./pasted-looks.ts";
import { containsHtml, findSectionById, idOf, isField } from "./record-dom.ts";
import { storedHtmlOf } from "./templates.ts";

const FORMATS = new Set(["B", "I", "U", "SPAN"]);
const BLOCKS =
  "address, article, blockquote, caption, dd, div, dl, dt, figure, footer, h1, h2, h3, h4, h5, h6, header, hr, li, " +
  "main, nav, ol, p, pre, section, table, tbody, tfoot, thead, tr, ul";

/** Whether line breaks in the source are seen: findings on web pages and plain e-mails are written so. */
function keepsLines(text: Text): boolean {
  for (let element = text.parentElement; element; element = element.parentElement) {
    const { whiteSpace } = element.style;
    if (whiteSpace || element.tagName === "PRE") return /^($|pre|break-spaces)/.test(whiteSpace);
  }
  return false;
}

/** As plain letters "10⁹/l" would become 109. */
const RAISED: { [sign: string]: string } = { "+": "⁺", "-": "⁻", "−": "⁻" };
const raised = (text: string): string =>
  text.replace(/[\d+−-]/g, (sign) => RAISED[sign] ?? "⁰¹²³⁴⁵⁶⁷⁸⁹"[Number(sign)]!);

const cellsOf = (row: string): { start: number; end: number }[] =>
  [...row.matchAll(/\S+(?:[^\S\n]{1,2}\S+)*/g)].map(({ index, 0: cell }) => ({
    start: index,
    end: index + cell.length,
  }));
const HAS_THREE_COLUMNS = /(?:^|\S)[^\S\n]{3,}\S.*\S[^\S\n]{3,}\S/;

/** Whether one of the rows goes on behind a place that it leaves empty, and where the other one has a cell. */
const differ = (row: string, other: string): boolean =>
  [
    [row, other],
    [other, row],
  ].some(([full = "", gaps = ""]) =>
    cellsOf(full).some(({ start, end }) => gaps.length > end && !gaps.slice(start, end).trim()),
  );

/**
 * Of a culture that a portal or an e-mail sets with blanks: whose a finding is says its place alone, and only in letters
 * of one width. Lists, letters and the cells of a spreadsheet are read in any.
 */
function isTable(text: string | null): boolean {
  const lines = (text ?? "").split(/\r?\n/);
  const rows = lines.filter((line) => isRow(line) && !line.includes("\t"));
  const [first = "", ...others] = rows;
  // Selected from its first letter on, the heading has lost the blanks before it: each germ would get another's findings.
  const isCut =
    first === lines[0] &&
    /^\S/.test(first) &&
    others.some((row) => cellsOf(row).some(({ start }) => start >= first.length));
  return (
    !isCut &&
    rows.some((row) => HAS_THREE_COLUMNS.test(row)) &&
    others.some((row, at) => differ(row, rows[at]!))
  );
}

/** Parses markup, in which lines, exponents and what is crossed out become those that a reader sees. */
function parseSeen(html: string): HTMLElement {
  const { body } = new DOMParser().parseFromString(cleanHtml(html), "text/html");
  for (const lines of body.querySelectorAll("pre"))
    if (isTable(lines.textContent)) lines.innerHTML = inColumns(lines.innerHTML.trimEnd());
  for (const exponent of body.querySelectorAll("sup"))
    exponent.replaceWith(raised(exponent.textContent ?? ""));
  removeTableBlanks(body);
  showPaleLetters(body);
  const walker = body.ownerDocument.createTreeWalker(body, NodeFilter.SHOW_TEXT);
  const texts: Text[] = [];
  while (walker.nextNode()) texts.push(walker.currentNode as Text);
  keepCrossings(body, texts);
  for (const text of texts.filter(({ data }) => /[\r\n]/.test(data))) {
    if (keepsLines(text)) {
      const lines = text.data.split(/\r?\n/);
      text.replaceWith(...lines.flatMap((line, at) => (at ? [document.createElement("br"), line] : [line])));
    } else text.data = text.data.replace(/[ \t]*[\r\n]+[ \t]*/g, " ");
  }
  return body;
}

/** An empty cell before a filled one, in a row of several values: without it, an amplitude would read as a latency. */
function isGap(cell: Element): boolean {
  const cells = [...(cell.parentElement?.children ?? [])];
  const filled = cells.filter(({ textContent }) => textContent?.trim());
  const last = cells.indexOf(filled.at(-1)!);
  return filled.length > 1 && !filled.includes(cell) && cells.indexOf(cell) < last;
}

/**
 * Markup of other programs as a field takes it: lines, and simple formatting where the field has any. Lines and the
 * cells of a table stay apart, or two results would become one number.
 */
function reduceHtml(html: string, isFieldHtml: boolean): string {
  const lines = [""];
  const write = (piece: string) => {
    lines[lines.length - 1] += piece;
  };
  const beginLine = () => {
    if (lines.at(-1)!.trim()) lines.push("");
  };
  /** Text processors put a paragraph into each cell, and a row of values would become as many lines. */
  const readCell = (cell: Element): void => {
    const at = lines.length - 1;
    const before = lines[at]!;
    read(cell);
    const written = [lines[at]!.slice(before.length), ...lines.slice(at + 1)];
    const [first = "", ...others] = written.filter((line) => htmlToText(line).trim());
    if (!others.length) lines.splice(at, lines.length, before + first.trim());
  };
  const read = (parent: Node): void => {
    for (const node of parent.childNodes) {
      if (!(node instanceof Element)) {
        write(textToValue(node.textContent));
      } else if (node.tagName === "BR") {
        lines.push("");
      } else if (node.matches(BLOCKS)) {
        beginLine();
        read(node);
        // An empty paragraph is an empty line.
        if (node.tagName === "P" && !node.textContent?.trim()) lines.push("");
        else beginLine();
      } else if (isFieldHtml && FORMATS.has(node.tagName) && !node.querySelector(BLOCKS)) {
        write(node.outerHTML);
      } else if (!/^T[DH]$/.test(node.tagName)) {
        read(node);
      } else {
        if (isGap(node)) write("–");
        else readCell(node);
        write(" ");
      }
    }
  };
  read(parseSeen(html));
  if (!lines.at(-1)!.trim()) lines.pop();
  return lines.map((line) => line.trim()).join(isFieldHtml ? "<br>" : " ");
}

/** A piece of a text, of which nobody knows outside of it that it is crossed out, or a table of a laboratory. */
function asSelected(content: string): string {
  const { commonAncestorContainer: place, startContainer, startOffset } = selectedRange() ?? {};
  const element = place instanceof Element ? place : place?.parentElement;
  if (place && isCrossedOut(place)) return crossOut(content);
  if (!/\n|<br/.test(content) || !element?.closest('.in-columns, span[style*="monospace"]')) return content;
  // A hand begins at the first letter, and the blanks before it say where the first germ stands.
  const before = startContainer instanceof Text ? startContainer.data.slice(0, startOffset) : "";
  return inColumns(`${/(?:^|\n)([^\S\n]+)$/.exec(before)?.[1] ?? ""}${content}`);
}

export class SectionClipboard {
  readonly #editor: EditorMultiCtl;
  _copyText = false;
  _pasteText = false;

  constructor(editor: EditorMultiCtl) {
    this.#editor = editor;
  }

  // Copying

  copy(event: ClipboardEvent): void {
    const asText = this._copyText;
    this._copyText = false;
    const editor = this.#editor;
    editor.caret.settle();
    const sections = containsHtml(selectedHtml() ?? "") ? editor.getSelectedSections() : [];
    // What was typed last is copied as it will be stored.
    if (editor.undo && sections.length) editor.getCurrentField()?.takeOver();
    let content = (asText ? selectedText() : selectedHtml()) ?? "";
    if (!content) return;
    event.preventDefault();
    if (!asText) {
      if (sections.length) content = sections.map(({ outerHTML }) => outerHTML).join("");
      else content = asSelected(content);
      content = PASTE_PREFIX + base64Encode(content);
    }
    event.clipboardData?.setData("text/plain", content);
    // Nothing goes from a record that is only shown.
    if (event.type !== "cut" || !editor.undo) return;
    if (sections.length) editor.removeSections(sections);
    else if (!editor.input.keepsUnchosen()) this.#cutText();
  }

  #cutText(): void {
    const editor = this.#editor;
    const element = editor.getContext() || undefined;
    const range = selectedRange();
    if (!range || !isField(element) || !editor.input.takesText(element)) return;
    editor.asOneStep(() => {
      range.deleteContents();
      if (element.textContent) editor.triggerInput(element);
      else editor.input.empty(element);
    });
  }

  /** The next copy puts plain text on the clipboard. */
  copyText(event?: Event): void {
    event?.preventDefault();
    this._copyText = true;
    document.execCommand("copy");
  }

  // Pasting

  /** The next paste inserts plain text. */
  pasteText(): void {
    this._pasteText = true;
  }

  paste(event: ClipboardEvent): void {
    event.preventDefault();
    this.#pasteContent(event.clipboardData?.getData("text/plain"), event.clipboardData?.getData("text/html"));
  }

  /** Without a paste event; the browser may ask the doctor for leave. */
  pasteFromSystem(): void {
    const read = async () => {
      const [item] = await navigator.clipboard.read();
      const textOf = async (type: string) =>
        item?.types.includes(type) ? (await item.getType(type)).text() : undefined;
      this.#pasteContent(await textOf("text/plain"), await textOf("text/html"));
    };
    // Over plain http there is no clipboard for pages.
    read().catch(() => this.#editor.host.request("paste"));
  }

  #pasteContent(text: string | undefined, ownHtml: string | undefined): void {
    const asText = this._pasteText;
    this._pasteText = false;
    if (!text) return;
    this.#editor.caret.settle();
    this.#editor.caret.makeRoom();
    if (!text.startsWith(PASTE_PREFIX)) {
      this.#makeRoomForLines(text);
      const html = asText ? "" : ownHtml;
      if (html) this.pastePlain(html);
      else this.#pasteLines(text);
      return;
    }
    const html = base64Decode(text.slice(PASTE_PREFIX.length));
    if (!html) return;
    if (!containsHtml(html)) this.pastePlain(html);
    else if (asText) this.#pasteSectionsAsText(html);
    else if (!this.#editor.options.disableInsertSection) {
      this.#pasteSections(html).catch((error) => console.error("Sections could not be pasted", error));
    }
  }

  /** Several lines are no date, no number and no choice: there the finding of a device would be lost. */
  #makeRoomForLines(text: string): void {
    const editor = this.#editor;
    const element = editor.getContext();
    if (!element || !/\S\s*\n\s*\S/.test(text) || editor.options.disableInsertSection) return;
    const field = editor.kinds.fieldOf(element);
    const isValue = field instanceof FieldDateTime || field instanceof FieldN;
    if (field && (isValue || !editor.input.takesText(element))) editor.insertEmptySectionAtEnd();
  }

  #pasteSectionsAsText(html: string): void {
    const record = cleanHtml(html);
    const text = this.#editor.host.dekurzToText(dekurzToJSON(record));
    // The host has no text for some kinds, as for diagnoses: they are pasted as they are seen.
    if (text) this.pastePlain(text);
    else this.#pasteLines(seenText(new DOMParser().parseFromString(record, "text/html").body));
  }

  /** Text stays text, whatever signs it has. */
  #pasteLines(text: string): void {
    const html = textToValue(text).replace(/\r?\n/g, "<br>");
    this.#pasteIntoField(isTable(text) && this.#isInFieldHtml() ? inColumns(html) : html);
  }

  /** Markup, reduced to what the current field takes. */
  pastePlain(html: string, caretStaysBefore = false): void {
    this.#pasteIntoField(reduceHtml(html, this.#isInFieldHtml()), caretStaysBefore);
  }

  #isInFieldHtml(): boolean {
    const element = this.#editor.getContext();
    return element !== false && element.classList.contains("FieldHtml");
  }

  /** Only within one field, and only where it could be typed too. */
  #pasteIntoField(html: string, caretStaysBefore = false): void {
    const editor = this.#editor;
    const element = editor.getContext() || undefined;
    const range = selectedRange();
    if (!isField(element) || !range || !html || !editor.input.takesText(element)) return;
    if (!element.contains(range.startContainer) || !element.contains(range.endContainer)) return;
    // What is written on behind a table is no part of it, nor crossed out with a drug.
    const end = caretStaysBefore ? "" : endsInColumns(html) ? "<br>" : endsCrossedOut(html) ? " " : "";
    editor.asOneStep(() => {
      pasteHtmlAtCaret(html + end, caretStaysBefore);
      editor.triggerInput(element);
    });
  }

  /** The host renders them anew, so that code-list values are those of today. */
  async #pasteSections(html: string): Promise<void> {
    const editor = this.#editor;
    const { recordKey } = editor;
    await editor.host.whileBusy(async () => {
      const rendered = await editor.host.templateToHtml({ data: dekurzToJSON(cleanHtml(html)) });
      if (!rendered || editor.recordKey !== recordKey) return;
      // One step with what goes into present sections: of what was meant for another patient, undo leaves nothing.
      editor.asOneStep(() => {
        const { childNodes } = prepareHtml(editor, rendered);
        if (!childNodes.length) return;
        const current = editor.getCurrentSection();
        const where = current?.textContent?.trim() ? "after" : "replace";
        const sections = this.#place([...childNodes], where, current);
        const last = sections.at(-1) ?? editor.getCurrentSection();
        // Whoever goes on writing means no value of what he has pasted.
        if (last) editor.moves.section(last, "last", "nobody");
      });
    });
  }

  // Inserting

  insertHtml(html: string, where?: InsertPosition | null, section?: HTMLElement, isTemplate?: boolean): void {
    const editor = this.#editor;
    if (editor.options.disableInsertSection) return;
    const target = section?.isConnected ? section : editor.getCurrentSection();
    if (!html) {
      if (target) editor.focusSection(target);
      return;
    }
    const text = target?.textContent?.trim() ?? "";
    const position = where || (["", ...ADD_TEMPLATE_CHAR].includes(text) ? "replace" : "after");
    editor.asOneStep(() => {
      const content = prepareHtml(editor, html, position === "replace" ? target : undefined, isTemplate);
      // The target itself may have been merged with what was inserted.
      const anchor = target?.isConnected ? target : editor.getCurrentSection();
      const [first, ...others] = this.#place([...content.childNodes], position, anchor);
      const focused =
        (position === "last" ? others.at(-1) : undefined) ?? first ?? editor.getCurrentSection();
      // What he types next is no answer to a value that came along.
      if (focused) editor.moves.section(focused, undefined, "led");
    });
  }

  /** Puts the nodes into the record, runs the rules of the new sections and tells the host of them. */
  #place(nodes: Node[], where: InsertPosition, target: HTMLElement | undefined): HTMLElement[] {
    const editor = this.#editor;
    const sections = nodes.filter((node): node is HTMLElement => node.nodeName === "SECTION");
    if (!nodes.length) return [];
    for (const section of sections) {
      if (findSectionById(editor.elEdit, idOf(section)) || !idOf(section)) giveNewIds(editor, section);
    }
    if (!target || where === "last") editor.elEdit.append(...nodes);
    else if (where === "replace") this.#replace(target, nodes);
    else target.after(...nodes);

    for (const section of sections) {
      editor.evaluation.evaluateInserted(section);
      editor.host.fire("section-inserted", editor.host.describe(section));
    }
    const details = sections.map((section) => editor.host.describe(section));
    if (details.length === 1) editor.host.fire("section-changed", details[0]);
    else if (details.length) editor.host.fire("section-changed-bulk", details);
    return sections;
  }

  #replace(target: HTMLElement, nodes: Node[]): void {
    const { host } = this.#editor;
    // The calendar would keep the appointment of a section that is no more.
    const appointment = target.dataset["type"] === "obj" ? host.describe(target) : undefined;
    target.replaceWith(...nodes);
    if (appointment) host.fire("section-removed", appointment);
  }

  /** The free text of a template, without its sections. */
  async insertTemplateAsText(template: EditorTemplate, atCaret = false): Promise<void> {
    const editor = this.#editor;
    const field = editor.getCurrentField();
    const element = field?.node as HTMLElement | undefined;
    if (!(field instanceof FieldHtml) || !element || !editor.input.takesText(element)) return;
    const html = cleanHtml(storedHtmlOf(template, editor));
    const container = new DOMParser().parseFromString(html, "text/html");
    const text = [...container.querySelectorAll("div.FieldHtml:not(.hidden)")]
      .filter(({ textContent }) => textContent?.trim())
      .map(({ innerHTML }) => innerHTML)
      .join("");
    if (!text.trim()) return;
    // Rendering the template has used the same definitions.
    field.node = element;
    editor.asOneStep(() => {
      if (atCaret) pasteHtmlAtCaret(text.replace(/<br\s*\/?>$/i, ""));
      else field.appendHtml(text);
      editor.triggerInput(element);
    });
  }
}
