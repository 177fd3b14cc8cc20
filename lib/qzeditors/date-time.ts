/** Calendar arithmetic in local time, as fields, date expressions and duration words need it. */
export { startOfDay } from "../../shared/date-math.ts";

/** A two-digit year lies at most this far ahead, and the date picker reaches as far. */
export const YEARS_AHEAD = 10;

export interface Duration {
  years: number;
  months: number;
  weeks: number;
  days: number;
  hours: number;
  minutes: number;
  seconds: number;
}

export type DurationUnit = keyof Duration;

export const NO_DURATION: Readonly<Duration> = {
  years: 0,
  months: 0,
  weeks: 0,
  days: 0,
  hours: 0,
  minutes: 0,
  seconds: 0,
};

export function isValidDate(value: unknown): value is Date {
  return value instanceof Date && !Number.isNaN(value.getTime());
}

/**
 * Months first, keeping the day of the month or taking the last one of a shorter month; then days, keeping the
 * time of day; then hours, minutes and seconds as elapsed time. A duration that holds NaN gives an invalid date.
 */
export function addDuration(date: Date, duration: Partial<Duration>): Date {
  const { years, months, weeks, days, hours, minutes, seconds } = { ...NO_DURATION, ...duration };
  const result = new Date(date);
  const dayOfMonth = result.getDate();
  result.setMonth(result.getMonth() + 12 * years + months, 1);
  const lastDay = new Date(result.getFullYear(), result.getMonth() + 1, 0).getDate();
  result.setDate(Math.min(dayOfMonth, lastDay) + 7 * weeks + days);
  result.setTime(result.getTime() + ((hours * 60 + minutes) * 60 + seconds) * 1000);
  return result;
}

/** "DD.MM.YYYY HH:mm" or a part of it. */
export function formatDateTime(date: Date, format: string): string {
  const numbers: Record<string, number> = {
    YYYY: date.getFullYear(),
    YY: date.getFullYear() % 100,
    MM: date.getMonth() + 1,
    DD: date.getDate(),
    HH: date.getHours(),
    mm: date.getMinutes(),
  };
  return format.replace(/YYYY|YY|MM|DD|HH|mm/g, (token) =>
    String(numbers[token]).padStart(token.length, "0"),
  );
}
