/**
 * Keeps the record editor and the record model in step. What is typed goes to the model, and from there to the server;
 * the editor is filled only with another record, or with content that did not come from it.
 */

import { JSONToDekurz, sectionEntries } from "../../../../lib/qzeditors/data/index.ts";
import type { SectionEventDetail } from "../../../../lib/qzeditors/editor-multi/index.ts";
import {
  getOlvaSections,
  getOlvaSectionsForAccountingDocument,
} from "../../../../lib/qzeditors/olva-setup/index.ts";
import type { ShortcutMap } from "../../../../lib/qzeditors/olva-setup/shortcuts.ts";
import type { Section } from "../../../../lib/qzeditors/sections/index.ts";
import { isTempSessionId } from "../../../../shared/clever-data.ts";
import { hrStates } from "../../../../shared/cs.ts";
import { escapeHtml, textToValue } from "../../../../shared/html-text.ts";
import type { DekurzJSON, SectionEntry } from "../../../../shared/types/record.ts";
import {
  createCbDeleteAppo,
  createCbNavigateToSectionInHistory,
  createCbUpsertAppo,
} from "../../commands/callbacks.ts";
import { qzDispatchUiMessage } from "../../commands/ui-helpers.ts";
import {
  analyzeTrace,
  canLogPrivate,
  commitStory,
  getStackTrace,
  qzSafeNet,
} from "../../features/journal.ts";
import { Store } from "../../features/store-adaptor.ts";
import { dialogActive } from "../../libs/dialogs.ts";
import { desktop, environment } from "../../libs/environment.ts";
import { afterSearch, EVENT_SESSION_EDITOR_BLUR, SECTIONS_RENUMBERED, subscribe } from "../../libs/events.ts";
import { withChanges } from "../../libs/merge-content.ts";
import { buildRefKey, currentKey } from "../../libs/ref-key.ts";
import type { SessionView } from "../../libs/session-view.ts";
import {
  type PatientData,
  type SessionData,
  sessionDataModel,
  useContentConverter,
} from "../../models/index.ts";
import { docChanged, docChangedBulk } from "../../reducers/app.ts";
import { selCurrentUserSectionShortcutMap } from "../../reducers/current-user.ts";
import {
  getZamestnavatel,
  sagaCalculatePatientSummary,
  selCurrentPatient,
  selCurrentPatientId,
  selCurrentPatientSession,
  selCurrentPatientSessionId,
} from "../../reducers/patient.ts";
import {
  type CaretPlace,
  type EditorHostOptions,
  type EditorMulti,
  renumbered,
} from "../components/editor-multi.ts";
import { isAccounting } from "../components/record-types.ts";
import { dispatch } from "../elements/use-store.ts";
import { contentOf, isSameContent, prepareContent } from "./record-content.ts";
import { sessionServices } from "./session-services.ts";

const knownCodes = new Set(
  [...getOlvaSections(), ...getOlvaSectionsForAccountingDocument()].map(({ code }) => code),
);
useContentConverter((content, stored = {}, shown) => {
  if (shown) return withChanges(shown.stored, contentOf(shown.content), contentOf(content));
  const unknown = Object.entries(stored).filter(([code]) => code !== "_" && !knownCodes.has(code));
  return { ...Object.fromEntries(unknown), ...contentOf(content) } as DekurzJSON;
});

/** Typed text reaches the model that long after the last key, and the first unread one waits no longer than that. */
const readDelay = 800;
const longestWait = 3000;

const keepsText =
  "Vyšetrenie nemôže ostať prázdne, uložený je v ňom pôvodný text. Ak tam nepatrí, zmažte celý dekurz: v histórii pravým tlačidlom myši.";

const state = () => Store.instance.getState();
/** The whole record goes to the server with each of its sections that is left: no key has to wait for that. */
const whenIdle = (work: () => void): void => {
  requestIdleCallback(work, { timeout: 1000 });
};

/**
 * Where the doctor was in the visits that he left for the history, the card or another patient. The last one is first.
 * What was begun in the morning is finished in the afternoon: each visit of a long day has its place.
 */
