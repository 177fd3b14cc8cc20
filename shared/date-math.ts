import { type DateValue, toDate, twoDigitMonth } from "./time-helper.ts";

/** Moves a date by calendar months; 31 March less one month is the last day of February. */
export function addMonths(value: DateValue, months: number): Date {
  const date = toDate(value);
  const moved = new Date(date);
  moved.setDate(1);
  moved.setMonth(moved.getMonth() + months);
  const lastDay = new Date(moved.getFullYear(), moved.getMonth() + 1, 0).getDate();
  moved.setDate(Math.min(date.getDate(), lastDay));
  return moved;
}

/** Local midnight at which the day begins. */
export function startOfDay(value: DateValue): Date {
  const date = new Date(toDate(value));
  date.setHours(0, 0, 0, 0);
  return date;
}

/** "05.03.2019" */
export function formatDay(value: DateValue): string {
  const date = toDate(value);
  return `${String(date.getDate()).padStart(2, "0")}.${twoDigitMonth(date)}.${date.getFullYear()}`;
}

/** Reads "5.3.2019", "05/03/19" or "050319" as local midnight; what is no day gives an invalid date. */
export function readDay(text: string): Date {
  const match =
    /^\s*(\d{1,2})\D+(\d{1,2})\D+(\d{4}|\d\d)\s*$/.exec(text) ??
    /^\s*(\d\d)(\d\d)(\d{4}|\d\d)\s*$/.exec(text);
  if (!match) return new Date(Number.NaN);
  const [day, month, year] = match.slice(1).map(Number) as [number, number, number];
  // A birth date of 1969 is more likely than a day in 2069.
  const fullYear = year > 99 ? year : year + (year > 68 ? 1900 : 2000);
  const date = new Date(fullYear, month - 1, day);
  return date.getMonth() === month - 1 && date.getDate() === day ? date : new Date(Number.NaN);
}

/** Whole days by the local calendar: a day of 23 or 25 hours is one too. */
export function daysBetween(from: DateValue, to: DateValue): number {
  const [first, last] = [toDate(from), toDate(to)].map((date) =>
    Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()),
  ) as [number, number];
  return (last - first) / 86_400_000;
}
