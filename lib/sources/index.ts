import { type ParsedSearchQuery, parseSearchQuery } from "../../shared/clever-data.ts";
import type { ServerApp } from "../application.ts";
import { createLogger } from "../logger.ts";
import { KalendarSource } from "./calendar.ts";
import { CodeList } from "./code-list.ts";
import * as lists from "./lists/index.ts";
import { PatientSource } from "./patient.ts";
import type { SearchSource } from "./source.ts";
import type { ClassOptionsById, SearchContext, SearchResult } from "./types.ts";

declare module "../application.ts" {
  interface Settings {
    qzSources: Sources;
  }
}

/** One line for each source of the search. */
const definitions = {
  pacient: (app) => new PatientSource(app),
  kalendar: (app, patients) => new KalendarSource(app, patients),
  liek: () => new lists.Liek("liek"),
  atc: () => new lists.Atc("atc"),
  potravina: () => new lists.Potravina("potravina"),
  pomocka: () => new lists.Pomocka("pomocka"),
  diagnoza: () => new lists.Diagnoza("diagnoza"),
  vykon: () => new lists.Vykon("vykon"),
  lekar: () => new lists.Lekar("lekar"),
  pzs: () => new lists.Pzs("pzs"),
  odbornost: () => new lists.Odbornost("odbornost"),
  zameranie: () => new lists.Zameranie("zameranie"),
  cinnost: () => new lists.Cinnost("cinnost"),
  ockovanie: () => new lists.Ockovanie("ockovanie"),
  labvys: () => new lists.Labvys("labvys"),
  psc: () => new lists.Psc("psc"),
  stat: () => new lists.Stat("stat"),
} satisfies { [sourceId: string]: (app: ServerApp, patients: () => PatientSource) => SearchSource };

/** Tags by which two sources are also asked for. */
const tagAliases: { [tag: string]: string } = { lab: "labvys", mesto: "psc" };

export type SourceId = keyof typeof definitions;
type SourceOf<Id extends SourceId> = ReturnType<(typeof definitions)[Id]>;

export const searchLimitDefault = 60;

const log = createLogger("codesystem");

/** Makes each source on its first request, so it may be built before any database is open. */
export class Sources {
  readonly #app: ServerApp;
  readonly #made = new Map<string, SearchSource>();

  constructor(app: ServerApp) {
    this.#app = app;
  }

  getSourceCtlBySourceId<Id extends SourceId>(sourceId: Id): SourceOf<Id>;
  getSourceCtlBySourceId(sourceId: string): SearchSource | false;
  getSourceCtlBySourceId(sourceId: string): SearchSource | false {
    if (!Object.hasOwn(definitions, sourceId)) return false;
    const known = this.#made.get(sourceId);
    if (known) return known;
    const patients = () => this.getSourceCtlBySourceId("pacient");
    const made: SearchSource = definitions[sourceId as SourceId](this.#app, patients);
    this.#made.set(sourceId, made);
    return made;
  }

  /** The national code lists among the sources. */
  codeLists(): CodeList[] {
    const all = Object.keys(definitions).map((id) => this.getSourceCtlBySourceId(id));
    return all.filter((source) => source instanceof CodeList);
  }

  /** How windows show the items of each source; false for a source without a rendering of its own. */
  loadClassOptions(): ClassOptionsById {
    const options: ClassOptionsById = {};
    for (const id of Object.keys(definitions)) {
      const source = this.getSourceCtlBySourceId(id) as SearchSource;
      options[id] = source.defineRendering() ?? false;
      Object.assign(options, source.supportAdditionalClassIds?.());
    }
    return options;
  }

  /**
   * Brings what is searched into memory, one source after another: the first query of the day then doesn't wait.
   * What fails is tried again by the query that needs it.
   */
  async loadAll(): Promise<void> {
    for (const id of Object.keys(definitions)) {
      try {
        await (this.getSourceCtlBySourceId(id) as SearchSource).load();
      } catch (error) {
        log.error({ err: error }, "%s can't be searched yet", id);
      }
    }
  }

  /**
   * Answers lines of the search bar together. The limit holds for each source, and an item that two lines find comes
   * once. A source that fails leaves the others' items.
   */
  async search(
    lines: string[],
    { limit = searchLimitDefault, context = {} }: { limit?: number; context?: SearchContext } = {},
  ): Promise<SearchResult> {
    const found = await Promise.all(
      [...this.#queriesBySource(lines)].map(async ([id, queries]) => {
        try {
          const source = this.getSourceCtlBySourceId(id) as SearchSource;
          return { id, ...(await source.search(queries, { limit, context })) };
        } catch (error) {
          log.error({ err: error }, "the search in %s failed", id);
          return { id, items: [], all: true, error: `${id}: ${(error as Error).message}` };
        }
      }),
    );
    const errors = found.flatMap((result) => ("error" in result ? [result.error] : []));
    return {
      items: found.flatMap(({ items }) => items),
      sources: found.map(({ id, all }) => ({ src: id, all })),
      queryInfo: [],
      ...(errors.length > 0 && { error: errors.join("\n") }),
    };
  }

  #queriesBySource(lines: string[]): Map<string, ParsedSearchQuery[]> {
    const bySource = new Map<string, ParsedSearchQuery[]>();
    for (const query of lines.flatMap((line) => parseSearchQuery(line, ["pacient"]) || [])) {
      for (const tag of new Set(query.tags.map((typed) => typed.toLowerCase()))) {
        const id = tagAliases[tag] ?? tag;
        if (!Object.hasOwn(definitions, id)) continue;
        bySource.set(id, [...(bySource.get(id) ?? []), query]);
      }
    }
    return bySource;
  }
}
