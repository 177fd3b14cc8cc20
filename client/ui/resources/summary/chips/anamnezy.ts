import { SummaryChip } from "../summary-chip.ts";
import type { Chip } from "../types.ts";
import { buildChipValueFromFirstItem } from "../utils.ts";

/** The patient's histories; what he is allergic to can be read without opening them. */
export class ChipAnamnezy extends SummaryChip {
  override buildChip(chip: Chip): Chip | undefined {
    super.buildChip(chip);
    const [first] = chip.items;
    if (!first) return undefined;
    chip.label = first.label ?? "";
    // Nothing can be done with it but what the chip does.
    delete first.label;
    if (first.labelDlg) chip.labelDlg = first.labelDlg;
    buildChipValueFromFirstItem(chip);
    // The last of several allergies must be read, too: wide enough for several lines.
    if (chip.value) chip.value += "<wbr>";
    return chip;
  }
}
