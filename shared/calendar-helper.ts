import { type DateValue, toDate } from "./time-helper.ts";

/**
 * Slovak days off: year, month, days. A state holiday on which people work is
 * no entry: 1 September from 2024, 17 November from 2025 (28 October never
 * was one), and in 2026 alone 8 May and 15 September. What the law changes
 * later is changed here, and so are years added.
 */
const holidays: { readonly [year: number]: { readonly [month: number]: readonly number[] } | undefined } = {
  2017: { 1: [1, 6], 4: [14, 17], 5: [1, 8], 7: [5], 8: [29], 9: [1, 15], 11: [1, 17], 12: [24, 25, 26] },
  2018: { 1: [1, 6], 3: [30], 4: [2], 5: [1, 8], 7: [5], 8: [29], 9: [1, 15], 11: [1, 17], 12: [24, 25, 26] },
  2019: { 1: [1, 6], 4: [19, 21, 22], 5: [1, 8], 7: [5], 8: [29], 9: [1, 15], 11: [1, 17], 12: [24, 25, 26] },
  2020: { 1: [1, 6], 4: [10, 13], 5: [1, 8], 7: [5], 8: [29], 9: [1, 15], 11: [1, 17], 12: [24, 25, 26] },
  2021: { 1: [1, 6], 4: [2, 5], 5: [1, 8], 7: [5], 8: [29], 9: [1, 15], 11: [1, 17], 12: [24, 25, 26] },
  2022: { 1: [1, 6], 4: [15, 18], 5: [1, 8], 7: [5], 8: [29], 9: [1, 15], 11: [1, 17], 12: [24, 25, 26] },
  2023: { 1: [1, 6], 4: [7, 10], 5: [1, 8], 7: [5], 8: [29], 9: [1, 15], 11: [1, 17], 12: [24, 25, 26] },
  2024: { 1: [1, 6], 3: [29], 4: [1], 5: [1, 8], 7: [5], 8: [29], 9: [15], 11: [1, 17], 12: [24, 25, 26] },
  2025: { 1: [1, 6], 4: [18, 21], 5: [1, 8], 7: [5], 8: [29], 9: [15], 11: [1], 12: [24, 25, 26] },
  2026: { 1: [1, 6], 4: [3, 6], 5: [1], 7: [5], 8: [29], 11: [1], 12: [24, 25, 26] },
  2027: { 1: [1, 6], 3: [26, 29], 5: [1, 8], 7: [5], 8: [29], 9: [15], 11: [1], 12: [24, 25, 26] },
  2028: { 1: [1, 6], 4: [14, 17], 5: [1, 8], 7: [5], 8: [29], 9: [15], 11: [1], 12: [24, 25, 26] },
  2029: { 1: [1, 6], 3: [30], 4: [2], 5: [1, 8], 7: [5], 8: [29], 9: [15], 11: [1], 12: [24, 25, 26] },
  2030: { 1: [1, 6], 4: [19, 22], 5: [1, 8], 7: [5], 8: [29], 9: [15], 11: [1], 12: [24, 25, 26] },
  2031: { 1: [1, 6], 4: [11, 14], 5: [1, 8], 7: [5], 8: [29], 9: [15], 11: [1], 12: [24, 25, 26] },
  2032: { 1: [1, 6], 3: [26, 29], 5: [1, 8], 7: [5], 8: [29], 9: [15], 11: [1], 12: [24, 25, 26] },
  2033: { 1: [1, 6], 4: [15, 18], 5: [1, 8], 7: [5], 8: [29], 9: [15], 11: [1], 12: [24, 25, 26] },
  2034: { 1: [1, 6], 4: [7, 10], 5: [1, 8], 7: [5], 8: [29], 9: [15], 11: [1], 12: [24, 25, 26] },
  2035: { 1: [1, 6], 3: [23, 26], 5: [1, 8], 7: [5], 8: [29], 9: [15], 11: [1], 12: [24, 25, 26] },
  2036: { 1: [1, 6], 4: [11, 14], 5: [1, 8], 7: [5], 8: [29], 9: [15], 11: [1], 12: [24, 25, 26] },
  2037: { 1: [1, 6], 4: [3, 6], 5: [1, 8], 7: [5], 8: [29], 9: [15], 11: [1], 12: [24, 25, 26] },
  2038: { 1: [1, 6], 4: [23, 26], 5: [1, 8], 7: [5], 8: [29], 9: [15], 11: [1], 12: [24, 25, 26] },
  2039: { 1: [1, 6], 4: [8, 11], 5: [1, 8], 7: [5], 8: [29], 9: [15], 11: [1], 12: [24, 25, 26] },
  2040: { 1: [1, 6], 3: [30], 4: [2], 5: [1, 8], 7: [5], 8: [29], 9: [15], 11: [1], 12: [24, 25, 26] },
};

const isWeekend = (date: Date) => date.getDay() === 0 || date.getDay() === 6;

/** Whether the local day is a public holiday. */
export function isHoliday(time: DateValue): boolean {
  const date = toDate(time);
  return holidays[date.getFullYear()]?.[date.getMonth() + 1]?.includes(date.getDate()) ?? false;
}

/** Whether the local day is a Saturday, a Sunday or a public holiday. */
export function isFreeDay(time: DateValue): boolean {
  return isWeekend(toDate(time)) || isHoliday(time);
}

/** A new date that many calendar days later, at the same local clock time. */
export function addDays(date: DateValue, days: number): Date {
  const moved = new Date(toDate(date));
  moved.setDate(moved.getDate() + days);
  return moved;
}

/** The first working day on or after the start, and from there that many working days on. */
export function addWorkingDays(startDate: DateValue, wDays: number): Date {
  // Every day is counted from the start, as a step over a skipped clock hour would change the time for good.
  let days = 0;
  const skipFreeDays = () => {
    while (isFreeDay(addDays(startDate, days))) days += 1;
  };
  skipFreeDays();
  for (let i = 0; i < wDays; i++) {
    days += 1;
    skipFreeDays();
  }
  return addDays(startDate, days);
}

/** Holiday keys ("2019-4-19") to true. */
export type HolidayMap = { [key: string]: true };

/** The holidays of a year, the current one when none is given; null for a year that is not known. */
export function getHolidaysForYear(year?: number | null): HolidayMap | null {
  const y = year || new Date().getFullYear();
  const months = holidays[y];
  if (!months) return null;
  return Object.fromEntries(
    Object.entries(months).flatMap(([month, days]) => days.map((day) => [`${y}-${month}-${day}`, true])),
  );
}

/** The holidays of this year and the next. */
export function getHolidaysForRange(): HolidayMap {
  const year = new Date().getFullYear();
  return { ...getHolidaysForYear(year), ...getHolidaysForYear(year + 1) };
}
