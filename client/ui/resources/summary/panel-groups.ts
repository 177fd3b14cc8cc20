/** The chips of the panel, in the practice's groups. */
import type { ConfigSumar } from "../../reducers/current-user.ts";
import type { PatientSummary } from "../../reducers/patient.ts";
import { cChipTransforms } from "./builder.ts";
import type { Chip } from "./types.ts";

export interface ChipGroup {
  code: string;
  title: string;
  chips: Chip[];
}

/** A key whose chips can't be made has none; the others are still shown. */
export function buildChipState(value: unknown, key: string): Chip[] {
  const transform = Object.hasOwn(cChipTransforms, key) ? cChipTransforms[key] : undefined;
  if (!transform || !value) return [];
  try {
    return transform(value, key);
  } catch (error) {
    console.error(`summary "${key}"`, error);
    return [];
  }
}

/** Groups without chips are left out; what no group names comes last. */
export function applySummaryConfig(
  summary: PatientSummary,
  { explicit, excludedKeys = [] }: ConfigSumar = { explicit: [] },
): ChipGroup[] {
  const byTag = new Map<string, Chip[]>();
  for (const [key, value] of Object.entries(summary)) {
    for (const chip of buildChipState(value, key)) {
      if (!excludedKeys.includes(chip.tag)) byTag.set(chip.tag, [...(byTag.get(chip.tag) ?? []), chip]);
    }
  }
  const groups = new Map<string, ChipGroup>();
  for (const { code, title = "", chips } of explicit) {
    const group = groups.get(code) ?? { code, title, chips: [] };
    groups.set(code, group);
    for (const { code: tag } of chips) {
      group.chips.push(...(byTag.get(tag) ?? []));
      byTag.delete(tag);
    }
  }
  const others = { code: "X", title: "Nezaradené", chips: [...byTag.values()].flat() };
  return [...groups.values(), others].filter(({ chips }) => chips.length > 0);
}
