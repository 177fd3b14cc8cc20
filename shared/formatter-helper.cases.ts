/*
 * Sample calls for the three text formatters, each listed as a function followed by pairs of
 * arguments and expected result.
 */
import { checkboxEntity, toCurrency, vs } from "./formatter-helper.ts";
import type { CaseTable } from "./vocabulary.cases.ts";

/**
 * `toFixed` rounds the stored binary number: 0.125 is an exact half and gives 0.13, while 1.005 is
 * stored slightly below and gives 1.00.
 */
export const formatterCases: CaseTable = [
  [
    toCurrency,
    [[3], "3.00 EUR"],
    [["7,5"], "7.50 EUR"],
    [[" 12,5 EUR", "CZK"], "12.50 CZK"],
    [["1.234,56"], "1.23 EUR"],
    [[0.125], "0.13 EUR"],
    [[-0.125], "-0.13 EUR"],
    [[10.125], "10.13 EUR"],
    [[1.005], "1.00 EUR"],
    [[2.675], "2.67 EUR"],
    [[-0.001], "-0.00 EUR"],
    [[0], "0.00 EUR"],
    [[undefined], null],
    [[null], null],
    [["dohodou"], "dohodou"],
  ],
  [vs, [["2024/0015"], "20240015"], [["FA-"], ""], [[undefined], ""]],
  [
    checkboxEntity,
    [[1], "&#x2611; "],
    [["áno"], "&#x2611; "],
    [["x"], "&#x2611; "],
    [[0], "&#x2610; "],
    [["nie"], "&#x2610; "],
    [["1"], "&#x2610; "],
    [["X"], "&#x2610; "],
    [[true], "&#x2610; "],
    [[undefined], "&#x2610; "],
  ],
];
