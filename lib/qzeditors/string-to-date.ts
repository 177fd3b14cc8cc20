/** Reads the short forms in which dates and times are typed: "150324", "1.2.24 8:30", "0830", "+3", "2 dni", "o týždeň". */
import { addDuration, formatDateTime, isValidDate, YEARS_AHEAD } from "./date-time.ts";
import { registerDurationFromString } from "./stringtoduration.ts";

const dateTime = registerDurationFromString({ addDuration });

function fullYear(digits: string, now: Date): number {
  if (/^[12]\d{3}$/.test(digits)) return Number(digits);
  if (digits.length !== 2) return Number.NaN;
  const year = Math.floor(now.getFullYear() / 100) * 100 + Number(digits);
  return year > now.getFullYear() + YEARS_AHEAD ? year - 100 : year;
}

/**
 * Cuts a run of digits: "150324" into 15, 03, 24. A run of odd length lacks its leading zero. What doesn't fit
 * stays whole, and is no valid day or hour then.
 */
function cutRun(run: string, lengths: number[]): string[] {
  if (run.length <= 2) return [run];
  const digits = run.length % 2 ? `0${run}` : run;
  const pieces: string[] = [];
  let start = 0;
  for (const length of lengths) {
    if (start < digits.length) pieces.push(digits.slice(start, start + length));
    start += length;
  }
  return start < digits.length ? [run] : pieces;
}

function cutTime(groups: string[]): string[] {
  return groups.length === 1 ? cutRun(groups[0] as string, [2, 2]) : groups;
}

function cutDate([run = "", ...rest]: string[]): string[] {
  // 7, 8, 11 and 12 digits hold a four-digit year, with or without a time behind it.
  const yearLength = Math.ceil(run.length / 2) % 2 === 0 ? 4 : 2;
  return [...cutRun(run, [2, 2, yearLength, 2, 2]), ...rest];
}

const CLOCK = /^(.*[^\d:]|)(\d{1,2}):(\d{2})$/;
/** "5.1. 14.20", "5.1. 9:5": behind a day without a year, and apart from it, a time may be written like this, too. */
const LOOSE_CLOCK = /^(\d{1,2}\. ?\d{1,2}\.? +)([01]?\d|2[0-3])(?:\.(?=\d\d)|:)([0-5]?\d)$/;
/** "5.1. 1420": nobody means that year. From 1900 on, it is one. */
const BARE_CLOCK = /^(\d{1,2}\. ?\d{1,2}\.? +)(0\d|1[0-8])([0-5]\d)$/;

/** Day, month, year and hour, minute as typed; parts may be missing at the end of both. */
function splitTyped(text: string, preferTime: boolean): { date: string[]; time: string[] } | null {
  const digitsOf = (part: string) => part.match(/\d+/g) ?? [];
  const [, beforeClock, hour, minute] =
    CLOCK.exec(text) ?? LOOSE_CLOCK.exec(text) ?? BARE_CLOCK.exec(text) ?? [];
  const groups = digitsOf(beforeClock ?? text);
  if (hour && minute && groups.length > 0) return { date: cutDate(groups), time: [hour, minute] };
  if (preferTime && (hour || groups.join("").length <= 4 || /^\d+:/.test(text))) {
    return { date: [], time: cutTime(digitsOf(text)) };
  }
  if (groups.length === 0) return null;
  const pieces = cutDate(groups);
  return { date: pieces.slice(0, 3), time: cutTime(pieces.slice(3)) };
}

/** The year that was left open: the present one, but around New Year the other months of the winter are near. */
function openYear(month: number, now: Date): number {
  const year = now.getFullYear();
  const presentMonth = now.getMonth() + 1;
  if (presentMonth >= 11 && month <= 2) return year + 1;
  if (presentMonth <= 2 && month >= 11) return year - 1;
  return year;
}

/** Where a date lies by its meaning: a check-up is still to come, a referral was written. */
export type Lies = "ahead" | "behind";

/**
 * Today or the next such day, or else the last one; of any month when only the day was typed. Nothing for one that
 * never comes.
 */
