import type { ScoreResult } from "../../../../../shared/score-calculator.ts";
import { SummaryChip } from "../summary-chip.ts";
import type { Chip } from "../types.ts";
import { dateText, plain } from "../utils.ts";

/** The ten-year risk of a cardiovascular death, in per cent. */
export class ChipScore extends SummaryChip {
  override buildChip(chip: Chip): Chip | undefined {
    super.buildChip(chip);
    const result: (ScoreResult & { isPayable?: boolean }) | undefined = chip.items[0]?.data;
    if (!result) return undefined;
    const { score, color, date, isPayable } = result;
    chip.label = "SKORE";
    if (!color) {
      // Something was measured that the chart does not know.
      chip.value = "?";
      chip.title = String(score);
      return chip;
    }
    chip.value = `${plain(score)} % <small>${dateText(date)}</small>`;
    chip.color = `var(--risk-${color})`;
    if (isPayable) chip.title = "Vyhodnotenie rizika možno vykázať";
    return chip;
  }
}
