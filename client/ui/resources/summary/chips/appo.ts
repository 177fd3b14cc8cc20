/*
 * Shows the next appointment in the chip, or the last one in the list, with severity 0, when none
 * is to come.
 */
import { escapeHtml } from "../../../../../shared/html-text.ts";
import { toDate } from "../../../../../shared/time-helper.ts";
import type { Chip, ChipAction, SummaryItem } from "../types.ts";
import { d2str, openInHistory } from "../utils.ts";
import { ChipAlert } from "./alert.ts";

/** Appointments: the next one in the chip. */
export class ChipAppo extends ChipAlert {
  override buildItem(item: SummaryItem): SummaryItem {
    // Must precede the inherited build, which makes the label from the title; `buildChip` later
    // puts the same escaped title into the value.
    item.title = escapeHtml(item.title);
    return super.buildItem(item);
  }

  override buildItemActions(item: SummaryItem): readonly ChipAction[] {
    return [...super.buildItemActions(item), ...openInHistory(item)];
  }

  override buildChip(chip: Chip): Chip {
    super.buildChip(chip);
    // Takes the first match, so it relies on items in ascending order.
    const next = chip.items.find(({ d }) => toDate(d) > new Date());
    const shown = next ?? chip.items.at(-1);
    if (!next) chip.severity = 0;
    if (shown) chip.value = `${d2str(shown)}${shown.title ?? ""}`;
    return chip;
  }
}
