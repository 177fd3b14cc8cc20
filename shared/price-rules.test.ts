/*
 * Runs the cases once, while the file loads, and makes a test of each outcome.
 */
import { afterAll, expect, it, vi } from "vitest";
import { runCases } from "./price-rules.cases.ts";

const log = vi.spyOn(console, "error").mockImplementation(() => {});
// Only Date is faked: real timers still run while the cases are awaited.
vi.useFakeTimers({ toFake: ["Date"], now: new Date("2024-06-12T10:00:00") });
afterAll(() => vi.useRealTimers());

const outcomes = await runCases();
const logged = log.mock.calls.map(([message]) => message);

it.each(outcomes)("$name", ({ expected, got }) => {
  expect(got).toEqual(expected);
});

it("tells which expressions failed", () => {
  expect(logged).toContain("expression failed: kod ==");
});
