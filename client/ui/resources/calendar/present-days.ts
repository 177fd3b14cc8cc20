import { dateToMonthId } from "../../../../shared/month.ts";
import type { CalendarMode } from "./calendar.vue";

/** Today. At a weekend that is not shown, the Monday behind it: nobody comes in the week before any more. */
export function presentDay(hasWeekends: boolean): Date {
  const day = new Date();
  const untilMonday = (8 - day.getDay()) % 7;
  if (!hasWeekends && untilMonday <= 2) day.setDate(day.getDate() + untilMonday);
  return day;
}

/** Names the shown day, week or month. A week that ends on Friday is over on Monday. */
function periodAt(moment: Date, mode: CalendarMode): string {
  if (mode === "month") return dateToMonthId(moment);
  const day = new Date(moment);
  if (mode === "agendaWeek") day.setDate(day.getDate() - ((day.getDay() + 6) % 7));
  return day.toDateString();
}

/** The present day when the page showed its days the last time. */
let seen = new Date();
export const noteSeen = (hasWeekends: boolean): void => {
  seen = presentDay(hasWeekends);
};

/** Whether the shown days were the present ones, and are over now. Others were chosen by somebody. */
export function areOver(day: Date, mode: CalendarMode, hasWeekends: boolean): boolean {
  const [shown, before, now] = [day, seen, presentDay(hasWeekends)].map((moment) => periodAt(moment, mode));
  return shown === before && shown !== now;
}
