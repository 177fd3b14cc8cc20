/*
 * Replays fixed seeds through one shared set of hands; each run first deletes the records that
 * earlier runs left, so the rows don't build on each other.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { type Hands, openHands } from "./random-hands.ts";

let hands: Hands;
beforeAll(async () => {
  hands = await openHands();
});
afterAll(() => hands.close());

// `npm run hands` goes on from here, with rows that nobody has tried yet.
it.each([2, 3, 41, 2043])(
  "quick hands write, print and close for the right patients: row %i",
  async (seed) => {
    const { faults, lost, lostPrints, keys } = await hands.run(seed);
    expect({ faults, lost, lostPrints }, keys).toEqual({ faults: [], lost: 0, lostPrints: 0 });
  },
);

// Seeds divisible by four let reports take keys, so marks may get lost here and only the faults
// count.
it.each([28, 40])("what reports let through of a sentence stands with nobody else: row %i", async (seed) => {
  const { faults, keys } = await hands.run(seed);
  expect(faults, keys).toEqual([]);
});
