import { RecordChip } from "../record-chip.ts";
import type { Chip } from "../types.ts";
import { buildChipValueFromFirstItem } from "../utils.ts";

/** The test for occult blood: handed out before or after two months, not returned, positive. */
export class ChipFob extends RecordChip {
  override buildChip(chip: Chip): Chip {
    super.buildChip(chip);
    buildChipValueFromFirstItem(chip);
    return chip;
  }
}
