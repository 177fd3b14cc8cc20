/*
 * Checks dateEval against a clock frozen at Wednesday 15 May 2024, 10:30 local time, because
 * dateEval reads the current time itself. One table lists texts that give a date, one those that
 * give null and one those that throw; a last case checks the error message.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { dateEval } from "./date-eval.ts";

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2024, 4, 15, 10, 30) });
});
afterEach(() => {
  vi.useRealTimers();
});

describe("date expressions", () => {
  // The numbers are arguments of the Date constructor, so months count from 0 and 4 is May.
  it.each<[string, [number, number, number, number?, number?, number?, number?]]>([
    ["d", [2024, 4, 15, 10, 30]],
    [" DNES ", [2024, 4, 15, 10, 30]],
    ["d+1", [2024, 4, 16, 10, 30]],
    ["zajtra+2", [2024, 4, 18, 10, 30]],
    ["vcera", [2024, 4, 14, 10, 30]],
    ["d-1t", [2024, 4, 8, 10, 30]],
    ["5-d", [2024, 4, 10, 10, 30]],
    ["zt", [2024, 4, 13]],
    ["kt", [2024, 4, 19, 23, 59, 59, 999]],
    ["zm", [2024, 4, 1]],
    ["km", [2024, 4, 31, 23, 59, 59, 999]],
    ["zr", [2024, 0, 1]],
    ["kr-1m", [2024, 10, 30, 23, 59, 59, 999]],
    ["d+t2", [2024, 4, 29, 10, 30]],
    ["T3", [2024, 5, 5, 10, 30]],
    ["d - (1t)", [2024, 4, 8, 10, 30]],
    ["km-1m+1", [2024, 4, 1, 23, 59, 59, 999]],
    ["3", [2024, 4, 18, 10, 30]],
    ["-3", [2024, 4, 12, 10, 30]],
    ["+2t", [2024, 4, 29, 10, 30]],
    ["-1m", [2024, 3, 15, 10, 30]],
    ["1r", [2025, 4, 15, 10, 30]],
    ["-d", [2024, 4, 15, 10, 30]],
    ["2*3", [2024, 4, 16, 10, 30]],
    ["d+2*3", [2024, 4, 16, 10, 30]],
  ])("gives a date for %s", (text, parts) => {
    // Left-out time parts must not be passed at all: an undefined argument would make the date
    // invalid, while a missing one means midnight.
    const [year, month, day, ...time] = parts;
    expect(dateEval(text)).toEqual(new Date(year, month, day, ...(time as [number])));
  });

  // None of these holds a date to move, and neither two numbers nor two durations are added up.
  it.each(["1+2", "0", "1t+1m"])("gives nothing for %s", (text) => {
    expect(dateEval(text)).toBeNull();
  });

  it.each(["x", "m", "3 t", "3T", "", "d d", "(d", "d+", "d/2", "1.2.3", "constructor"])(
    "refuses %j",
    (text) => {
      expect(() => dateEval(text)).toThrow();
    },
  );

  it("names the unknown word", () => {
    expect(() => dateEval("Zajtrajsok")).toThrow("invalid variable name 'zajtrajsok'");
  });
});
