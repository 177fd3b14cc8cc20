/** What a record editor asks of the page: a search, a dialog, a message, and how the answer finds its field again. */
import type { SectionData } from "../../../../lib/qzeditors/data/index.ts";
import type { FieldPlace } from "../../../../lib/qzeditors/editor-interface.ts";
import type { EditorMultiCtl, SectionEventDetail } from "../../../../lib/qzeditors/editor-multi/index.ts";
import { sectionAt } from "../../../../lib/qzeditors/editor-multi/record-dom.ts";
import type {
  Field,
  FieldFiles,
  FieldModalDialog,
  FieldSearch,
} from "../../../../lib/qzeditors/fields/index.ts";
import { htmlToText, textToValue } from "../../../../shared/html-text.ts";
import { createCbNavigateToHistoryAndApplyMask } from "../../commands/callbacks.ts";
import { blurActiveElement, qzDispatchUiMessage } from "../../commands/ui-helpers.ts";
import { hotkeyMap } from "../../configs/hotkey-map.ts";
import { Store } from "../../features/store-adaptor.ts";
import { dialogActive, openDialog } from "../../libs/dialogs.ts";
import { desktop } from "../../libs/environment.ts";
import {
  EDITOR_FIELD_ACTION,
  EVENT_SEARCH_RESULT_ACTION,
  EVENT_SEARCH_RESULT_SELECTED,
  subscribe,
  TOOLBOX_CLOSED,
} from "../../libs/events.ts";
import { forDialog } from "../../libs/key-line.ts";
import { matchesKey } from "../../libs/keys.ts";
import { prompt } from "../../libs/prompt.ts";
import { copyToClipboard } from "../../libs/texts.ts";
import { statusBarMessage, statusBarStatus } from "../../reducers/app.ts";
import { redAddUiMessage, redCleanMessages } from "../../reducers/messages.ts";
import { sagaSequenceChangeVars } from "../../reducers/month.ts";
import { endCharacter, redSearchSaveUi, type SearchItem, sagaSearchEmit } from "../../reducers/search.ts";
import { selToolboxConfig, type ToolboxConfig, toolboxShow } from "../../reducers/toolbox.ts";
import { dispatch } from "../elements/use-store.ts";
import { changeRecommendation } from "./change-recommendation.ts";
import { fieldWizards } from "./field-wizards.ts";

type SearchField = FieldSearch & {
  continueWithVzor?(item: unknown): void;
  insertAsText?(item: unknown): void;
};
type SequenceField = Field & { _prefix?: string; _pattern?: string };

interface FieldAction {
  executeOnLastFocusedField?: boolean;
  executeOnOpenerField?: boolean;
  focusField?: boolean;
  data?: { action: string };
}

class EditorRequests {
  private readonly editor: EditorMultiCtl;
  /** The field for which the search bar is open, and the token by which its answer is known. */
  private search: { field: SearchField; token: number } | undefined;
  /** The field that searched last: what is made of the typed text comes when the bar has closed without a result. */
  private opener: SearchField | undefined;
  /** The field whose files the toolbox shows. */
  private files: { field: FieldFiles; place: FieldPlace } | undefined;
  private filesConfig: ToolboxConfig | undefined;

  constructor(editor: EditorMultiCtl) {
    this.editor = editor;
  }

  // The search bar

  private async emitSearch(request: Parameters<typeof sagaSearchEmit>[0]): Promise<void> {
    const { search } = this;
    const history = search?.field.history;
    let results: SearchItem[] | undefined;
    if (history) {
      try {
        const values = await history.getValues();
        results = values.map((value) => ({ ...(value as SearchItem), expandHistory: true }));
      } catch (error) {
        console.debug("history of a field", error);
      }
    }
    if (this.search === search) dispatch(sagaSearchEmit({ ...request, ...(results ? { results } : {}) }));
  }

  openSearch(field: SearchField): void {
    const token = Date.now();
    this.search = { field, token };
    this.opener = field;
    void this.emitSearch({
      // What is typed next is a word of its own: joined to the last hint, it would leave all prescriptions in the list.
      query: field.startFilter.trimEnd() + endCharacter,
      token,
      context: field.searchContext ?? "field-search",
      isOpen: true,
      focusEditor: true,
      follow: false,
    });
  }

  takeResult({ token, item }: { token: unknown; item?: SearchItem | null }): void {
    const { search } = this;
    if (!search || token !== search.token || item?.classId === "special") return;
    // The bar closes first, but the next key may wait already.
    queueMicrotask(() => {
      if (this.search === search) this.search = undefined;
      search.field.searchSelect((item ?? null) as Parameters<FieldSearch["searchSelect"]>[0]);
    });
  }

