/*
 * Finds the icon, its warning colour and a second icon for a search item by the styling of its
 * class, and gives null where the class defines none.
 */
import { type ClassStyle, classStyling } from "../../commands/search/index.ts";
import type { SearchItem } from "../../reducers/search.ts";

type Item = SearchItem | null | undefined;
const styleOf = (item: Item): ClassStyle | undefined => classStyling[item?.classId ?? ""];

export function classToIcon(item: Item): string | null {
  // Either a fixed name or a function that chooses one for the item.
  const icon = styleOf(item)?.icon ?? null;
  return typeof icon === "function" ? icon(item as SearchItem) : icon;
}
export const classToIconStyle = (item: Item): string | null =>
  styleOf(item)?.iconWarningColor?.(item as SearchItem) ?? null;
export const secClassToIcon = (item: Item): string | null =>
  styleOf(item)?.secIconCallback?.(item as SearchItem) ?? null;
