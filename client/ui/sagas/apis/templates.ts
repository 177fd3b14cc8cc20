/** Templates of visit records, kept on this workstation and in step with the data server's. */
import type { DekurzJSON } from "../../../../shared/types/record.ts";
import { Store } from "../../features/store-adaptor.ts";
import { findTexts, foldText, type TextIndex } from "../../libs/text-index.ts";
import { selCurrentUser } from "../../reducers/current-user.ts";
import {
  type SearchEngineQuery,
  type SearchItem,
  type SearchResult,
  selSearchContext,
} from "../../reducers/search.ts";
import { accessToken, endpointUrl } from "./endpoint.ts";
import { type LocalDocument, type LocalRow, LocalStore, type Stored } from "./local-store.ts";

export interface TemplateRecord extends LocalDocument {
  title: string;
  /** Typed in the editor; of one template only. */
  shortcut?: string;
  description?: string;
  /** Kind and title of the records that are made from it. */
  type?: string;
  summary?: string;
  data?: DekurzJSON;
  /** Section HTML, the older form. */
  content?: string;
  /** In which case it is offered. */
  if?: string;
  tags?: string[];
  vars?: { [name: string]: string };
  /** The shared collection that the server keeps it in step with; such a template is only read. */
  source?: string;
  hide?: boolean;
}
export type TemplateRow = LocalRow<TemplateRecord>;
type StoredTemplate = Stored<TemplateRecord>;

const loadLanguage = () => import("../../commands/template-language.ts");

async function offeredForCurrentPatient(rows: TemplateRow[]): Promise<TemplateRow[]> {
  const language = await loadLanguage();
  return language.offeredForCurrentPatient(rows);
}

/** Waits for the last of a row of changes from other workstations. */
const indexDelay = 30_000;
const retryDelay = 30_000;
/** A server that is down is asked ever more rarely, but at least once a minute. */
const nextDelay = (delay: number): number => Math.min(60_000, delay * 2 || 2000);
const byTitle = new Intl.Collator("sk");

function toItem({ id, doc }: TemplateRow): SearchItem {
  const { data, content, shortcut, summary, title, type, hide, description, source, tags, vars } = doc;
  return {
    sourceId: "vzor",
    classId: "vzor",
    itemId: `vzor/${id}`,
    displayName: title,
    displayCode1: shortcut ?? "",
    displaySubtitle: description ?? "",
    displayProps: {},
    payloadSlim: {
      ids: { id },
      // The editor inserts the template from here.
      props: { data, content, shortcut, summary, title, type, hide, description, source, tags, vars },
    },
  };
}

const hasTag = ({ tags }: TemplateRecord, wanted: readonly string[]): boolean =>
  Boolean(tags?.some((tag) => wanted.includes(foldText(tag))));

class Templates extends LocalStore<TemplateRecord> {
  onPut: ((template: StoredTemplate) => void) | undefined;
  onRemove: ((template: StoredTemplate) => void) | undefined;
  /** What the next new template on the template page begins with. */
  _createItem: Partial<TemplateRecord> | null = null;

  /** Ends when what is stored here can be found. */
  private ready: Promise<void> = Promise.resolve();

  constructor() {
    super("templates", ["title", "description", "shortcut"]);
  }

  open(name: string): Promise<void> {
    this.ready = this.openDatabase(name).then(() => this.fillIndex());
    return this.ready;
  }

  override async put(template: TemplateRecord): Promise<PouchDB.Core.Response | undefined> {
    const answer = await super.put(template);
    if (answer) this.onPut?.({ ...template, _id: answer.id, _rev: answer.rev });
    return answer;
  }

  override async remove(templateOrId: StoredTemplate | string): Promise<PouchDB.Core.Response | undefined> {
    const template =
      typeof templateOrId === "string"
        ? await this.getById(templateOrId).catch(() => undefined)
        : templateOrId;
    const removing = super.remove(template ?? templateOrId);
    if (template) this.onRemove?.(template);
    return removing;
  }

  async removeAll(): Promise<void> {
    for (const { doc } of await this.rows()) await this.remove(doc);
  }

  importVzory(templates: readonly TemplateRecord[]): Promise<(PouchDB.Core.Response | undefined)[]> {
    return Promise.all(templates.map((template) => this.put(template)));
  }

  async findAll(
    forCurrentPatient = false,
    includeHidden = false,
    tags?: string | readonly string[] | null,
  ): Promise<TemplateRow[]> {
    const all = await this.rows();
    const offered = forCurrentPatient ? await offeredForCurrentPatient(all) : all;
    const wanted = [tags ?? []].flat().map(foldText);
    return offered.filter(
      ({ doc }) => (includeHidden || !doc.hide) && (wanted.length === 0 || hasTag(doc, wanted)),
    );
  }

  async getByIds(ids: readonly string[]): Promise<{ rows: TemplateRow[] }> {
    return { rows: await this.rows(ids) };
  }

  // These answer like views of the server's, which only come with the first replication.

  async getBySource(source: string): Promise<TemplateRow[]> {
    const rows = (await this.rows()).filter(({ doc }) => doc.source === source);
    return rows.map((row) => ({ ...row, key: source, value: null }));
  }

