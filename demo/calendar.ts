export { formatDay as slovakDay } from "../shared/date-math.ts";

const two = (value: number) => String(value).padStart(2, "0");

/** The day so many days from another, at midnight. */
export const addDays = (day: Date, days: number): Date =>
  new Date(day.getFullYear(), day.getMonth(), day.getDate() + days);

/** The next day on which a surgery is open. */
export function workday(day: Date): Date {
  const weekday = day.getDay();
  return weekday === 6 ? addDays(day, 2) : weekday === 0 ? addDays(day, 1) : addDays(day, 0);
}

export const at = (day: Date, hours: number, minutes = 0): Date =>
  new Date(day.getFullYear(), day.getMonth(), day.getDate(), hours, minutes);

/** "2024-03-05" */
export const isoDay = (day: Date): string =>
  `${day.getFullYear()}-${two(day.getMonth() + 1)}-${two(day.getDate())}`;

/**
 * A birth number with a right check digit (none for people born before 1954). Where the nine digits leave a remainder of
 * 10, which real numbers avoid, the serial is a hundred less: the next one is that of a twin.
 */
export function birthNumber(born: Date, gender: "male" | "female", serial: number): string {
  const month = born.getMonth() + 1 + (gender === "female" ? 50 : 0);
  const day = `${two(born.getFullYear() % 100)}${two(month)}${two(born.getDate())}`;
  const three = String(serial).padStart(3, "0");
  if (born.getFullYear() < 1954) return `${day}/${three}`;
  const check = Number(day + three) % 11;
  return check === 10 ? birthNumber(born, gender, serial - 100) : `${day}/${three}${check}`;
}
