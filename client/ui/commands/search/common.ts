import { parseSearchQuery } from "../../../../shared/clever-data.ts";
import { EVENT_SEARCH_RESULT_ACTION, publish } from "../../libs/events.ts";
import type { SearchItem } from "../../reducers/search.ts";
import type { ResultAction } from "./kind.ts";

/** The document's own id; `itemId` also names the list that it is from. */
export const idOf = ({ itemId, payloadSlim }: SearchItem): string =>
  String(payloadSlim?.ids?.["id"] ?? itemId ?? "");

/** The typed words without scopes and parameters. */
export const textOf = (query: string): string => {
  const parsed = parseSearchQuery(query, [], null, false);
  return parsed ? parsed.text : "";
};

/** Whoever opened the search bar does the work. */
export const fromResult =
  (action: string): ResultAction["callback"] =>
  (_store, _index, item, _follow, token) =>
    publish(EVENT_SEARCH_RESULT_ACTION, { token, action, item });
