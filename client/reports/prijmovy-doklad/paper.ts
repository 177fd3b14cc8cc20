/** The empty receipt. A practice may put a scan of its own here (`scan`). */
import { drawing } from "../runtime/drawing.ts";

/**
 * Describes an empty receipt as plain data for drawing: a frame, dividing lines, dotted lines to
 * write on, and labels. The page is 210 by 297, but everything lies in its upper third, inside the
 * frame that ends at 94.
 */
const bold = "font-weight: bold";

/**
 * Lines run from one point to another: 104, 10 to 104, 39.6 is upright and ends on the first level
 * divider. Dotted ones give start, height and end.
 */
export default drawing({
  size: [210, 297],
  boxes: [[10, 10, 200, 94]],
  lines: [
    [104, 10, 104, 39.6],
    [10, 39.6, 200, 39.6],
    [10, 48.5, 200, 48.5],
    [10, 66, 200, 66],
    [10, 73.8, 200, 73.8],
  ],
  dotted: [
    [20, 21, 102],
    [20, 36, 102],
    [141, 33.6, 198],
    [118, 38.5, 198],
    [24, 43.9, 198],
    [24, 55.9, 132],
    [152, 55.9, 198],
    [24, 59.9, 198],
    [17.6, 63.9, 198],
    [23, 71.9, 198],
    [51, 78.9, 90],
    [106, 83.9, 132],
    [16, 88.5, 70],
    [140, 88.5, 194],
  ],
  labels: [
    ["Poskytovateľ", 11.5, 12],
    ["IČO", 11.5, 32.4],
    ["PRÍJMOVÝ DOKLAD", 106, 15, 7, bold],
    ["Poradové číslo dokladu", 106, 30.4],
    ["Dňa", 106, 35.4],
    ["Pacient", 11.5, 40.4],
    ["Cena", 11.5, 52.4],
    ["Cena s DPH", 134, 52.4],
    ["Slovom", 11.5, 56.4],
    ["Účel", 11.5, 60.4],
    ["Lekár", 11.5, 68.4],
    ["Poradové číslo v denníku", 11.5, 75.4],
    ["Dňa", 98, 80.4],
    ["podpis pacienta", 34, 89],
    ["podpis lekára", 160, 89],
  ],
});
