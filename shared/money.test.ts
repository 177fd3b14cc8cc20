/*
 * Checks that sums and rounding of amounts stay exact to the cent.
 */
import { expect, test } from "vitest";
import { amountText, roundAmount, sumAmounts } from "./money.ts";

test("amounts are added as decimals, whether they come as numbers or as texts", () => {
  // 0.1 + 0.2 + 12.5 + 2.5 makes 15.3; the last three entries count as 0.
  expect(sumAmounts([0.1, 0.2, "12.50", "2,5", undefined, false, "x"])).toBe(15.3);
  expect(sumAmounts(Array(1000).fill(1.005))).toBe(1005);
});

test.each([
  [1.005, "1.01"],
  [0.335 * 3, "1.01"],
  [0.125, "0.13"],
  ["1.00499", "1.00"],
  [1234567.885, "1234567.89"],
  [null, "0.00"],
])("halves of a cent go up: %s is written %s", (amount, text) => {
  expect(amountText(amount)).toBe(text);
  expect(roundAmount(amount)).toBe(Number(text));
});
