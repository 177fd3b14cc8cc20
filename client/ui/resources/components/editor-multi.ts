/**
 * The record editor behind its element: the value with the record it belongs to, and what the editor gets from the
 * page. What it asks of the page is answered in `editor-requests.ts`.
 */

import type { Choice, SelectionPlace } from "../../../../lib/qzeditors/editor-multi/caret-rule.ts";
import {
  EditorMultiCtl,
  type EditorMultiOptions,
  type EditorServices,
  type OpenDropdown,
} from "../../../../lib/qzeditors/editor-multi/index.ts";
import { findPlace, type MarkupPlace, placeIn } from "../../../../lib/qzeditors/editor-multi/markup-place.ts";
import { getOlvaSections } from "../../../../lib/qzeditors/olva-setup/index.ts";
import type { Section } from "../../../../lib/qzeditors/sections/index.ts";
import { sectionCodeToShortcut } from "../../../../shared/cs.ts";
import type { DekurzJSON } from "../../../../shared/types/record.ts";
import { Busy } from "../../commands/busy.ts";
import { templateToHtml } from "../../commands/session-editor-helpers.ts";
import { multiEditHotkeyHelp } from "../../configs/editor-hotkeys.ts";
import { hotkeyMap } from "../../configs/hotkey-map.ts";
import { reported } from "../../features/errors.ts";
import { analyzeTrace, getStackTrace, qzSafeNet } from "../../features/journal.ts";
import { Store } from "../../features/store-adaptor.ts";
import { dialogActive } from "../../libs/dialogs.ts";
import { dekurzToText } from "../../libs/record-text.ts";
import { selCurrentUser } from "../../reducers/current-user.ts";
import { toolboxCleanEditorFiles } from "../../reducers/toolbox.ts";
import { contextMenu } from "./context-menu.ts";
import { answerRequests } from "./editor-requests.ts";

export interface EditorHostOptions extends EditorMultiOptions {
  /** A read before the first value, and an empty one, are journalled. */
  handleUninitialized?: boolean;
  /** Files that were removed from the text are deleted when the editor goes. */
  cleanFilesOnDetached?: boolean;
}

export interface SetValueOptions {
  /** Stays the same when a new record gets its id from the server; without it, the value counts as another record. */
  recordKey?: unknown;
  skipFocus?: boolean;
}

/** A place in the text that outlives the elements around it. */
export interface CaretPlace {
  section: string;
  field: string;
  within: MarkupPlace;
  /** The text around it. Another window may write something before it. */
  text?: string;
  /** Of a value in one line, the letters that are selected from there on, backwards when negative; 0 for all of them. */
  selected: number;
  choice: Choice;
}

/** The same place, when sections have got other ids. */
export const renumbered = (place: CaretPlace, ids: ReadonlyMap<string, number>): CaretPlace => ({
  ...place,
  section: String(ids.get(place.section) ?? place.section),
});

/** Neighbouring texts as one, as a place counts them. */
function textAround(node: Node): string | undefined {
  if (!(node instanceof Text)) return undefined;
  let text = node.data;
  for (let one = node.previousSibling; one instanceof Text; one = one.previousSibling) text = one.data + text;
  for (let one = node.nextSibling; one instanceof Text; one = one.nextSibling) text += one.data;
  return text.replaceAll("\u00a0", " ");
}

/** Behind the same words, wherever these stand by now. */
function movedOffset(old: string, text: string, offset: number): number {
  if (text.startsWith(old.slice(0, offset))) return offset;
  const rest = old.slice(offset);
  return text.endsWith(rest) ? text.length - rest.length : offset;
}

function readCaret({ el, caret }: EditorMultiCtl): CaretPlace | undefined {
  const { anchorNode: node, anchorOffset: offset = 0, focusNode, focusOffset = 0 } = getSelection() ?? {};
  const element = node instanceof Element ? node : node?.parentElement;
  const field = element?.closest<HTMLElement>("div[data-name]");
  const section = field?.closest<HTMLElement>("section");
  if (!node || !field || !section || !el.contains(section)) return undefined;
  const within = placeIn(field, node, offset);
  const text = textAround(node);
  const letters = focusNode === node && caret.isOneValue(field) ? focusOffset - offset : 0;
  const selected = Math.abs(letters) < (text?.length ?? 0) ? letters : 0;
  const place = { section: section.dataset["xId"] ?? "", field: field.dataset["name"] ?? "" };
  return within && { ...place, within, selected, choice: caret.choice, ...(text !== undefined && { text }) };
}

