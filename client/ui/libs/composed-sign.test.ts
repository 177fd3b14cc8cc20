/*
 * Checks that the accent taken from a key, joined to the bare letter, gives a single sign, with
 * and without Shift and on the digits.
 */
import { expect, it } from "vitest";
import { accentOf, join } from "./composed-sign.ts";

it.each([
  ["ď", "d", { code: "Equal", shiftKey: true }],
  ["ó", "o", { code: "Equal", shiftKey: false }],
  // Behind AltGr, where a Hungarian keyboard has them.
  ["ľ", "l", { code: "Digit2", shiftKey: false }],
  ["ý", "y", { code: "Digit9", shiftKey: false }],
])("%s is whole again when the system has forgotten its accent", (sign, letter, key) => {
  expect(join(accentOf(key), letter)).toBe(sign);
});
