import { shallowReactive } from "vue";
import { Store } from "../features/store-adaptor.ts";
import { redStoreChangeSave, sagaStoreForceProcessing } from "../reducers/redux-store-changes.ts";

type Fields = { [name: string]: unknown };

/** After the last edit, before the change is queued. */
const queueDelay = 800;

const isSame = (a: unknown, b: unknown): boolean =>
  a === b || (a instanceof Date && b instanceof Date && a.getTime() === b.getTime());

/**
 * What a form edits: a working copy of one slice of the store. Views bind to its fields; an edit queues the
 * slice's reference key for saving. Only what differs from the slice is ever written back, so that a value the
 * server changed meanwhile is not undone by a form that merely showed it.
 */
export abstract class FormModel<F extends Fields, S extends object> {
  /** The fields, for templates and watchers. */
  readonly values: F;

  /** What templates follow beside the fields. */
  private readonly marks = shallowReactive({
    id: null as string | null,
    patientId: null as string | null,
    binding: 0,
    /** Counts the edits, so that a save knows whether it still was the latest when it ended. */
    edits: 0,
    savedEdits: 0,
  });

  private readonly names: readonly (keyof F & string)[];
  private readonly empty: F;
  private frozen = false;
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** The slice as it was pulled last. */
  private base: S | undefined;

  protected constructor(empty: F) {
    this.empty = empty;
    this.names = Object.keys(empty);
    this.values = shallowReactive({ ...empty }) as F;
    for (const name of this.names) {
      Object.defineProperty(this, name, {
        enumerable: true,
        get: () => this.values[name],
        set: (value: F[typeof name]) => this.edit(name, value),
      });
    }
  }

  /** The reference key under which the slice is saved; none while the model is bound to nothing. */
  abstract get refKey(): string | null;
  /** The slice as the store holds it now. */
  abstract get slice(): S | undefined;

  private edit(name: keyof F & string, value: F[keyof F & string]): void {
    if (isSame(this.values[name], value)) return;
    this.values[name] = value;
    this.noteEdit();
  }

  /** What the form holds has to be saved again. */
  protected noteEdit(): void {
    this.marks.edits++;
    this.schedule();
  }

  /** Id on the server; none until the first save. */
  get id(): string | null {
    return this.marks.id;
  }
  set id(id: string | null) {
    this.marks.id = id;
  }

  /** Store key of the patient; none while the model is bound to nothing. */
  get _storePatientId(): string | null {
    return this.marks.patientId;
  }
  set _storePatientId(key: string | null) {
    this.marks.patientId = key;
  }

  /** Another number for every document that was bound; a document that gets its server id keeps it. */
  get binding(): number {
    return this.marks.binding;
  }

  /** Something was typed that no save has taken to the server yet. */
  get hasUnsavedEdits(): boolean {
    return this.marks.edits !== this.marks.savedEdits;
  }
  get _modified(): boolean {
    return this.hasUnsavedEdits;
  }

  /** Call it when a save begins; the function that comes back, when it has succeeded. */
  beginSave(): () => void {
    const { edits } = this.marks;
    return () => {
      this.marks.savedEdits = Math.max(this.marks.savedEdits, edits);
    };
  }

  private schedule(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      this.timer = undefined;
      // Whoever couldn't wait has saved it meanwhile: once more, it would pass for another change.
      if (this.hasUnsavedEdits) this.signalPushModelToHX();
    }, queueDelay);
  }

  /** While frozen, nothing is queued: a workflow replaces the content. */
  freeze(): void {
    this.frozen = true;
  }

  /** What was typed while the model was frozen is queued now. */
  unfreeze(): void {
    if (!this.frozen) return;
    this.frozen = false;
    if (this.differsFromStore()) this.signalPushModelToHX();
  }

  differsFromStore(): boolean {
    const { slice } = this;
    if (!slice || !this.refKey) return false;
    const merged = this.mergeWithStore(slice) as Fields;
    return Object.keys(merged).some((name) => !isSame(merged[name], (slice as Fields)[name]));
  }

  isFrozen(): boolean {
    return this.frozen;
  }

  /** Queues the slice for saving; with `force` even while frozen, and at once. */
  signalPushModelToHX(force = false): void {
    const id = this.refKey;
    if (!id || (this.isFrozen() && !force)) return;
    this.onQueued();
    Store.instance.dispatch(redStoreChangeSave({ id }));
    if (force) Store.instance.dispatch(sagaStoreForceProcessing());
  }

  protected onQueued(): void {}

  /** Fields whose value is not the one that was pulled. */
  protected changes(): Partial<F> {
    const base = this.base as F | undefined;
    const changed = this.names.filter((name) => !isSame(this.values[name], base?.[name] ?? this.empty[name]));
    return Object.fromEntries(changed.map((name) => [name, this.values[name]])) as Partial<F>;
  }

  /** Takes the slice's values, but keeps what was typed into fields that the slice did not change. */
  protected pull(slice: S, isSameBinding: boolean): boolean {
    if (isSameBinding && slice === this.base) return false;
    const old = this.base as F | undefined;
    const next = slice as unknown as F;
    const typed = isSameBinding ? this.changes() : {};
    for (const name of this.names) {
      const isKept = name in typed && isSame(old?.[name], next[name]);
      // Another object for the same date would take away the half of one that is being typed.
      const isShown = isSameBinding && isSame(this.values[name], next[name]);
      if (!isKept && !isShown) this.values[name] = next[name] ?? this.empty[name];
    }
    if (!isSameBinding) {
      clearTimeout(this.timer);
      this.marks.savedEdits = this.marks.edits;
      this.marks.binding++;
    }
    this.base = slice;
    this.id = (slice as { id?: string }).id ?? null;
    return true;
  }

  /** The store has taken the model's content over: from now on that is what edits are compared with. */
  rebase(): void {
    const { slice } = this;
    if (slice && this.refKey) this.pull(slice, true);
  }

  /** The slice with the form's changes laid over it, as it is saved. */
  mergeWithStore(slice: S): S {
    return { ...slice, ...this.changes() };
  }

  /** The same for the slice that the store holds now; nothing when it holds none. */
  dataToState(): S | undefined {
    const { slice } = this;
    return slice && this.mergeWithStore(slice);
  }

  /** Unbinds the model and empties its fields. */
  destroy(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.base = undefined;
    this.id = null;
    this._storePatientId = null;
    this.frozen = false;
    this.marks.savedEdits = this.marks.edits;
    Object.assign(this.values, this.empty);
  }
}
