/**
 * The SCORE chart of the European Society of Cardiology for countries of high risk: the risk in per cent of dying of a
 * cardiovascular disease within ten years.
 */

export const ages = [40, 50, 55, 60, 65];
/**
 * Pressure is matched upwards: 130 takes the key 140, and 200, above them all, takes the last key,
 * 180. An age is matched downwards instead: 52 takes 50, and 39 takes the first key, 40.
 */
export const pressures = [120, 140, 160, 180];
/**
 * A value's place here is also its place in the `score` list of a row, so order and length must
 * agree with the rows. A measured 5.2 is matched upwards to 6, the third place.
 */
export const cholesterols = [4, 5, 6, 7, 8];

/**
 * The first four fields together name one line of the chart, and no two rows share all four.
 */
type Row = [sex: "m" | "f", smoker: boolean, age: number, syst: number, score: number[]];

/** One risk for each value of `cholesterols`. */
const rows: Row[] = [
  ["f", false, 40, 120, [0, 0, 0, 0, 0]],
  ["f", false, 40, 140, [0, 0, 0, 0, 0]],
  ["f", false, 40, 160, [0, 0, 0, 0, 0]],
  ["f", false, 40, 180, [0, 0, 0, 0, 0]],
  ["f", false, 50, 120, [0, 0, 1, 1, 1]],
  ["f", false, 50, 140, [0, 1, 1, 1, 1]],
  ["f", false, 50, 160, [1, 1, 1, 1, 1]],
  ["f", false, 50, 180, [1, 1, 1, 2, 2]],
  ["f", false, 55, 120, [1, 1, 1, 1, 1]],
  ["f", false, 55, 140, [1, 1, 1, 1, 2]],
  ["f", false, 55, 160, [1, 2, 2, 2, 3]],
  ["f", false, 55, 180, [2, 2, 3, 3, 4]],
  ["f", false, 60, 120, [1, 1, 2, 2, 2]],
  ["f", false, 60, 140, [2, 2, 2, 3, 3]],
  ["f", false, 60, 160, [3, 3, 3, 4, 5]],
  ["f", false, 60, 180, [4, 4, 5, 6, 7]],
  ["f", false, 65, 120, [2, 2, 3, 3, 4]],
  ["f", false, 65, 140, [3, 3, 4, 5, 6]],
  ["f", false, 65, 160, [5, 5, 6, 7, 8]],
  ["f", false, 65, 180, [7, 8, 9, 10, 12]],
  ["f", true, 40, 120, [0, 0, 0, 0, 0]],
  ["f", true, 40, 140, [0, 0, 0, 0, 0]],
  ["f", true, 40, 160, [0, 0, 0, 0, 0]],
  ["f", true, 40, 180, [0, 0, 0, 1, 1]],
  ["f", true, 50, 120, [1, 1, 1, 1, 1]],
  ["f", true, 50, 140, [1, 1, 1, 1, 2]],
  ["f", true, 50, 160, [1, 2, 2, 2, 3]],
  ["f", true, 50, 180, [2, 2, 3, 3, 4]],
  ["f", true, 55, 120, [1, 1, 2, 2, 2]],
  ["f", true, 55, 140, [2, 2, 2, 3, 3]],
  ["f", true, 55, 160, [3, 3, 4, 4, 5]],
  ["f", true, 55, 180, [4, 5, 5, 6, 7]],
  ["f", true, 60, 120, [2, 3, 3, 4, 4]],
  ["f", true, 60, 140, [3, 4, 5, 5, 6]],
  ["f", true, 60, 160, [5, 6, 7, 8, 9]],
  ["f", true, 60, 180, [8, 9, 10, 11, 13]],
  ["f", true, 65, 120, [4, 5, 5, 6, 7]],
  ["f", true, 65, 140, [6, 7, 8, 9, 11]],
  ["f", true, 65, 160, [9, 10, 12, 13, 16]],
  ["f", true, 65, 180, [13, 15, 17, 19, 22]],
  ["m", false, 40, 120, [0, 0, 1, 1, 1]],
  ["m", false, 40, 140, [0, 1, 1, 1, 1]],
  ["m", false, 40, 160, [1, 1, 1, 1, 1]],
  ["m", false, 40, 180, [1, 1, 1, 2, 2]],
  ["m", false, 50, 120, [1, 1, 2, 2, 2]],
  ["m", false, 50, 140, [2, 2, 2, 3, 3]],
  ["m", false, 50, 160, [2, 3, 3, 4, 5]],
  ["m", false, 50, 180, [4, 4, 5, 6, 7]],
  ["m", false, 55, 120, [2, 2, 3, 3, 4]],
  ["m", false, 55, 140, [3, 3, 4, 5, 6]],
  ["m", false, 55, 160, [4, 5, 6, 7, 8]],
  ["m", false, 55, 180, [6, 7, 8, 10, 12]],
  ["m", false, 60, 120, [3, 3, 4, 5, 6]],
  ["m", false, 60, 140, [4, 5, 6, 7, 9]],
  ["m", false, 60, 160, [6, 7, 9, 10, 12]],
  ["m", false, 60, 180, [9, 11, 13, 15, 18]],
  ["m", false, 65, 120, [4, 5, 6, 7, 9]],
  ["m", false, 65, 140, [6, 8, 9, 11, 13]],
  ["m", false, 65, 160, [9, 11, 13, 15, 18]],
  ["m", false, 65, 180, [14, 16, 19, 22, 26]],
  ["m", true, 40, 120, [1, 1, 1, 1, 1]],
  ["m", true, 40, 140, [1, 1, 1, 2, 2]],
  ["m", true, 40, 160, [1, 2, 2, 2, 3]],
  ["m", true, 40, 180, [2, 2, 3, 3, 4]],
  ["m", true, 50, 120, [2, 3, 3, 4, 5]],
  ["m", true, 50, 140, [3, 4, 5, 6, 7]],
  ["m", true, 50, 160, [5, 6, 7, 8, 10]],
  ["m", true, 50, 180, [7, 8, 10, 12, 14]],
  ["m", true, 55, 120, [4, 4, 5, 6, 8]],
  ["m", true, 55, 140, [5, 6, 8, 9, 11]],
  ["m", true, 55, 160, [8, 9, 11, 13, 16]],
  ["m", true, 55, 180, [12, 13, 16, 19, 22]],
  ["m", true, 60, 120, [6, 7, 8, 10, 12]],
  ["m", true, 60, 140, [8, 10, 12, 14, 17]],
  ["m", true, 60, 160, [12, 14, 17, 20, 24]],
  ["m", true, 60, 180, [18, 21, 24, 28, 33]],
  ["m", true, 65, 120, [9, 10, 12, 14, 17]],
  ["m", true, 65, 140, [13, 15, 17, 20, 24]],
  ["m", true, 65, 160, [18, 21, 25, 29, 34]],
  ["m", true, 65, 180, [26, 30, 35, 41, 47]],
];

