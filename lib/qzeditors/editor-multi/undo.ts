/** Undo and redo by whole states of the record, fifty steps deep. */
import { isValidDate } from "../date-time.ts";
import { type Command, UndoManager } from "../undo-manager.ts";
import type { SelectionPlace } from "./caret-rule.ts";
import type { EditorMultiCtl } from "./editor-multi.ts";
import { sectionsOf } from "./record-dom.ts";
import type { SectionEventDetail } from "./types.ts";

interface Snapshot extends Command {
  /** Unchanged sections are the same texts in all snapshots. */
  html: string[];
  selection: SelectionPlace | undefined;
  /** Where the change began: the doctor goes on from there when it is undone. */
  selectionBefore: SelectionPlace | undefined;
  /** By letters, which those that follow belong to. */
  isTyped: boolean;
}

const isSame = (a: string[], b: string[]) => a.length === b.length && a.every((text, at) => text === b[at]);

const textOf = (html: string) => html.replace(/<[^>]*>/g, "");
const readsTheSame = (a: string[], b: string[]) =>
  a.length === b.length && a.every((html, at) => html === b[at] || textOf(html) === textOf(b[at]!));

export class UndoHistory {
  readonly #editor: EditorMultiCtl;
  readonly manager = new UndoManager<Snapshot>();
  #isOneStep = false;
  #pending: { force: boolean; selectionBefore: SelectionPlace | undefined } | undefined;
  /** Whether what is typed next belongs to the newest snapshot. */
  #isStepOpen = false;
  /** What is being typed or deleted, and in which field. */
  #typing: { kind: string; element: Element } | undefined;
  #typedFrom: SelectionPlace | undefined;
  /** The newest snapshot when it was taken of one step; none when that changed nothing, or something was typed since. */
  #lastStep: Snapshot | undefined;

  constructor(editor: EditorMultiCtl) {
    this.#editor = editor;
    this.manager.setLimit(50);
  }

