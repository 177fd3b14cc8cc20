/*
 * Shows date and time of the first item; its d is preferred and time steps in without one.
 */
import { SummaryChip } from "../summary-chip.ts";
import type { Chip } from "../types.ts";
import { dateText } from "../utils.ts";

/** A moment: of the last visit. */
export class ChipLast extends SummaryChip {
  override buildChip(chip: Chip): Chip {
    super.buildChip(chip);
    const [first] = chip.items;
    chip.value = dateText(first?.d ?? first?.time, "DD.MM.YY HH:mm");
    return chip;
  }
}
