/** A group of chips of the patient's health summary, with the condition of each chip. */
export interface ChipGroup {
  code: string;
  title: string;
  chips: { code: string; spec?: string[]; exclude?: boolean }[];
}

/** The groups as a doctor of one specialisation sees them. */
export interface SummaryConfig {
  explicit: { code: string; title: string; chips: { code: string }[] }[];
  excludedKeys: string[];
}

export function chewSummaryConfig(groups: ChipGroup[], specialization: string | undefined): SummaryConfig {
  const excludedKeys: string[] = [];
  const explicit = groups.map(({ code, title, chips }) => {
    const kept = chips.filter((chip) => {
      const isNamed = specialization !== undefined && Boolean(chip.spec?.includes(specialization));
      const stays = !chip.spec || isNamed !== Boolean(chip.exclude);
      if (!stays) excludedKeys.push(chip.code);
      return stays;
    });
    return { code, title, chips: kept.map((chip) => ({ code: chip.code })) };
  });
  return { explicit: explicit.filter((group) => group.chips.length), excludedKeys };
}
