/*
 * Checks by fixed dates which backups the rotation gives up and how a folder's name is read as a
 * time. The cases build lists of backups in memory, pass them to `outdated` with a set "now", and
 * compare those that it doesn't return.
 */
import { expect, it } from "vitest";
import { nameAt, timeOf } from "./folders.ts";
import { type Counts, outdated } from "./rotation.ts";

const none: Counts = { days: 0, weeks: 0, months: 0, years: 0 };
// A Wednesday.
const now = new Date(2026, 3, 15, 12);
/**
 * Months count from 1 here, unlike in Date.
 */
const at = (month: number, day: number, hour = 7, isWhole = true) => {
  const time = new Date(2026, month - 1, day, hour);
  return { name: nameAt(time), time, isWhole };
};
const april = Array.from({ length: 15 }, (_, i) => at(4, i + 1));

// With three weeks, yesterday is Tuesday the 14th, so the first period runs from Monday the 13th
// and keeps the 14th. The one from the 6th keeps the 12th, and the one from 30 March keeps the
// 5th. The 15th stays as today's.
it.each<[string, Partial<Counts>, Date, string[]]>([
  ["without counts today's alone", {}, now, ["15"]],
  ["the last days", { days: 3 }, now, ["12", "13", "14", "15"]],
  [
    "the running week up to yesterday, then whole weeks from Monday",
    { weeks: 3 },
    now,
    ["05", "12", "14", "15"],
  ],
  [
    "on a Monday the last week is the first",
    { weeks: 1 },
    new Date(2026, 3, 13, 12),
    ["12", "13", "14", "15"],
  ],
  ["periods of several kinds", { days: 1, months: 1, weeks: 2 }, now, ["12", "14", "15"]],
])("keeps %s", (_, counts, today, days) => {
  const gone = outdated(april, { ...none, ...counts }, today);
  expect(april.filter((one) => !gone.includes(one)).map(({ name }) => name.slice(6, 8))).toEqual(days);
});

it("keeps the newest whole one of a period, months and years back", () => {
  const all = [at(1, 5), at(2, 3), at(2, 20), at(2, 21, 7, false), at(4, 14, 8), at(4, 14, 9, false)];
  const kept = (counts: Partial<Counts>) => {
    const gone = outdated(all, { ...none, ...counts }, now);
    return all.filter((one) => !gone.includes(one)).map(({ name }) => name.slice(3, 11));
  };
  // March is empty but still uses up one of the three months, so January falls out.
  expect(kept({ months: 3 })).toEqual(["02-20-07", "04-14-08"]);
  expect(kept({ years: 2 })).toEqual(["04-14-08"]);
});

it("reads the time of a backup in its name, and nothing in other names", () => {
  expect(timeOf("26-04-15-07-00-09")).toEqual(new Date(2026, 3, 15, 7, 0, 9));
  // Month 13 must be refused, since Date alone would roll it over into January.
  expect(["26-13-15-07-00-09", "fotky", "26-04-15"].map(timeOf)).toEqual([undefined, undefined, undefined]);
});