const left: { sessionId: string; binding: number; caret: CaretPlace | undefined }[] = [];
const longestLeft = 200;
subscribe(SECTIONS_RENUMBERED, (ids: ReadonlyMap<string, number>) => {
  const open = left.find(({ binding }) => binding === sessionDataModel.binding);
  if (open?.caret) open.caret = renumbered(open.caret, ids);
});
/** Who was away may come back to a visit that has got its id since. */
const recordKey = (sessionId: string): string => currentKey(buildRefKey("session", "", sessionId));

/**
 * Laboratories number the heading of their results with 0, by which the server and other windows know it. As a number,
 * 0 would stand for none, and the heading would get another one.
 */
function withZeroKept(data: DekurzJSON): DekurzJSON {
  if (sectionEntries(data).filter(({ id }) => id === 0).length !== 1) return data;
  const keep = (section: SectionEntry) => (section.id === 0 ? { ...section, id: "0" } : section);
  const lists = Object.entries(data).map(([code, list]) => [
    code,
    Array.isArray(list) ? list.map(keep) : list,
  ]);
  return Object.fromEntries(lists);
}

/** Inserted or changed, and removed. */
type DocAction = 1 | -1;

export class SessionEditor implements SessionView {
  readonly injected;
  readonly options: EditorHostOptions;
  private readonly sections: Section[];
  private readonly accountingSections: Section[];
  private readonly patientModel: PatientData;
  private readonly model: SessionData;
  private wrapper!: EditorMulti;
  private scroller: HTMLElement | null = null;
  /** The record that the editor shows. */
  private armed: { sessionId: string; binding: number; name: string } | undefined;
  /** The record of the store as the editor shows it; none while something else is written there. */
  private shownData: DekurzJSON | undefined;
  /** The editor's value as the model knows it. */
  private known = "";
  /** All was deleted from a stored record, which keeps its text then. */
  private isEmptied = false;
  private hasLoaded = false;
  private readTimer: ReturnType<typeof setTimeout> | undefined;
  private unreadSince: number | undefined;
  private stop = (): void => {};
  /** For the preview of the record's content. */
  onContent = (): void => {};
  /** What was typed as the record's time and can't be read. */
  unreadTime = (): string => "";

  constructor(patientModel: PatientData, model: SessionData) {
    this.patientModel = patientModel;
    this.model = model;
    const shortcuts = { ...selCurrentUserSectionShortcutMap(state()), qzDispatchUiMessage } as ShortcutMap;
    this.sections = getOlvaSections(shortcuts, true);
    this.accountingSections = getOlvaSectionsForAccountingDocument(shortcuts, true);
    this.injected = sessionServices(model);
    this.options = { handleUninitialized: true, limitSections: false, sections: this.catalogue };
  }

  get armedSessionId(): string | undefined {
    return this.armed?.sessionId;
  }

  private get catalogue(): Section[] {
    return isAccounting(this.model.type) ? this.accountingSections : this.sections;
  }

  attach(wrapper: EditorMulti, element: HTMLElement, scroller: HTMLElement | null): void {
    this.wrapper = wrapper;
    this.scroller = scroller;
    const listeners = new AbortController();
    const on = <Detail>(name: string, handler: (detail: Detail) => void): void =>
      element.addEventListener(name, (event) => handler((event as CustomEvent).detail), {
        signal: listeners.signal,
      });
    on("multi-editor:section-inserted", (section: SectionEventDetail) => this.onInserted(section));
    on("multi-editor:section-changed", (section: SectionEventDetail) => this.onSection(section, 1));
    on("multi-editor:section-removed", (section: SectionEventDetail) => this.onSection(section, -1));
    on("multi-editor:section-changed-bulk", (list: SectionEventDetail[]) => this.onSections(list, 1));
    on("multi-editor:section-removed-bulk", (list: SectionEventDetail[]) => this.onSections(list, -1));
    on("multi-editor:template-inserted", (template: Template) => this.onTemplate(template));
    on("blur", () => this.signalPushModelToHX());

    const observer = new MutationObserver(() => this.readSoon());
    const all = { subtree: true, childList: true, characterData: true, attributes: true };
    if (wrapper.editor) observer.observe(wrapper.editor.elEdit, all);

    const subscriptions = [
      afterSearch(() => this.takeFocus()),
      subscribe(EVENT_SESSION_EDITOR_BLUR, () => this.signalPushModelToHX()),
      subscribe(SECTIONS_RENUMBERED, (ids: ReadonlyMap<string, number>) => this.renumberSections(ids)),
      Store.instance.subscribe(() => this.sync()),
    ];
    this.stop = () => {
      listeners.abort();
      observer.disconnect();
      clearTimeout(this.readTimer);
      for (const end of subscriptions) end();
      this.stop = () => {};
    };
    // What brought the view may still be choosing the record.
    queueMicrotask(() => {
      if (wrapper.editor) this.sync(true);
    });
  }

