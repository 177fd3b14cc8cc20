/** Makes chips of summary items, each kind by its own class. */
import { definitions } from "./definitions.ts";
import type { SummaryChip } from "./summary-chip.ts";
import { chipTemplatesMap } from "./template-links.ts";
import { buildTransformations } from "./transformations.ts";
import type { Chip, SummaryItem } from "./types.ts";

const kinds = new Map<string, SummaryChip>();

/** The one instance of a tag's class; what has no row in the chip table is of the kind "none". */
export function getTagOptions(tag: string): SummaryChip {
  const key = Object.hasOwn(definitions, tag) ? tag : "none";
  let kind = kinds.get(key);
  if (!kind) {
    const { ctor, opts, staticOpts } = definitions[key]!;
    kind = new ctor(opts);
    kind.staticOpts = staticOpts ?? {};
    kinds.set(key, kind);
  }
  return kind;
}

/** What can't be built is left out; the others are still shown. */
function attempt<T>(tag: string, build: () => T): T | undefined {
  try {
    return build();
  } catch (error) {
    console.error(`summary chip "${tag}"`, error);
    return undefined;
  }
}

/**
 * Chips in the order in which their first items come. Panel, messages and dialogs build from the same items, so each
 * gets copies.
 */
export function processItemsToGroups(
  items: readonly SummaryItem[],
  forcedTag?: string,
  extra: Partial<Chip> = {},
): Chip[] {
  const groups = new Map<string | number, { tag: string; items: SummaryItem[] }>();
  for (const original of items) {
    const tag: string = forcedTag ?? original.data?.tag ?? "none";
    const kind = getTagOptions(tag);
    attempt(tag, () => {
      const item = kind.buildItem({ ...original, data: original.data && { ...original.data } });
      item.actions = kind.buildItemActions(item);
      const id = kind.getChipId(item);
      if (id === false) return;
      const group = groups.get(id) ?? { tag, items: [] };
      group.items.push(item);
      groups.set(id, group);
    });
  }
  return [...groups.values()].flatMap(({ tag, items }) => {
    const chip = attempt(tag, () => {
      const kind = getTagOptions(tag);
      const severity = Math.max(1, ...items.map((item) => item.severity ?? 1));
      const built = kind.buildChip({ label: tag, tag, items, severity, actions: [], ...extra });
      return built && { ...built, actions: kind.buildChipActions(built, { chipTemplatesMap }) };
    });
    return chip ?? [];
  });
}

/** Chips by summary key. */
export const cChipTransforms = buildTransformations(processItemsToGroups);
