/*
 * Checks how typed words become durations and what `addDuration` then makes of dates. Each text
 * goes through `stringToDuration`; the invalid ones also go through `durationFromString`, whose
 * result has to spoil the date.
 */
import { describe, expect, it } from "vitest";
import { addDuration, NO_DURATION } from "./date-time.ts";
import { durationFromString, MAP_EN, stringToDuration } from "./stringtoduration.ts";

describe("duration words", () => {
  it.each<[string, object]>([
    ["+5", { days: 5 }],
    ["-12", { days: -12 }],
    ["d", { days: 1 }],
    ["3d", { days: 3 }],
    ["3 dni", { days: 3 }],
    ["-2 t", { weeks: -2 }],
    [" 2 týždne ", { weeks: 2 }],
    ["1 rok 2 mesiace", { years: 1, months: 2 }],
    ["30 min", { minutes: 30 }],
    ["m", { months: 1 }],
    ["-1 hodina 30 min", { hours: -1, minutes: 30 }],
    ["DEŇ", { days: 1 }],
    ["1d 2d", { days: 2 }],
    ["-d", { days: Number.NaN }],
    ["", {}],
  ])("reads %j", (text, components) => {
    expect(stringToDuration(text)).toEqual({ ...NO_DURATION, ...components });
  });

  // A bare "5" fails because the pattern needs a word: it gives the digit back, and "5" is looked
  // up as a unit.
  it.each(["5", "3d5h", "zajtra", "constructor", "3 dni neskôr"])("takes %j for no duration", (text) => {
    expect(stringToDuration(text)).toBeNaN();
    expect(addDuration(new Date(), durationFromString(text)).getTime()).toBeNaN();
  });

  it("changes the language from call to call", () => {
    expect(stringToDuration("m", MAP_EN)).toMatchObject({ minutes: 1, months: 0 });
    expect(stringToDuration("m")).toMatchObject({ minutes: 0, months: 1 });
  });

  it("counts months first and keeps the time of day across the change of clocks", () => {
    // 31 January plus a month stops at 29 February, then the day gives 1 March; running over would
    // end on 3 March.
    expect(addDuration(new Date(2024, 0, 31), durationFromString("1 m 1 d"))).toEqual(new Date(2024, 2, 1));
    expect(addDuration(new Date(2024, 2, 30, 8), durationFromString("+1"))).toEqual(new Date(2024, 2, 31, 8));
  });
});
