/** Helpers for who builds or extends stored content without a page. */
import type { DekurzJSON, RawProps, SectionEntry } from "../../../shared/types/record.ts";
import { deepMerge } from "../deep-merge.ts";
import { dataNameToPropName, flattenObject, type PropMap, upperFirst } from "./names.ts";

/** Lays stored values over a form's default content. Changes the base and gives it back. */
export function mergeValue(base: DekurzJSON, other?: DekurzJSON): DekurzJSON {
  if (!other) return base;
  for (const [code, entries] of Object.entries(base)) {
    if (code === "_") continue;
    for (const entry of entries as SectionEntry[]) {
      const match = other[code]?.find(({ id }) => id === entry.id);
      if (match) entry.value = deepMerge(entry.value, match.value);
    }
  }
  return base;
}

export interface PayloadSlim {
  ids?: PropMap | null;
  itemId?: string;
  props?: PropMap | null;
}

/** A code-list item as the stored properties of a field. */
export function payloadToProps(payload: PayloadSlim): RawProps {
  const raw: RawProps = {};
  if (payload.ids) {
    for (const [key, value] of Object.entries(payload.ids)) {
      raw[key === "id" ? key : `id${upperFirst(key.toLowerCase())}`] = value;
    }
  } else if (payload.itemId) {
    raw["id"] = payload.itemId;
  }
  for (const [key, value] of Object.entries(flattenObject(payload.props ?? {}))) {
    raw[`prop${upperFirst(dataNameToPropName(key))}`] = value;
  }
  return raw;
}

/** For sections appended to stored content: they stand behind all others and share no id. */
export function getNextIdAndOrder(content: DekurzJSON): { id: number; order: number } {
  let id = -1;
  let order = -1;
  for (const [code, entries] of Object.entries(content)) {
    if (code === "_") continue;
    for (const entry of entries as SectionEntry[]) {
      id = Math.max(id, Number(entry.id) || 0);
      order = Math.max(order, Number(entry.order) || 0);
    }
  }
  return { id: id + 1, order: order + 1 };
}
