/** The date that was typed day first, in one of the short ways: "1.2.23", "01022023", "1/2/2023 8:05". */
export interface TypedDate {
  year: number;
  /** From 1. */
  month: number;
  day: number;
  hour: number;
  minute: number;
}

const fullYear = (text: string): number => {
  const year = Number(text);
  if (text.length > 2) return year;
  return year + (year > 68 ? 1900 : 2000);
};

/**
 * Nothing when the text is empty, names no real day, or holds digits that no part of a date has read.
 *
 * @param latest a year of two digits never leads behind it
 */
export function parseTypedDate(text: string, latest?: Date): TypedDate | undefined {
  let rest = text;
  const read = (digits: number): string | undefined => {
    const found = new RegExp(`^\\D*(\\d{1,${digits}})`).exec(rest);
    if (found) rest = rest.slice(found[0].length);
    return found?.[1];
  };
  const [day, month, year] = [read(2), read(2), read(4)];
  if (!day || !month || !year) return undefined;
  const hasTime = /^\D*\s\D*\d/.test(rest);
  const hour = Number((hasTime && read(2)) || 0);
  const minute = Number((hasTime && read(2)) || 0);
  if (/\d/.test(rest) || hour > 23 || minute > 59) return undefined;

  const typed = { year: fullYear(year), month: Number(month), day: Number(day), hour, minute };
  if (latest && year.length < 3 && toMoment(typed) > latest) typed.year -= 100;
  const date = new Date(Date.UTC(2000, typed.month - 1, typed.day));
  date.setUTCFullYear(typed.year, typed.month - 1, typed.day);
  const isReal = date.getUTCMonth() === typed.month - 1 && date.getUTCDate() === typed.day;
  return isReal ? typed : undefined;
}

/** As a moment on this workstation's clock. */
export const toMoment = ({ year, month, day, hour, minute }: TypedDate): Date =>
  new Date(year, month - 1, day, hour, minute);

const WITHOUT_YEAR = /^\s*(\d{1,2})[./] ?(\d{1,2})[./]?(?: +(\d{1,2})[.:]?(\d\d))?\s*$/;

/**
 * The same as `toMoment` gives. Without a year, the nearest such day is meant: "1.1.", "1.1. 17:30", "5.1. 1420".
 *
 * @param earliest where a range begins: without a year, its end never leads before it
 */
export function parseTypedMoment(text: string, earliest?: Date | null): Date | undefined {
  const typed = parseTypedDate(text);
  const [, day, month, hour = "0", minute = "00"] = WITHOUT_YEAR.exec(text) ?? [];
  // Nobody means the year 1420, nor 815 by "3112 0815".
  if (typed && typed.year >= 1900) return toMoment(typed);
  if (!day) return undefined;
  const near = earliest ?? new Date();
  // 29 February may be eight years away.
  const dates = Array.from({ length: 17 }, (_, at) => near.getFullYear() - 8 + at).flatMap((year) => {
    const date = parseTypedDate(`${day}.${month}.${year} ${hour}:${minute}`);
    return date ? toMoment(date) : [];
  });
  return dates
    .filter((date) => !earliest || date >= earliest)
    .sort((a, b) => Math.abs(+a - +near) - Math.abs(+b - +near))[0];
}

/** As a stored day, which is midnight UTC: the local midnight of a birth date would be saved as the day before. */
export const toStoredDay = ({ year, month, day }: TypedDate): Date =>
  new Date(Date.UTC(year, month - 1, day));
