/** Everything that passes between the editor and its host: services, application data and events. */
import type { DekurzJSON, SectionEntry } from "../../../shared/types/record.ts";
import { dekurzToJSON, sectionEntries } from "../data/index.ts";
import {
  type AppDataProvider,
  type EditorTemplate,
  fireEditorEvent,
  type KeyTable,
} from "../editor-interface.ts";
import type { EditorMultiCtl } from "./editor-multi.ts";
import { idOf } from "./record-dom.ts";
import type { EditorHotkey, EditorServices, SectionEventDetail } from "./types.ts";

/**
 * Each service is optional. Most getters put an empty value in place of a missing one, while those
 * for the user's hotkeys and the context menu hand on undefined, which the caller has to expect.
 */
export class Host {
  readonly #editor: EditorMultiCtl;
  readonly #services: EditorServices;
  #node: HTMLElement | undefined;

  constructor(editor: EditorMultiCtl, services: EditorServices = {}) {
    this.#editor = editor;
    this.#services = services;
  }

  /** The editor's own events go to this element, its focus and blur among them. */
  setParentNode(node: HTMLElement): void {
    this.#node = node;
    // Call this once per editor: every call adds two more listeners, and a node given earlier
    // would go on getting both events.
    for (const name of ["focus", "blur"]) {
      this.#editor.elEdit.addEventListener(name, () => node.dispatchEvent(new CustomEvent(name)));
    }
  }

  /** Tells the host's element alone. */
  fire(name: string, detail?: unknown): void {
    // Until a parent node is set, the editable element itself gets the events.
    // `fire("section-changed")` arrives as "multi-editor:section-changed", and it doesn't bubble.
    const target = this.#node ?? this.#editor.elEdit;
    target?.dispatchEvent(new CustomEvent(`multi-editor:${name}`, { detail }));
  }

  /** Asks whatever encloses the editor. */
  request(name: string, detail?: unknown): void {
    fireEditorEvent(this.#editor, name, detail);
  }

  /**
   * The data is read from the section's current markup, so it is a snapshot: later edits show in
   * `node` but not in `data`. For an unknown kind the key `instance` is left out altogether.
   */
  describe(section: HTMLElement): SectionEventDetail {
    const instance = this.#editor.kinds.of(section);
    const data = sectionEntries(dekurzToJSON(section.outerHTML))[0] as SectionEntry;
    return { ...(instance && { instance }), node: section, data };
  }

  cleanMessages(section: Element): void {
    this.request("ui-message-clean", { processId: `session_editor_${idOf(section)}` });
  }

  getAppData(name: string): AppDataProvider {
    // Gives a function in either case, so callers may call the result at once, as `dekurzToText`
    // does; an unknown name then yields null.
    return this.#services.appData?.[name] ?? (() => null);
  }

  getHotkeys(): { readonly [combination: string]: EditorHotkey } {
    return this.#services.hotkeys ?? {};
  }

  getKbd(): KeyTable {
    return this.#services.kbd ?? {};
  }

  getUserHotkeys(): EditorServices["userHotkeys"] {
    return this.#services.userHotkeys;
  }

  getContextMenu(): EditorServices["contextMenu"] {
    return this.#services.contextMenu;
  }

  getPrefs(): NonNullable<EditorServices["prefs"]> {
    return this.#services.prefs ?? {};
  }

  /**
   * The table of codes and shortcuts is built anew for each call, from the kinds that have a
   * shortcut. Without the service, or when it finds nothing, the input comes back unchanged.
   */
  sectionCodeToShortcut(codeOrShortcut: string, reverse = false): string {
    const codes = Object.fromEntries(
      this.#editor.kinds
        .all()
        .filter(({ shortcut }) => shortcut)
        .map(({ code, shortcut }) => [code, shortcut]),
    );
    return this.#services.sectionCodeToShortcut?.(codes, codeOrShortcut, reverse) ?? codeOrShortcut;
  }

  async templateToHtml(template: EditorTemplate): Promise<string | undefined> {
    return this.#services.templateToHtml?.(template, this.#editor);
  }

  /** False when the host renders no texts. */
  dekurzToText(content: DekurzJSON): string | false {
    const labConfig = this.getAppData("configLabDef")("standard");
    // Only a missing result turns into false; an empty string stays, as a text that was rendered.
    return this.#services.dekurzToText?.(content, false, labConfig) ?? false;
  }

  /** What is typed meanwhile is meant for what the work brings: the host keeps it until then. */
  async whileBusy<Result>(work: () => Promise<Result>): Promise<Result> {
    this.#services.busy?.on(false);
    try {
      // The await is needed: with a bare return, `finally` would release the keys while the work
      // is still running. If the work fails, they are released too and the caller still gets the
      // error.
      return await work();
    } finally {
      this.#services.busy?.off();
    }
  }
}
