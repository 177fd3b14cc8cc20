import { addMonths } from "../../shared/date-math.ts";
import { localIso, toDate } from "../../shared/time-helper.ts";

/**
 * What a cell shows of a stored date: workbooks know no time zones and take the clock of UTC. A day that somebody chose
 * is stored as local midnight, the evening before by UTC: it counts as that day, as do birth dates, however they were
 * stored. The time of a record stays as it is written.
 */
export function cellDate(value: unknown): Date | undefined {
  const date = toDate(value as string);
  if (Number.isNaN(date.getTime())) return undefined;
  const isDay = date.getHours() + date.getMinutes() + date.getSeconds() + date.getMilliseconds() === 0;
  return isDay ? new Date(localIso(date).slice(0, 10)) : date;
}

/** The day of a stored date, "2026-07-03"; nothing for what is no date. */
export const dayOf = (value: unknown): string | null => cellDate(value)?.toISOString().slice(0, 10) ?? null;

/** The day on which the practice is. */
export const today = (): string => localIso(new Date()).slice(0, 10);

/** The same day of another month, or that one's last. */
export const monthsLater = (day: string, months: number): string =>
  localIso(addMonths(day, months)).slice(0, 10);

/** Whole years from a birthday to a day, both as "2026-07-03". */
export const ageAt = (born: string, day: string): number =>
  Number(day.slice(0, 4)) - Number(born.slice(0, 4)) - Number(day.slice(5) < born.slice(5));

/** Days since the beginning of the calendar of workbooks. */
export const toSerial = (date: Date): number => date.getTime() / 86_400_000 + 25_569;
export const fromSerial = (serial: number): Date => new Date(Math.round((serial - 25_569) * 86_400_000));
