import { escapeHtml } from "../../../../../shared/html-text.ts";
import { createCbAlterSectionPriority } from "../../../commands/callbacks.ts";
import { RecordChip } from "../record-chip.ts";
import type { Chip, ChipAction, SummaryItem } from "../types.ts";
import { dateText, openInHistory } from "../utils.ts";

/** Results without a date stand behind the newest one. */
const newestOf = ({ items }: Chip): SummaryItem | undefined => items.findLast(({ d }) => d) ?? items.at(-1);

interface Result {
  name: string;
  value: string;
}

/** So many words of a text that they tell it from the others: reports of germs all begin with the material. */
function wordsOf(text: string, others: readonly string[], most: number): string {
  const words = text.split(/\s+/);
  const shared = others.map((other) => {
    const theirs = other.split(/\s+/);
    const place = words.findIndex((word, index) => word !== theirs[index]);
    return place < 0 ? words.length : place;
  });
  const difference = Math.max(0, ...shared);
  const start = difference < most ? 0 : Math.max(0, Math.min(difference, words.length - most));
  return `${start > 0 ? "… " : ""}${words.slice(start, start + most).join(" ")}`;
}

/** "Urea 31": the value stays in sight behind a long name, as a correction differs in nothing else. */
function resultText({ name, value }: Result, all: readonly Result[]): string {
  const names = all.map((other) => other.name).filter((other) => other !== name);
  const values = all.flatMap((other) => (other.name === name && other.value !== value ? other.value : []));
  return escapeHtml(`${wordsOf(name, names, 4)} ${wordsOf(value, values, 3)}`.trim());
}

/** Laboratory results that nobody has read: urgent until their priority is lowered. */
export class ChipBlv extends RecordChip {
  override buildItem(item: SummaryItem): SummaryItem {
    item.severity ??= 3;
    item.label = item.d ? `${item.title} (${dateText(item.d)})` : (item.title ?? "");
    return item;
  }

  override buildItemActions(item: SummaryItem): readonly ChipAction[] {
    const { hrId, sectionId } = item.data;
    return [
      ...super.buildItemActions(item),
      { label: "Prečítané", callback: createCbAlterSectionPriority({ priority: 0 }, hrId, sectionId) },
    ];
  }

  override buildChip(chip: Chip): Chip {
    super.buildChip(chip);
    const { items } = chip;
    const results = items.flatMap(({ data }): Result[] => data?.result ?? []);
    for (const item of items)
      if (item.data?.result) item.label += `: ${resultText(item.data.result, results)}`;
    chip.label = "Výsledky";
    const newest = dateText(newestOf(chip)?.d);
    chip.value = `${newest}${items.length > 1 ? ` (${items.length})` : ""}`.trim();
    return chip;
  }

  override buildChipActions(
    chip: Chip,
    options: Parameters<RecordChip["buildChipActions"]>[1],
  ): readonly ChipAction[] {
    const [open] = openInHistory(newestOf(chip));
    const actions = super.buildChipActions(chip, options);
    return open ? [{ ...open, default: true }, ...actions] : actions;
  }
}
