import type { SearchItem } from "../../shared/types/search.ts";
import type { StoredDoc } from "../db/types.ts";

export type {
  ClassOptions,
  ClassOptionsById,
  Field,
  PayloadSlim,
  Rendering,
  SearchItem,
  SearchResult,
} from "../../shared/types/search.ts";

export type ListItem = StoredDoc & SearchItem;

export interface SourceResult {
  items: SearchItem[];
  /** False when the limit cut the list. */
  all: boolean;
}

/** What a window tells of the moment in which it searches. */
export interface SearchContext {
  currentPatient?: { id?: unknown };
}
