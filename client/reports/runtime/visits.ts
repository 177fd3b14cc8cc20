import { hrStates } from "../../../shared/cs.ts";
import type { ListedVisit } from "../../../shared/types/print-lists.ts";

const byText = (a: string, b: string): number => (a < b ? -1 : Number(a > b));

/** Earliest first. */
export const byTime = (records: readonly ListedVisit[]): ListedVisit[] =>
  [...records].sort((a, b) => byText(a.time, b.time));

/** Beside the time of a visit that doesn't count. */
export const cancelled = ({ state }: ListedVisit): string =>
  state === hrStates.canceled ? "stornovaný" : "";

/** In the order in which each key first comes. */
export function groupBy<Item>(items: readonly Item[], keyOf: (item: Item) => string): Map<string, Item[]> {
  const groups = new Map<string, Item[]>();
  for (const item of items) {
    const key = keyOf(item);
    const group = groups.get(key);
    if (group) group.push(item);
    else groups.set(key, [item]);
  }
  return groups;
}