/**
 * What a leaf of the chart holds. `Chart.eval` hands it back as `result`, and `calcSCORE` passes
 * both numbers on.
 */
export interface Score {
  /** Per cent. */
  SCORE: number;
  /** Band of the chart, 1 (green) to 7. */
  color: number;
}

/** How a value finds its key: the nearest one above or below; with a star the last key takes what lies beyond. */
export type MatchStrategy = "<=" | "<=*" | ">=" | "*>=";

/**
 * A node either tests one variable and has `next`, or is a leaf with a `value`. `Chart.eval` goes
 * down for as long as it finds `next`.
 */
export interface ChartNode {
  /** The variable tested here. */
  priority?: string[];
  /**
   * The outer key is the variable, the inner one its value as text: true is found under "true", 50
   * under "50".
   */
  next?: { [variable: string]: { [key: string]: ChartNode } };
  value?: Score;
  /** Spelled as the chart files spell it. */
  matchStategy?: { [variable: string]: MatchStrategy };
}

/** The highest risk of each colour band but the last. */
const bands = [0, 1, 2, 4, 9, 14];

/**
 * Makes the leaf for one exact combination of keys. Measured values never come here; they are
 * matched to keys when the chart is walked.
 */
function cell(sex: string, smoker: boolean, age: number, syst: number, cholest: number): ChartNode {
  // Each combination of the key lists needs its row, because the cast below would hide a gap.
  // Whoever adds an age or a pressure must add its rows too.
  const row = rows.find((r) => r[0] === sex && r[1] === smoker && r[2] === age && r[3] === syst);
  const SCORE = row?.[4][cholesterols.indexOf(cholest)] as number;
  // Each limit that the risk exceeds adds one to the colour: 0 exceeds none and gives 1, 4 exceeds
  // 0, 1 and 2 and gives 4, and 15 exceeds all six and gives 7.
  return { value: { SCORE, color: bands.filter((highest) => SCORE > highest).length + 1 } };
}

/**
 * Makes a node that tests `variable`, with one child for each key. `child` is called at once, so
 * nested calls build the whole tree below before the node is returned.
 */
function branch<T extends string | number | boolean>(
  variable: string,
  keys: T[],
  child: (key: T) => ChartNode,
): ChartNode {
  const children = Object.fromEntries(keys.map((key) => [String(key), child(key)]));
  // The name stands in both places because `Chart.eval` takes it from `priority` and then looks it
  // up in `next`.
  return { priority: [variable], next: { [variable]: children } };
}

/**
 * The whole chart, built once when the module loads. The strategies stand at the root, where
 * `Chart.eval` looks for them at every depth; sex and smoking have none and must match exactly. A
 * smoking man of 52 with 150 and 5.5 goes through m, true, 50, 160 and 6 to a risk of 7 and colour
 * 5.
 */
export const scoreSr: ChartNode = {
  matchStategy: { age: "*>=", syst: "<=*", cholest: "<=*" },
  ...branch("sex", ["m", "f"], (sex) =>
    branch("smoker", [false, true], (smoker) =>
      branch("age", ages, (age) =>
        branch("syst", pressures, (syst) =>
          branch("cholest", cholesterols, (cholest) => cell(sex, smoker, age, syst, cholest)),
        ),
      ),
    ),
  ),
};
