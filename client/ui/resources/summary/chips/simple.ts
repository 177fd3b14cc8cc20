/*
 * Joins the value of the first item with its date, in the date format of the table row. If that
 * item's data carries a section to append, the chip's menu also offers to put it into the record.
 */
import { createCbAppendSectionToDekurz } from "../../../commands/callbacks.ts";
import { RecordChip } from "../record-chip.ts";
import type { Chip, ChipAction } from "../types.ts";
import { buildChipValueFromFirstItem, d2str } from "../utils.ts";

/** A finding and its date; a certificate can be written anew from the last one. */
export class ChipSimple extends RecordChip {
  override buildChip(chip: Chip): Chip {
    super.buildChip(chip);
    const [first] = chip.items;
    buildChipValueFromFirstItem(chip);
    // Must follow the call above, whose value it extends; trim() removes the gap if there was
    // none.
    if (first) chip.value = `${chip.value ?? ""} ${d2str(first, this.opts.dateFormat)}`.trim();
    return chip;
  }

  override buildChipActions(...args: Parameters<RecordChip["buildChipActions"]>): readonly ChipAction[] {
    const certificate = args[0].items[0]?.data?.appendSection;
    return [
      ...super.buildChipActions(...args),
      ...(certificate
        ? [{ label: "Vložiť do dekurzu", callback: createCbAppendSectionToDekurz(certificate) }]
        : []),
    ];
  }
}
