import { SummaryChip } from "../summary-chip.ts";
import type { Chip, SummaryItem } from "../types.ts";
import { calcSeverityByDate, d2str } from "../utils.ts";

/** Something to be done until a day, the more urgent the nearer it is. */
export class ChipHr extends SummaryChip {
  override buildItem(item: SummaryItem): SummaryItem {
    super.buildItem(item);
    item.severity = calcSeverityByDate(item) ?? 1;
    return item;
  }

  override buildChip(chip: Chip): Chip {
    super.buildChip(chip);
    const [first] = chip.items;
    chip.value = first ? d2str(first).trim() : "";
    chip.title = first?.title ?? "";
    return chip;
  }
}