function nearestDay(lies: Lies, day: number, month: number | undefined, now: Date): Date | undefined {
  const today = new Date(now.getFullYear(), now.getMonth(), now.getDate());
  const step = lies === "ahead" ? 1 : -1;
  // 29 February may be eight years away.
  for (let months = 0; months <= 96; months++) {
    const date = new Date(now.getFullYear(), now.getMonth() + step * months, day);
    const isSuchDay = date.getDate() === day && (!month || date.getMonth() === month - 1);
    if (isSuchDay && (lies === "ahead" ? date >= today : date <= today)) return date;
  }
  return undefined;
}

function readDate(text: string, preferTime: boolean, lies: Lies | undefined, now: Date): Date | null {
  const typed = splitTyped(text, preferTime);
  if (!typed || typed.date.length > 3) return null;
  const { date, time } = typed;
  const day = date[0] ? Number(date[0]) : now.getDate();
  const nearest =
    lies && !date[2] ? nearestDay(lies, day, date[1] ? Number(date[1]) : undefined, now) : undefined;
  const month = date[1] ? Number(date[1]) : (nearest ?? now).getMonth() + 1;
  const year = date[2] ? fullYear(date[2], now) : (nearest?.getFullYear() ?? openYear(month, now));
  const [hour = 0, minute = 0] = time.map(Number);
  if (hour > 23 || minute > 59) return null;

  const result = new Date(year, month - 1, day, hour, minute);
  const isRealDay = result.getMonth() === month - 1 && result.getDate() === day;
  return isRealDay ? result : null;
}

/**
 * Of a past year, "2015", or its month, "5/2020". Nobody remembers a hundred years: "1912" is 19 December, as "2112" is
 * 21 December.
 */
export function firstDayOf(text: string): Date | undefined {
  const [, month = "1", digits] = /^(?:(0?[1-9]|1[0-2])\s*[./]\s*)?(\d{4})$/.exec(text) ?? [];
  const now = new Date();
  const year = Number(digits);
  const first = new Date(year, Number(month) - 1, 1);
  return year > now.getFullYear() - 100 && first <= now ? first : undefined;
}

/** "o 3 mes." is "3 mes"; "o 14 hod." is a time of day, and no duration. */
const plainDuration = (text: string): string =>
  /\d\s*h(?:od)?\.?$/i.test(text) ? text : text.replace(/^o\s+|(?<=\p{L})\.(?=\s|$)/giu, "");

/**
 * Who has smoked "10 rokov", or "rok", began that long ago; "o rok" is still to come. Digits alone, "3102", are a day
 * that is none.
 */
const readDuration = (typed: string, lies: Lies | undefined): string =>
  lies === "behind" && /^(?!o\s)[^+-]*\p{L}[^+-]*$/iu.test(typed)
    ? plainDuration(typed).replace(/\d+|^(?=\p{L})/gu, (count) => `-${count || "1 "}`)
    : plainDuration(typed);

export interface TypedDate {
  display: string;
  /** The instant as ISO text in UTC, null when the text names none. */
  date: string | null;
}

/**
 * `reference` gives the date from which a typed duration counts; it is asked only then. `lies` says which year is meant
 * where none was typed.
 */
export function stringToDate(
  text: string,
  format: string,
  reference: () => Date = () => new Date(),
  preferTime = false,
  lies?: Lies,
): TypedDate {
  const typed = text.trim();
  // "5.-6.12." are two days in December, and none in 2012; "15.3.-18.3." is none in 2018.
  const isNoDate = /^(?:[+\-=]|\d+\. ?(?:\d+\.? ?[-–] ?\d+\.|[-–]))|[a-z]/i.test(typed);
  const date =
    (isNoDate ? null : readDate(typed, preferTime, lies, new Date())) ??
    dateTime.addDuration(reference(), dateTime.durationFromString(readDuration(typed, lies)));
  return isValidDate(date)
    ? { display: formatDateTime(date, format), date: date.toISOString() }
    : { display: "", date: null };
}
