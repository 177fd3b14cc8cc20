/**
 * The SCORE chart for countries of high risk: the risk in per cent of dying of a cardiovascular disease within ten
 * years. The rows below are the cells that were at hand; all others are missing and give no result. Fill in further
 * rows only from the printed chart of the European Society of Cardiology.
 */

export const ages = [40, 50, 55, 60, 65];
export const pressures = [120, 140, 160, 180];
export const cholesterols = [4, 5, 6, 7, 8];

type Row = [sex: "m" | "f", smoker: boolean, age: number, syst: number, score: number[]];

/** One risk for each value of `cholesterols`. */
const rows: Row[] = [
  ["m", false, 40, 120, [0, 0, 1, 1, 1]],
  ["m", false, 40, 140, [0, 1, 1, 1, 1]],
  ["m", false, 40, 160, [1, 1, 1, 1, 1]],
  ["m", false, 40, 180, [1, 1, 1, 2, 2]],
  ["m", false, 50, 120, [1, 1, 2, 2, 2]],
  ["m", false, 50, 140, [2, 2, 2, 3, 3]],
];

export interface Score {
  /** Per cent. */
  SCORE: number;
  /** Band of the chart, 1 (green) to 7. */
  color: number;
}

/** How a value finds its key: the nearest one above or below; with a star the last key takes what lies beyond. */
export type MatchStrategy = "<=" | "<=*" | ">=" | "*>=";

export interface ChartNode {
  /** The variable tested here. */
  priority?: string[];
  next?: { [variable: string]: { [key: string]: ChartNode } };
  /** Null for a missing cell. */
  value?: Score | null;
  /** Spelled as the chart files spell it. */
  matchStategy?: { [variable: string]: MatchStrategy };
}

/** The highest risk of each colour band but the last. */
const bands = [0, 1, 2, 4, 9, 14];

function cell(sex: string, smoker: boolean, age: number, syst: number, cholest: number): ChartNode {
  const row = rows.find((r) => r[0] === sex && r[1] === smoker && r[2] === age && r[3] === syst);
  const SCORE = row?.[4][cholesterols.indexOf(cholest)];
  if (SCORE === undefined) return { value: null };
  return { value: { SCORE, color: bands.filter((highest) => SCORE > highest).length + 1 } };
}

function branch<T extends string | number | boolean>(
  variable: string,
  keys: T[],
  child: (key: T) => ChartNode,
): ChartNode {
  const children = Object.fromEntries(keys.map((key) => [String(key), child(key)]));
  return { priority: [variable], next: { [variable]: children } };
}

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
