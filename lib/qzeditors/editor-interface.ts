/**
 * What sections and fields ask of the record editor that shows them. The editor implements it; tests pass a
 * small stand-in.
 */
import type { DekurzJSON, SectionEntry } from "../../shared/types/record.ts";
import type { DomElement } from "./dom.ts";
import type { Field } from "./fields/field.ts";
import type { Section } from "./sections/section.ts";

/** A function of the host that gives application data; nothing when the host has none. */
// biome-ignore lint/suspicious/noExplicitAny: each key of the application data has a shape of its own
export type AppDataProvider = (...args: any[]) => any;

/** Names of editor keys to key combinations; "/" between two combinations means either of them. */
export type KeyTable = { [keyName: string]: string };

/** The editable element: a record element on which the events of the editor are fired. */
export interface EditElement extends DomElement, EventTarget {}

export interface UiMessage {
  id: string;
  /** True takes the message of that id back. */
  text?: string | true;
  severity?: number;
  [key: string]: unknown;
}

export type InsertPosition = "initial" | "first" | "last" | "before" | "after" | "replace";

export interface EditorOptions {
  disableHistorySearch?: boolean;
  disableInsertSection?: boolean;
  disableRemoveSection?: boolean;
  /** What is written here is worked out in each visit that begins with it. */
  isTemplate?: boolean;
  [key: string]: unknown;
}

export interface EditorTemplate {
  title?: string;
  shortcut?: string;
  data?: DekurzJSON;
  content?: string;
  [key: string]: unknown;
}

/** A key of the key table, shown with its caption, or an entry of its own. */
export type MenuEntry = string | { label: string; callback: () => void };

/**
 * Where a field stands. A definition serves all sections of its kind, and section ids begin anew in every record: a
 * request to the host remembers its place, and its answer finds the element again, or nothing when the section is
 * gone or the record is another patient's by then.
 */
export interface FieldPlace {
  find(): DomElement | undefined;
}

export interface RecordEditor {
  readonly elEdit: EditElement;
  /** The doctor's preferences: with `autoSearch` 0, searches open only on their key. */
  readonly injected?: { prefs?: { autoSearch?: number } } | undefined;
  readonly options: EditorOptions;
  /** The dropdown that is open in the editor; while there is one, arrow keys stay in it. */
  _dropdownOpened: unknown;

  getKbd(): KeyTable;
  getAppData(key: string): AppDataProvider;
  sectionCodeToShortcut(code: string): string;
  uiMessage(message: UiMessage): void;
  uiMessageClean(filter: Partial<UiMessage>): void;
  toJSON(): DekurzJSON;
  placeOf(node: DomElement): FieldPlace;
  /** All changes inside are undone at once. */
  asOneStep(change: () => void): void;
  /** After a change that the editor or a field made to the text of a field: it counts as typing there. */
  triggerInput(field?: DomElement): void;

  _getNextSectionId(): number;
  getCurrentSection(): DomElement | undefined;
  getCurrentField(): Field | undefined;
  getParentSection(node: DomElement): DomElement | undefined;
  getParentSectionObj(node: DomElement): Section | null;
  sectionHasChanges(section?: DomElement): boolean;

  insertSection(section: Section | string, where?: InsertPosition): void;
  insertSectionsFromHistory(sections: SectionEntry[], where?: "last" | "replace"): Promise<void>;
  /** All of an earlier record, beside that section. */
  insertRecord(content: DekurzJSON, section?: DomElement): void;
  removeSection(section?: DomElement): void;
  setCollapsed(collapsed: boolean, section?: DomElement): void;
  hasSectionShortcut(text: string): boolean;
  autocompleteSection(shortcut: string, where?: "replace" | "after"): boolean;
  autocompleteTemplate(shortcut: string, where?: "replace" | "after"): Promise<boolean | undefined>;
  insertTemplate(template: EditorTemplate, where?: InsertPosition, section?: DomElement): Promise<void>;
  insertTemplateAsText(template: EditorTemplate, atCaret?: boolean): Promise<void>;
  setContinueWithVzor(template: EditorTemplate | false): void;
  searchSectionHistory(section?: DomElement): void;
  openSectionDropdown(all?: boolean): void;
  openTemplateDropdown(): void;
  openSnippetDropdown(): void;

  /** `fromOutside`: the field's own editor doesn't open by itself. */
  focusEditable(node: DomElement, fromOutside?: boolean): void;
  focusSection(section: DomElement, which?: "last"): void;
  /** What was chosen is complete, and the doctor goes on. */
  moveOnFromChoice(): void;
  moveToNextEditable(node?: DomElement): void;
  setCaretAtStart(node: DomElement): void;
  getContext(): DomElement | false;
  getTextAroundCaret(node: DomElement): { before: string; after: string };
  isLastLine(node: DomElement): boolean;
  getSelectedHtml(): string | undefined;
  containsHtml(html: string): boolean;
}

/** Tells the editor and its host of something; the payload arrives as `detail`. */
export function fireEditorEvent(editor: RecordEditor, name: string, detail?: unknown): void {
  editor.elEdit.dispatchEvent(new CustomEvent(`multi-editor:${name}`, { detail, bubbles: true }));
}