  detach(): void {
    this.pushEditorToModel();
    this.tellOfEmptied();
    this.noteLeft();
    this.stop();
  }

  private noteLeft(): void {
    if (!this.armed) return;
    const { sessionId, binding } = this.armed;
    const before = left.findIndex((one) => recordKey(one.sessionId) === recordKey(sessionId));
    if (before >= 0) left.splice(before, 1);
    left.unshift({ sessionId, binding, caret: this.wrapper.getCaretPlace() });
    left.splice(longestLeft);
  }

  // From the store to the editor

  sync(force = false): void {
    if (force) this.hasLoaded = true;
    // Filling the editor changes the store too, as with the messages of its sections.
    if (!this.hasLoaded || this.isSyncing || (this.model.isFrozen() && !force)) return;
    this.isSyncing = true;
    try {
      this.follow();
    } catch (error) {
      this.giveUp(error);
    } finally {
      this.isSyncing = false;
    }
  }
  private isSyncing = false;

  private follow(): void {
    const { model } = this;
    const patientId = selCurrentPatientId(state());
    const sessionId = selCurrentPatientSessionId(state());
    const record = selCurrentPatientSession(state());
    if (!patientId || !sessionId || !record) {
      this.showNothing();
      return;
    }
    if (!model.isFrozen()) model.pullFromStore(record, patientId, sessionId);
    this.takeOverId();
    const isShown = this.armed?.binding === model.binding;
    if (!isShown) this.fill();
    else if (this.options.sections !== this.catalogue) this.fill();
    else if (model.content !== null) this.shownData = model.isContentStored ? record.data : undefined;
    else if (this.isNews(record.data)) this.refill();
  }

  /** A record that can't be shown here stays as it is, and can be read in the history. */
  private giveUp(error: unknown): void {
    console.error(error);
    const sessionId = this.armed?.sessionId ?? selCurrentPatientSessionId(state());
    if (this.hasGivenUp || !sessionId) return;
    this.hasGivenUp = true;
    if (environment.debug) {
      const { id, values } = this.model;
      qzDispatchUiMessage({
        id: "sync-sessionEditor",
        text: "POZOR! Prosím kontaktujte dodávateľa. [sync]",
        severity: 10,
        dialog: { body: `${escapeHtml(error)}<pre>${escapeHtml(JSON.stringify({ id, values }))}</pre>` },
      });
    }
    createCbNavigateToSectionInHistory(sessionId)();
  }
  private hasGivenUp = false;

  /** A new record got its id from the server: it is the same one. */
  private takeOverId(): void {
    const id = this.model._storeSessionId;
    if (!id || !this.armed || this.armed.binding !== this.model.binding || this.armed.sessionId === id)
      return;
    this.armed.sessionId = id;
    this.wrapper.setRefId(id);
  }

  /** The server writes an insurer's refusal its own way: filled anew, the editor would lose undo and selection. */
  private isNews(data: DekurzJSON | undefined): boolean {
    const { shownData } = this;
    if (data === shownData) return false;
    const isSame =
      JSON.stringify(data ?? {}) === JSON.stringify(shownData ?? {}) ||
      (data !== undefined &&
        shownData !== undefined &&
        isSameContent(this.toHtml(data), this.toHtml(shownData)));
    if (isSame) this.shownData = data;
    return !isSame;
  }

  private toHtml(data: DekurzJSON): string {
    const isClosed = this.model.state !== hrStates.open;
    return JSONToDekurz(withZeroKept(data), this.catalogue, isClosed ? "view" : "editor");
  }

  private renumberSections(ids: ReadonlyMap<string, number>): void {
    if (this.armed?.binding !== this.model.binding) return;
    this.wrapper.renumberSections(ids);
    this.known = this.wrapper.getValue(this.armed.sessionId) || "";
  }

  private showNothing(): void {
    if (!this.armed) return;
    this.noteLeft();
    this.armed = undefined;
    this.write({}, undefined, true);
  }

