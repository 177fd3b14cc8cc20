/*
 * Runs the shared case tables in Node, one test for each module, and checks separately, under a
 * faked clock, the functions that read today's date.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { getHolidaysForRange, getHolidaysForYear } from "./calendar-helper.ts";
import { getAge } from "./time-helper.ts";
import { runVocabulary } from "./vocabulary.cases.ts";

it.each(runVocabulary())("$module", ({ results }) => {
  expect(results.map(({ title, got }) => [title, got])).toEqual(
    results.map(({ title, want }) => [title, want]),
  );
});

describe("what goes by today's date", () => {
  afterEach(() => {
    vi.useRealTimers();
  });

  it("takes the local year and day", () => {
    // Half past midnight local time: east of Greenwich the UTC date is still 31 December 2019, so
    // code that used UTC would give 39.
    vi.useFakeTimers({ now: new Date(2020, 0, 1, 0, 30) });
    expect(getAge("1980-01-01")).toBe(40);
    expect(getHolidaysForYear()).toEqual(getHolidaysForYear(2020));
    const range = Object.keys(getHolidaysForRange());
    expect([range.length, range[0], range.at(-1)]).toEqual([30, "2020-1-1", "2021-12-26"]);

    vi.setSystemTime(new Date(2040, 5, 1));
    expect(getHolidaysForRange()).toEqual(getHolidaysForYear(2040));
    vi.setSystemTime(new Date(2050, 5, 1));
    expect(getHolidaysForRange()).toEqual({});
  });
});
