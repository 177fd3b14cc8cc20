/** The official proposal. A practice may put a scan of its own here (`scan`). */
import { drawing } from "../runtime/drawing.ts";

/** The paper was measured in pixels of a screen. */
export const mm = (pixels: number): number => (pixels * 25.4) / 96;

/**
 * Text, left and top, in the same pixels as the rows of the form. A word beside a box starts 14 px
 * right of the tick, as "ústavná" at 182 does for the tick at 168. The title is not in this table
 * because it needs a size and a style of its own.
 */
const labels = [
  ["Poisťovňa", 305, 80],
  ["Meno a priezvisko", 25, 128],
  ["Rodné číslo", 25, 152],
  ["Tel.", 294, 152],
  ["Bydlisko", 25, 177],
  ["PSČ", 324, 200],
  ["Identifikačná skupina - číslo", 25, 248],
  ["a", 198, 248],
  ["Hlavná diagnóza", 318, 248],
  ["Vedľajšie diagnózy", 25, 268],
  ["Kúpeľná starostlivosť", 25, 299],
  ["ústavná", 182, 299],
  ["ambulantná", 261, 299],
  ["detská", 354, 299],
  ["Stupeň naliehavosti", 25, 315],
  ["1", 182, 315],
  ["2", 261, 315],
  ["Dátum", 382, 315],
  ["Sprievodca pre pobyt", 25, 331],
  ["áno", 182, 331],
  ["nie", 261, 331],
  ["Lekárska správa", 25, 555],
  ["Pacienti", 25, 578],
  ["chodiaci", 144, 578],
  ["mobilní pomocou barlí", 251, 578],
  ["na vozíku", 412, 578],
  ["Výška", 45, 599],
  ["Hmotnosť", 200, 599],
  ["Tlak", 348, 599],
  ["Pulz", 452, 599],
  ["Anamnéza a terajšie ochorenie", 25, 615],
  ["Laboratórne a doplňujúce vyšetrenia", 25, 689],
  ["Dátum", 226, 689],
  ["FW", 348, 689],
  ["/", 403, 689],
  ["Moč", 450, 689],
  ["KO", 535, 689],
  ["EKG", 25, 721],
  ["Iné", 25, 737],
  ["Objektívny nález so zhodnotením funkčného stavu", 25, 788],
  ["Zdôvodnenie sprievodcu pre pobyt", 25, 920],
  ["Pečiatka a podpis lekára", 540, 1030],
] as const;

/** Upper left corners of the boxes that are ticked. */
const boxes = [
  [168, 299],
  [247, 299],
  [340, 299],
  [168, 315],
  [247, 315],
  [168, 331],
  [247, 331],
  [130, 578],
  [237, 578],
  [398, 578],
] as const;

/** For the insurer's code, and for a birth number around its slash. */
const letters = [
  [366, 80, 13.8, 15, 2],
  [141.5, 152, 13.3, 15, 6],
  [232, 152, 13.3, 15, 4],
  [399.5, 248, 12.2, 15, 6],
] as const;

/**
 * Pixels become millimetres here: 744 by 1053 px is about 196.9 by 278.6 mm. The tables above must
 * therefore hold raw pixels, or they would be converted twice. Around the corner 168, 299 the box
 * runs from 164 to 175 and from 299 to 310, a square of 11 px; the first box is the frame of the
 * sheet. `as const` keeps the tuples, which would otherwise widen to arrays of mixed items.
 */
export const paper = drawing({
  size: [mm(744), mm(1053)],
  labels: [
    ["Návrh na kúpeľnu starostlivosť", mm(250), mm(35), 5, "font-weight: bold"],
    ...labels.map(([text, left, top]) => [text, mm(left), mm(top)] as const),
  ],
  dotted: [
    [mm(148), mm(142), mm(480)],
    [mm(313), mm(166), mm(480)],
    [mm(148), mm(191), mm(480)],
    [mm(348), mm(214), mm(480)],
    [mm(520), mm(1028), mm(715)],
  ],
  boxes: [
    [mm(12), mm(12), mm(732), mm(1045)],
    ...boxes.map(([left, top]) => [mm(left - 4), mm(top), mm(left + 7), mm(top + 11)] as const),
  ],
  combs: letters.map(
    ([left, top, width, height, count]) => [mm(left), mm(top - 1), mm(width), mm(height), count] as const,
  ),
});
