import { setImmediate as nextTurn } from "node:timers/promises";
import type { ParsedSearchQuery } from "../../shared/clever-data.ts";
import { asText } from "../../shared/scalar.ts";
import type { SectionEntry, StoredField } from "../../shared/types/record.ts";
import { allDocsByChunks, openDatabase, pAllDocs } from "../db/client.ts";
import { createIfMissing } from "../db/pouch.ts";
import { statusOf } from "../db/store-error.ts";
import type { StoredDoc } from "../db/types.ts";
import { createLogger } from "../logger.ts";
import { payloadToProps } from "../qzeditors/data/index.ts";
import { RestError } from "../rest/errors.ts";
import { conditionsOf, type NumberMeaning } from "./conditions.ts";
import type { SearchOptions, SearchSource } from "./source.ts";
import { type Entry, TermIndex } from "./term-index.ts";
import { type Leaf, TermStore } from "./term-store.ts";
import { foldCode, foldHint, orderOf, wordsOf } from "./text.ts";
import type { ClassOptions, ListItem, SearchItem, SourceResult } from "./types.ts";

const ITEMS_AT_A_TIME = 200;
/** Behind all items, the bundle that the list was imported from. */
export const metaPrefix = "\uffffmeta/";
const items = { endkey: "\ufffe" };

const log = createLogger("codesystem");

/** The hints of a list, each with the values under which it finds an item. */
export type Hints = { [hint: string]: (item: ListItem) => unknown };

export const itemNotFound = (id: string): Error =>
  Object.assign(new Error("item not found"), { status: 404, id });

const versionless = (ezId: unknown): string => asText(ezId).split("@")[0] ?? "";

/**
 * A national code list: a database of finished items, and what is searched in memory. A list's own file says what is
 * special about it.
 */
export class CodeList implements SearchSource {
  readonly id: string;
  readonly database: string;
  /** Beside `kod`. */
  protected readonly hints: Hints = {};
  protected readonly options: ClassOptions | undefined;
  /** What a number typed beside the name may mean: the next one counts when nothing is found. */
  protected readonly numberMeanings: readonly NumberMeaning[] = [undefined];

  readonly #store: TermStore;
  readonly #cache = new Map<string, Promise<ListItem | undefined>>();
  #index = new TermIndex();
  #loading: Promise<void> | undefined;

  constructor(id: string) {
    this.id = id;
    this.database = `codesystem-${id}`;
    this.#store = new TermStore(id, 50);
  }

  defineRendering(): ClassOptions | undefined {
    return this.options;
  }

  // Items by their code

  /** Compares exactly, capitals included, and fails for a missing item. */
  async getItemById(id: string): Promise<ListItem> {
    const item = await this.#read(`${this.id}/${id}`);
    if (!item) throw itemNotFound(id);
    return item;
  }

  getItemByIdCached(code: string): Promise<ListItem | undefined> {
    let item = this.#cache.get(code);
    if (!item) {
      item = this.#read(`${this.id}/${code}`);
      this.#cache.set(code, item);
      // A failed read says nothing about the item.
      item.catch(() => this.#cache.delete(code));
    }
    return item;
  }

  cleanupCache(): void {
    this.#cache.clear();
  }

  /** The documents with these ids, each "<list>/<code>"; missing ones are passed over. */
  async fetchAllDocs(ids: string[]): Promise<ListItem[]> {
    if (ids.length === 0) return [];
    const { rows } = await pAllDocs(this.database, { keys: ids, include_docs: true });
    return rows.flatMap(({ doc }) => (doc ? [doc as ListItem] : []));
  }

  /** An item is also asked for by the code in its brackets and by its e-health id, with or without a version. */
  async itemsByIds(ids: string[]): Promise<{ [id: string]: SearchItem }> {
    const found = new Map<string, ListItem>();
    for (const item of await this.fetchAllDocs(ids.map((id) => `${this.id}/${id}`)))
      found.set(item._id.slice(this.id.length + 1), item);
    const others = ids.filter((id) => !found.has(id));
    if (others.length > 0) {
      await this.load();
      // A missing item counts as abolished, and no list at all would abolish everything.
      if (this.#index.size === 0) {
        throw new RestError(503, `Číselník "${this.id}" ešte nie je naimportovaný.`, "MissingCodeList");
      }
      for (const id of others) {
        const item = this.#findByOtherId(id);
        if (item) found.set(id, item as ListItem);
      }
    }
    return Object.fromEntries([...found].map(([id, item]) => [id, this.toResult(item)]));
  }

  #findByOtherId(id: string): SearchItem | undefined {
    const conditions = [
      [
        { text: `$kod=${foldCode(id)}`, exact: true },
        { text: `$ez=${foldHint("ez", versionless(id))}`, exact: true },
      ],
    ];
    const { items: texts } = this.#index.find([{ conditions, lifts: [] }], 20);
    return texts
      .map((text): SearchItem => JSON.parse(text))
      .find(({ displayCode1, payloadSlim: { ids } }) =>
        [displayCode1, asText(ids["id"]), asText(ids["ezId"]), versionless(ids["ezId"])].includes(id),
      );
  }

