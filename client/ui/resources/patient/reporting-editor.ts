/** Keeps the editor of a reporting copy and its form model in step. Only who may correct the copy writes into it. */
import { JSONToDekurz } from "../../../../lib/qzeditors/data/index.ts";
import { getOlvaSections } from "../../../../lib/qzeditors/olva-setup/index.ts";
import type { ShortcutMap } from "../../../../lib/qzeditors/olva-setup/shortcuts.ts";
import type { DekurzJSON } from "../../../../shared/types/record.ts";
import { qzDispatchUiMessage } from "../../commands/ui-helpers.ts";
import { Store } from "../../features/store-adaptor.ts";
import { EVENT_SESSION_EDITOR_BLUR, subscribe } from "../../libs/events.ts";
import type { ViewModel } from "../../libs/ui-state.ts";
import { destroyModel, type SessionReportingData } from "../../models/index.ts";
import { selCurrentUserSectionShortcutMap } from "../../reducers/current-user.ts";
import {
  selCurrentPatientId,
  selCurrentPatientSessionReporting,
  selCurrentPatientSessionReportingId,
} from "../../reducers/patient.ts";
import type { EditorHostOptions, EditorMulti } from "../components/editor-multi.ts";
import { isSameContent } from "./record-content.ts";

/** What insurers are told of: other sections of a copy are shown, but stay as they are. */
const REPORTED = ["t", "vv", "vd", "pl"];

/** Typed text reaches the model that long after the last key. */
const readDelay = 800;

const state = () => Store.instance.getState();

/**
 * Data goes both ways between attach and detach. Each change of the store runs sync, which fills
 * the editor when another copy is shown or its data changed. Typed text goes back through
 * pushEditorToModel, after a pause, on blur or on detach.
 */
export class ReportingEditor implements ViewModel {
  readonly options: EditorHostOptions;
  private readonly model: SessionReportingData;
  /**
   * A function and not a value, because the permission may become known only while the copy is
   * already shown; it is asked at each push.
   */
  private readonly mayEdit: () => boolean;
  private wrapper: EditorMulti | undefined;
  /** The copy that the editor shows. */
  private shown: { binding: number; data: DekurzJSON | undefined } | undefined;
  /** The editor's value as the model knows it. */
  private known = "";
  /**
   * Does nothing until attach replaces it, so detach can be called at any time.
   */
  private stop = (): void => {};

  constructor(model: SessionReportingData, mayEdit: () => boolean) {
    this.model = model;
    this.mayEdit = mayEdit;
    // The dispatcher is spread last and so wins over a shortcut of the same name.
    const shortcuts = { ...selCurrentUserSectionShortcutMap(state()), qzDispatchUiMessage } as ShortcutMap;
    this.options = { sections: getOlvaSections(shortcuts, true), limitSections: REPORTED };
  }

  attach(wrapper: EditorMulti, element: HTMLElement): void {
    this.wrapper = wrapper;
    const save = (): void => this.signalPushModelToHX();
    element.addEventListener("blur", save);
    let timer: ReturnType<typeof setTimeout> | undefined;
    // Each change restarts the wait: after changes at 0 and 500 ms the editor is read once, at
    // 1300 ms.
    const observer = new MutationObserver(() => {
      clearTimeout(timer);
      timer = setTimeout(() => this.pushEditorToModel(), readDelay);
    });
    const all = { subtree: true, childList: true, characterData: true, attributes: true };
    if (wrapper.editor) observer.observe(wrapper.editor.elEdit, all);
    const subscriptions = [
      subscribe(EVENT_SESSION_EDITOR_BLUR, save),
      Store.instance.subscribe(() => this.sync()),
    ];
    this.stop = () => {
      element.removeEventListener("blur", save);
      observer.disconnect();
      clearTimeout(timer);
      for (const end of subscriptions) end();
    };
    // The store may already hold a copy, and no change would announce it.
    this.sync();
  }

  detach(): void {
    // Has to come first: without the wrapper nothing could be read, and the last text would be
    // lost with the timer.
    this.pushEditorToModel();
    this.stop();
    this.wrapper = undefined;
  }

  private isSyncing = false;
  private sync(): void {
    // Filling the editor changes the store too.
    if (this.isSyncing || !this.wrapper) return;
    this.isSyncing = true;
    try {
      this.follow(this.wrapper);
    } finally {
      // Also after an error, or no later change of the store would reach the editor.
      this.isSyncing = false;
    }
  }

  private follow(wrapper: EditorMulti): void {
    const { model } = this;
    const patientId = selCurrentPatientId(state());
    const key = selCurrentPatientSessionReportingId(state());
    const copy = selCurrentPatientSessionReporting(state());
    if (!patientId || !key || !copy) {
      // Without a shown copy there is nothing to clear, and this runs at every change of the
      // store.
      if (!this.shown) return;
      this.shown = undefined;
      destroyModel(model);
      wrapper.setValue("");
      return;
    }
    // A frozen model is left as it is.
    if (!model.isFrozen()) model.pullFromStore(copy, patientId, key);
    const isSame = this.shown?.binding === model.binding;
    // What was written here has come back from the store.
    if (isSame && (model.content !== null || copy.data === this.shown?.data)) return;
    // Set before the editor is filled, so that later calls can compare binding and data with it.
    this.shown = { binding: model.binding, data: copy.data };
    const stored = model.dataToState()?.data ?? {};
    const html = JSONToDekurz(stored, this.options.sections, "view");
    wrapper.setValue(html, undefined, { recordKey: model.binding });
    // Read back from the editor, which may write the markup its own way. Compared with the html
    // passed in, an untouched copy could look edited.
    this.known = wrapper.getValue() || "";
    model.shown = { stored, content: this.known };
  }

  pushEditorToModel(): void {
    const { model, shown, wrapper } = this;
    // Text is taken only while the editor shows the copy that the model is bound to; otherwise it
    // would end up in another one.
    if (!wrapper?.editor || shown?.binding !== model.binding || model.isFrozen() || !this.mayEdit()) return;
    const value = wrapper.getValue();
    if (value === false || value === this.known) return;
    // Compared with the old value before that is replaced. Markup that changed without its content
    // is remembered too, but makes no edit.
    const isChanged = !isSameContent(value, this.known);
    this.known = value;
    if (isChanged) model.content = value;
  }

  signalPushModelToHX(force = false): void {
    // Comes before the check, as only this push may turn typed text into an unsaved edit.
    this.pushEditorToModel();
    if (this.model.hasUnsavedEdits) this.model.signalPushModelToHX(force);
  }
}
