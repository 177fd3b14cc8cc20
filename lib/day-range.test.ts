/*
 * A bare day must widen to its local midnight and its last local millisecond, while a text with a
 * time gives one instant for both bounds. The expected values hold only where local time is UTC+1
 * in winter and UTC+2 in summer.
 */
import { describe, expect, it } from "vitest";
import { rangeEnd, rangeStart } from "./day-range.ts";

describe("bounds of a range of records", () => {
  it.each([
    ["2026-01-15", "2026-01-14T23:00:00.000Z", "2026-01-15T22:59:59.999Z"],
    ["2026-07-15", "2026-07-14T22:00:00.000Z", "2026-07-15T21:59:59.999Z"],
    // The day on which summer time begins has 23 hours.
    ["2026-03-29", "2026-03-28T23:00:00.000Z", "2026-03-29T21:59:59.999Z"],
    ["2026-01-15T08:30:00.000Z", "2026-01-15T08:30:00.000Z", "2026-01-15T08:30:00.000Z"],
    ["2026-01-15T08:30:00+01:00", "2026-01-15T07:30:00.000Z", "2026-01-15T07:30:00.000Z"],
  ])("%s", (bound, start, end) => {
    expect([rangeStart(bound), rangeEnd(bound)]).toEqual([start, end]);
  });
});