  /** Who deleted what he had written about somebody else would take it for gone. */
  private tellOfEmptied(): void {
    if (!this.isEmptied || !this.armed) return;
    this.isEmptied = false;
    qzDispatchUiMessage({
      id: "record-emptied",
      text: `${escapeHtml(this.armed.name)}: ${keepsText}`,
      severity: 10,
      dialog: { only: true },
    });
  }

  restoreEmptied(): boolean {
    if (!this.isEmptied || this.armed?.binding !== this.model.binding) return false;
    this.refill();
    qzDispatchUiMessage({ id: "record-emptied", text: keepsText, severity: 5, autoremove: 30_000 });
    return true;
  }

  tellOfUnreadTime(): boolean {
    const typed = this.unreadTime();
    if (!typed) return false;
    const text = `Čas vyšetrenia "${escapeHtml(typed)}" sa nedá prečítať, opravte ho.`;
    qzDispatchUiMessage({ id: "unread-time", text, severity: 5, autoremove: 30_000 });
    return true;
  }

  private write(data: DekurzJSON, refId: string | undefined, skipFocus: boolean): void {
    const { model } = this;
    this.isEmptied = false;
    const isClosed = model.state !== hrStates.open;
    this.wrapper.setValue(this.toHtml(data), refId, { recordKey: model.binding, skipFocus });
    this.known = this.wrapper.getValue(refId) || "";
    model.shown = isClosed ? { stored: data, content: this.known } : undefined;
    prepareContent(this.known);
    this.onContent();
  }

  private fill(): void {
    const { model } = this;
    const sessionId = model._storeSessionId;
    if (!sessionId) return;
    if (this.armed) this.wrapper.cleanFiles();
    if (this.armed && this.armed.binding !== model.binding) {
      this.tellOfEmptied();
      this.noteLeft();
    }
    if (this.options.sections !== this.catalogue) this.wrapper.setSections(this.catalogue);
    const { lastName, firstName } = selCurrentPatient(state()) ?? {};
    const name = [lastName, firstName].filter(Boolean).join(" ");
    this.armed = { sessionId, binding: model.binding, name };
    const data = model.dataToState()?.data;
    this.shownData = model.slice?.data;
    this.write(data ?? {}, sessionId, true);
    // A closed visit that is opened again is read from its beginning.
    const isOpen = model.state === hrStates.open;
    const last = left.find(
      (one) => one.binding === model.binding || (isOpen && recordKey(one.sessionId) === recordKey(sessionId)),
    );
    if (last) this.wrapper.setCaretPlace(last.caret);
    this.focusEditor();
  }

  /** The same record with other content: caret and scroll position stay where they are. */
  private refill(): void {
    const { model, scroller } = this;
    const hasFocus = this.hasFocus();
    const top = scroller?.scrollTop ?? 0;
    this.wrapper.cleanFiles();
    this.shownData = model.slice?.data;
    this.write(model.dataToState()?.data ?? {}, this.armed?.sessionId, !hasFocus);
    if (scroller) scroller.scrollTop = top;
  }

  append(section: SectionEntry): boolean {
    const { model } = this;
    if (this.armed?.binding !== model.binding || model.isFrozen()) return false;
    const html = JSONToDekurz({ [section.props.type]: [section] }, this.catalogue);
    if (html) this.wrapper.append(html);
    return html !== "";
  }

  hasFocus(): boolean {
    return document.activeElement === this.wrapper.editor?.elEdit;
  }

  place(): HTMLElement | undefined {
    const { model, wrapper } = this;
    const text = wrapper.editor?.elEdit;
    if (selCurrentPatientSessionId(state()) === null) return document.body;
    if (!text || !this.armed || this.armed.binding !== model.binding || model.isFrozen()) return undefined;
    return text.isContentEditable ? text : document.body;
  }

  focusEditor(): void {
    setTimeout(() => this.takeFocus());
  }
  private takeFocus(): void {
    if (!dialogActive() && this.armed) this.wrapper.focus();
  }

  // From the editor to the model

  private readSoon(): void {
    clearTimeout(this.readTimer);
    const now = performance.now();
    this.unreadSince ??= now;
    const wait = Math.min(readDelay, this.unreadSince + longestWait - now);
    this.readTimer = setTimeout(() => {
      this.unreadSince = undefined;
      if (this.model.isFrozen()) this.readSoon();
      else this.pushEditorToModel();
    }, wait);
  }

