import type { DekurzJSON, SectionEntry } from "../../../../shared/types/record.ts";

type Fields = SectionEntry["value"];

const differing = (before: Fields, after: Fields): Fields =>
  Object.fromEntries(
    Object.entries(after).filter(([name, field]) => JSON.stringify(field) !== JSON.stringify(before[name])),
  );

/**
 * What the user changed of a form, with the headings that say whose settings they are. The server leaves alone what it
 * doesn't get: a colleague may have changed it meanwhile, or it is inherited and would be written down.
 */
export function changedFields(before: DekurzJSON, after: DekurzJSON): DekurzJSON {
  const changed: DekurzJSON = {};
  for (const [code, entries] of Object.entries(after)) {
    if (code === "_") continue;
    const old = (before[code] ?? []) as SectionEntry[];
    const left = (entries as SectionEntry[]).flatMap((entry) => {
      if (code.startsWith("g-")) return entry;
      const value = differing(old.find(({ id }) => id === entry.id)?.value ?? {}, entry.value);
      return Object.keys(value).length > 0 ? { ...entry, value } : [];
    });
    if (left.length > 0) changed[code] = left;
  }
  return changed;
}

export const hasChanges = (before: DekurzJSON, after: DekurzJSON): boolean =>
  Object.keys(changedFields(before, after)).some((code) => !code.startsWith("g-"));
