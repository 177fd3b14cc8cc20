/*
 * Labels each sick leave, offers to end it or to certify it, and shows in the chip since when the
 * last one runs.
 */
import { createCbInsertTPreukazTrvaniaDPN, createCbInsertXPN } from "../../../commands/callbacks.ts";
import { RecordChip } from "../record-chip.ts";
import type { Chip, ChipAction, SummaryItem } from "../types.ts";
import { d2str, labelPN } from "../utils.ts";

/** Sick leaves that nobody has ended. */
export class ChipPn extends RecordChip {
  override buildItem(item: SummaryItem): SummaryItem {
    // Stands in for super.buildItem, which would set 1 first and leave this default without
    // effect. A severity that came with the item stays.
    item.severity ??= 2;
    item.label = labelPN(item);
    return item;
  }

  override buildItemActions(item: SummaryItem): readonly ChipAction[] {
    // Both callbacks need just the number of the leave, one of them in a list.
    const leave = { data: { pnCislo: item.data.pnCislo } };
    return [
      ...super.buildItemActions(item),
      { label: "Ukončiť PN", callback: createCbInsertXPN([leave]) },
      { label: "Preukaz o trvaní PN", callback: createCbInsertTPreukazTrvaniaDPN(leave) },
    ];
  }

  override buildChip(chip: Chip): Chip {
    super.buildChip(chip);
    const latest = chip.items.at(-1);
    if (latest) chip.value = `od ${d2str(latest).trim()}`;
    return chip;
  }
}