  isOkWithModel(): boolean | null {
    this.takeOverId();
    const armedId = this.armed?.sessionId;
    const modelId = this.model._storeSessionId;
    const storeId = selCurrentPatientSessionId(state());
    if (armedId !== modelId || armedId !== storeId) {
      const trace = analyzeTrace(getStackTrace(this.isOkWithModel));
      qzSafeNet("err-model-mismatch", { armedId, modelId, storeId, trace }, modelId);
    }
    return armedId === undefined ? null : armedId === modelId;
  }

  pushEditorToModel(): string | undefined {
    const { model } = this;
    const sessionId = model._storeSessionId;
    if (!sessionId || !this.wrapper.editor || model.isFrozen()) return undefined;
    const isDisarmed = this.isOkWithModel() === false;
    // It came while the model was frozen: read now, the editor would undo it.
    const isShown = this.armed?.binding === model.binding;
    if (isShown && model.content === null && this.isNews(model.slice?.data)) this.refill();
    let value: string | false;
    try {
      value = this.wrapper.getValue(sessionId);
    } catch {
      // The editor shows another record; the wrapper has journalled it.
      return undefined;
    }
    this.journal(value, isDisarmed);
    if (value === false) return undefined;
    // An empty editor never blanks a stored record.
    const isWritten = value !== "" || isTempSessionId(sessionId);
    this.isEmptied = !isWritten && this.known !== "";
    if (isWritten && this.hasChanged(value)) {
      model.content = value;
      this.onContent();
    }
    return value;
  }

  /**
   * Whether the model has to learn of the value. Entering and leaving a field changes marks in the markup: a record
   * that somebody only reads is not saved.
   */
  private hasChanged(value: string): boolean {
    if (value === this.known) return false;
    const isSame = isSameContent(value, this.known);
    this.known = value;
    return !isSame;
  }

  private journal(value: string | false, isDisarmed: boolean): void {
    if (!desktop()) return;
    const { _storeSessionId: modelId } = this.model;
    const hasSections = value !== false && value.includes("<section");
    const isTold = environment.debug || canLogPrivate();
    const keys = isTold && value ? Object.keys(contentOf(value)) : undefined;
    let entry: string | undefined;
    if (isDisarmed || value === false) entry = "err-hr-content";
    else if (value !== "" && !hasSections && !isTempSessionId(modelId)) entry = "e2m-empty";
    else if (keys && keys.length < 2) entry = "err-json";
    if (!entry) return;
    const trace = analyzeTrace(getStackTrace(this.pushEditorToModel));
    const data = { isDisarmed, value, keys, armedId: this.armed?.sessionId, modelId, trace };
    qzSafeNet(entry, data, modelId);
    commitStory();
  }

  signalPushModelToHX(force = false): void {
    const { model } = this;
    if (this.isOkWithModel() === false) {
      const currentSessionId = selCurrentPatientSessionId(state());
      const data = { armedId: this.armed?.sessionId, modelId: model._storeSessionId, currentSessionId };
      qzSafeNet("err-hr-disarmed", data, model._storeSessionId);
    }
    if (model.isFrozen()) return;
    this.pushEditorToModel();
    if (model.hasUnsavedEdits) model.signalPushModelToHX(force);
  }

  // What follows from the changes of a record

  private onInserted({ instance, node }: SectionEventDetail): void {
    if (!instance) return;
    if (instance.code === "pn") {
      const employer = instance.fields.find(({ name }) => name === "for");
      if (!employer) return;
      const text = getZamestnavatel(state());
      const field = node.querySelector('[data-name="for"]');
      if (text && field) {
        employer.node = field as never;
        employer.setValue(textToValue(text));
      }
    }
    this.signalPushModelToHX();
  }

  private onSection({ data }: SectionEventDetail, action: DocAction): void {
    this.signalPushModelToHX();
    this.updateAppointment(data, action);
    const section = { id: data.id, type: data.props.type };
    const change = { ...this.document(action), section };
    whenIdle(() => dispatch(docChanged(change)));
    this.dispatchPatientSummary();
  }