  takeResultAction({ token, action, item }: { token: unknown; action: string; item: SearchItem }): void {
    if (!this.search || token !== this.search.token) return;
    const { field } = this.search;
    if (action === "delete_history") {
      field.searchDelete(item as Parameters<FieldSearch["searchDelete"]>[0]);
      void this.emitSearch({ token, follow: false });
    } else if (action === "continue_with_vzor") {
      dispatch(redSearchSaveUi({ isOpen: false }));
      field.continueWithVzor?.(item);
    } else if (action === "insert_template_text") {
      dispatch(redSearchSaveUi({ isOpen: false }));
      field.insertAsText?.(item);
    }
  }

  /** Something was chosen elsewhere in the page for the field that the doctor left, or for the one that searches. */
  runFieldAction(request: FieldAction & Parameters<EditorMultiCtl["executeFieldAction"]>[0]): void {
    const { editor } = this;
    const { executeOnLastFocusedField: onLast, executeOnOpenerField: onOpener, focusField, data } = request;
    if (!onLast && !onOpener) {
      void editor.executeFieldAction(request);
      return;
    }
    const opener = onLast ? undefined : this.opener;
    const field = onLast ? (editor.getCurrentField() ?? editor._lastFocusedField) : opener;
    const node = opener ? opener._bindToRequest() : field?.node;
    if (!field || !node || !data) return;
    if (focusField) editor.focusEditable(node as HTMLElement);
    void editor.executeFieldAction({ field, data });
  }

  searchHistory({ node, isBegun = false }: SectionEventDetail & { isBegun?: boolean }): void {
    const shortcut = this.editor.sectionCodeToShortcut(node.dataset["type"] ?? "");
    if (!shortcut) return;
    dispatch(
      sagaSearchEmit({
        query: `@zz t=s s=${shortcut}${endCharacter}`,
        context: "section-history-search",
        takesWords: isBegun,
        isOpen: true,
        focusEditor: true,
        follow: false,
        token: false,
      }),
    );
  }

  // Files

  openFiles(field: FieldFiles): void {
    if (!field.node || !field.toolboxConfig) return;
    dispatch(toolboxShow(field.toolboxConfig));
    this.files = { field, place: this.editor.placeOf(field.node as unknown as HTMLElement) };
    this.filesConfig = selToolboxConfig(Store.instance.getState());
  }

  takeFiles(): void {
    const config = selToolboxConfig(Store.instance.getState());
    if (!this.files || config === this.filesConfig) return;
    this.filesConfig = config;
    if (config.files) this.files.field.setFiles(config.files);
  }

  leaveFiles(): void {
    const node = this.files?.place.find();
    this.files = undefined;
    const { elEdit } = this.editor;
    if (!node || document.activeElement === elEdit) return;
    // A caret that stands there already brings no focus with it.
    elEdit.focus({ preventScroll: true });
    this.editor.focusEditable(node as HTMLElement);
  }

  // Dialogs

  async openWizard({ field, sectionData }: { field: FieldModalDialog; sectionData: unknown }): Promise<void> {
    const load = fieldWizards.get(field._usedWizardId ?? "");
    if (!load) {
      console.error("unknown wizard VM: ", field._usedWizardId);
      return;
    }
    blurActiveElement();
    const { wasCancelled, output } = await forDialog(async () =>
      openDialog(await load(), { field, sectionData }),
    );
    field.editorSubmitted(wasCancelled ? false : (output as Parameters<typeof field.editorSubmitted>[0]));
  }

  async editComment({ instance, node }: SectionEventDetail): Promise<void> {
    const field = node.querySelector<HTMLElement>("[data-name]");
    const place = field && this.editor.placeOf(field);
    const value = node.dataset["comment"] ?? "";
    // What is typed until the question is there is not meant for the record.
    blurActiveElement();
    const form = { view: "simple-text-form", fields: { value: { label: "komentár", value } } } as const;
    const { wasCancelled, output } = await forDialog(() => prompt({ header: "Upraviť komentár", form }));
    // Another record may have come, or the section have gone. The same record may have been written anew.
    const section = node.isConnected ? node : sectionAt(place?.find() as HTMLElement | undefined);
    if (!section) return;
    if (!wasCancelled) instance?.setComment(String(output?.data["value"] ?? ""), section as never);
    // Whoever did it in the middle of a sentence goes on there.
    if (sectionAt(this.editor.context.read()) !== section) this.editor.focusSection(section);
  }

  // The rest

  /** A new block of forms begins with a typed number. */
  changeSequence({ field, value }: { field: SequenceField; value: { value: string; props?: object } }): void {
    const place = field.node && this.editor.placeOf(field.node as unknown as HTMLElement);
    const props = (value.props ?? {}) as { name?: string; pattern?: string };
    const pattern = field._pattern || props.pattern || "";
    const typed = htmlToText(value.value);
    const setValue = (result: string, isDefault: boolean): void => {
      const node = place?.find();
      // He may have written another one since, or be in the same field of another section.
      if (!node || node.textContent?.trim() !== typed.trim()) return;
      const { node: current } = field;
      field.node = node;
      field.setValue(textToValue(result), isDefault);
      field.node = current;
    };
    const sequenceName = field._prefix || props.name || "";
    dispatch(sagaSequenceChangeVars({ sequenceName, pattern, sequenceResult: typed, field: { setValue } }));
  }

