/** What the search bar can look for, and what can be done with each kind of result. */
import { parseSearchQuery } from "../../../../shared/clever-data.ts";
import { escapeHtml } from "../../../../shared/html-text.ts";
import type { Store } from "../../features/store-adaptor.ts";
import { lastKeyStroke, matchesKey } from "../../libs/keys.ts";
import type { SpeedDialItem } from "../../reducers/app.ts";
import { endCharacter, type SearchItem } from "../../reducers/search.ts";
import { anyScope } from "./any-scope.ts";
import {
  atc,
  cinnost,
  diagnoza,
  lab,
  lekar,
  mesto,
  ockovanie,
  odbornost,
  pzs,
  stat,
  vykon,
  zameranie,
} from "./code-lists.ts";
import { kalendar } from "./kalendar.ts";
import type {
  AddableAction,
  ClassStyle,
  MapResult,
  ResultAction,
  ResultClass,
  SearchKind,
  SearchTag,
} from "./kind.ts";
import { liek, pomocka, potravina } from "./liek.ts";
import { maska } from "./maska.ts";
import { pacient } from "./pacient.ts";
import { special } from "./special.ts";
import { tlac } from "./tlac.ts";
import { vzor } from "./vzor.ts";
import { zz } from "./zz.ts";

export { canHaveDetail, getDetailOptionsForClass, getPropsOptionsForClass } from "./detail.ts";
export { getSearchContextForCalendar } from "./kalendar.ts";
export type { AddableAction, ClassStyle, ResultAction, SearchTag } from "./kind.ts";

/** In the order in which the line offers them. */
const kinds: readonly SearchKind[] = [
  ...[zz, tlac, vzor, maska, special, pacient, kalendar],
  ...[mesto, diagnoza, vykon, lekar, ockovanie, cinnost, odbornost, zameranie],
  ...[liek, atc, lab, pzs, stat, pomocka, potravina],
];

// Scopes

export const tagsRegister: { readonly [tag: string]: SearchTag } = Object.fromEntries(
  kinds.map(({ tag, scope }) => [tag, scope]),
);
/**
 * Handed to the query parser in `kindsOf` as its default scopes, and built from the kind itself,
 * so the tag is spelled in one place.
 */
export const defaultTags: readonly string[] = [pacient.tag];
/**
 * Follows the order of `kinds` and grows with it: a kind added to that list is recognised here
 * without a second edit. Scopes that `isOffered` hides stay in this list, so hiding one affects
 * the offered hints and not what the parser is told is valid.
 */
export const validSourceTags: readonly string[] = Object.keys(tagsRegister);

export interface HintEntry {
  /**
   * Plain text, unlike the label. For a scope it is "@", the tag and the end character.
   */
  key: string;
  /** HTML. */
  label: string;
}
/**
 * Both parts are escaped separately because the label is HTML, while `key` keeps the raw
 * characters.
 */
const hint = (key: string, help: string): HintEntry => ({
  key,
  label: `${escapeHtml(key)} <span class="help">${escapeHtml(help)}</span>`,
});

/**
 * A scope without `isOffered` counts as offered. `??` replaces only a missing answer, so an
 * explicit false still hides the scope.
 */
export const getSourceItems = (): HintEntry[] =>
  Object.entries(tagsRegister)
    .filter(([, { isOffered }]) => isOffered?.() ?? true)
    .map(([tag, { label }]) => hint(`@${tag}${endCharacter}`, label));
/**
 * Gives undefined instead of an empty list, both for an unknown scope and for one whose
 * `hintsHelp` is empty, as with "maska". Callers need to test only one thing.
 */
export function getHintsItems(scope: string): HintEntry[] | undefined {
  const hints = Object.entries(tagsRegister[scope]?.hintsHelp ?? {});
  return hints.length ? hints.map(([key, help]) => hint(key, help)) : undefined;
}
/**
 * False stands for both an unknown tag and a scope that can't be sorted.
 */
export const getSortingOptionsForSource = (tag: string): SearchTag["sortingOptions"] | false =>
  tagsRegister[tag]?.sortingOptions ?? false;

// Results

const results: { readonly [classId: string]: ResultClass } = Object.assign(
  {},
  ...kinds.map((kind) => kind.results),
);
/**
 * A class that no kind registered gives undefined, which is why the callers below go on with `?.`
 * and a fallback.
 */
