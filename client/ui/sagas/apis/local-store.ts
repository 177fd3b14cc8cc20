import { uniqueId } from "../../../../lib/qzeditors/unique-id.ts";
import { newTextIndex, putText, removeText, type TextIndex } from "../../libs/text-index.ts";

export interface LocalDocument {
  _id?: string;
  _rev?: string;
}
/** A document as it came out of the database. */
export type Stored<T> = T & { _id: string; _rev: string };

export interface LocalRow<T> {
  id: string;
  key: string;
  value: unknown;
  doc: Stored<T>;
}

/** Design documents belong to the database. */
const isOwn = (id: string): boolean => !id.startsWith("_design");

/**
 * Documents of one kind in a database of this workstation, beside an index of their texts. Saving answers with nothing
 * when it failed: another window may have saved the document meanwhile.
 */
export abstract class LocalStore<T extends LocalDocument> {
  private opened: PouchDB.Database<T> | undefined;
  private setOpening: (opening: Promise<void>) => void = () => {};
  /** What is asked before the database is there waits for it: a reloaded page may begin with a document. */
  private readonly opening = new Promise<void>((resolve) => {
    this.setOpening = resolve;
  });
  private readonly fields: string[];
  private readonly name: string;
  texts: TextIndex;

  constructor(name: string, fields: string[]) {
    this.name = name;
    this.fields = fields;
    this.texts = newTextIndex(fields);
  }

  get db(): PouchDB.Database<T> {
    if (!this.opened) throw new Error(`${this.name}: the database is not open yet`);
    return this.opened;
  }

  /** The database is a download of its own. */
  protected async openDatabase(name: string): Promise<void> {
    this.setOpening(
      import("pouchdb-browser").then(({ default: PouchDb }) => {
        this.opened = new PouchDb<T>(name);
      }),
    );
    await this.opening;
  }

  /** All documents in the order of their ids, or the named ones in the order of the names. */
  protected async rows(keys?: readonly string[]): Promise<LocalRow<T>[]> {
    await this.opening;
    const { rows } = await this.db.allDocs({ include_docs: true, ...(keys ? { keys: [...keys] } : {}) });
    return (rows as unknown as Partial<LocalRow<T>>[]).filter(
      (row): row is LocalRow<T> => Boolean(row.doc) && isOwn(row.id ?? ""),
    );
  }

  /** Makes the index anew: documents also come from other workstations. */
  async fillIndex(): Promise<void> {
    try {
      const texts = newTextIndex(this.fields);
      await texts.addAllAsync((await this.rows()).map(({ doc }) => doc));
      this.texts = texts;
    } catch (error) {
      console.error(`${this.name} index`, error);
    }
  }

  async put(document: T): Promise<PouchDB.Core.Response | undefined> {
    const named = { ...document, _id: document._id || `d${uniqueId()}` };
    try {
      await this.opening;
      const answer = await this.db.put(named as unknown as PouchDB.Core.PutDocument<T>);
      putText(this.texts, named);
      return answer;
    } catch (error) {
      console.error(`${this.name} put`, error);
      return undefined;
    }
  }

  async remove(documentOrId: Stored<T> | string): Promise<PouchDB.Core.Response | undefined> {
    let document: Stored<T>;
    try {
      document = typeof documentOrId === "string" ? await this.getById(documentOrId) : documentOrId;
    } catch (error) {
      console.error(`${this.name} remove`, error);
      return undefined;
    }
    await this.opening;
    const removing = this.db.remove(document);
    removeText(this.texts, document._id);
    return removing;
  }

  async getById(id: string): Promise<Stored<T>> {
    await this.opening;
    return (await this.db.get(id)) as unknown as Stored<T>;
  }
}
