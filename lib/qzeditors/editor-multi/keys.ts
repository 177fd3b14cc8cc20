/** The editor's keyboard: every key goes to the current field first, and then runs its action here. */
import { isComposingKey, matchesKey } from "../../../shared/keys.ts";
import {
  contentAfterCaret,
  contentBeforeCaret,
  hasSelectedContent,
  selectedHtml,
  setCaretAtStart,
} from "../caret.ts";
import type { EditorTemplate } from "../editor-interface.ts";
import type { EditorMultiCtl } from "./editor-multi.ts";
import { containsHtml, fieldByName, fieldsOf, isDisplayed, isField } from "./record-dom.ts";
import { loadTemplates } from "./templates.ts";
import type { EditorMultiOptions } from "./types.ts";

type Action = (editor: EditorMultiCtl, event: KeyboardEvent) => void;

/** What the host's key table names. The key's own effect in the page is cancelled. */
const ACTIONS: { [name: string]: Action } = {
  addSectionAfter: (editor) => editor.insertEmptySection("after"),
  addSectionBefore: (editor) => editor.insertEmptySection("before"),
  addSectionToEnd: (editor) => editor.insertEmptySectionAtEnd(),
  duplicateSection: (editor) => editor.duplicateSection(undefined, "after"),
  duplicateSectionToEnd: (editor) => editor.duplicateSection(undefined, "last"),
  moveSectionUp: (editor) => editor.moveSectionUp(),
  moveSectionDown: (editor) => editor.moveSectionDown(),
  moveToNextEditable: (editor) => editor.moveToNextEditable(),
  moveToPreviousEditable: (editor) => editor.moveToPreviousEditable(),
  moveToNextSection: (editor) => editor.moveToNextSection(),
  moveToPreviousSection: (editor) => editor.moveToPreviousSection(),
  leaveEditor: ({ elEdit }) => leaveEditor(elEdit),
  copyText: (editor) => editor.copyText(),
  undoChange: (editor) => editor.undo.undo(),
  redoChange: (editor) => editor.undo.redo(),
  applyTemplate: (editor, event) => applyTemplate(editor, event),
  collapseSection: (editor) => editor.collapseSection(),
  uncollapseSection: (editor) => editor.uncollapseSection(),
  increaseSectionPriority: (editor) => editor.increaseSectionPriority(),
  decreaseSectionPriority: (editor) => editor.decreaseSectionPriority(),
  selectNextSection: (editor) => editor.selectNextSection(),
  selectPreviousSection: (editor) => editor.selectPreviousSection(),
  selectGroupSections: (editor) => editor.selectGroupSections(),
  searchSectionHistory: (editor) => editor.searchSectionHistory(),
  toggleContinueWithSectionMode: (editor) => editor.toggleContinueWithSectionMode(),
  editSectionComment: (editor) => editor.editSectionComment(),
  setSectionToMaskPanel: (editor) => editor.setSectionToMaskPanel(),
  recalcField: (editor) => editor.recalcField(),
  openActionDropdown: (editor) => editor.openActionDropdown(),
  _handleEnter: (editor) => editor.moveToNextEditable(),
  _selectAllSections: (editor) => editor.selectAllSections(),
  _handlePgDown: (editor) => movePage(editor, 1),
  _handlePgUp: (editor) => movePage(editor, -1),
};

/** These decide themselves whether the key keeps its effect. */
const DECIDING_ACTIONS: { [name: string]: Action } = {
  /** The browser must not delete words by itself, but the page may have a use for the key: it hears it first. */
  _preventDefault: (_editor, event) => {
    const prevent = (heard: Event): void => {
      if (heard === event) heard.preventDefault();
    };
    window.addEventListener("keydown", prevent, { once: true });
  },
  deleteSection,
  copy: (_editor, event) => runCommand("copy", event),
  paste,
  pasteText: (editor, event) => {
    editor.pasteText();
    paste(editor, event);
  },
  showContextMenu: (editor, event) => {
    const field = editor.getCurrentField();
    if (field) editor.showContextMenu(event, field);
  },
  disableMinorFieldHandling: (editor) => editor.updateMinorFields(undefined, false),
  _handleBackspace: handleDelete,
  _handleDelete: handleDelete,
  _handleFocusNext: (editor, event) => moveToField(editor, event, 1),
  _handleFocusPrev: (editor, event) => moveToField(editor, event, -1),
  _handleArrowLeft: (editor, event) => leaveAtBorder(editor, event, -1),
  _handleArrowRight: (editor, event) => leaveAtBorder(editor, event, 1),
};