const classOf = (item: SearchItem | undefined): ResultClass | undefined => results[item?.classId ?? ""];

/**
 * The same object as `results`, seen through a narrower type, so the look of a class can be read
 * without its actions.
 */
export const classStyling: { readonly [classId: string]: ClassStyle } = results;
export const getResultMappingFn = (classId: string): MapResult | undefined => results[classId]?.mapResult;

/**
 * Actions without an `available` test are always kept. A shortcut is reduced to its last key
 * stroke on a copy, because the action objects are shared by all results of the class and
 * `isKeyOfResults` reads their full shortcut.
 */
export function getActionFor(store: Store, item: SearchItem | undefined, token?: unknown): ResultAction[] {
  // A disabled result offers nothing, and therefore has no default action either.
  if (!item || item.disabled) return [];
  return (classOf(item)?.actions ?? [])
    .filter(({ available }) => !available || available(store, item, token))
    .map((action) =>
      action.keyShortcut ? { ...action, keyShortcut: lastKeyStroke(action.keyShortcut) } : action,
    );
}

/**
 * The first match wins, and ids can repeat: the calendar has two actions called "cal-item-edit"
 * with opposite conditions. Pass a list that `getActionFor` has filtered for the item, or the
 * wrong one of the two may come back.
 */
export const getActionById = (id: string, actions: readonly ResultAction[]): ResultAction | undefined =>
  actions.find((action) => action.id === id);

export function getDefaultActionFor(
  store: Store,
  _index: number,
  item: SearchItem | undefined,
  token?: unknown,
): ResultAction | undefined {
  // The class names its default without regard to the item.
  const id = classOf(item)?.defaultAction?.(store);
  // The id is looked up among the available actions only. A print without `actionFn` still names
  // "print" as its default, but gets undefined here.
  return id ? getActionById(id, getActionFor(store, item, token)) : undefined;
}

/** Actions as buttons of a form; the first one is its default. */
export const pickExtraActions = (
  store: Store,
  ids: readonly string[],
  actions: readonly ResultAction[],
  item: SearchItem,
) =>
  ids
    .flatMap((id) => getActionById(id, actions) ?? [])
    .filter(({ available }) => !available || available(store, item, null))
    .map(({ id, label, icon, keyShortcut }, index) => ({
      label,
      icon,
      action: id,
      keyShortcut,
      ...(index === 0 ? { isDefault: true } : {}),
    }));

/** What can be done with several selected results of one class. */
export const getBulkActionsFor = (
  store: Store,
  classId: string,
  items: readonly SearchItem[],
  run: (actionId: string) => void,
): SpeedDialItem[] => results[classId]?.bulkActions?.(store, items, run) ?? [];

/** What the scopes that the line names can find. */
function kindsOf(query: string): SearchKind[] {
  // The casts only drop `readonly` for the parser's parameter types.
  const parsed = parseSearchQuery(query, defaultTags as string[], validSourceTags as string[]);
  const scopes = new Set(parsed ? parsed.tags.map((tag) => tag.toLowerCase()) : []);
  // Keeps the order in which the line names the scopes, not that of `kinds`. A tag without a kind
  // is dropped by `flatMap`.
  return [...scopes].flatMap((scope) => kinds.find(({ tag }) => tag === scope) ?? []);
}

/** Whether the key does something with what the line is looking for. */
export const isKeyOfResults = (event: KeyboardEvent, query: string): boolean =>
  kindsOf(query)
    .flatMap((kind) => Object.values(kind.results))
    .flatMap(({ actions }) => actions)
    .some(({ keyShortcut }) => keyShortcut && matchesKey(event, lastKeyStroke(keyShortcut)));

// Creating from the typed text

/** What can be made of the typed text, for the scopes that it names. */
export function parseAddableActions(query: string, store: Store): AddableAction[] {
  // A scope without `create` adds nothing.
  const created = kindsOf(query).flatMap(({ create }) => create ?? []);
  // What the named scopes can create comes first. The actions of `anyScope` follow whatever the
  // line names, even if it names nothing; an action without `isAvailable` is kept.
  return [...created, ...anyScope].filter(({ isAvailable }) => !isAvailable || isAvailable(store));
}
