/** The boxes of Medirex's request, whose stickers stand upright or, on another paper, lie. */
import { defineForm, isOn, type Place, place, spaced } from "../runtime/index.ts";
import { medirexPaper, medirexValues } from "../runtime/medirex.ts";

/**
 * Ties the first element of each row to a key that medirexValues returns, so a misspelt name fails
 * type checking.
 */
type Row = Place<keyof ReturnType<typeof medirexValues>>;

const wide = spaced(3.2);
/**
 * Each row holds a value's name, its two coordinates and an optional style. It is a list and not
 * an object by name because "date" is printed at two places.
 */
const upright: readonly Row[] = [
  ["rc", 11, 13, wide],
  ["code", 11, 13],
  ["lastName", 11, 20, wide],
  ["firstName", 11, 27, wide],
  ["address", 11, 34],
  ["firstDg", 116, 13, wide],
  ["secondDg", 116, 19, wide],
  ["date", 111, 35, wide],
  ["date", 111, 49, wide],
  ["insurer", 121, 42, wide],
  ["practice", 165, 13, wide],
  ["doctor", 180.6, 20, wide],
  ["recommendingPractice", 165, 27, wide],
  ["recommendingDoctor", 180.6, 34, wide],
];

const narrow = spaced(2.2);
const dateStyle = `${narrow}; font: 11px Arial, sans-serif`;
const horizontal: readonly Row[] = [
  ["rc", 11, 13, narrow],
  ["code", 11, 13],
  ["lastName", 11, 20, narrow],
  ["firstName", 11, 27, narrow],
  ["address", 11, 34],
  ["firstDg", 116, 13, narrow],
  ["secondDg", 116, 19, narrow],
  ["date", 109, 32.5, dateStyle],
  ["date", 109, 47, dateStyle],
  ["insurer", 120, 40, narrow],
  ["practice", 175, 13, narrow],
  ["doctor", 183, 19, narrow],
  ["recommendingPractice", 175, 26, narrow],
  ["recommendingDoctor", 183, 32, narrow],
];

defineForm({
  ...medirexPaper,
  // Gives one sheet either way; the flag decides on both the table of positions and the way the
  // values are prepared.
  sheets(job, rec) {
    const { horizontalBarcode, p } = job.data;
    if (!isOn(horizontalBarcode)) return [place(upright, medirexValues(job, rec))];
    // Here rc must come after the spread to replace the one from medirexValues. It loses its
    // slash, so "123456/7890" becomes "1234567890"; a patient without rc passes undefined.
    return [place(horizontal, { ...medirexValues(job, rec, " "), rc: p.rc?.replace("/", "") })];
  },
});