/** The options with which a host switches actions off. */
const SWITCHES: { [action: string]: keyof EditorMultiOptions } = {
  addSectionAfter: "disableInsertSection",
  addSectionBefore: "disableInsertSection",
  addSectionToEnd: "disableInsertSection",
  duplicateSection: "disableInsertSection",
  duplicateSectionToEnd: "disableInsertSection",
  applyTemplate: "disableInsertSection",
  deleteSection: "disableRemoveSection",
  moveSectionUp: "disableMoveSection",
  moveSectionDown: "disableMoveSection",
  searchSectionHistory: "disableHistorySearch",
};

/** The page hears the key last, and may have a use for it. The browser's own would surprise the doctor. */
function leaveToPage(event: KeyboardEvent): void {
  const end = (last: KeyboardEvent) => {
    if (last === event) event.preventDefault();
  };
  window.addEventListener("keydown", end, { once: true });
}

const PICKERS = ["sections", "templates", "snippets", "actions"];
/** They edit the text by which an open picker filters; Enter arrives when the picker had nothing to choose. */
const KEYS_BESIDE_PICKER = ["backspace", "shift+backspace", "ctrl+backspace", "del", "enter"];

const DELETING = new Set(["_handleBackspace", "_handleDelete"]);

interface Binding {
  combination: string;
  run: (event: KeyboardEvent) => void;
}

export class EditorKeyHandler {
  readonly editor: EditorMultiCtl;
  #subs: Binding[] = [];
  #listeners = new AbortController();

  constructor(editor: EditorMultiCtl) {
    this.editor = editor;
    this.bind();
  }

  bind(): void {
    const { host, elEdit } = this.editor;
    const kbd = {
      space: "space",
      focusNext: "↓",
      focusPrev: "↑",
      arrowLeft: "←",
      arrowRight: "→",
      esc: "esc",
    };
    const texts = { textBold: "ctrl+b", textUnderline: "ctrl+u", newLine: "enter" };
    const keys = { ...kbd, ...texts, ...host.getKbd() };

    for (const [combination, { action }] of Object.entries(host.getHotkeys()))
      this.#bind(combination, action);
    for (const [digit, code] of Object.entries(host.getUserHotkeys()?.sections ?? {})) {
      if (!code) continue;
      // No field sees these, and no open picker keeps them.
      const run = (event: KeyboardEvent) => {
        if (this.editor.options.disableInsertSection) {
          leaveToPage(event);
          return;
        }
        event.preventDefault();
        event.stopPropagation();
        this.editor.insertSection(code);
      };
      this.#subs.push({ combination: `ctrl+${digit}`, run });
    }
    this.#bind(keys.space);
    this.#bind("backspace", "_handleBackspace");
    this.#bind("shift+backspace", "_preventDefault");
    this.#bind("ctrl+backspace", "_preventDefault");
    this.#bind("ctrl+shift+backspace", "_preventDefault", "ctrl+backspace");
    this.#bind("del", "_handleDelete");
    this.#bind("shift+del", "_preventDefault");
    this.#bind("ctrl+shift+del", "_preventDefault", "shift+del");
    this.#bind(keys.focusNext, "_handleFocusNext");
    this.#bind(keys.focusPrev, "_handleFocusPrev");
    this.#bind(keys.arrowLeft, "_handleArrowLeft");
    this.#bind(keys.arrowRight, "_handleArrowRight");
    this.#bind(keys.esc);
    this.#bind("ctrl+a", "_selectAllSections");
    this.#bind("pgdown", "_handlePgDown");
    this.#bind("pgup", "_handlePgUp");
    this.#bind(keys.textBold);
    this.#bind(keys.textUnderline);

    this.#listeners = new AbortController();
    const { signal } = this.#listeners;
    elEdit.addEventListener("keydown", (event) => this.#handleKeydown(event), { signal });
    // The press comes only when nobody has consumed the key before, such as an open picker.
    const handleKeypress = (event: KeyboardEvent) => {
      if (event.key !== "Enter" || event.ctrlKey) return;
      this.handle(keys.newLine, "_handleEnter", event);
      const context = this.editor.getContext();
      if (context) this.editor.moves.scrollIntoView(context);
    };
    elEdit.addEventListener("keypress", handleKeypress, { signal });
  }

  unbind(): void {
    this.#listeners.abort();
    this.#subs = [];
  }

  #bind(combination: string, action?: string, key = combination): void {
    this.#subs.push({ combination, run: (event) => this.handle(key, action, event) });
  }