function setCaret(editor: EditorMultiCtl, caret: CaretPlace): void {
  const { section, field: name, within, text, selected, choice } = caret;
  const home = editor.elEdit.querySelector(`section[data-x-id="${CSS.escape(section)}"]`);
  // Empty lines are not saved: whoever was about to write into one goes on behind the rest.
  if (!home && !editor.isEmpty()) editor.insertEmptySectionAtEnd();
  const field = home?.querySelector<HTMLElement>(`div[data-name="${CSS.escape(name)}"]`);
  if (!field) return;
  const [start] = findPlace(field, { ...within, offset: 0 }) ?? [];
  const now = start && textAround(start);
  const isMoved = text !== undefined && now !== undefined;
  const offset = isMoved ? movedOffset(text, now, within.offset) : within.offset;
  const place = findPlace(field, { ...within, offset });
  if (editor.getContext() !== field) editor.focusEditable(field, true);
  const isSelected = selected && now?.startsWith(text!);
  const until = isSelected ? findPlace(field, { ...within, offset: offset + selected }) : undefined;
  editor.caret.comeBack(field, place, choice, until);
}

export class EditorMulti {
  readonly injected: EditorServices;
  readonly options: EditorHostOptions;
  /** Only while the element is in the page. */
  editor: EditorMultiCtl | undefined;
  private refId: unknown;
  private pending: { html: string; refId: unknown; options: SetValueOptions } | undefined;
  private isFocusPending = false;
  private hadValue = false;
  private hadContent = false;
  private recordKey: unknown;
  /** Where the caret was when the editor lost the focus. */
  private caret: CaretPlace | undefined;
  /** All that was selected then, when nothing else got the focus: a click on free space changes nothing. */
  private selection: SelectionPlace | undefined;
  private stop = (): void => {};

  constructor(injected: EditorServices = {}, options: EditorHostOptions = {}) {
    this.injected = injected;
    this.options = options;
  }

  attach(element: HTMLElement): void {
    this.hadValue = false;
    this.hadContent = false;
    const prefs = selCurrentUser(Store.instance.getState())?.prefs;
    Object.assign(this.injected, {
      hotkeys: multiEditHotkeyHelp,
      kbd: hotkeyMap,
      prefs: prefs?.["editor_prefs"],
      userHotkeys: { sections: prefs?.["section_hotkeys"] },
      contextMenu,
      dekurzToText,
      busy: Busy.instance,
      // A failure would only leave a trace in the console, and the doctor would wait for his template.
      templateToHtml: (...args) => reported("editorInjected", () => templateToHtml(...args)),
      sectionCodeToShortcut,
    } as EditorServices);
    // Definitions hold the editor that they serve, so no two editors may share them.
    this.options.sections ??= getOlvaSections(null, true);
    this.editor = new EditorMultiCtl(element, this.injected, this.options);
    this.editor.setParentNode(element);
    if (this.pending) this.setValue(this.pending.html, this.pending.refId, this.pending.options);
    if (this.isFocusPending) setTimeout(() => this.focus());
    this.isFocusPending = false;
    this.stop = answerRequests(this.editor, () => this.focus());
    // Before the editor takes over what was typed, which may write the field anew.
    const { editor } = this;
    const { elEdit, caret } = editor;
    const noteCaret = ({ relatedTarget }: FocusEvent): void => {
      this.caret = readCaret(editor) ?? this.caret;
      const isElsewhere = relatedTarget instanceof Element && !relatedTarget.matches("main");
      this.selection = isElsewhere ? undefined : caret.remember();
    };
    elEdit.addEventListener("blur", noteCaret, true);
    // Behind a question with a text of its own, the browser leads to the beginning of the record.
    elEdit.addEventListener("focus", () => {
      if (elEdit.matches(":active")) return;
      queueMicrotask(() => {
        // An open question has taken the focus back by now. The two would fight for it for ever.
        if (document.activeElement === elEdit) this.focus();
      });
    });
  }

  detach(): void {
    if (this.options.cleanFilesOnDetached) this.cleanFiles();
    this.editor?.blur();
    this.editor?.continueWith.end();
    this.stop();
    this.editor?.destroy();
    this.editor = undefined;
  }

