import type { Chip, ChipAction, ChipOptions, ChipTemplates, SummaryItem } from "./types.ts";
import { type csChipActions, insertTemplate, standardActions } from "./utils.ts";

/** What a row of the chip table adds to its class. */
export interface StaticOptions {
  /** Tags of the templates that its chips offer. */
  linkVzor?: string;
  addActions?: readonly (keyof typeof csChipActions)[];
}

/**
 * A kind of chips, in its usual form. One instance serves all chips of its tag, so it keeps nothing of any; items and
 * chips that it gets are its own to change.
 */
export class SummaryChip {
  readonly opts: ChipOptions;
  staticOpts: StaticOptions = {};

  constructor(opts: ChipOptions = {}) {
    this.opts = opts;
  }

  /** Items with one id make one chip; false leaves the item out. */
  getChipId(item: SummaryItem): string | number | false {
    return item.data?.tag ?? item.id ?? "none";
  }

  buildItem(item: SummaryItem): SummaryItem {
    item.severity ??= 1;
    return item;
  }

  buildItemActions(item: SummaryItem): readonly ChipAction[] {
    return item.actions ?? [];
  }

  /** Nothing drops the chip. */
  buildChip(chip: Chip): Chip | undefined {
    const { label, icon } = this.opts;
    if (label !== undefined) chip.label = label;
    if (icon !== undefined) chip.icon = icon;
    return chip;
  }

  buildChipActions(
    chip: Chip,
    { chipTemplatesMap }: { chipTemplatesMap: ChipTemplates },
  ): readonly ChipAction[] {
    const { linkVzor, addActions = [] } = this.staticOpts;
    const vars = chip.templateVars ?? chip.items[0]?.templateVars ?? {};
    const templates = (linkVzor && chipTemplatesMap[linkVzor]) || [];
    return [
      ...chip.actions,
      ...templates.map(({ id, title }) => ({
        icon: "copyright",
        label: `vzor: ${title}`,
        callback: insertTemplate(id, title, vars),
      })),
      ...addActions.flatMap((name) => standardActions[name](chip)),
    ];
  }
}
