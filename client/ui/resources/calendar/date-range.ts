import { addDuration } from "../../../../lib/qzeditors/date-time.ts";
import { daysBetween } from "../../../../shared/date-math.ts";

/** Two days and how many lie between them: whichever two are known give the third. */
export interface DateRange {
  from: Date | null;
  until: Date | null;
  days: number | null;
}

const isSame = (a: Date | null, b: Date): boolean => a?.toDateString() === b.toDateString();
const addDays = (day: Date, days: number): Date => addDuration(day, { days });

/** A value has been changed; the others follow. */
export function withChange(range: DateRange, change: Partial<DateRange>): DateRange {
  const next = { ...range, ...change };
  const { from, until, days } = next;
  if ("days" in change) {
    if (days === null) return next;
    if (from) return { ...next, until: addDays(from, days) };
    return until ? { ...next, from: addDays(until, -days) } : next;
  }
  if (from && until) return { ...next, days: daysBetween(from, until) };
  const hasLost = ("from" in change && !from) || ("until" in change && !until);
  if (hasLost) return { ...next, days: null };
  if (days === null) return next;
  if (from) return { ...next, until: addDays(from, days) };
  return until ? { ...next, from: addDays(until, -days) } : next;
}

/** A day that was clicked extends the range, or leaves it when it was one of its ends. */
export function withDay(range: DateRange, day: Date): DateRange {
  const { from, until } = range;
  if (!from) {
    return until && day > until
      ? withChange(range, { from: until, until: day })
      : withChange(range, { from: day });
  }
  if (isSame(from, day)) return withChange(range, { from: null });
  if (isSame(until, day)) return withChange(range, { until: null });
  return withChange(range, day < from ? { from: day } : { until: day });
}
