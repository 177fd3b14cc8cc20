import { toDate } from "../shared/time-helper.ts";

const DAY = /^(\d{4})-(\d\d)-(\d\d)$/;

function localTime(day: string, ...time: [number, number, number, number]): string | undefined {
  const [, year, month, date] = DAY.exec(day) ?? [];
  return year && new Date(Number(year), Number(month) - 1, Number(date), ...time).toISOString();
}

function instant(text: string): string {
  const date = toDate(text);
  return Number.isNaN(date.getTime()) ? text : date.toISOString();
}

/** The moment at which a range of records begins, as they hold it (ISO text in UTC): a day alone means its local midnight. */
export function rangeStart(bound: string): string {
  return localTime(bound, 0, 0, 0, 0) ?? instant(bound);
}

/** The last moment of a range; a day alone belongs to it up to its local end. */
export function rangeEnd(bound: string): string {
  return localTime(bound, 23, 59, 59, 999) ?? instant(bound);
}