  async getByShortcut(shortcut: string): Promise<TemplateRow[]> {
    const rows = (await this.rows()).filter(({ doc }) => doc.shortcut === shortcut);
    return rows.map((row) => ({ ...row, key: shortcut, value: null }));
  }

  /** The practice's own templates first; `source` true leaves only those, a text only those of that collection. */
  async getByTitle(title: string, source: string | boolean = false): Promise<TemplateRow[]> {
    return (await this.rows())
      .filter(({ doc }) => doc.title === title)
      .filter(({ doc }) => source === false || (source === true ? !doc.source : doc.source === source))
      .sort((a, b) => Number(Boolean(a.doc.source)) - Number(Boolean(b.doc.source)))
      .map((row) => ({ ...row, key: title, value: null }));
  }

  async search({ text, hints }: Pick<SearchEngineQuery, "text" | "hints">): Promise<SearchResult> {
    await this.ready;
    const found = text ? findTexts(this.texts, text, { title: 2, shortcut: 2 }) : undefined;
    const all = await this.rows(found);
    const isForField = selSearchContext(Store.instance.getState()) === "field-search";
    const offered = isForField ? await offeredForCurrentPatient(all) : all;
    // The search line is read without diacritics.
    const source = hints["zdroj"] && foldText(hints["zdroj"].val);
    const tags = foldText(hints["stitky"]?.val)
      .split(",")
      .flatMap((tag) => tag.trim() || []);
    const items = offered
      .filter(({ doc }) => "vsetky" in hints || !doc.hide)
      .filter(({ doc }) => source === undefined || foldText(doc.source) === source)
      .filter(({ doc }) => tags.length === 0 || hasTag(doc, tags))
      .sort((a, b) => byTitle.compare((a.doc.title ?? "").toLowerCase(), (b.doc.title ?? "").toLowerCase()))
      .map(toItem);
    return { sources: [{ all: true, src: "vzor" }], items };
  }
}

const templates = new Templates();
export default templates;

/** A rebuild makes a new index, so holders ask for it each time. */
export const getTemplateIndex = (): TextIndex => templates.texts;

export async function parseTemplateContent(
  html: string,
  template: TemplateRecord,
  opts?: unknown,
): Promise<string> {
  const { templateParser } = await loadLanguage();
  return templateParser.parse(html, template, opts);
}

/**
 * Requests with the user's token and without cookies, for which browsers have connections of their own: each window
 * keeps one waiting for news, and six windows would leave none for their other requests.
 */
async function openRemote(): Promise<PouchDB.Database<TemplateRecord>> {
  const { default: PouchDb } = await import("pouchdb-browser");
  const databases = `${endpointUrl()}db/`;
  return new PouchDb<TemplateRecord>(`${databases}amb-templates`, {
    skip_setup: true,
    fetch: (url, options = {}) => {
      // The library asks who the server is; only its templates answer.
      if (String(url) === databases) return Promise.resolve(Response.json({}));
      const headers = new Headers(options.headers as HeadersInit);
      headers.set("Authorization", accessToken() ?? "");
      return fetch(url as string, { ...(options as RequestInit), headers, credentials: "omit" });
    },
  });
}

/** Both ways until the page is closed. An error ends it, such as a token that is no longer valid. */
function followServer(remote: PouchDB.Database<TemplateRecord>, onLoad?: () => void): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  templates.db
    .sync(remote, { live: true, retry: true, back_off_function: nextDelay })
    .on("change", ({ direction }) => {
      if (direction === "push") return;
      clearTimeout(timer);
      timer = setTimeout(() => void templates.fillIndex().then(onLoad), indexDelay);
    })
    .on("error", (error) => {
      console.error("initTemplates sync", error);
      setTimeout(() => followServer(remote, onLoad), retryDelay);
    });
}

/**
 * Opens the templates and brings them in step with the server, as the user's settings want it. `onLoad` is called
 * when they can be searched, also without the server, and again when others have come from there.
 */
export async function initTemplates(
  onLoad?: () => void,
  onPut?: (template: StoredTemplate) => void,
  onRemove?: (template: StoredTemplate) => void,
): Promise<void> {
  const server = new URL(endpointUrl());
  templates.onPut = onPut;
  templates.onRemove = onRemove;
  // What is stored here can be found while the first replication runs.
  await templates.open(`templates_${server.host}`);

  const preference = selCurrentUser(Store.instance.getState())?.prefs["dataSync"] ?? "auto";
  const isManual = preference === "manual" || localStorage.getItem("skipSyncVzory");
  if (isManual) {
    onLoad?.();
    return;
  }
  if (!/^https?:$/.test(server.protocol)) return;
  const remote = await openRemote();
  try {
    const start = Date.now();
    console.warn("Start sync remote templates");
    await templates.db.sync(remote);
    console.warn(`End sync remote templates: ${Date.now() - start}ms`);
  } catch (error) {
    console.error("initTemplates replicate", error);
  }
  await templates.fillIndex();
  onLoad?.();
  if (preference === "auto") followServer(remote, onLoad);
}
