/** Everything that the search line finds: one search at a time, in this window's own sources and on the servers. */
import { call, fork, put, select } from "typed-redux-saga";
import type { SearchHint } from "../../../shared/clever-data.ts";
import { getResultMappingFn, getSortingOptionsForSource } from "../commands/search/index.ts";
import { handleErrorFromApi } from "../features/errors.ts";
import { redSetAppointmentPatientSearch } from "../reducers/appointments.ts";
import { selCurrentIdentity, selCurrentUser } from "../reducers/current-user.ts";
import type { RootState } from "../reducers/index.ts";
import {
  selCurrentPatient,
  selCurrentPatientBilance,
  selCurrentPatientSummary,
  selCurrentPatientValidSessions,
} from "../reducers/patient.ts";
import {
  endCharacter,
  getEnrichableItemIds,
  initialSearchQuery,
  redSearchEmit,
  redSearchEnrichResults,
  redSearchResponse,
  redSearchSaveUi,
  type SearchEmit,
  type SearchEngineQuery,
  type SearchItem,
  type SearchResult,
  sagaAfterSearchDispatch,
  sagaEnrichSearchResults,
  sagaSearchEmit,
  selSearchResults,
  selSearchState,
} from "../reducers/search.ts";
import hrs from "./apis/hrs.ts";
import { inspectPatients } from "./apis/hx-patient.ts";
import { searchOnHxMulti, searchOnSpecial } from "./apis/hx-search.ts";
import templates from "./apis/templates.ts";
import { debounceWorkerLeading, logSaga, takeEvery, type UiAction } from "./saga-helpers.ts";
import { buildEngineQueries, type LocalSources } from "./search-engines.ts";

/** Loaded when they are first searched. */
const localSources: LocalSources = {
  // Being `async`, a source that throws at once gives a rejected promise instead of breaking the
  // loop in `search` that starts the sources.
  zz: async (query) => hrs.search(query),
  vzor: async (query) => templates.search(query),
  maska: async (query) => (await import("./apis/masks.ts")).default.search(query),
  tlac: async (query) => (await import("../prints/index.ts")).default.search(query),
};

const afterLetter = 750;
const afterBlank = 200;

/** Letters wait for the next one; a closed word doesn't. */
export function searchDelay({ payload = {} }: { payload?: SearchEmit }): number {
  const { query, rerun } = payload;
  // An emptied line does not wait, so old results are cleared at once.
  if (rerun || typeof query !== "string" || !query.trim() || query.endsWith(endCharacter)) return 0;
  return /\s$/.test(query) ? afterBlank : afterLetter;
}

type Answer = { items: SearchItem[]; sources: SearchResult["sources"]; queryInfo: string[] };

/**
 * Both parts may be one value or a list, or be missing. Error texts land among the messages, which
 * is why `search` does not say "nothing found" after a failure.
 */
const infoOf = ({ queryInfo, error }: SearchResult): string[] => [queryInfo ?? [], error ?? []].flat();

/** One after another; what two sources found stands there once. */
function merge(answers: readonly SearchResult[]): Answer {
  const all = answers.flatMap((answer) => answer.items);
  // An item without an id is its own key and is never joined with another. Of two items with the
  // same key the later one wins, but it stands in the place of the earlier.
  const items = new Map(all.map((item) => [item.itemId ? `${item.classId} ${item.itemId}` : item, item]));
  return {
    items: [...items.values()],
    sources: answers.flatMap((answer) => answer.sources),
    queryInfo: answers.flatMap(infoOf),
  };
}

/**
 * A missing step on the path gives undefined instead of throwing.
 */
const valueAt = (item: object, path: string): unknown =>
  path
    .split(".")
    .reduce<unknown>((value, name) => (value as { [name: string]: unknown } | null)?.[name], item);

/** By what "hore" or "dole" names, when the scope can be sorted by it. */
function sorted(items: SearchItem[], tag: string, special: SearchEngineQuery["special"]): SearchItem[] {
  // If both are named, `hore` wins.
  const { hore, dole }: { hore?: SearchHint; dole?: SearchHint } = special;
  const options = getSortingOptionsForSource(tag);
  const option = options ? options[(hore ?? dole)?.val ?? ""] : undefined;
  if (!option) return items;
  // Each item is converted once beforehand, not at every comparison.
  const values = new Map(items.map((item) => [item, option.convert(valueAt(item, option.path))]));
  // A value that is null or undefined after the conversion counts as 0. The sort works on a copy
  // and leaves equal items in their order.
  const ascending = [...items].sort((a, b) => (values.get(a) ?? 0) - (values.get(b) ?? 0));
  return hore ? ascending : ascending.reverse();
}

function* workAfterSearchDispatch({ payload: { sourceIds } }: { payload: { sourceIds: readonly string[] } }) {
  const query = selSearchState((yield* select()) as RootState).get("query");
  yield* put(redSetAppointmentPatientSearch(sourceIds[0] === "pacient" && query));
}

function* askServers(queries: readonly string[], special: readonly string[], context: object) {
  const user = selCurrentUser((yield* select()) as RootState);
  const searchGlobalLimit = user?.prefs["searchGlobalLimit"] ?? null;
  const answers: SearchResult[] = [];
  // All ordinary queries share one request, and without any no request is made.
  if (queries.length) answers.push(yield* call(searchOnHxMulti, queries, { searchGlobalLimit, context }));
  // These go out one by one, and only when a user is known; otherwise they are left out silently.
  for (const query of special) if (user) answers.push(yield* call(searchOnSpecial, query, user));
  return answers;
}

