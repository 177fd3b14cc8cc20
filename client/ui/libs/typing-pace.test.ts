/*
 * Feeds made-up key events to `learnPace` and reads the resulting rest; the clock and the learned
 * gap carry over between `write` calls, so their order matters.
 */
import { expect, it } from "vitest";
import { learnPace, restAfterTyping } from "./typing-pace.ts";

let timeStamp = 0;
function write(gap: number, letters: number, { repeat = false } = {}): number {
  for (let at = 0; at < letters; at++) {
    timeStamp += gap;
    learnPace({ key: "a", timeStamp, repeat, getModifierState: () => false } as unknown as KeyboardEvent);
  }
  return restAfterTyping();
}

it("knows another hand after ten letters, and learns nothing from a scanner, a held key or a thought", () => {
  expect(write(100, 10)).toBe(700);
  // Ten gaps of 700 raise the learned gap from about 129 to 608, which gives a rest of about 1734.
  const slow = write(700, 10);
  // The next letter comes long before.
  expect(slow).toBeGreaterThan(1500);
  expect([write(5, 10), write(50, 30, { repeat: true }), write(3000, 5)]).toEqual([slow, slow, slow]);
  expect(write(100, 10)).toBeLessThan(900);
});