  /**
   * Before the doctor changes a text. Letters typed one after another are one step, and so are letters deleted one
   * after another; another field begins the next step, and so does whatever the caller says.
   */
  beforeTyping(element: Element, kind: string, beginsStep: boolean): void {
    this.flush();
    const { element: last = element, kind: lastKind = "insert" } = this.#typing ?? {};
    const isOther = last !== element || lastKind !== kind;
    if (beginsStep || isOther) this.#isStepOpen = false;
    if (!this.#isStepOpen) this.#typedFrom = this.#editor.caret.remember();
    this.#typing = { element, kind };
  }

  /** Takes a snapshot when the record differs from the newest one. A forced one is a step of its own. */
  add(force = false, selectionBefore?: SelectionPlace): void {
    if (this.#isOneStep || this.manager.isExecuting) return;
    const html = this.#editor.markup.read();
    const present = this.manager.commands[this.manager.index];
    const open = this.#isStepOpen && this.manager.index > 0 ? present : undefined;
    const isUnchanged = present && isSame(present.html, html);
    if (force || !isUnchanged) this.#isStepOpen = !force;
    if (isUnchanged) return;
    // A typed value that is taken over and reads the same is no step of its own: undo would seem to do nothing.
    const isTakenOver = force && open && this.#typing && readsTheSame(open.html, html);
    const continued = !force || isTakenOver ? open : undefined;
    const snapshot: Snapshot = {
      html,
      selection: isTakenOver ? open.selection : this.#editor.caret.remember(),
      isTyped: !force,
      selectionBefore: continued ? continued.selectionBefore : force ? selectionBefore : this.#typedFrom,
      undo: () => {
        const before = this.manager.commands[this.manager.index - 1] ?? snapshot;
        this.#apply(before.html, snapshot.selectionBefore ?? before.selection);
      },
      redo: () => this.#apply(html, snapshot.selection),
    };
    this.#lastStep = undefined;
    this.manager.add(snapshot, continued !== undefined);
  }

  /** Takes it as soon as the browser has finished the current event. */
  addSoon(force = false, selectionBefore?: SelectionPlace): void {
    if (this.#pending) {
      this.#pending.force ||= force;
      this.#pending.selectionBefore ??= selectionBefore;
      return;
    }
    this.#pending = { force, selectionBefore };
    setTimeout(() => this.flush());
  }

  /** A step of its own: whoever takes it back goes on in the field whose value was chosen or cleared. */
  addValueSoon(field: Element | undefined): void {
    const isHere = field?.contains(getSelection()?.anchorNode ?? null) && field !== this.#typing?.element;
    this.addSoon(true, isHere ? this.#editor.caret.remember() : undefined);
  }

  /** Takes the snapshot that waits, if any: the next change is about to begin. */
  flush(): void {
    const pending = this.#pending;
    this.#pending = undefined;
    if (pending) this.add(pending.force, pending.selectionBefore);
  }

  /** All that happens inside is undone at once, and what was selected before it is selected again. */
  asOneStep(change: () => void): void {
    if (this.#isOneStep) {
      change();
      return;
    }
    this.flush();
    const wasOpen = this.#isStepOpen;
    this.add(true);
    const before = this.manager.commands[this.manager.index]?.html ?? [];
    const selectionBefore = this.#editor.caret.remember();
    this.#isOneStep = true;
    try {
      change();
    } finally {
      this.#isOneStep = false;
    }
    const hasChanged = !isSame(before, this.#editor.markup.read());
    if (hasChanged) this.add(true, selectionBefore);
    else this.#isStepOpen = wasOpen;
    this.#lastStep = hasChanged ? this.manager.commands[this.manager.index] : undefined;
  }

  /** Right behind a step: what the host has changed with it is undone and done again with it, too. */
  accompany(own: Required<Command>): void {
    const step = this.#lastStep;
    if (!step) return;
    const { undo, redo } = step;
    step.undo = () => {
      undo?.();
      own.undo();
    };
    step.redo = () => {
      redo?.();
      own.redo();
    };
  }

  /** Gives what brings the record back as it is now. */
  remember(): () => void {
    this.flush();
    const html = this.#editor.markup.read();
    const selection = this.#editor.caret.remember();
    return () => this.#apply(html, selection);
  }

  /** Forgets all steps. Undo ends at the record as it is now. */
  restart(): void {
    this.#pending = undefined;
    this.manager.clear();
    this.add(true);
  }

  undo(): void {
    this.flush();
    // Moved sections and priorities are no steps until here; without one, nothing would bring them back.
    const present = this.manager.commands[this.manager.index];
    if (present && !readsTheSame(present.html, this.#editor.markup.read()))
      this.add(true, this.#editor.caret.remember());
    // The first state stays, or what is written next could not be undone.
    if (this.manager.index > 0) this.manager.undo();
    this.#goOn();
  }

  redo(): void {
    this.flush();
    this.manager.redo();
    this.#goOn();
  }

  /** A word that stands there now is written on; a drug that was chosen is a step of its own. */
  #goOn(): void {
    this.#isStepOpen = this.manager.commands[this.manager.index]?.isTyped ?? false;
    this.#typing = undefined;
  }

  #apply(html: string[], selection: SelectionPlace | undefined): void {
    const editor = this.#editor;
    const before = this.#appointments();
    editor.context.drop();
    editor.markup.write(html);
    editor.markWritten();
    const isThere = editor.caret.restore(selection);
    this.#reportAppointments(before);
    const [first] = sectionsOf(editor.elEdit);
    if (isThere) editor.context.update(undefined, true);
    else if (first) editor.moves.section(first);
    // An appointment whose time is half typed again was not reported yet; it may stay like that.
    if (editor.context.section?.dataset["type"] === "obj") editor.context.markChanged();
  }

  // The calendar follows the record: appointments that undo brings back or takes away are reported.

  #appointments(): Map<string, SectionEventDetail> {
    const sections = sectionsOf(this.#editor.elEdit).filter((section) => section.dataset["type"] === "obj");
    return new Map(
      sections.map((section) => [section.dataset["objId"] ?? "", this.#editor.host.describe(section)]),
    );
  }

  #reportAppointments(before: Map<string, SectionEventDetail>): void {
    const { host } = this.#editor;
    const after = this.#appointments();
    for (const [id, detail] of before) {
      if (!after.has(id)) host.fire("section-removed", detail);
    }
    for (const [id, detail] of after) {
      const earlier = before.get(id);
      const hasChanged = JSON.stringify(earlier?.data.value) !== JSON.stringify(detail.data.value);
      const time = detail.data.value["time"]?.props?.["propValue"];
      if (!earlier || (hasChanged && time && isValidDate(new Date(String(time))))) {
        host.fire("section-changed", detail);
      }
    }
  }
}
