/** What one kind of search result is made of. */
import type { Hr } from "../../../../shared/types/record.ts";
import type { Store } from "../../features/store-adaptor.ts";
import type { SpeedDialItem } from "../../reducers/app.ts";
import type { SearchItem } from "../../reducers/search.ts";

export interface SortingOption {
  /** Where the value stands in a result. */
  path: string;
  convert: (value: unknown) => number;
}

/** A scope of the search line. */
export interface SearchTag {
  engine: string;
  sourceId?: string;
  label: string;
  /** False for what this practice has no service for. */
  isOffered?(): boolean;
  /** Parameters that can be typed, with what they mean. */
  hintsHelp: { readonly [snippet: string]: string };
  sortingOptions?: { readonly [name: string]: SortingOption };
}

export interface ClassStyle {
  icon: string | ((item: SearchItem) => string);
  iconWarningColor?: (item: SearchItem) => string | undefined;
  secIconCallback?: (item: SearchItem) => string | undefined;
}

export interface ResultAction {
  id: string;
  label: string;
  icon?: string;
  iconClass?: string;
  keyShortcut?: string;
  invisible?: boolean;
  /** For several selected results, `item` is their list. */
  callback: (
    store: Store,
    focusedIndex: number,
    item: SearchItem & readonly SearchItem[],
    followParams: { [key: string]: unknown } | null,
    token: unknown,
  ) => void;
  available?: (store: Store, item: SearchItem, token: unknown) => boolean;
}

export interface AddableAction {
  label: string;
  icon?: string;
  keyShortcut?: string;
  fnCreate: (query: string) => void;
  isAvailable?: (store: Store) => boolean;
}

export type MapResult = (
  item: SearchItem,
  patient: unknown,
  records: { [key: string]: Hr },
  summary: unknown,
  balance: { readonly [item: string]: unknown },
) => SearchItem;

/** Results of one class: how they look and what can be done with them. */
export interface ResultClass extends ClassStyle {
  actions: readonly ResultAction[];
  /** The id of the action that Enter runs. */
  defaultAction?: (store: Store) => string | undefined;
  /** What can be done with several selected ones; `run` runs an action for each. */
  bulkActions?: (
    store: Store,
    items: readonly SearchItem[],
    run: (actionId: string) => void,
  ) => SpeedDialItem[];
  /** Adds what the open patient's data say of the result. */
  mapResult?: MapResult;
}

export interface SearchKind {
  /** Typed behind "@". */
  tag: string;
  scope: SearchTag;
  results: { readonly [classId: string]: ResultClass };
  /** What can be made of the typed text. */
  create?: readonly AddableAction[];
}
