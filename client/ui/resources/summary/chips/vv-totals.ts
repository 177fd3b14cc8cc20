/*
 * Sums points by performance code for the open record and for the month, and lists both in a
 * table. buildChip returns undefined, so no chip appears, if totals are missing or neither side
 * has a code.
 */
import { escapeHtml } from "../../../../../shared/html-text.ts";
import type { PatientSummaryData } from "../../../../../shared/summary/types.ts";
import { SummaryChip } from "../summary-chip.ts";
import type { Chip } from "../types.ts";

type Totals = NonNullable<PatientSummaryData["vv-totals"]>["value"];
type Points = Totals["month"];

const sum = (points: Points): number => Object.values(points).reduce((total, { body }) => total + body, 0);
const format = (points: number): string => points.toLocaleString("sk-SK");

/** Points of the open record and of the accounting month, with the performances that they come from. */
export class ChipVvTotals extends SummaryChip {
  override buildChip(chip: Chip): Chip | undefined {
    const totals: Totals | undefined = chip.items[0]?.data?.value;
    if (!totals) return undefined;
    const { hr, month } = totals;
    const ofRecord: Points = hr || {};
    // Codes of either side, each once: with A 10 in the record and A 10, B 5 in the month, the
    // rows are A 10 10 and B 0 5, and the value is "10 / 15".
    const codes = [...new Set([...Object.keys(ofRecord), ...Object.keys(month)])];
    if (codes.length === 0) return undefined;
    super.buildChip(chip);
    chip.title = "Body za otvorený dekurz / za mesiac";
    // A dash means that there is no open record; an open one without performances shows 0.
    chip.value = `${hr ? format(sum(hr)) : "–"} / ${format(sum(month))}`;
    const rows = codes.map((code) => {
      const cells = [ofRecord, month].map((points) => `<td>${format(points[code]?.body ?? 0)}</td>`);
      return `<tr><td>${escapeHtml(code)}</td>${cells.join("")}</tr>`;
    });
    chip.html = `<table><tr><th>Výkon</th><th>Dekurz</th><th>Mesiac</th></tr>${rows.join("")}</table>`;
    return chip;
  }
}