  /** A key may belong to several combinations: all run, in the order of the table. */
  #handleKeydown(event: KeyboardEvent): void {
    if (isComposingKey(event)) return;
    for (const { run } of this.#subs.filter(({ combination }) => matchesKey(event, combination))) run(event);
  }

  handle(key: string, action: string | undefined, event: KeyboardEvent): void {
    const { editor } = this;
    const field = editor.getCurrentField();
    const open = editor.getOpenDropdown();
    const isPickerOpen = open && PICKERS.includes(open.name ?? "");
    if (isPickerOpen && !KEYS_BESIDE_PICKER.includes(key)) {
      // These would take the focus or the text away from under the picker.
      if (["Tab", "PageUp", "PageDown"].includes(event.key)) event.preventDefault();
      return;
    }
    const isStray = DELETING.has(action ?? "") && editor.input.keepsUnchosen();
    const isOfWord = action === "_handleBackspace" || key === editor.getKbd()["space"];
    if (isStray || (isOfWord && editor.input.isWithinRefused(event))) {
      event.preventDefault();
      return;
    }
    if (field?.handleHotkey(key, action, event) || !action) return;
    const option = Object.hasOwn(SWITCHES, action) && SWITCHES[action];
    if (option && editor.options[option]) leaveToPage(event);
    else if (Object.hasOwn(ACTIONS, action)) {
      event.preventDefault();
      ACTIONS[action]!(editor, event);
    } else if (Object.hasOwn(DECIDING_ACTIONS, action)) {
      DECIDING_ACTIONS[action]!(editor, event);
    }
  }
}

// Clipboard

/** Where the page may not run the command, the key does it. */
function runCommand(command: "copy" | "paste", event: KeyboardEvent): void {
  if (document.execCommand(command)) event.preventDefault();
}

function paste(editor: EditorMultiCtl, event: KeyboardEvent): void {
  const { elEdit } = editor;
  elEdit.focus();
  // Firefox answers that nothing was pasted, as the editor has done it: the key would do it once more.
  const takeKey = () => event.preventDefault();
  elEdit.addEventListener("paste", takeKey);
  runCommand("paste", event);
  elEdit.removeEventListener("paste", takeKey);
  // An entry of the menu has no key behind it that would paste.
  if (!event.defaultPrevented && !event.isTrusted) editor.clipboard.pasteFromSystem();
}

// Deleting

function deleteSection(editor: EditorMultiCtl, event: KeyboardEvent): void {
  const open = editor.getOpenDropdown() || undefined;
  // The same key takes a remembered value out of an open list.
  if (open?.isRemovableItem?.()) return;
  editor.closeOpenDropdown();
  event.preventDefault();
  if (containsHtml(selectedHtml() ?? "")) editor.removeSections(editor.getSelectedSections());
  else editor.removeSection();
}

/** A selection that spans fields or sections: what it touches goes as a whole. The rest is left to the input guard. */
function handleDelete(editor: EditorMultiCtl, event: KeyboardEvent): void {
  const html = selectedHtml() ?? "";
  if (!containsHtml(html)) {
    if (!isField(editor.getContext() || undefined)) event.preventDefault();
    return;
  }
  event.preventDefault();
  const content = new DOMParser().parseFromString(html, "text/html").body;
  const elements = content.querySelectorAll("*:not(aside, aside *, section, br)");
  const [only] = elements;
  if (elements.length !== 1 || only?.tagName !== "DIV") {
    editor.removeSections(editor.getSelectedSections());
    editor.triggerInput();
    return;
  }
  const name = only.getAttribute("data-name");
  const section = editor.getCurrentSection();
  const element = section && name !== null ? fieldByName(section, name) : undefined;
  if (element) emptyField(editor, element);
}

