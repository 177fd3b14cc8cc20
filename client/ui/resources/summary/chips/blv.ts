import { escapeHtml } from "../../../../../shared/html-text.ts";
import { createCbAlterSectionPriority } from "../../../commands/callbacks.ts";
import { RecordChip } from "../record-chip.ts";
import type { Chip, ChipAction, SummaryItem } from "../types.ts";
import { dateText, openInHistory } from "../utils.ts";

/** Results without a date stand behind the newest one. */
const newestOf = ({ items }: Chip): SummaryItem | undefined => items.findLast(({ d }) => d) ?? items.at(-1);

/** "Urea 31": the value stays in sight behind a long name, as a correction differs in nothing else. */
function resultText({ name, value }: { name: string; value: string }): string {
  const words = (text: string, most: number) => text.split(/\s+/).slice(0, most);
  return escapeHtml([...words(name, 4), ...words(value, 3)].join(" "));
}

/** Laboratory results that nobody has read: urgent until their priority is lowered. */
export class ChipBlv extends RecordChip {
  override buildItem(item: SummaryItem): SummaryItem {
    item.severity ??= 3;
    const { result } = item.data ?? {};
    const title = item.d ? `${item.title} (${dateText(item.d)})` : (item.title ?? "");
    item.label = result ? `${title}: ${resultText(result)}` : title;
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
