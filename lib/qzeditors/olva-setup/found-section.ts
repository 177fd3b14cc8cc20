import type { SectionEntry } from "../../../shared/types/record.ts";
import type { SearchItem } from "../fields/index.ts";

/** The stored section that the search over the patient's history found; nothing for an item of a code list. */
export function foundSection(item: SearchItem): SectionEntry | undefined {
  return item.payloadSlim?.props?.["section"] as SectionEntry | undefined;
}
