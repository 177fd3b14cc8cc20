import { Map as ImmutableMap, type MapOf } from "immutable";
import type { SearchHint } from "../../../shared/clever-data.ts";
import type {
  PayloadSlim,
  SearchItem as SharedItem,
  SearchResult as SharedResult,
} from "../../../shared/types/search.ts";
import { environment } from "../libs/environment.ts";
import type { SpeedDialItem } from "./app.ts";
import { createAction } from "./create-action.ts";
import { createReducer, pick } from "./create-reducer.ts";
import type { RootState } from "./index.ts";
import { redSwitchCurrentPatient, sagaSwitchCurrentPatient } from "./patient-actions.ts";

export const STATUS_PROCESSED = "processed";
export const STATUS_EMITTED = "emitted";
export const STATUS_RESPONDED = "responded";
export const FOCUS_SELECT = "sel";

/** Closes a word in the search line: the search need not wait for more letters. */
export const endCharacter = "\u00A0";

/** A result of a server, or of a source in this window: those have less, and functions of their own. */
export interface SearchItem extends Partial<Omit<SharedItem, "payloadSlim">> {
  payloadSlim?: Partial<PayloadSlim>;
  /** A patient result's summary for the current identity. */
  info?: unknown;
  [key: string]: unknown;
}

export type SearchSource = SharedResult["sources"][number];

export interface SearchResult extends Omit<SharedResult, "items" | "queryInfo"> {
  items: SearchItem[];
  queryInfo?: string | string[];
  errorDetail?: string;
}

export type SearchHints = { readonly [name: string]: SearchHint };

/** What one scope of the search line asks for. */
export interface SearchEngineQuery {
  /** The one scope that is searched; none for the knowledge base. */
  tags: readonly string[];
  text: string;
  words: readonly string[];
  hints: SearchHints;
  special: SearchHints;
  /** A text goes to a server; anything else is the answer of a source in this window. */
  fn: (query: SearchEngineQuery) => string | SearchResult | Promise<SearchResult>;
  /** What the data server has to know of this moment. */
  getContext?: () => object;
  getFetchMethod?: () => "default" | "special";
}

type SearchShape = {
  query: string;
  isOpen: boolean;
  focusEditor: boolean | typeof FOCUS_SELECT;
  results: readonly SearchItem[];
  sources: readonly SearchSource[];
  focusedIndex: number;
  error: string | null;
  /** A server could not be asked. */
  hasFailed: boolean;
  /** Id of the action to run on a single result, or that action. */
  follow: string | false | null;
  followParams: { [key: string]: unknown };
  context: string | null;
  contextParams: unknown;
  /** What is typed may be meant for the record, and not only for the search. */
  takesWords: boolean;
  /** Names the field or part that opened the bar and waits for the answer. */
  token: unknown;
  status: string;
  queryInfo: readonly string[];
  selectedIds: readonly string[];
  resultsAll: boolean;
  speedDial: { items: readonly SpeedDialItem[] };
};
export type SearchState = MapOf<SearchShape>;

export type SearchEmit = Partial<
  Pick<
    SearchShape,
    | "isOpen"
    | "focusEditor"
    | "results"
    | "focusedIndex"
    | "follow"
    | "followParams"
    | "context"
    | "contextParams"
    | "takesWords"
    | "token"
  >
> & {
  /** A line, or several that are searched together. */
  query?: string | readonly string[];
  /** Searches without waiting for more letters. */
  rerun?: boolean;
};

/** While developing, the search line begins with what was saved last. */
export const initialSearchQuery = (): string | false =>
  (environment.debug && globalThis.localStorage?.getItem("lastSearch")) || false;

export const redSearchEmit = createAction<SearchEmit>("RED_SEARCH_EMIT");
export const redSearchProcessed = createAction("RED_SEARCH_PROCESSED");
export const redSearchResponse = createAction<{
  error?: { message?: string } | null;
  items?: readonly SearchItem[];
  sources?: readonly SearchSource[];
  queryInfo?: string | readonly string[];
  hasFailed?: boolean;
}>("RED_SEARCH_RESPONSE");
export const redSearchSaveUi = createAction<
  Partial<
    Pick<
      SearchShape,
      | "status"
      | "selectedIds"
      | "context"
      | "contextParams"
      | "token"
      | "isOpen"
      | "focusedIndex"
      | "query"
      | "focusEditor"
    >
  > & { clear?: boolean; follow?: false }
>("RED_SEARCH_SAVE_UI");
export const redSearchEnrichResults = createAction<{ data: { [code: string]: unknown }; classId: string }>(
  "RED_SEARCH_ENRICH_RESULTS",
);
export const redSearchSetSpeedDial = createAction<{ items?: readonly SpeedDialItem[] }>(
  "RED_SEARCH_SET_SPEED_DIAL",
);

export const sagaSearchEmit = createAction<SearchEmit>("SAGA_SEARCH_EMIT");
/** Tells whose results are looked for, so that the calendar can follow. */
export const sagaAfterSearchDispatch = createAction<{
  rawQueries?: readonly object[];
  sourceIds: readonly string[];
}>("SAGA_AFTER_SEARCH_DISPATCH");
export const sagaEnrichSearchResults = createAction("SAGA_ENRICH_SEARCH_RESULTS");
export const sagaSearchPopupDetail = createAction<{ focusedIndex?: number; item: SearchItem }>(
  "SAGA_SEARCH_POPUP_DETAIL",
);

const initial: SearchState = ImmutableMap<SearchShape>({
  query: endCharacter,
  isOpen: false,
  focusEditor: false,
  results: [],
  sources: [],
  focusedIndex: 0,
  error: null,
  hasFailed: false,
  follow: false,
  followParams: {},
  context: null,
  contextParams: null,
  takesWords: false,
  token: null,
  status: STATUS_PROCESSED,
  queryInfo: [],
  selectedIds: [],
  resultsAll: true,
  speedDial: { items: [] },
});

