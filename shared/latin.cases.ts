/*
 * Expected results for the Latin numerals and words of prescriptions, as a table. Each row holds a
 * function, then pairs of its argument list and the result. Two small wrappers turn what is not a
 * plain function call, a constructor and a static table, into rows of the same shape.
 */
import { LatinNumbers } from "./latin.ts";
import type { CaseTable } from "./vocabulary.cases.ts";

/**
 * The static methods can be taken off the class because they call each other through
 * `LatinNumbers`, not through `this`.
 */
const { romanize, romanWords, doplnokToRomanWords } = LatinNumbers;

/**
 * The spread leaves a plain object with the instance's own fields; static members are not among
 * them.
 */
function latinNumbers(quantity: number) {
  return { ...new LatinNumbers(quantity) };
}

/**
 * 109 is every number from 1 to 100, then the nine hundreds from 200 to 1000.
 */
function countOfWords() {
  return Object.keys(LatinNumbers.fixMap).length;
}

/**
 * 199 splits into 100 and 99, hence "centum undecentum"; 1100 into 1000 and 100.
 */
export const latinCases: CaseTable = [
  [latinNumbers, [[12], { number: 12, roman: "XII", words: "duodecim" }]],
  [countOfWords, [[], 109]],
  [
    romanize,
    [[1987], "MCMLXXXVII"],
    [[4], "IV"],
    [[4000], "MMMM"],
    [[0], ""],
    [[2.5], "II"],
    [["20"], "XX"],
    [[-1], ""],
    [["x"], ""],
  ],
  [
    romanWords,
    [[2], "duas"],
    [[18], "duodeviginti"],
    [[21], "viginti unam"],
    [[22], "viginti duo"],
    [[28], "duodetriginta"],
    [[32], "triginta duas"],
    [[97], "nonaginta septem"],
    [[98], "duodecentum"],
    [[99], "undecentum"],
    [[100], "centum"],
    [[101], "centum unam"],
    [[199], "centum undecentum"],
    [[200], "duecenti"],
    [[250], "duecenti quinquaginta"],
    [[300], "trecenti"],
    [[999], "nongenti undecentum"],
    [[1000], "mille"],
    [[1001], "mille unam"],
    [[1100], "mille centum"],
    [[1500], "1500"],
    [["12"], "duodecim"],
    [[12.7], "duodecim"],
    [["2,5"], "duas"],
    [[0], "?0"],
    [[-3], "?-3"],
    [["x"], "?NaN"],
  ],
  [
    doplnokToRomanWords,
    [["tbl flm 20x500 mg"], "(milligrammata quingenti)\nà XX (viginti) tbl flm "],
    [["  tbl 30x100 µg (blis.)", "<br/>"], "(microgrammata centum)<br/>à XXX (triginta) tbl "],
    [["10x(2x5 ml"], "(milliliter quinque)\nà X (decem) "],
    [["tbl 20x500 tbl"], "(??? quingenti)\nà XX (viginti) tbl "],
    [["tbl 30x2,5 mg"], "(milligrammata 2,5)\nà XXX (triginta) tbl "],
    [["tbl 30x0,5 mg"], "(milligrammata 0,5)\nà XXX (triginta) tbl "],
    [["tbl 30x5,0 mg"], "(milligrammata quinque)\nà XXX (triginta) tbl "],
    [["500 mg"], false],
    [["tbl 20x500mg"], false],
    [["tbl"], false],
    [[3], "tres"],
    [["3"], "tres"],
    [[""], "?NaN"],
  ],
];
