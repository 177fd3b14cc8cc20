/**
 * A template or mask in the form of its page, which saves by itself. Only what was changed in the form is written, over
 * whatever another window has saved meanwhile. One save runs at a time; one that is asked for meanwhile follows it.
 */
import { qzDispatchUiMessage } from "../../commands/ui-helpers.ts";
import { isSame } from "../../libs/merge-content.ts";
import { prompt } from "../../libs/prompt.ts";
import type { LocalDocument, LocalStore, Stored } from "../../sagas/apis/local-store.ts";

export interface TitledDocument extends LocalDocument {
  title: string;
}

/** Of a new document there is only the form. */
export interface Versions<T> {
  /** What the form was filled with. */
  stored?: Stored<T> | undefined;
  /** What the form made of it. */
  shown: T;
  /** What another window may have made of it. */
  newest?: Stored<T> | undefined;
}

export interface DocumentForm<T> {
  show(document: Partial<T>): void;
  /** All that the form holds, as it is stored. */
  read(): T;
  /** Asked before one without a title is dropped. Without it, that goes without a word. */
  untitledQuestion?: string;
  /** Before `read`, when something is stored already. */
  adapt?(versions: Versions<T>): void;
  /** The changed fields as they are laid over the newest version. */
  lay?(changes: Partial<T>, versions: Versions<T>): Partial<T>;
}

/** Closing the browser's tab takes no focus away: a change waits no longer than that. */
const longestWait = 10_000;

const changesOf = <T extends object>(shown: T, written: T): Partial<T> =>
  Object.fromEntries(
    Object.entries(written).filter(([name, value]) => !isSame(value, shown[name as keyof T])),
  ) as Partial<T>;

export class StoredDocument<T extends TitledDocument> {
  /** Whoever deletes it must not find it saved again. */
  isDeleted = false;
  private readonly store: LocalStore<T>;
  private readonly name: string;
  private readonly form: DocumentForm<T>;
  private readonly onSaved: () => void;
  private stored: Stored<T> | undefined;
  /** What the form held when it was filled or last saved. */
  private shown: T | undefined;
  /** The form does not show yet what was written elsewhere. */
  private isBehind = false;
  private hasFailed = false;
  private saving: Promise<boolean> | undefined;
  private isAskedAgain = false;
  private leaving: Promise<boolean> | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(store: LocalStore<T>, name: string, form: DocumentForm<T>, onSaved: () => void) {
    this.store = store;
    this.name = name;
    this.form = form;
    this.onSaved = onSaved;
  }

  /** The form has been filled, with a stored document or as a new one begins. */
  begin(stored?: Stored<T>): void {
    this.stored = stored;
    this.shown = this.form.read();
  }

  get id(): string | undefined {
    return this.stored?._id;
  }
  get isChanged(): boolean {
    return this.shown !== undefined && !isSame(this.shown, this.form.read());
  }
  private get isTitled(): boolean {
    return this.form.read().title !== "";
  }

  // Saving

  /** Something in the form may have changed. */
  touch(): void {
    if (this.shown) this.timer ??= setTimeout(() => void this.save(), longestWait);
  }

  /** False when something could not be saved. Without a title, nothing is. */
  save(): Promise<boolean> {
    this.isAskedAgain = true;
    this.saving ??= this.saveAll().finally(() => {
      this.saving = undefined;
    });
    return this.saving;
  }

  private async saveAll(): Promise<boolean> {
    let isSaved = true;
    while (this.isAskedAgain && this.shown && !this.isDeleted) {
      this.isAskedAgain = false;
      this.end();
      if (this.isTitled && (!this.id || this.isChanged)) isSaved = await this.write(this.shown);
    }
    return isSaved;
  }

  private async write(shown: T): Promise<boolean> {
    // Between reading and writing, another window may be faster once.
    const isWritten = (await this.tryToWrite(shown)) || (await this.tryToWrite(shown));
    if (isWritten) this.onSaved();
    else if (!this.isDeleted && !this.hasFailed) {
      qzDispatchUiMessage({ text: `${this.name} sa nepodarilo uložiť.`, severity: 10, autoremove: 10_000 });
    }
    this.hasFailed = !isWritten;
    return isWritten;
  }

  private async tryToWrite(shown: T): Promise<boolean> {
    const { form, stored, id } = this;
    const newest = id ? await this.store.getById(id).catch(() => undefined) : undefined;
    if (this.isDeleted || (id && !newest)) return false;
    const versions = { stored, shown, newest };
    if (newest) form.adapt?.(versions);
    const written = form.read();
    const changes = newest ? changesOf(shown, written) : written;
    const document = { ...newest, ...(form.lay?.(changes, versions) ?? changes) } as T;
    const answer = await this.store.put(document);
    if (!answer) return false;
    this.stored = { ...document, _id: answer.id, _rev: answer.rev };
    this.shown = written;
    if (newest?._rev !== stored?._rev) {
      const text = `${this.name} medzitým upravili aj inde. Uložené sú obe úpravy.`;
      qzDispatchUiMessage({ text, severity: 5, autoremove: 10_000 });
      this.isBehind = true;
    }
    if (this.isBehind && !this.isChanged) {
      form.show(this.stored);
      this.shown = form.read();
      this.isBehind = false;
    }
    return true;
  }

  /** Nothing that is still being saved may bring it back. */
  async remove(): Promise<boolean> {
    this.isDeleted = true;
    await this.saving;
    try {
      if (this.id) await this.store.remove(this.id);
    } catch (error) {
      console.error(error);
      this.isDeleted = false;
      qzDispatchUiMessage({ text: `${this.name} sa nepodarilo zmazať.`, severity: 10, autoremove: 10_000 });
    }
    return this.isDeleted;
  }

  // Leaving

  /** Whether its page may be left: what is not saved is saved first, and what can't be is asked about. */
  mayLeave(): Promise<boolean> {
    this.leaving ??= this.checkLeaving().finally(() => {
      this.leaving = undefined;
    });
    return this.leaving;
  }

  private async checkLeaving(): Promise<boolean> {
    if (this.isDeleted || !this.shown) return true;
    let question = this.form.untitledQuestion;
    if (this.isTitled) {
      if (await this.save()) return true;
      question = `${this.name} sa nepodarilo uložiť. Zahodiť zmeny?`;
    }
    if (!question || !this.isChanged) return true;
    const answers = { cancelText: "Ostať", okText: "Zahodiť", focusCancel: true };
    return !(await prompt({ body: question, ...answers })).wasCancelled;
  }

  /** Closing the tab now would lose what can't be saved. */
  get isAtRisk(): boolean {
    const isLost = this.hasFailed || (this.form.untitledQuestion !== undefined && !this.isTitled);
    return isLost && !this.isDeleted && this.isChanged;
  }

  end(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }
}
