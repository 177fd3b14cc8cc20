import { isCollection } from "immutable";
import { formatDateTime, isValidDate } from "../../../../lib/qzeditors/date-time.ts";
import { billToLabel } from "../../../../shared/clever-utils.ts";
import { escapeHtml } from "../../../../shared/html-text.ts";
import { type DateValue, toDate } from "../../../../shared/time-helper.ts";
import { iconHtml } from "../elements/icon-html.ts";
import type { ValueTriple } from "./form-builder.ts";

type Maybe<T> = T | null | undefined;

/** "VšZP", with the kind of patient when it is not the usual one. */
export const billtoLabel = (billTo: Maybe<string | number>, patientCode: Maybe<string>): string =>
  billToLabel(patientCode, billTo);

export const boolToString = (value: unknown, ifTrue: string, ifFalse: string, ifMissing: string): string => {
  if (value === null || value === undefined) return ifMissing;
  return value ? ifTrue : ifFalse;
};

export const insuranceCompany = (value: Maybe<string | number>): string => {
  if (!value || Number(value) === 0 || Number(value) === 2) return "bez";
  return Number(value) === 1 ? "priamo" : String(value);
};

export const hrContent = (_record?: unknown): string => "session content";

const milliseconds = {
  seconds: 1000,
  minutes: 60_000,
  hours: 3_600_000,
  days: 86_400_000,
  weeks: 604_800_000,
};
export type DurationUnit = keyof typeof milliseconds | "months" | "years";

/** Whole months that have passed; the last one counts once its day and time are reached. */
function monthsBetween(from: Date, to: Date): number {
  const months = (to.getFullYear() - from.getFullYear()) * 12 + to.getMonth() - from.getMonth();
  const reached = new Date(from);
  reached.setMonth(from.getMonth() + months, 1);
  const lastDay = new Date(reached.getFullYear(), reached.getMonth() + 1, 0).getDate();
  reached.setDate(Math.min(from.getDate(), lastDay));
  if (months > 0 && reached > to) return months - 1;
  return months < 0 && reached < to ? months + 1 : months;
}

/** Whole units from the date to the reference date. */
export function dateToDuration(
  date: DateValue,
  unit: DurationUnit = "days",
  reference: DateValue = new Date(),
): number {
  const from = toDate(date);
  const to = toDate(reference);
  if (unit === "months" || unit === "years") {
    return Math.trunc(monthsBetween(from, to) / (unit === "years" ? 12 : 1));
  }
  // A day in which the clocks change counts as a whole one.
  const shift = unit === "days" || unit === "weeks" ? to.getTimezoneOffset() - from.getTimezoneOffset() : 0;
  return Math.trunc((to.getTime() - from.getTime() - shift * 60_000) / milliseconds[unit]);
}

export function dateToString(date: Maybe<DateValue>, format = "DD.MM.YYYY"): string | undefined {
  const moment = toDate(date);
  return isValidDate(moment) ? formatDateTime(moment, format) : undefined;
}

export const filter = <T, A>(
  list: Maybe<Iterable<T>>,
  predicate?: (item: T, argument?: A) => unknown,
  argument?: A,
): T[] => [...(list ?? [])].filter((item) => (predicate ? predicate(item, argument) : item));

/** Entries of an immutable list or map, for a repeat. */
export const iterable = (value: unknown): [key: unknown, value: unknown][] | undefined =>
  isCollection(value) ? [...(value as unknown as Map<unknown, unknown>).entries()] : undefined;

export const truncate = (text: Maybe<string>, length = 10): string => {
  const whole = text ?? "";
  return whole.length > length ? `${whole.slice(0, length)}…` : whole;
};

const isTriple = (value: unknown): value is ValueTriple => Array.isArray(value) && value.length === 3;

/** The values of one display row as a line of markup. */
export function formValFlat(values: unknown): string {
  const text =
    Array.isArray(values) && values.every(isTriple)
      ? values.map(([shown, hover]) => (shown === hover ? shown : `${shown} - ${hover}`)).join(", ")
      : String(values ?? "");
  return text ? escapeHtml(text) : "&nbsp;";
}

/** Markup: ":phone" is the icon of that name, anything else stays the text that it is. */
export function valToIcon(value: unknown, size = "tiny"): string {
  const first = Array.isArray(value) ? value[0] : value;
  const text = String(first ?? "");
  if (!text) return "&nbsp;";
  return text.startsWith(":") ? iconHtml(text.slice(1), size) : escapeHtml(text);
}
