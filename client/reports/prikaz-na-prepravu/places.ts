/** Where the transport order has its boxes, on each of its papers. */
import { area, type Place } from "../runtime/index.ts";

/** Words of the paper, and how wide the mark is that crosses them out. */
export const words = {
  walking: ["chodiaca", 11, 7],
  seated: ["sediaca", 9, 6],
  lying: ["ležiaca", 9, 5],
  escorted: ["so sprievodcom", 19, 15],
  RLP: ["RLP", 5, 3],
  RZP: ["RZP", 5, 3],
  MIJ: ["MIJ", 5, 3],
  DS: ["DS", 4, 2],
  LSPP: ["LSPP", 6, 4],
} as const satisfies { [mark: string]: readonly [text: string, width: number, letters: number] };
/**
 * A word added to `words` widens this type, but the compiler does not ask for its position. It
 * needs a row in each of the three papers by hand; without one in `fullPaper` the drawing would
 * put the word at 0, 0.
 */
export type Mark = keyof typeof words;

/**
 * A row is a name, the distance from the left, the distance from the top and sometimes a style.
 * The names are the keys of the values that the form fills in, so renaming one means renaming it
 * there too. A paper may leave a name out: `igazPaper` alone has a row for "doctor".
 */
export type Row = Place<
  | Mark
  | "patient"
  | "rc"
  | "insurer"
  | "address"
  | "arrival"
  | "diagnosis"
  | "escortReason"
  | "from"
  | "to"
  | "kind"
  | "reason"
  | "date"
  | "doctor"
>;

/** Two lines, down to the next row. */
const twoLines = (width: number): string => `${area(width, 4)}; line-height: 11px`;

/** Printed with the paper itself. */
export const fullPaper: readonly Row[] = [
  ["patient", 43, 10],
  ["rc", 43, 14],
  ["insurer", 111, 14],
  ["address", 20, 18],
  ["arrival", 58, 22],
  ["diagnosis", 23, 27],
  ["escortReason", 50, 31],
  ["from", 20, 35, twoLines(45)],
  ["to", 71, 35, twoLines(48)],
  ["kind", 48, 44],
  ["reason", 6, 52, area(113, 6)],
  ["date", 18, 64],
  ["walking", 51, 27],
  ["seated", 65, 27],
  ["lying", 77, 27],
  ["escorted", 88, 27],
  ["RLP", 21, 39.5],
  ["RZP", 29, 39.5],
  ["MIJ", 37, 39.5],
  ["DS", 44, 39.5],
  ["LSPP", 50, 39.5],
];

/** The printing IGAZ 412 */
export const igazPaper: readonly Row[] = [
  ["patient", 47, 9],
  ["rc", 47, 14],
  ["insurer", 125, 14],
  ["address", 24, 19],
  ["arrival", 62, 23],
  ["diagnosis", 36, 28],
  ["escortReason", 54, 34],
  ["from", 27, 41, twoLines(50)],
  ["to", 82, 41, twoLines(62)],
  ["kind", 69, 53],
  ["reason", 12, 59, area(134, 6)],
  ["date", 22, 70],
  ["doctor", 22, 76],
  ["walking", 69, 27],
  ["seated", 84, 27],
  ["lying", 99, 27],
  ["escorted", 112, 27],
  ["RLP", 29, 45],
  ["RZP", 37, 45],
  ["MIJ", 45, 45],
  ["DS", 52, 45],
  ["LSPP", 58, 45],
];

/**
 * Used when neither the drawn paper nor IGAZ is chosen; it has no row for "kind" or "doctor". The
 * widths are bound to the positions beside them: "from" begins at 24 and is 50 wide, so it ends at
 * 74, before "to" at 79, which ends at 144 on a sheet of 148. "reason" reaches from 56 down to 61,
 * where "date" begins.
 */
export const standardPaper: readonly Row[] = [
  ["patient", 47, 6],
  ["rc", 47, 11],
  ["insurer", 115, 11],
  ["address", 24, 16],
  ["arrival", 62, 21],
  ["diagnosis", 30, 26.5],
  ["escortReason", 54, 32],
  ["from", 24, 42, twoLines(50)],
  ["to", 79, 42, twoLines(65)],
  ["reason", 10, 56, area(136, 5)],
  ["date", 17, 61],
  ["walking", 73, 27],
  ["seated", 87, 27],
  ["lying", 99, 27],
  ["escorted", 110, 27],
  ["RLP", 24, 46.5],
  ["RZP", 32, 46.5],
  ["MIJ", 40, 46.5],
  ["DS", 47, 46.5],
  ["LSPP", 53, 46.5],
];
