/** History masks: how the history shows each kind of section. They stay on this workstation. */
import { findTexts } from "../../libs/text-index.ts";
import type { SearchEngineQuery, SearchResult } from "../../reducers/search.ts";
import { type LocalDocument, type LocalRow, LocalStore } from "./local-store.ts";

export interface MaskRecord extends LocalDocument {
  title: string;
  description?: string;
  /** Section HTML of the mask editor. */
  content?: string;
}

/**
 * Opening starts in the constructor, and `ready` ends after the index is filled. Searching needs
 * the index and waits for `ready`; listing waits only for the database.
 */
class MaskStore extends LocalStore<MaskRecord> {
  private readonly ready: Promise<void>;

  constructor() {
    super("masks", ["title", "description"]);
    this.ready = this.openDatabase("masks").then(() => this.fillIndex());
  }

  async findAll(): Promise<{ rows: LocalRow<MaskRecord>[] }> {
    return { rows: await this.rows() };
  }

  async search({ text }: Pick<SearchEngineQuery, "text">): Promise<SearchResult> {
    await this.ready;
    // Matches in the title weigh double. Without a text `found` stays undefined, which makes
    // `rows` give all masks; an empty list of matches would give none.
    const found = text ? findTexts(this.texts, text, { title: 2 }) : undefined;
    const items = (await this.rows(found)).map(({ id, doc: { title, description = "", content } }) => ({
      sourceId: "maska",
      classId: "maska",
      itemId: `maska/${id}`,
      displayName: title,
      displaySubtitle: description,
      payloadSlim: { ids: { id }, props: { content, title } },
    }));
    return { sources: [{ all: true, src: "maska" }], items };
  }
}

/**
 * One instance for all importers, so they share one index; the first import already opens the
 * database.
 */
export default new MaskStore();
