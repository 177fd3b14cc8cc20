import { noteRevision } from "../../models/last-saved.ts";

/** Codes of field checks, as error details carry them. */
export const hxFieldErrors = { presence: "presence", emptyHr: "emptyHr" } as const;

type Document = { [name: string]: unknown };

/** The texts that dates were made of, so that an untouched one goes back as it came. */
const sources = new WeakMap<Date, string>();

/** A stored document as the user interface works with it: without revision, members named "...Date" as dates. */
export function apiToValues<T extends object>(document: T): T {
  const source = document as Document;
  noteRevision(source);
  delete source["_id"];
  delete source["_rev"];
  const values: Document = { ...source };
  for (const [name, value] of Object.entries(values)) {
    if (!name.endsWith("Date") || !value || value instanceof Date) continue;
    const date = new Date(value as string);
    if (Number.isNaN(date.getTime())) continue;
    if (typeof value === "string") sources.set(date, value);
    values[name] = date;
  }
  return values as T;
}

/** Days without a time are kept as midnight UTC, whatever the workstation's zone. */
const dateText = (date: Date): string => {
  const source = sources.get(date);
  if (source && new Date(source).getTime() === date.getTime()) return source;
  const text = date.toISOString();
  return text.endsWith("T00:00:00.000Z") ? text.slice(0, 10) : text;
};

/** The way back: dates become the text that they came as. */
export function valuesToApi<T extends object>(values: T): Document {
  return Object.fromEntries(
    Object.entries(values).map(([name, value]) => {
      if (!(value instanceof Date) || !name.endsWith("Date")) return [name, value];
      return [name, Number.isNaN(value.getTime()) ? null : dateText(value)];
    }),
  );
}

/** The answer, or {`err`}: for clients whose callers decide what a failure means. */
export async function orErr<T>(request: () => Promise<T>): Promise<T | { err: unknown }> {
  try {
    return await request();
  } catch (err) {
    return { err };
  }
}

export const hasErr = (answer: unknown): answer is { err: unknown } =>
  typeof answer === "object" && answer !== null && "err" in answer;
