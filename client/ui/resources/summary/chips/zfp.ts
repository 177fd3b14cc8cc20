/*
 * Turns the measurements of a record into one line of HTML with units, and adds a body surface
 * computed from height and weight. The chip takes the first item; _valueToString filters its
 * fields, and measurement() formats each with its unit from MMAP.
 */
import { asNumber } from "../../../../../shared/scalar.ts";
import { createCbNavigateToHistoryAndApplyMask } from "../../../commands/callbacks.ts";
import { RecordChip } from "../record-chip.ts";
import type { Chip, ChipAction, SummaryItem } from "../types.ts";
import { dateText, type NumberRanges, plain, severityByNumberRange } from "../utils.ts";

/** Units by measure. */
export const MMAP: { readonly [field: string]: string | undefined } = {
  weight: "kg",
  height: "cm",
  _surface: "m2",
  bmi: "BMI",
  temp: "°C",
  sys: "mmHg",
  diast: "mmHg",
  pulse: "/min",
  sf: "/min",
  df: "/min",
  oh: "cm",
  op: "cm",
  o2: "%",
};

/**
 * The keys are severities: a BMI of 37 falls under 4.
 */
const bmiRanges: NumberRanges = {
  3: { min: 30, max: 35 },
  4: { min: 35, max: 40 },
  5: { min: 40, max: 99999 },
};

/** Too rare to take a place in the chip. */
const HIDDEN = ["op", "oh", "df", "o2", "temp"];

/**
 * Rounds up to two decimals, never to the nearest: 1.231 gives 1.24.
 */
const roundUp = (value: number): number => Math.ceil(value * 100) / 100;

/** The body's surface in m², by several authors. Centimetres and kilograms, or inches and pounds. */
export function calcBodySurfaceArea(height: number, weight: number, metric = true) {
  // Metric input goes to inches and back, so H is in centimetres for both systems; W below ends in
  // kilograms likewise.
  const H = height * (metric ? 0.3937 : 1) * 2.54;
  const W = weight * (metric ? 2.2046 : 1) * 0.4536;
  // The bbsa formula takes the weight in grams, the others in kilograms.
  const grams = 1000 * W;
  const areas = {
    mbsa: Math.sqrt(H * W) / 60,
    dbsa: 0.20247 * (H / 100) ** 0.725 * W ** 0.425,
    hbsa: 0.024265 * H ** 0.3964 * W ** 0.5378,
    gbsa: 0.0235 * H ** 0.42246 * W ** 0.51456,
    bbsa: 0.0003207 * H ** 0.3 * grams ** (0.7285 - 0.0188 * Math.log10(grams)),
  };
  const values = Object.values(areas);
  // The mean is taken before rounding, so the rounded parts don't push it up. For 170 cm and 70 kg
  // dbsa is 1.81 and mbsa 1.82.
  const absa = values.reduce((sum, area) => sum + area, 0) / values.length;
  return {
    mbsa: roundUp(areas.mbsa),
    dbsa: roundUp(areas.dbsa),
    hbsa: roundUp(areas.hbsa),
    gbsa: roundUp(areas.gbsa),
    bbsa: roundUp(areas.bbsa),
    absa: roundUp(absa),
  };
}

/**
 * An empty value and the text "0" both count as not measured.
 */
const isMeasured = (value: unknown): boolean => Boolean(value) && value !== "0";

function measurement(field: string, value: string): string {
  // Only the BMI is rated; the other measures, and a BMI outside the ranges, get no severity
  // class.
  const severity = field === "bmi" ? severityByNumberRange(value, bmiRanges) : undefined;
  const unit = MMAP[field] ?? "";
  return severity === undefined
    ? `${plain(value)}<small>${unit}</small>`
    : `<span class="value sev-${severity}">${plain(value)}</span><small class="sev-${severity}">${unit}</small>`;
}

/** Physical parameters: a chip for each record that holds the latest value of some of them. */
export class ChipZfp extends RecordChip {
  override buildItem(item: SummaryItem): SummaryItem {
    super.buildItem(item);
    item.label = `Meranie: ${dateText(item.time)}`;
    return item;
  }

  override buildChip(chip: Chip): Chip | undefined {
    super.buildChip(chip);
    const [first] = chip.items;
    chip.label = dateText(first?.time, "MM/YY");
    chip.value = this._valueToString(first?.data ?? {});
    chip.html = true;
    chip.viewModelDlg = () => import("../../patient/overview/patient-overview-dialog.vue");
    return chip;
  }

  override buildChipActions(...args: Parameters<RecordChip["buildChipActions"]>): readonly ChipAction[] {
    const mask = { "*": { hide: true }, zfp: { hide: true } };
    return [
      ...super.buildChipActions(...args),
      { label: "Merania v historii", callback: createCbNavigateToHistoryAndApplyMask(mask) },
    ];
  }

  /** Pressure and pulse come last, whatever their place among the measures. */
  _valueToString(data: { [field: string]: string }): string {
    const { weight, height } = data;
    const area = calcBodySurfaceArea(asNumber(height), asNumber(weight)).dbsa;
    // Written into the item's own data, with a decimal comma, so that it passes through the same
    // filter and formatting as the measures. An area of 0 or NaN fails the comparison and adds
    // nothing.
    if (area > 0) data["_surface"] = String(area).replace(".", ",");

    // Pressure is taken out here because its two fields make one entry, such as 120/80 with a
    // single unit; it appears only if both were measured.
    const { sys, diast, ...others } = Object.fromEntries(
      Object.entries(data).filter(([field, value]) => !HIDDEN.includes(field) && isMeasured(value)),
    );
    const parts: string[] = [];
    let pulse: string | undefined;
    for (const [field, value] of Object.entries(others)) {
      // Both fields share one place at the end; if a record has both, the later one wins.
      if (field === "pulse" || field === "sf") pulse = value;
      else parts.push(measurement(field, value));
    }
    if (sys && diast) parts.push(`${plain(sys)}/${measurement("diast", diast)}`);
    if (pulse) parts.push(measurement("pulse", pulse));
    // Wide enough for several lines.
    return parts.join('<span class="comma">,</span><wbr>');
  }
}