function emptyField(editor: EditorMultiCtl, element: HTMLElement): void {
  const field = editor.kinds.fieldOf(element);
  if (element.matches(".readonly, .locked")) return;
  editor.undo.beforeTyping(element, "delete", true);
  if (field?._allowUserOverride === false) {
    field.node = element;
    field.setValue(null);
    setCaretAtStart(element);
  } else {
    editor.input.empty(element);
  }
}

// Moving

function moveToField(editor: EditorMultiCtl, event: KeyboardEvent, step: 1 | -1): void {
  if (editor.getOpenDropdown()) return;
  event.preventDefault();
  if (step > 0) editor.focusNextEditable();
  else editor.focusPreviousEditable();
}

/** Left and right leave a field at its ends. Free text has a line break of its own behind its last letter. */
function leaveAtBorder(editor: EditorMultiCtl, event: KeyboardEvent, step: 1 | -1): void {
  const context = editor.getContext();
  if (!context) return;
  // A value that was selected on entering it counts as one with the caret before it.
  const isEntered = step < 0 && editor.caret.isEntered(context);
  if (hasSelectedContent() && !isEntered) return;
  const beside = step > 0 ? contentAfterCaret(context) : contentBeforeCaret(context);
  if (beside.textContent || beside.querySelectorAll("br").length > (step > 0 ? 1 : 0)) return;
  event.preventDefault();
  if (step > 0) editor.focusNextEditable();
  else editor.focusPreviousEditable();
}

/** To the first field more than one screen below, or the nearest one that is out of sight above. */
function movePage(editor: EditorMultiCtl, step: 1 | -1): void {
  const { elEdit, scrollContainer } = editor;
  const fields = fieldsOf(elEdit).filter(
    (field) => isDisplayed(field) && !(field.classList.contains("minor") && !field.hasChildNodes()),
  );
  if (step < 0) fields.reverse();
  const context = editor.getContext() || elEdit;
  const topOf = (element: Element) => element.getBoundingClientRect().top;
  const pageTop = topOf(scrollContainer);
  const isReached = (field: HTMLElement) =>
    step > 0 ? topOf(field) - topOf(context) > scrollContainer.clientHeight : topOf(field) < pageTop;
  const from = Math.max(0, fields.indexOf(context));
  const target = fields.slice(from).find(isReached) ?? fields.at(-1);
  if (target) editor.focusEditable(target);
}

/** To whatever can be written into behind the editor. */
function leaveEditor(elEdit: HTMLElement): void {
  const kinds = "input:not(:disabled), select:not(:disabled), textarea:not(:disabled), [contenteditable]";
  const all = document.querySelectorAll<HTMLElement>(`.qz-content :is(${kinds})`);
  // Cells of a fixed form inside the record are no places to go to.
  const places = [...all].filter((element) => element === elEdit || !elEdit.contains(element));
  (places[places.indexOf(elEdit) + 1] ?? places[0])?.focus();
}

// Templates

const isNumber = (shortcut: unknown) =>
  String(shortcut ?? "").trim() !== "" && Number.isFinite(Number(shortcut));

/** F5 inserts the template of the shortcut "5"; the user's own comes before one from outside the practice. */
function applyTemplate(editor: EditorMultiCtl, event: KeyboardEvent): void {
  const number = event.key.slice(1);
  const { recordKey } = editor;
  const insert = (templates: EditorTemplate[] | undefined) => {
    const template = templates?.find(({ shortcut }) => isNumber(shortcut) && String(shortcut) === number);
    return template && editor.recordKey === recordKey ? editor.insertTemplate(template) : undefined;
  };
  editor.host
    .whileBusy(() => loadTemplates(editor).then(insert))
    .catch((error) => console.error("Template could not be inserted", error));
}
