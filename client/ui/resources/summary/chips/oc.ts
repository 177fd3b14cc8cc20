/*
 * Each item gets two texts: value, which the chip shows, and label, which adds the comment if
 * there is one.
 */
import { RecordChip } from "../record-chip.ts";
import type { Chip, SummaryItem } from "../types.ts";
import { dateText, plain } from "../utils.ts";

/** All vaccinations: the latest in the chip, the others in its menu. */
export class ChipOc extends RecordChip {
  override buildItem(item: SummaryItem): SummaryItem {
    super.buildItem(item);
    const { id, poznamka } = item.data;
    const comment = plain(poznamka);
    item.value = `${plain(id?.id)} ${dateText(item.d, this.opts.dateFormat)}`;
    item.label = comment ? `${item.value} – ${comment}` : item.value;
    return item;
  }

  override buildChip(chip: Chip): Chip {
    super.buildChip(chip);
    // The last item has to lead chip and menu. reverse() works in place, so a copy is turned.
    chip.items = [...chip.items].reverse();
    chip.value = chip.items[0]?.value ?? "";
    return chip;
  }
}