  private onSections(list: readonly SectionEventDetail[], action: DocAction): void {
    this.signalPushModelToHX();
    for (const { data } of list) this.updateAppointment(data, action);
    const sections = list.map(({ data }) => ({ id: data.id, type: data.props.type }));
    const change = { ...this.document(action), sections };
    whenIdle(() => dispatch(docChangedBulk(change)));
    this.dispatchPatientSummary();
  }

  private document(action: DocAction) {
    return { action, patient: this.patientModel.dataToState(), session: this.model.dataToState() };
  }

  private dispatchPatientSummary(): void {
    dispatch(sagaCalculatePatientSummary({ patient: false, sessions: true }));
  }

  /** The calendar knows the appointment by the section's `objId`. One without a time is none yet, or no longer. */
  private updateAppointment(section: SectionEntry, action: DocAction): void {
    if (section.props.type !== "obj") return;
    const { _storePatientId: patientId, id: hrId } = this.model;
    const appointment = { patientId, hrId, objId: section.props.objId, section: { obj: [section] } };
    const time = section.value["time"];
    if (action < 0 || !time?.value) createCbDeleteAppo(appointment, "session")();
    else if (time.props?.["propValue"]) createCbUpsertAppo(appointment, "session")();
  }

  private onTemplate({ type, summary }: Template): void {
    const { model } = this;
    if (isAccounting(model.type)) return;
    if (isAccounting(type)) {
      // The visit has none of its sections, and keeps its type: another one would empty it.
      const text = "Tento vzor patrí do účtovného dokladu. Najprv zmeňte typ záznamu.";
      qzDispatchUiMessage({ id: "misplaced-template", text, severity: 5, autoremove: 30_000 });
      return;
    }
    const before = this.heading();
    if (type) this.changeType(type);
    if (summary && !model.summary) model.summary = summary;
    const after = this.heading();
    this.wrapper.editor?.undo.accompany({
      undo: () => this.changeHeading(after, before),
      redo: () => this.changeHeading(before, after),
    });
    this.signalPushModelToHX();
  }

  private heading(): Heading {
    const { binding, type, summary } = this.model;
    return { binding, type, summary };
  }

  /** Leaves what the doctor has changed since, and another record. */
  private changeHeading(from: Heading, to: Heading): void {
    const { model } = this;
    if (model.binding !== from.binding) return;
    if (from.type !== to.type && model.type === from.type) this.changeType(to.type);
    if (model.summary === from.summary) model.summary = to.summary;
  }

  // What the bar below the text changes

  isEmpty(): boolean {
    return this.wrapper.isEmpty();
  }

  changeType(type: string): void {
    const { model } = this;
    model.type = type;
    if (model.isFrozen()) {
      const [armedId, modelId] = [this.armed?.sessionId, model._storeSessionId];
      qzSafeNet("sess-type-change", { armedId, modelId, frozen: true }, modelId);
    } else if (this.options.sections !== this.catalogue) this.wrapper.setSections(this.catalogue);
  }

  /** A closed record was signed, and perhaps paid, as it stands: only its time changes. */
  changeTime(time: string): void {
    const { model, wrapper } = this;
    const change = () => {
      model.time = time;
    };
    const isWritten = this.armed?.binding === model.binding && model.state === hrStates.open;
    if (isWritten && wrapper.editor) wrapper.editor.changeTime(change);
    else change();
  }

  /** Another kind of document has other sections: what is written goes. */
  clear(): void {
    this.write({}, this.armed?.sessionId, true);
    this.model.shown = undefined;
    // Otherwise an empty editor leaves a stored record as it is.
    this.model.content = "";
  }

  toJSON(): DekurzJSON {
    return this.wrapper.toJSON();
  }

  /** Replaces what is written. */
  paste(content: DekurzJSON): void {
    // The calendar finds appointments by this id alone: one from another record would move to this patient.
    const own = new Set(this.toJSON()["obj"]?.map(({ props }) => props.objId));
    for (const { props } of content["obj"] ?? []) if (!own.has(props?.objId)) delete props?.objId;
    const html = JSONToDekurz(content, this.sections);
    this.model.shown = undefined;
    this.wrapper.setValue(html, this.armed?.sessionId, { recordKey: this.model.binding, skipFocus: true });
    this.signalPushModelToHX();
  }
}

type Heading = Pick<SessionData, "binding" | "type" | "summary">;

interface Template {
  type?: string;
  summary?: string;
}