  async copyTemplate(html: string | undefined): Promise<void> {
    if (!desktop() || !html) return;
    await copyToClipboard(html, "text/html");
    qzDispatchUiMessage({ text: "Obsah vzoru bol skopírovaný do pamäťovej schránky", autoremove: 4000 });
  }

  async printTemplate(html: string | undefined): Promise<void> {
    if (!html) return;
    const { printContent } = await import("../../prints/run/print-content.ts");
    await printContent(html);
  }

  focusAgain(event: KeyboardEvent, focus: () => void): void {
    if (event.defaultPrevented || dialogActive() || !matchesKey(event, hotkeyMap.backToEditor)) return;
    setTimeout(() => {
      if (document.activeElement !== this.editor.elEdit) focus();
    });
  }
}

/** The desktop has its browser do what the key does. Elsewhere only the key itself can. */
function pasteByBrowser(): void {
  const host = desktop();
  if (host) host.send("ui-paste");
  else {
    const text = "Prehliadač tu nedovolí čítať schránku. Stlačte Ctrl+V.";
    qzDispatchUiMessage({ id: "paste", text, severity: 5, autoremove: 8000 });
  }
}

/** Answers until the function that comes back is called. */
export function answerRequests(editor: EditorMultiCtl, focus: () => void): () => void {
  const requests = new EditorRequests(editor);
  const answers: { [name: string]: (detail: never) => unknown } = {
    "open-field-editor": ({ help }: Field) => help && dispatch(statusBarMessage({ message: { text: help } })),
    "close-field-editor": () => dispatch(statusBarMessage()),
    "show-statusbar-message": (message: Parameters<typeof statusBarMessage>[0] | false) =>
      dispatch(statusBarMessage(message || undefined)),
    "show-statusbar-status": (status: Parameters<typeof statusBarStatus>[0]) =>
      dispatch(statusBarStatus(status)),
    "ui-message": (message: Parameters<typeof redAddUiMessage>[0]) => dispatch(redAddUiMessage(message)),
    "ui-message-clean": (filter: Parameters<typeof redCleanMessages>[0]) =>
      dispatch(redCleanMessages(filter)),
    "open-field-vm-editor": (detail: never) => requests.openWizard(detail),
    "open-field-search-editor": (field: SearchField) => requests.openSearch(field),
    "open-field-file-editor": (field: FieldFiles) => requests.openFiles(field),
    "dispatch-sequence-change": (detail: never) => requests.changeSequence(detail),
    "open-section-history-search": (detail: SectionEventDetail) => requests.searchHistory(detail),
    "open-section-comment-editor": (detail: SectionEventDetail) => requests.editComment(detail),
    "set-section-to-mask-panel": (section: HTMLElement) =>
      // "*" turns every section's own switch round, so this one alone stays.
      createCbNavigateToHistoryAndApplyMask({
        "*": { hide: true },
        [section.dataset["type"] ?? ""]: { hide: true },
      })(),
    "set-template-content-to-clipboard": (html: string | undefined) => requests.copyTemplate(html),
    "set-template-content-to-print": (html: string | undefined) => requests.printTemplate(html),
    paste: pasteByBrowser,
    "execute-section-action": ({ action, data }: { action: { event?: string }; data: SectionData }) =>
      action.event === "update_recommendation" && changeRecommendation(data),
  };
  const listeners = new AbortController();
  const { signal } = listeners;
  for (const [name, answer] of Object.entries(answers)) {
    const listener = (event: Event) => answer((event as CustomEvent).detail as never);
    editor.el.addEventListener(`multi-editor:${name}`, listener, { signal });
  }
  // Before the global keys, one of which is Escape.
  document.addEventListener("keydown", (event) => requests.focusAgain(event, focus), { signal });
  // The hint of the control that had the focus before.
  editor.el.addEventListener("focus", () => dispatch(statusBarMessage()), { signal });

  const subscriptions = [
    subscribe(EVENT_SEARCH_RESULT_SELECTED, (result) => requests.takeResult(result)),
    subscribe(EVENT_SEARCH_RESULT_ACTION, (action) => requests.takeResultAction(action)),
    subscribe(EDITOR_FIELD_ACTION, (action) => requests.runFieldAction(action)),
    subscribe(TOOLBOX_CLOSED, () => requests.leaveFiles()),
    Store.instance.subscribe(() => requests.takeFiles()),
  ];
  return () => {
    listeners.abort();
    for (const end of subscriptions) end();
  };
}
