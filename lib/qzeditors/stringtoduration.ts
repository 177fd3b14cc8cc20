/** Reads typed durations: "3 dni", "1 rok 2 mesiace", "+5", "-1 t". */
import { type Duration, type DurationUnit, NO_DURATION } from "./date-time.ts";

/** Words of each unit, as a list or as one text with blanks between them. */
export type DurationWords = Record<DurationUnit, string | readonly string[]>;

export const MAP_SK: DurationWords = {
  hours: "h hod hodín hodin hodiny hodina hodinu",
  minutes: "min minútu minutu minút minut minúta minuta",
  seconds: "s sekunda sekundu sekúnd sekund",
  years: "r rok roky rokov",
  months: "m mes mesiac mesiacov mesiace",
  weeks: "t týždeň tyzden týždňov tyzdnov týždne tyzdne",
  days: "d den deň dní dni dňov dnov",
};

export const MAP_EN: DurationWords = {
  hours: "h hr hrs hour hours",
  minutes: "m min mins minute minutes",
  seconds: "s sec secs second seconds",
  years: "y yr yrs year years",
  months: "mon mth mths month months",
  weeks: "w week weeks",
  days: "d day days",
};

/** A word listed under two units belongs to the later one. */
const UNITS: readonly DurationUnit[] = ["hours", "minutes", "seconds", "years", "months", "weeks", "days"];

let compiledTable: DurationWords | undefined;
let unitOfWord = new Map<string, DurationUnit>();

function compile(table: DurationWords): Map<string, DurationUnit> {
  if (table !== compiledTable) {
    compiledTable = table;
    unitOfWord = new Map(
      UNITS.flatMap((unit) => {
        const words = table[unit];
        return (typeof words === "string" ? words.split(" ") : words).map((word) => [word, unit] as const);
      }),
    );
  }
  return unitOfWord;
}

/**
 * The duration that a text names, NaN when it holds an unknown word. A sign without digits leaves NaN in the
 * component of its word.
 */
export function stringToDuration(text: string, table: DurationWords = MAP_SK): Duration | number {
  const units = compile(table);
  const duration = { ...NO_DURATION };
  const trimmed = text.trim();
  if (/^[+-]\d+$/.test(trimmed)) return { ...duration, days: Number(trimmed) };

  for (const [, count = "", word = ""] of trimmed.matchAll(/([+-]?\d*)\s*(\S+)\s*/g)) {
    const unit = units.get(word.toLowerCase());
    if (!unit) return Number.NaN;
    duration[unit] = count === "" ? 1 : Number(count);
  }
  return duration;
}

/** As `stringToDuration`, but always a duration: an invalid one makes every date invalid to which it is added. */
export function durationFromString(text: string, table: DurationWords = MAP_SK): Duration {
  const duration = stringToDuration(text, table);
  return typeof duration === "number" ? { ...NO_DURATION, days: Number.NaN } : duration;
}

export interface DurationReader {
  durationFromString(text: string): Duration;
}

/** Gives a set of date-time operations the reading of durations, with the words of one language. */
export function registerDurationFromString<Facility extends object>(
  facility: Facility,
  table: DurationWords = MAP_SK,
): Facility & DurationReader {
  return Object.assign(facility, { durationFromString: (text: string) => durationFromString(text, table) });
}
