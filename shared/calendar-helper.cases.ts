/*
 * Lists calls of the calendar functions with the results they must give: first the function, then
 * pairs of arguments and result. The helpers reduce the holiday table to a count, a key or a list
 * of years that can be compared in the same way.
 */
import * as c from "./calendar-helper.ts";
import type { CaseTable } from "./vocabulary.cases.ts";

/**
 * A text with a time is read as local. A bare date would be read as UTC and could fall on the day
 * before.
 */
const day = (text: string) => new Date(`${text}T12:00`);

function countHolidays(year: number) {
  return Object.keys(c.getHolidaysForYear(year) ?? {}).length;
}

function firstHoliday(year: number) {
  return Object.keys(c.getHolidaysForYear(year) ?? {})[0];
}

/** Years in which the table has no Friday and Monday around a Sunday where Easter can fall. */
function yearsWithoutEaster() {
  const years = Array.from({ length: 24 }, (_, i) => 2017 + i);
  return years.filter((year) => {
    // 20 March to 23 April spans the possible Good Fridays, as Easter falls from 22 March to 25
    // April. Days past 31 roll over into April.
    const fridays = Array.from({ length: 35 }, (_, i) => new Date(year, 2, 20 + i)).filter(
      (date) => date.getDay() === 5 && c.isHoliday(date) && c.isHoliday(c.addDays(date, 3)),
    );
    return fridays.length !== 1;
  });
}

/**
 * The table ends before 2041, so 1 January is no holiday there, while a Saturday is still free.
 * One working day from Thursday 18 April 2019 leads over Good Friday, the weekend and Easter
 * Monday to the 23rd.
 */
export const calendarCases: CaseTable = [
  [
    c.isHoliday,
    [[day("2019-04-21")], true],
    [[day("2017-04-16")], false],
    [[new Date(2019, 11, 24, 0, 0)], true],
    [[new Date(2019, 11, 26, 23, 59)], true],
    [[new Date(2019, 11, 27, 0, 0)], false],
    [[day("2020-01-01")], true],
    [[day("2023-09-01")], true],
    [[day("2024-09-01")], false],
    [[day("2024-11-17")], true],
    [[day("2025-11-17")], false],
    [[day("2026-05-08")], false],
    [[day("2026-09-15")], false],
    [[day("2027-05-08")], true],
    [[day("2041-01-01")], false],
  ],
  [
    c.isFreeDay,
    [[day("2019-04-22")], true],
    [[day("2019-04-23")], false],
    [[day("2017-04-16")], true],
    [[day("2041-01-05")], true],
    [[day("2041-01-01")], false],
  ],
  [
    c.addDays,
    [[day("2019-01-31"), 1], day("2019-02-01")],
    [[day("2019-03-01"), -1], day("2019-02-28")],
    // Clocks change in the night: the day has 23 or 25 hours.
    [[day("2019-03-30"), 1], day("2019-03-31")],
    [[day("2019-10-26"), 1], day("2019-10-27")],
  ],
  [
    c.addWorkingDays,
    [[day("2019-04-18"), 1], day("2019-04-23")],
    [[day("2019-04-12"), 1], day("2019-04-15")],
    [[day("2019-04-13"), 0], day("2019-04-15")],
    [[day("2019-04-16"), 0], day("2019-04-16")],
    [[day("2019-12-23"), 4], day("2020-01-02")],
    // 2:30 does not exist on the Sunday that is stepped over.
    [[new Date(2019, 2, 29, 2, 30), 1], new Date(2019, 3, 1, 2, 30)],
  ],
  [countHolidays, [[2017], 15], [[2018], 15], [[2019], 16], [[2020], 15], [[2025], 13], [[2026], 11]],
  [firstHoliday, [[2019], "2019-1-1"]],
  [c.getHolidaysForYear, [[2041], null], [[2016], null]],
  [yearsWithoutEaster, [[], []]],
];
