import type { Duration } from "../../../lib/qzeditors/date-time.ts";
import { stringToDuration } from "../../../lib/qzeditors/stringtoduration.ts";
import { removeAccents } from "../../../shared/remove-accents.ts";

const fold = (text: string): string => removeAccents(text.toLowerCase());

/** Whether any of the words occurs in the text; case and diacritics do not count. */
export function textSearch(
  text: string | null | undefined,
  words: string | readonly string[] | null,
): boolean {
  if (!text || !words) return false;
  const list = (typeof words === "string" ? words.split(" ") : words).filter(Boolean);
  const folded = fold(text);
  return list.some((word) => folded.includes(fold(word)));
}

/** The duration that Slovak words name ("2 týždne"), or false. */
export function durationFromString(text: string): Duration | false {
  const value = stringToDuration(text);
  return typeof value === "number" || Object.values(value).some(Number.isNaN) ? false : value;
}

const units: readonly [number, string][] = [
  [365 * 86_400_000, "rok"],
  [86_400_000, "deň"],
  [3_600_000, "hod"],
  [60_000, "min"],
  [1000, "sek"],
];

/** The largest whole unit of a duration. */
export function millisecondsToStr(ms: number): string {
  const unit = units.find(([length]) => ms >= length);
  return unit ? `${Math.floor(ms / unit[0])} ${unit[1]}` : "<1 sek";
}

export interface Settled<T> {
  v?: T;
  err?: unknown;
  resolved: boolean;
}

export const promisesSettle = async <T>(promises: Iterable<T | Promise<T>>): Promise<Settled<T>[]> =>
  (await Promise.allSettled(promises)).map((result) =>
    result.status === "fulfilled"
      ? { v: result.value, resolved: true }
      : { err: result.reason, resolved: false },
  );

const timers = new Map<string, ReturnType<typeof setTimeout>>();

/** A named timer: a new one clears the pending one of its name; without `fn` it only clears. */
export function exclusiveTimeout(name: string, fn?: () => void, ms = 0): void {
  clearTimeout(timers.get(name));
  timers.delete(name);
  if (fn) {
    const run = (): void => {
      timers.delete(name);
      fn();
    };
    timers.set(name, setTimeout(run, ms));
  }
}

/** On plain http there is no clipboard interface; copying an event's data works everywhere. */
export async function copyToClipboard(text: string, type = "text/plain"): Promise<void> {
  const onCopy = (event: ClipboardEvent): void => {
    event.clipboardData?.setData(type, text);
    if (type !== "text/plain") event.clipboardData?.setData("text/plain", text.replace(/<[^>]*>/g, ""));
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  document.addEventListener("copy", onCopy, true);
  const isCopied = document.execCommand("copy");
  document.removeEventListener("copy", onCopy, true);
  if (!isCopied) await navigator.clipboard?.writeText(text);
}
