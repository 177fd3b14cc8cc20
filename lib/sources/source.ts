import type { ParsedSearchQuery } from "../../shared/clever-data.ts";
import type { ClassOptions, SearchContext, SourceResult } from "./types.ts";

export interface SearchOptions {
  limit: number;
  context: SearchContext;
}

/** What the search asks of every source. */
export interface SearchSource {
  readonly id: string;
  /** What one of the queries finds. */
  search(queries: ParsedSearchQuery[], options: SearchOptions): Promise<SourceResult>;
  /** Items by the ids under which they were asked for; unknown ones are left out. */
  itemsByIds(ids: string[]): Promise<{ [id: string]: object }>;
  /** Brings what is searched into memory; at once when it is there. */
  load(): Promise<void>;
  /** Makes what is searched anew. */
  rebuild(): Promise<void>;
  defineRendering(): ClassOptions | undefined;
  /** Renderings of classes that windows make themselves. */
  supportAdditionalClassIds?(): { [classId: string]: ClassOptions };
}
