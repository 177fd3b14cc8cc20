/*
 * Shows the first item as code and title, and gathers the notes of all items in the tooltip. The
 * title is HTML: the value takes it as it is, chip.title as plain text.
 */
import { escapeHtml, htmlToText } from "../../../../../shared/html-text.ts";
import { RecordChip } from "../record-chip.ts";
import type { Chip, SummaryItem } from "../types.ts";
import { labelTD1 } from "../utils.ts";

/** A permanent diagnosis with its notes. */
export class ChipTd extends RecordChip {
  override buildItem(item: SummaryItem): SummaryItem {
    super.buildItem(item);
    item.label = labelTD1(item);
    return item;
  }

  override buildChip(chip: Chip): Chip {
    super.buildChip(chip);
    const [first] = chip.items;
    chip.value = `<b>${escapeHtml(first?.id)}</b> ${first?.title ?? ""}`;
    chip.title = htmlToText(first?.title);
    // Items without a text or a label add nothing, since flatMap drops the empty list.
    const notes = chip.items.flatMap(({ text, label }) => (text && label) || []);
    if (notes.length) chip.tooltip = notes.join("<br>");
    return chip;
  }
}
