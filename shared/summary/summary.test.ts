import { afterAll, expect, it, vi } from "vitest";

vi.spyOn(console, "error").mockImplementation(() => {});
vi.useFakeTimers({ toFake: ["Date"], now: new Date("2024-06-12T10:00:00") });
afterAll(() => vi.useRealTimers());

// Loaded after the clock stands still: the records of the cases are made with it.
const { runCases } = await import("./summary.cases.ts");

it.each(runCases())("$name", ({ expected, got }) => {
  expect(got).toEqual(expected);
});
