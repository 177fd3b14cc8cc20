import type { ServerApp } from "../application.ts";
import { PatientSource } from "./patient.ts";

declare module "../application.ts" {
  interface Settings {
    qzSources: Sources;
  }
}

/** One line for each source of the search. */
const definitions = {
  pacient: () => new PatientSource(),
} satisfies { [sourceId: string]: (app: ServerApp) => object };

export type SourceId = keyof typeof definitions;
type SourceOf<Id extends SourceId> = ReturnType<(typeof definitions)[Id]>;

/** Makes each source on its first request, so it may be built before any database is open. */
export class Sources {
  readonly #app: ServerApp;
  readonly #made = new Map<string, object>();

  constructor(app: ServerApp) {
    this.#app = app;
  }

  getSourceCtlBySourceId<Id extends SourceId>(sourceId: Id): SourceOf<Id>;
  getSourceCtlBySourceId(sourceId: string): object | false;
  getSourceCtlBySourceId(sourceId: string): object | false {
    if (!Object.hasOwn(definitions, sourceId)) return false;
    const source =
      this.#made.get(sourceId) ??
      (definitions[sourceId as SourceId] as (app: ServerApp) => object)(this.#app);
    this.#made.set(sourceId, source);
    return source;
  }

  /** How windows show the items of each source; false for a source without a rendering of its own. */
  loadClassOptions(): { [sourceId: string]: unknown } {
    return Object.fromEntries(Object.keys(definitions).map((id) => [id, false]));
  }
}
