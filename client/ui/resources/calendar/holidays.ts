import type { Store } from "../../features/store-adaptor.ts";
import { selHolidays } from "../../reducers/appointments.ts";

/** Gives a day the class by which all calendars mark a public holiday. */
export function renderHolidays(store: Pick<Store, "getState">): (day: Date) => "fc-holiday" | undefined {
  const holidays = new Set(selHolidays(store.getState()));
  return (day) =>
    holidays.has(`${day.getFullYear()}-${day.getMonth() + 1}-${day.getDate()}`) ? "fc-holiday" : undefined;
}
