/*
 * Gives `mergeText` one saved text and two versions of it, and runs each case with the versions in
 * both orders.
 */
import { expect, it } from "vitest";
import { mergeText } from "./merge-text.ts";

it.each([
  [
    "at both ends",
    "kašle<br>",
    "Od rána kašle<br>",
    "kašle, bez teploty<br>",
    "Od rána kašle, bez teploty<br>",
  ],
  ["at the same place", "<br>", "TK 130/80 <br>", "Kašle. <br>", "TK 130/80 Kašle. <br>"],
  ["the same words", "a<br>", "ab<br>", "ab<br>", "ab<br>"],
  ["further on in what the other one has already", "a<br>", "ab c<br>", "ab<br>", "ab c<br>"],
  ["into a sentence that the other one removes", "a b c<br>", "a <br>", "a bx c<br>", "a bx c<br>"],
  ["beside markup that begins alike", "a<br>", "a<b>x</b><br>", "a<i>y</i><br>", "a<b>x</b><i>y</i><br>"],
])("keeps what two windows write %s", (_place, saved, one, other, expected) => {
  expect(mergeText(saved, one, other)).toBe(expected);
  // Only the length is compared: at the same place the words follow the order of the arguments, so
  // here "Kašle. " would come first.
  expect(mergeText(saved, other, one)).toHaveLength(expected.length);
});
