import { afterAll, beforeAll, expect, it } from "vitest";
import { type Carets, openCarets } from "./random-carets.ts";

let carets: Carets;
beforeAll(async () => {
  carets = await openCarets();
});
afterAll(() => carets.close());

// `npm run carets` goes on from here, with rows that nobody has tried yet.
it("a hand with a mouse changes what it sees selected, and nothing else", async () => {
  for (let seed = 1; seed <= 40; seed++) {
    const { row, faults } = await carets.run(seed);
    expect(faults, `row ${seed}: ${row}`).toEqual([]);
  }
});