  async #read(docId: string): Promise<ListItem | undefined> {
    try {
      return (await openDatabase(this.database).get(docId)) as ListItem;
    } catch (error) {
      if (statusOf(error) === 404) return undefined;
      throw error;
    }
  }

  // Fields of records that hold an item

  /** The code at the beginning of a section's value: "[I10] Hypertenzia" gives "I10". */
  getCodeFromSectionIdValue(_sectionType: string, section: SectionEntry): string | undefined {
    return /^\s*\[([^\]]+)\]/.exec(asText(section.value?.["id"]?.value))?.[1]?.trim();
  }

  /** The field's value as if the item had just been chosen. */
  overrideFieldSearchProps(field: StoredField, item: ListItem, sourceId = this.id): StoredField {
    const code = item.displayCode1 ? `[${item.displayCode1}] ` : "";
    return {
      ...field,
      value: code + item.displayName,
      props: {
        ...payloadToProps(item.payloadSlim as Parameters<typeof payloadToProps>[0]),
        idClassid: sourceId,
      },
    };
  }

  // Search

  async search(queries: ParsedSearchQuery[], { limit }: SearchOptions): Promise<SourceResult> {
    await this.load();
    const known = new Set(["kod", ...Object.keys(this.hints)]);
    let found: ReturnType<TermIndex["find"]> = { items: [], all: true };
    for (const meaning of this.numberMeanings) {
      const conditions = queries.flatMap((query) => conditionsOf(query, known, meaning) ?? []);
      found = this.#index.find(conditions, limit);
      if (found.items.length > 0) break;
    }
    return { items: found.items.map((text) => JSON.parse(text)), all: found.all };
  }

  load(): Promise<void> {
    this.#loading ??= this.#load(false).catch((error) => {
      this.#loading = undefined;
      throw error;
    });
    return this.#loading;
  }

  async isEmpty(): Promise<boolean> {
    await this.load();
    return this.#index.size === 0;
  }

  /** Searches find the items of before until the new index stands. */
  async rebuild(): Promise<void> {
    await this.#loading?.catch(() => {});
    this.cleanupCache();
    await this.#load(true);
    this.#loading = Promise.resolve();
  }

  /** After an import: what is in memory becomes the new list. */
  async follow(): Promise<void> {
    this.cleanupCache();
    if (this.#loading) await this.rebuild();
  }

  async #load(anew: boolean): Promise<void> {
    await createIfMissing(openDatabase(this.database));
    const version = await this.#version();
    const index = new TermIndex();
    if (!anew && (await this.#store.isWhole(version))) {
      await this.#store.read((entry) => index.put(entry));
      this.#index = index;
      return;
    }
    const leaves: Leaf[] = [];
    await allDocsByChunks(this.database, items, ITEMS_AT_A_TIME, async (_error, { rows }) => {
      const entries = rows.flatMap(({ doc }) =>
        doc && !doc._id.startsWith("_") ? [this.#entryOf(doc as ListItem)] : [],
      );
      for (const entry of entries) index.put(entry);
      const [first] = entries;
      if (first) {
        const _id = `$kod=${first.id.slice(this.id.length + 1)}`;
        leaves.push({ _id, docIds: entries.map(({ id }) => id), entries });
      }
      await nextTurn();
    });
    this.#index = index;
    // Memory answers already; a store that fails only costs the next start its time.
    this.#storing = this.#storing
      .then(() => this.#save(leaves, version))
      .catch((error) => log.error({ err: error }, "the term index of %s is not stored", this.id));
  }

  #storing: Promise<void> = Promise.resolve();

  /** Ends when the index would survive the end of the server. */
  stored(): Promise<void> {
    return this.#storing;
  }

  async #save(leaves: Leaf[], version: string): Promise<void> {
    await this.#store.markWhole("");
    for (const leaf of leaves) await this.#store.write([leaf]);
    const ids = new Set(leaves.map(({ _id }) => _id));
    await this.#store.keepOnly((id) => ids.has(id));
    await this.#store.markWhole(version);
  }

  /** Changes with every import. */
  async #version(): Promise<string> {
    const { rows } = await pAllDocs(this.database, {
      startkey: metaPrefix,
      endkey: `${metaPrefix}\uffff`,
    });
    return rows.map(({ id, value }) => `${id} ${value.rev}`).join("\n") || "not imported";
  }

  #entryOf(doc: ListItem): Entry {
    const item = this.toResult(doc);
    const { displayName, displaySubtitle, displayDesc1, displayDesc2, payloadSlim } = item;
    const words = [displayName, displaySubtitle, displayDesc1, displayDesc2].flatMap((text) =>
      wordsOf(asText(text)),
    );
    const { id, ezId } = payloadSlim?.ids ?? {};
    const hints: [hint: string, value: unknown][] = [
      ...[doc._id.slice(this.id.length + 1), id, item.displayCode1, item.displayCode2].map(
        (code): [string, unknown] => ["kod", code],
      ),
      ["ez", versionless(ezId)],
      ...Object.entries(this.hints).map(([hint, read]): [string, unknown] => [hint, read(doc)]),
    ];
    const terms = hints.flatMap(([hint, values]) =>
      [values].flat().flatMap((value) => {
        const text = foldHint(hint, asText(value));
        return text ? `$${hint}=${text}` : [];
      }),
    );
    return {
      id: doc._id,
      order: orderOf(displayName),
      terms: [...new Set([...words, ...terms])].join("\n"),
      item: JSON.stringify(item),
    };
  }

  /** The item as windows get it. */
  protected toResult({ _id, _rev, ...item }: StoredDoc & SearchItem): SearchItem {
    return {
      ...(item as unknown as SearchItem),
      sourceId: this.id,
      classId: this.id,
      itemId: _id ?? item.itemId,
      // Windows write into it.
      ...(this.options?.props && { displayProps: item.displayProps ?? {} }),
    };
  }
}
