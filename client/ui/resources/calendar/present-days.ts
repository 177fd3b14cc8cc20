import { dateToMonthId } from "../../../../shared/month.ts";
import type { CalendarMode } from "./calendar.vue";

/** Names the shown day, week or month. A week that ends on Friday is over on Monday. */
function periodAt(moment: Date, mode: CalendarMode): string {
  if (mode === "month") return dateToMonthId(moment);
  const day = new Date(moment);
  if (mode === "agendaWeek") day.setDate(day.getDate() - ((day.getDay() + 6) % 7));
  return day.toDateString();
}

/** Whether today is among the shown days; a month also shows some of the next one. */
export const arePresent = (day: Date, mode: CalendarMode): boolean =>
  periodAt(day, mode) === periodAt(new Date(), mode);

/** When the page showed its days the last time. */
let seen = new Date();
export const noteSeen = (): void => {
  seen = new Date();
};

/** The time of day that stood at the top when the page was left. Each day begins with its morning. */
let time: string | undefined;
export const lastTime = (): string | undefined =>
  periodAt(seen, "agendaDay") === periodAt(new Date(), "agendaDay") ? time : undefined;
/** A month has none, and changes nothing. */
export const noteTime = (atTop: string | undefined): void => {
  time = atTop ?? time;
};

/** Whether the shown days were the present ones, and are over now. Others were chosen by somebody. */
export function areOver(day: Date, mode: CalendarMode): boolean {
  const [shown, before, now] = [day, seen, new Date()].map((moment) => periodAt(moment, mode));
  return shown === before && shown !== now;
}
