import { RecordChip } from "../record-chip.ts";
import type { Chip } from "../types.ts";
import { d2str } from "../utils.ts";

/** When the next check of a chronic patient is due. How urgent that is comes with the reminder. */
export class ChipHypertenzia extends RecordChip {
  override buildChip(chip: Chip): Chip {
    super.buildChip(chip);
    const [first] = chip.items;
    if (first) chip.value = d2str(first).trim();
    return chip;
  }
}
