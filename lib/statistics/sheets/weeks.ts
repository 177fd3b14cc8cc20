/** What the weekly reports to the public-health office have in common. */
import { ageAt } from "../days.ts";

/** The Thursday under which a day is reported. From Friday on it belongs to the next week. */
export function reportingDay(day: string): string {
  const date = new Date(day);
  date.setUTCDate(date.getUTCDate() + ((4 - date.getUTCDay() + 7) % 7));
  return date.toISOString().slice(0, 10);
}

/** Who has no birth date counts as old. */
export const ageGroup = (born: string | null, day: string): string =>
  born && ageAt(born, day) < 60 ? "vek <60" : "vek >=60";

/** The condition for days of the last two years. */
export const inWindow = (day: string, today: string): string =>
  `${day} BETWEEN '${Number(today.slice(0, 4)) - 2}${today.slice(4, 7)}-01' AND '${today}'`;

/** One line for each key, in the order in which they were first met. */
export class Buckets<Line extends { [key: string]: unknown }> {
  readonly #lines = new Map<string, Line>();

  get(key: string[], make: () => Line): Line {
    const name = JSON.stringify(key);
    let line = this.#lines.get(name);
    if (!line) {
      line = make();
      this.#lines.set(name, line);
    }
    return line;
  }

  all(): Line[] {
    return [...this.#lines.values()];
  }
}
