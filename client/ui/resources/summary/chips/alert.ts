/*
 * Prepares dated events for chip and menu, with a label whose style follows the priority: 20 or
 * more is bold and underlined, 10 to 19 bold, less is plain.
 */
import { asNumber } from "../../../../../shared/scalar.ts";
import { SummaryChip } from "../summary-chip.ts";
import type { ChipOptions, SummaryItem } from "../types.ts";
import { labelEventPopup } from "../utils.ts";

/** Dated events; the more important one is, the stronger it is written. */
export class ChipAlert extends SummaryChip {
  constructor(opts: ChipOptions = {}, icon = "alarm") {
    // `icon` comes last and so overrides one in `opts`.
    super({ ...opts, icon });
  }

  override buildItem(item: SummaryItem): SummaryItem {
    super.buildItem(item);
    const priority = asNumber(item.data?.priority);
    const style = priority >= 20 ? "bold underline" : priority >= 10 ? "bold" : "";
    // A severity of 0 becomes 1, too.
    item.severity ||= 1;
    item.label = labelEventPopup(item, style);
    item.text = item.html ?? "";
    return item;
  }
}
