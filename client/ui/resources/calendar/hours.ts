/** The visible part of a day, and how finely it is divided. */
export interface WorkingHours {
  /** "07:00:00" */
  minTime: string;
  maxTime: string;
  /** Minutes. */
  slot: number;
}

const DAY = { minTime: "07:00:00", maxTime: "18:00:00" };
const SLOT = 5;

/** "07:00", also typed as "7:00" or "7", as minutes of the day. */
function minutesOf(time: unknown): number {
  const [, hours, minutes = "0"] = /^\s*(\d{1,2})(?:[:.](\d{1,2}))?/.exec(String(time ?? "")) ?? [];
  return hours === undefined ? Number.NaN : Number(hours) * 60 + Number(minutes);
}

const two = (value: number): string => String(value).padStart(2, "0");
/** "08:05:00" for 485 minutes. */
export const clock = (minutes: number): string => `${two(Math.floor(minutes / 60))}:${two(minutes % 60)}:00`;

/** The settings `minTime`, `maxTime` and `slotDuration` of a user. A day that ends before it begins is the usual one. */
export function workingHours(prefs: { readonly [name: string]: unknown } | undefined): WorkingHours {
  const from = minutesOf(prefs?.["minTime"] || DAY.minTime);
  const until = minutesOf(prefs?.["maxTime"] || DAY.maxTime);
  const isDay = from < until && until <= 24 * 60;
  const chosen = Number.parseInt(String(prefs?.["slotDuration"] ?? ""), 10);
  const slot = chosen > 0 && chosen <= 60 ? chosen : SLOT;
  const [begin, end] = isDay ? [from, until] : [minutesOf(DAY.minTime), minutesOf(DAY.maxTime)];
  // Of whole slots: with a part of one, the widget draws appointments beside their times.
  const slots = Math.min(Math.ceil((end - begin) / slot), Math.floor((24 * 60 - begin) / slot));
  return { minTime: clock(begin), maxTime: clock(begin + slots * slot), slot };
}

/** The local moment at so many minutes of a day, also when the clocks change on it. */
export const momentAt = (day: Date, minutes: number): Date =>
  new Date(day.getFullYear(), day.getMonth(), day.getDate(), 0, minutes);

/** The time of day at this part of what is visible, to the second: the page has to come back to the same height. */
export function timeOfPart(part: number, { minTime, maxTime }: WorkingHours): string {
  const from = minutesOf(minTime);
  const minutes = from + part * (minutesOf(maxTime) - from);
  return new Date(minutes * 60_000).toISOString().slice(11, 19);
}

/** What part of the day, from 0 to 1, stands for which moment: the beginning of its slot. */
export function momentOfPart(day: Date, part: number, { minTime, maxTime, slot }: WorkingHours): Date {
  const from = minutesOf(minTime);
  const slots = Math.floor((part * (minutesOf(maxTime) - from)) / slot);
  return momentAt(day, from + slots * slot);
}