/**
 * Needs at least one query, as the first decides the order of the whole result. The window's own
 * sources are started first and run while the servers are asked; then the answers are merged,
 * sorted, completed from the state and put as one response. Failures are not caught here but in
 * `workSagaSearchEmit`.
 */
function* search(queries: readonly SearchEngineQuery[]) {
  const first = queries[0] as SearchEngineQuery;
  const sourceIds = [...new Set(queries.flatMap(({ tags }) => tags))];
  yield* put(redSearchSaveUi({ clear: true }));
  // Called directly, so the calendar has its line before any server is asked. The same worker also
  // listens for this action when it is dispatched.
  yield* call(workAfterSearchDispatch, sagaAfterSearchDispatch({ rawQueries: queries, sourceIds }));

  const onServer: { [method: string]: string[] } = { default: [], special: [] };
  const inWindow: (SearchResult | Promise<SearchResult>)[] = [];
  const context = {};
  for (const query of queries) {
    // For the window's own sources this call already starts the search; for the others it only
    // builds the text.
    const answer = query.fn(query);
    if (!answer) continue;
    // All queries share one context, so a later one overwrites an equal name.
    Object.assign(context, query.getContext?.());
    if (typeof answer === "string") onServer[query.getFetchMethod?.() ?? "default"]?.push(answer);
    else inWindow.push(answer);
  }
  const local = Promise.all(inWindow);
  // It is waited for after the servers; a failure before that is no unhandled one.
  local.catch(() => {});
  const remote = yield* call(askServers, onServer["default"] ?? [], onServer["special"] ?? [], context);
  // A failed source throws here and ends the whole search with an error, even if the servers have
  // answered. Local answers come first, so for an item found in both places the server's version
  // is kept.
  const answer = merge([...(yield* call(() => local)), ...remote]);
  if (answer.items.length === 0 && answer.queryInfo.length === 0) {
    answer.queryInfo.push("Pre hľadaný výraz neboli nájdené žiadne dokumenty.");
    if (sourceIds.every((id) => id === "pacient"))
      answer.queryInfo.push("Nového pacienta založí + vpravo (Ctrl+Insert).");
  }

  // Read after the answers, so the rows are completed for the patient who is current now, not when
  // the search began.
  const state = (yield* select()) as RootState;
  // Sorting comes before the mapping, as it reads its values from the items as they were found. An
  // item whose class has no mapping stays as it is.
  const items = sorted(answer.items, first.tags[0] ?? "", first.special).map(
    (item) =>
      getResultMappingFn(item.classId ?? "")?.(
        item,
        selCurrentPatient(state),
        selCurrentPatientValidSessions(state),
        selCurrentPatientSummary(state),
        selCurrentPatientBilance(state),
      ) ?? item,
  );
  // Only the servers' errors set this; an error told by a local source shows just as a message.
  const hasFailed = remote.some(({ error }) => error);
  yield* put(redSearchResponse({ ...answer, items, hasFailed }));
}

export function* workSagaSearchEmit({ payload = {} }: { payload?: SearchEmit }) {
  yield* logSaga("workSagaSearchEmit");
  yield* put(redSearchEmit(payload));
  // Covers a missing query, an empty string and an empty array; the response then clears without
  // searching.
  if (!payload.query?.length) {
    yield* put(redSearchResponse({ queryInfo: [] }));
    return;
  }
  try {
    // Several lines become one search, and their queries keep the order of the lines.
    const queries = [payload.query].flat().flatMap((line) => buildEngineQueries(line, localSources));
    if (queries.length) yield* call(search, queries);
    else {
      const queryInfo = "Pre spustenie vyhľadavania napíšte viac znakov.";
      // Rows that came with the action stay visible while the line is too short to search.
      yield* put(redSearchResponse({ items: payload.results ?? [], sources: [], queryInfo }));
    }
  } catch (error) {
    // An error left uncaught in a forked saga would go up and end its parent, and the watchers
    // with it.
    yield* put(redSearchResponse({ error: error as Error }));
  }
}

/** What the current identity knows of the patients found. */
export function* workSagaEnrichSearchResults() {
  const state = (yield* select()) as RootState;
  const identity = selCurrentIdentity(state) ?? "";
  const codes = getEnrichableItemIds(selSearchResults(state), "pacient");
  if (codes.length === 0) return;
  try {
    const answer = yield* call(inspectPatients, codes, null);
    // A patient whom this identity does not know gets undefined, but his code still stands in the
    // data.
    const known = Object.entries(answer).map(([code, identities]) => [code, identities?.[identity]]);
    yield* put(redSearchEnrichResults({ data: Object.fromEntries(known), classId: "pacient" }));
  } catch (error) {
    // Handled apart from the search, so the rows already shown are not replaced by an error
    // response.
    yield* call(handleErrorFromApi, "enrichSearch", error);
  }
}

export default function* searchSagas() {
  const query = initialSearchQuery();
  // Forked, so that the watchers below are set up without waiting for the first answer.
  if (query) yield* fork(workSagaSearchEmit, sagaSearchEmit({ query, follow: "initCurrentPatient" }));
  yield* debounceWorkerLeading(
    sagaSearchEmit,
    workSagaSearchEmit,
    null,
    searchDelay as (action: UiAction) => number,
  );
  yield* takeEvery(sagaAfterSearchDispatch, workAfterSearchDispatch);
  yield* takeEvery(sagaEnrichSearchResults, workSagaEnrichSearchResults);
}
