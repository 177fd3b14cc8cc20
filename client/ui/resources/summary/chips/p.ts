/*
 * Builds a chip from planned items, titled by the first of them, on top of what ChipAlert does.
 * Each item's menu depends on whether its record is still open.
 */
import { firstWords } from "../../../../../shared/clever-utils.ts";
import { escapeHtml, htmlToText } from "../../../../../shared/html-text.ts";
import { createCbAlterSectionPSet, createCbNavigateToEditDekurz } from "../../../commands/callbacks.ts";
import type { Chip, ChipAction, ChipOptions, SummaryItem } from "../types.ts";
import { buildChipFromNearestItem, openInHistory } from "../utils.ts";
import { ChipAlert } from "./alert.ts";

/** Planned items that are due and not done. */
export class ChipP extends ChipAlert {
  constructor(opts?: ChipOptions) {
    super(opts, "comment");
  }

  override buildItemActions(item: SummaryItem): readonly ChipAction[] {
    const { hrId, sectionId, _hrIsOpen } = item.data;
    const actions = super.buildItemActions(item);
    // An item in an open record leads to the editor; any other one can be shown in the history or
    // marked as done.
    if (_hrIsOpen) {
      return [
        ...actions,
        { label: "Upravovať dekurz", callback: createCbNavigateToEditDekurz(hrId, sectionId) },
      ];
    }
    return [
      ...actions,
      ...openInHistory(item),
      { label: "Vybavené", callback: createCbAlterSectionPSet(null, hrId, sectionId) },
    ];
  }

  override buildChip(chip: Chip): Chip | undefined {
    const [first] = chip.items;
    if (!first) return undefined;
    super.buildChip(chip);
    const count = chip.items.length > 1 ? ` (${chip.items.length})` : "";
    // The title is HTML: it becomes text before it is cut to three words, as a cut could split a
    // tag, and is escaped again for the label.
    chip.label = escapeHtml(firstWords(htmlToText(first.title), 3)) + count;
    buildChipFromNearestItem(chip);
    return chip;
  }
}