type Patch = Partial<SearchShape>;
const put = (state: SearchState, patch: Patch): SearchState => state.merge(patch as never) as SearchState;

/** A line that stays as it was is selected, so that typing replaces it. */
const focusOf = ({ focusEditor = false, query }: Pick<SearchEmit, "focusEditor" | "query">) =>
  focusEditor === true && query === undefined ? FOCUS_SELECT : focusEditor;

const plain = (text: string): string => text.replaceAll(endCharacter, " ").trim();
export const isSameLine = (a: string, b: string): boolean => plain(a) === plain(b);

const codeOf = (item: SearchItem): string | undefined => {
  const code = item.payloadSlim?.ids?.["code"];
  return code === undefined || code === null ? undefined : String(code);
};

/** One who is still being looked for must not open over the one who was opened meanwhile. */
const opensPatient = (follow: SearchShape["follow"]): boolean =>
  typeof follow === "string" && /^(initCurrentPatient|open-)/.test(follow);

/** Found in the records of the open patient: added to the next one's, it would be his. */
const isOfRecords = ({ classId }: SearchItem): boolean => classId?.startsWith("zz_") ?? false;

export const search = createReducer<SearchState>(initial, (on) => {
  on(redSearchEmit, (state, payload) => {
    const patch: Patch = {
      ...pick(payload, ["isOpen", "context", "contextParams", "token", "focusedIndex", "results"]),
      status: STATUS_EMITTED,
    };
    if (payload.query !== undefined) patch.query = [payload.query].flat().join(" ");
    if ("context" in payload) patch.takesWords = payload.takesWords ?? false;
    const asksAnew = "context" in payload || "token" in payload || "follow" in payload;
    if (asksAnew && !("results" in payload)) patch.results = [];
    if ("focusEditor" in payload) patch.focusEditor = focusOf(payload);
    if ("follow" in payload) {
      patch.follow = payload.follow ?? null;
      if (!payload.follow) patch.followParams = {};
    } else if (patch.query !== undefined && patch.query !== state.get("query")) {
      // Another line, or one that is being typed, only shows what it finds.
      Object.assign(patch, { follow: null, followParams: {} });
    }
    // What came along with a line is meant for whom that line finds, not for the next one.
    const isOwnLine = patch.query !== undefined && isSameLine(patch.query, state.get("query"));
    if (!isOwnLine && !("context" in payload) && state.get("contextParams"))
      Object.assign(patch, { context: null, contextParams: null });
    if (payload.follow !== false && payload.followParams) patch.followParams = payload.followParams;
    return put(state, patch);
  });
  on(sagaSwitchCurrentPatient, (state, { patientId }) =>
    patientId && opensPatient(state.get("follow")) ? put(state, { follow: false, followParams: {} }) : state,
  );
  on(redSwitchCurrentPatient, (state, { patientId }, root) => {
    const isSame = (patientId || null) === root.get("patient").get("currentPatient");
    const results = state.get("results");
    return isSame || !results.some(isOfRecords) ? state : put(state, { results: [], selectedIds: [] });
  });
  on(redSearchProcessed, (state) =>
    put(state, {
      status: STATUS_PROCESSED,
      follow: null,
      resultsAll:
        Boolean(state.get("error")) ||
        (state.get("sources").length > 0 && state.get("sources").every(({ all }) => all === true)),
    }),
  );
  on(redSearchResponse, (state, { error, items, sources, queryInfo, hasFailed = false }) => {
    const patch: Patch = { status: STATUS_RESPONDED, hasFailed };
    if (error) Object.assign(patch, { error: error.message ?? "", results: [], resultsAll: true });
    else if (items) Object.assign(patch, { error: null, results: items, focusedIndex: 0 });
    if (sources) patch.sources = sources;
    if (queryInfo !== undefined) patch.queryInfo = typeof queryInfo === "string" ? [queryInfo] : queryInfo;
    return put(state, patch);
  });
  on(redSearchSaveUi, (state, payload) => {
    const patch: Patch = pick(payload, [
      "status",
      "selectedIds",
      "context",
      "contextParams",
      "token",
      "isOpen",
      "focusedIndex",
    ]);
    if (payload.clear) patch.results = [];
    if (payload.query !== undefined) Object.assign(patch, { query: payload.query, results: [] });
    if (payload.focusEditor !== undefined) patch.focusEditor = focusOf(payload);
    if (payload.follow === false) Object.assign(patch, { follow: false, followParams: {} });
    return put(state, patch);
  });
  on(redSearchEnrichResults, (state, { data, classId }) => {
    const results = state.get("results").map((item) => {
      const code = item.classId === classId ? codeOf(item) : undefined;
      return code !== undefined && code in data ? { ...item, info: data[code] } : item;
    });
    return state.set("results", results);
  });
  on(redSearchSetSpeedDial, (state, { items }) => state.set("speedDial", { items: items ?? [] }));
});

export const selSearchState = (state: RootState): SearchState => state.get("search");
export const selSearchResults = (state: RootState) => selSearchState(state).get("results");
export const selSearchIsOpen = (state: RootState) => selSearchState(state).get("isOpen");
export const selSearchContext = (state: RootState) => selSearchState(state).get("context");
export const selSearchContextParams = (state: RootState) => selSearchState(state).get("contextParams");

/** Codes of the results of that class whose information was not fetched yet, or of all of them. */
export const getEnrichableItemIds = (
  results: readonly SearchItem[],
  classId: string,
  all = false,
): string[] =>
  results
    .filter((item) => item.classId === classId && (all || !item.info))
    .flatMap((item) => codeOf(item) ?? []);
