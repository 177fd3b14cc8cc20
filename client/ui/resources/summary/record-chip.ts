import { SummaryChip } from "./summary-chip.ts";
import type { Chip, ChipAction, SummaryItem } from "./types.ts";
import { csChipActions, openInHistory } from "./utils.ts";

/** A kind whose items come from records: each can be seen where it was written. */
export class RecordChip extends SummaryChip {
  override buildItemActions(item: SummaryItem): readonly ChipAction[] {
    return [...super.buildItemActions(item), ...openInHistory(item)];
  }

  /** An item with a label has a menu of its own; any other one is reached from its chip. */
  override buildChipActions(
    chip: Chip,
    options: Parameters<SummaryChip["buildChipActions"]>[1],
  ): readonly ChipAction[] {
    const actions = super.buildChipActions(chip, options);
    const [first] = chip.items;
    const isReached = first?.label || this.staticOpts.addActions?.includes(csChipActions.openInHistory);
    return isReached ? actions : [...actions, ...openInHistory(first)];
  }
}
