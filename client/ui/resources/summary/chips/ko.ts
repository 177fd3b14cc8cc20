import type { SectionEntry } from "../../../../../shared/types/record.ts";
import { RecordChip } from "../record-chip.ts";
import type { Chip, SummaryItem } from "../types.ts";
import { plain } from "../utils.ts";

/** Name, telephone and e-mail of a contact, as far as they are known. */
export const mainInfo = ({ value }: SectionEntry): string =>
  ["meno", "tel", "email"]
    .map((field) => plain(value[field]?.value))
    .filter(Boolean)
    .join(", ");

/** Whom to call: the contact that was written last stands in the chip. */
export class ChipKo extends RecordChip {
  override buildItem(item: SummaryItem): SummaryItem {
    super.buildItem(item);
    item.label = mainInfo(item.data);
    return item;
  }

  override buildChip(chip: Chip): Chip {
    super.buildChip(chip);
    chip.label = "";
    chip.value = chip.items.findLast(({ label }) => label)?.label ?? "";
    chip.labelDlg = "Kontakty";
    chip.html = true;
    chip.viewModelDlg = () => import("../chip-dialog/chip-dialog-contacts.vue");
    return chip;
  }
}
