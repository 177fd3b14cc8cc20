/** What passes between the record editor and the page that shows it. */
import type { DekurzJSON, SectionEntry } from "../../../shared/types/record.ts";
import type { AppDataProvider, EditorOptions, EditorTemplate, KeyTable } from "../editor-interface.ts";
import type { Field } from "../fields/index.ts";
import type { Section } from "../sections/index.ts";
import type { EditorMultiCtl } from "./editor-multi.ts";

export interface EditorMultiOptions extends EditorOptions {
  /** The kinds of sections that the editor supports; the whole catalogue when absent. */
  sections?: Section[];
  /** Codes of the kinds that remain of them. */
  limitSections?: string[] | false;
  disableMoveSection?: boolean;
}

/** An entry of the host's key table: combination to the action of the key handler that it runs. */
export interface EditorHotkey {
  caption?: string;
  action?: string;
}

export interface ContextMenuItem {
  /** Markup. */
  label: string;
  callback: () => void;
  keyShortcut?: string;
  icon?: string;
  iconClass?: string;
}

export interface OpenDropdown {
  /** "sections", "templates", "snippets" or "actions" for the editor's four pickers. */
  name?: string;
  close(): void;
  isRemovableItem?(): boolean;
  isOpen?(): boolean;
}

export interface ContextMenuService {
  open(
    items: ContextMenuItem[],
    x: number,
    y: number,
    hooks: { onOpen?: () => void; onClose?: () => void },
  ): void;
  dropdown: OpenDropdown;
}

/** The host's services. An editor works without any of them. */
export interface EditorServices {
  appData?: { [name: string]: AppDataProvider };
  hotkeys?: { readonly [combination: string]: EditorHotkey };
  kbd?: Readonly<KeyTable>;
  /** The user's own keys: digit to section code. */
  userHotkeys?: { sections?: { [digit: string]: string } | null };
  contextMenu?: ContextMenuService;
  dekurzToText?: (content: DekurzJSON, onlyChanges: boolean, labConfig: unknown) => string;
  busy?: { on(doBlur?: boolean): void; off(force?: boolean): void };
  templateToHtml?: (template: EditorTemplate, editor: EditorMultiCtl) => Promise<string>;
  sectionCodeToShortcut?: (codes: { [code: string]: string }, value: string, reverse?: boolean) => string;
  /** `autoSearch` 0: searches open only on their key. */
  prefs?: { autoSearch?: number };
  [service: string]: unknown;
}

export interface FieldHtmlHandler {
  focus(field: Field): void;
  leave(field: Field): void;
}

/** How the editor describes one section to its host. */
export interface SectionEventDetail {
  /** Missing when the editor does not know the section's code. */
  instance?: Section;
  node: HTMLElement;
  data: SectionEntry;
}