  private get attached(): EditorMultiCtl {
    if (!this.editor) throw new Error("EditorMulti: the element is not in the page");
    return this.editor;
  }

  // Value

  setValue(html: string, refId?: unknown, options: SetValueOptions = {}): void {
    this.refId = refId;
    if (!this.editor) {
      this.pending = { html, refId, options };
      return;
    }
    this.pending = undefined;
    if (html) this.hadContent = true;
    const { recordKey, skipFocus = false } = options;
    const isSameRecord = recordKey !== undefined && recordKey === this.recordKey;
    const hasFocus = document.activeElement === this.editor.elEdit;
    this.selection = undefined;
    if (!isSameRecord) this.caret = undefined;
    else if (hasFocus) this.caret = readCaret(this.editor) ?? this.caret;
    this.recordKey = recordKey;
    this.editor.setValue(html, skipFocus || dialogActive(), recordKey);
    if (isSameRecord && hasFocus && this.caret) setCaret(this.editor, this.caret);
    this.hadValue = true;
  }

  /** At the end of the record. Whoever is typing goes on where he is. */
  append(html: string): void {
    const editor = this.attached;
    const caret = document.activeElement === editor.elEdit ? readCaret(editor) : undefined;
    editor.insertHtml(html, "last");
    if (caret) setCaret(editor, caret);
  }

  /** The same record under another id. */
  setRefId(refId: unknown): void {
    this.refId = refId;
    if (this.pending) this.pending.refId = refId;
  }

  /** Other ids for sections that stay where they are. */
  renumberSections(ids: ReadonlyMap<string, number>): void {
    this.attached.renumberSections(ids);
    this.caret &&= renumbered(this.caret, ids);
  }

  /** Fails when the editor shows another record than the one that is asked for. */
  getValue(refId?: unknown): string | false {
    if (refId !== this.refId) {
      qzSafeNet("err-editor-mismatch", { askedFor: refId, editorRefId: this.refId });
      throw new Error("err-editor-mismatch");
    }
    const value = this.attached.getValue();
    if (this.options.handleUninitialized && !(this.hadValue && value)) {
      const trace = analyzeTrace(getStackTrace(this.getValue));
      if (!this.hadValue) qzSafeNet("err-get-value", { trace });
      if (!value) qzSafeNet("empty-get-value", { hadContent: this.hadContent, trace });
    }
    if (value) this.hadContent = true;
    return value;
  }

  toJSON(): DekurzJSON {
    return this.attached.toJSON();
  }
  isEmpty(): boolean {
    return this.attached.isEmpty();
  }

  /** Deletes the files to which the value no longer refers. */
  cleanFiles(): void {
    Store.instance.dispatch(toolboxCleanEditorFiles(this.getValue(this.refId) || ""));
  }

  // What the page does with the editor

  /** Who went to the search bar in the middle of a text goes on there. */
  focus(): void {
    if (!this.editor) {
      this.isFocusPending = true;
      return;
    }
    const { elEdit } = this.editor;
    if (document.activeElement === elEdit && this.editor.getCurrentSection() && readCaret(this.editor))
      return;
    this.editor.focus();
    if (this.editor.caret.restore(this.selection)) this.editor.context.update(undefined, true);
    else if (this.caret) setCaret(this.editor, this.caret);
  }

  /** For an editor that shows the same record later: `focus` goes there. */
  getCaretPlace(): CaretPlace | undefined {
    return this.caret;
  }
  setCaretPlace(place: CaretPlace | undefined): void {
    this.caret = place;
  }
  blur(): void {
    this.attached.blur();
  }
  handleScroll(): void {
    this.attached.handleScroll();
  }
  setScrollContainer(element: HTMLElement | null | undefined): void {
    this.editor?.setScrollContainer(element);
  }
  getCaretPositionOnScreen(): { left: number; top: number } | undefined {
    return this.attached.getCaretPositionOnScreen();
  }
  resetUndoManager(): void {
    this.attached.resetUndoManager();
  }
  getOpenDropdown(): OpenDropdown | false {
    return this.attached.getOpenDropdown();
  }

  setOption<Key extends keyof EditorMultiOptions>(key: Key, value: EditorMultiOptions[Key]): void {
    this.attached.setOption(key, value);
  }
  setSections(sections: Section[]): void {
    this.options.sections = sections;
    this.editor?._setupSections();
  }
}
