/**
 * A moment: a date, milliseconds since 1970 UTC, or an ISO 8601 text. A date
 * alone means midnight UTC of that day, a date-time without offset local time.
 */
export type DateValue = Date | number | string;

const ISO_START = /^\s*[+-]?\d{4,6}-\d{2}(-\d{2})?([T ]|\s*$)/;

/**
 * Reads a moment; what can't be read gives an invalid date. Only ISO texts are
 * read: the engines take "5.3.2019" for the 3rd of May.
 */
export function toDate(value: DateValue | null | undefined): Date {
  if (value == null || value === "") return new Date(Number.NaN);
  if (typeof value === "string") return new Date(ISO_START.test(value) ? value.trim() : Number.NaN);
  // A date of another window is no instance of this window's Date.
  return new Date(Number(value));
}

const twoDigits = (n: number) => (n < 10 ? `0${n}` : `${n}`);

/** "5.3.2019" */
export function dateSlovak(value: DateValue): string {
  const d = toDate(value);
  return `${d.getDate()}.${d.getMonth() + 1}.${d.getFullYear()}`;
}

/** "7:05" */
export function timeSlovak(value: DateValue): string {
  const d = toDate(value);
  return `${d.getHours()}:${twoDigits(d.getMinutes())}`;
}

/** "07:05", "14:30" */
export function clock24(value: DateValue): string {
  const d = toDate(value);
  return `${twoDigits(d.getHours())}:${twoDigits(d.getMinutes())}`;
}

/** "5.3.2019 7:05" */
export function dateTimeSlovak(value: DateValue): string {
  return `${dateSlovak(value)} ${timeSlovak(value)}`;
}

/** "19" for 2019; 1905 gives "5". */
export function twoDigitYear(value: DateValue): string {
  return String(toDate(value).getFullYear() - 1900).slice(-2);
}

/** "03" */
export function twoDigitMonth(value: DateValue): string {
  return twoDigits(toDate(value).getMonth() + 1);
}

/** "05032019" */
export function dateJustDigits(value: DateValue): string {
  const d = toDate(value);
  return `${twoDigits(d.getDate())}${twoDigitMonth(d)}${d.getFullYear()}`;
}

/** "050319", or "05 03 19" with a blank as delimiter. */
export function dateJustTwoDigits(value: DateValue, delimiter = ""): string {
  const d = toDate(value);
  return [twoDigits(d.getDate()), twoDigitMonth(d), twoDigitYear(d)].join(delimiter);
}

function minuteOfDay(bound: string): number {
  const [hours, minutes] = bound.split(":");
  return Number.parseInt(hours, 10) * 60 + Number.parseInt(minutes, 10);
}

/** Whether the local time of day lies in the range of "H:MM" bounds; "24:00" is the end of the day. */
export function timeInRange(time: Date, fromIncluded: string, toExcluded: string): boolean {
  const from = minuteOfDay(fromIncluded);
  const to = minuteOfDay(toExcluded);
  if (from > to) throw new Error("not a valid time input");
  const now = time.getHours() * 60 + time.getMinutes();
  return from <= now && now < to;
}

/** "01:02" for 3725 seconds; seconds are dropped. */
export function secondsToHM(secs: number): string {
  const s = Math.abs(secs);
  const minutes = Math.floor((s % 3600) / 60);
  return `${secs < 0 ? "-" : ""}${twoDigits(Math.floor(s / 3600))}:${twoDigits(minutes)}`;
}

/** "01:02:05" for 3725 seconds. */
export function secondsToHMS(secs: number): string {
  return `${secondsToHM(secs)}:${twoDigits(Math.abs(secs) % 60)}`;
}

/** The local time with its offset from UTC: "2026-03-29T08:10:00+02:00"; nothing for an invalid date. */
export function localIso(date: Date): string {
  if (Number.isNaN(date.getTime())) return "";
  const offset = -60 * date.getTimezoneOffset();
  const clock = new Date(date.getTime() + offset * 1000).toISOString().slice(0, 19);
  return clock + (offset < 0 ? "" : "+") + secondsToHM(offset);
}

/** Whole years of age on the reference date, today when none is given. */
export function getAge(dateString: DateValue, refDate?: Date | null): number {
  const birth = toDate(dateString);
  const ref = refDate ?? new Date();
  const birthdayCame =
    ref.getMonth() > birth.getMonth() ||
    (ref.getMonth() === birth.getMonth() && ref.getDate() >= birth.getDate());
  return ref.getFullYear() - birth.getFullYear() - (birthdayCame ? 0 : 1);
}
