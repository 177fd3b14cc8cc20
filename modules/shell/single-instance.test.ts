/*
 * Races twenty starts in one process for the same folder's lock, then releases it and takes it
 * again.
 */
import { expect, it } from "vitest";
import { takeSingleInstance } from "./single-instance.ts";

it("lets one of many starts through, tells it of the others, and the next one when it has gone", async () => {
  const folder = `/test/${process.pid}`;
  const told: string[] = [];
  const starts = await Promise.all(
    Array.from({ length: 20 }, (_, index) =>
      takeSingleInstance(folder, [`start ${index}`], ([word = ""]) => told.push(word)),
    ),
  );
  const [first, ...others] = starts.filter((instance) => instance !== undefined);
  expect(others).toEqual([]);
  // The holder may read the last words after their sender has finished, hence the wait for 20 - 1
  // = 19.
  await expect.poll(() => new Set(told).size).toBe(19);
  first?.release();
  const next = await takeSingleInstance(folder);
  expect(next).toBeDefined();
  next?.release();
});
