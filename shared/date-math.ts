import { type DateValue, toDate } from "./time-helper.ts";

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
