/**
 * Record HTML as record content, section by section: between two saves only a few of the hundreds that a record may
 * have are written anew.
 */
import { dekurzToJSON, sectionEntries } from "../../../../lib/qzeditors/data/index.ts";
import type { DekurzHTML, DekurzJSON, DekurzMeta, SectionEntry } from "../../../../shared/types/record.ts";
import { isSameText } from "../../libs/merge-content.ts";

/** The markup of each section; nothing when it can't be told where one ends. */
function sectionsOf(html: DekurzHTML): string[] | undefined {
  const parts = html.split(/(?<=<\/section>)/);
  return parts.every((part) => part.startsWith("<section ")) ? parts : undefined;
}

let known = new Map<string, DekurzJSON>();

export function contentOf(html: DekurzHTML): DekurzJSON {
  const parts = sectionsOf(html);
  if (!parts) return dekurzToJSON(html);
  const converted = new Map<string, DekurzJSON>();
  const meta: DekurzMeta = {};
  const lists: { [code: string]: SectionEntry[] } = {};
  for (const [order, part] of parts.entries()) {
    const json = known.get(part) ?? dekurzToJSON(part);
    converted.set(part, json);
    const errors = json._?.errors;
    if (errors) meta.errors = { ...meta.errors, ...errors };
    for (const entry of sectionEntries(json)) {
      const { type } = entry.props;
      lists[type] ??= [];
      lists[type].push({ ...entry, order });
    }
  }
  known = converted;
  return { _: meta, ...lists } as DekurzJSON;
}

/** Converts a record that was just loaded while the page has nothing else to do, so that its first save is quick. */
export function prepareContent(html: DekurzHTML): void {
  const parts = sectionsOf(html) ?? [];
  const cache = new Map<string, DekurzJSON>();
  known = cache;
  const goOn: IdleRequestCallback = (deadline) => {
    while (parts.length && deadline.timeRemaining() > 3) {
      const part = parts.pop()!;
      cache.set(part, dekurzToJSON(part));
    }
    if (parts.length && known === cache) requestIdleCallback(goOn);
  };
  requestIdleCallback(goOn);
}

/** Markup also changes by a caret that passes through. */
export function isSameContent(a: DekurzHTML, b: DekurzHTML): boolean {
  const [partsOfA, partsOfB] = [sectionsOf(a) ?? [a], sectionsOf(b) ?? [b]];
  if (partsOfA.length !== partsOfB.length) return false;
  return partsOfA.every((part, at) => {
    const other = partsOfB[at] ?? "";
    return part === other || isSameText(dekurzToJSON(part), dekurzToJSON(other));
  });
}
