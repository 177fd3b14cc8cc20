import { lookups } from "./lookups.ts";
import { StoreError } from "./store-error.ts";
import type { StoredDoc, Where } from "./types.ts";

type Scalar = string | number | boolean | null;

/** The field holds one of the values; `ref.` fields lie inside the document's `ref`. */
interface Condition {
  field: string;
  values: Scalar[];
}

/** Instants in milliseconds; `until` is not part of the range. */
interface Range {
  from: number;
  until: number;
}

export interface Query {
  conditions: Condition[];
  /** Records whose `time` lies in the range, appointments that touch it. */
  range?: Range;
}

const HR = "hr";
const APPOINTMENT = "appo";
const MONTH = "month";
const appointmentRefs = new Set(["patientId", "objId", "extId"]);
const MAX_INSTANT = 8.64e15;

/**
 * What a `where` asks for. One that isn't understood fails instead of selecting too much: removals take the
 * same way.
 */
export function parseWhere(tag: string | undefined, where: Where | undefined, textValues = false): Query {
  const query: Query = { conditions: [] };
  if (where === undefined) return query;
  if (!isRecord(where)) throw bad("is no object", where);

  const add = (field: string, value: unknown) => {
    const values = (Array.isArray(value) ? value : [value]).map((item) => scalar(field, item));
    query.conditions.push({ field, values: textValues ? values.flatMap(spellings) : values });
  };

  for (const [field, value] of Object.entries(where)) {
    if (tag === APPOINTMENT && (field === "start" || field === "end")) continue;
    if (field === "ref" && isRecord(value)) {
      if (Object.keys(value).length === 0) throw bad("has an empty ref", where);
      // Closing contexts hold at the top level what accounting documents hold in `ref`.
      for (const [name, part] of Object.entries(value)) add(tag === MONTH ? name : `ref.${name}`, part);
    } else if (tag === HR && field === "month") {
      query.range = monthRange(value);
    } else if (tag === APPOINTMENT && appointmentRefs.has(field)) {
      add(`ref.${field}`, value);
    } else {
      add(field === "id" ? "_id" : field, value);
    }
  }
  if (tag === APPOINTMENT && ("start" in where || "end" in where)) query.range = calendarRange(where);
  return query;
}

export function matches(doc: StoredDoc, tag: string | undefined, { conditions, range }: Query): boolean {
  return (
    conditions.every(({ field, values }) => {
      const actual = valueAt(doc, field) ?? null;
      return values.some((value) => value === actual);
    }) &&
    (!range || inRange(doc, tag, range))
  );
}

/** An empty condition fits every document, and so does null for a field that none of them has. */
export function refuseRemovalOfAll(tag: string | undefined, where: Where): void {
  const { conditions, range } = parseWhere(tag, where);
  if (!range && conditions.every(({ values }) => values.includes(null)))
    throw bad("would remove everything", where);
}

/** The field over which the fewest documents have to be read, when there is one. */
export function bestLookup(tag: string | undefined, { conditions }: Query): Condition | undefined {
  for (const field of lookups[tag ?? ""] ?? []) {
    const condition = conditions.find((one) => one.field === field && !one.values.includes(null));
    if (condition) return condition;
  }
  return undefined;
}

function inRange(doc: StoredDoc, tag: string | undefined, { from, until }: Range): boolean {
  if (tag !== APPOINTMENT) {
    const time = Date.parse(String(doc["time"]));
    return time >= from && time < until;
  }
  const start = Date.parse(String(doc["start"]));
  const end = Date.parse(String(doc["end"]));
  return start < until && (start >= from || end > from);
}

function valueAt(doc: StoredDoc, field: string): unknown {
  if (!field.startsWith("ref.")) return doc[field];
  const ref = doc["ref"];
  return isRecord(ref) ? ref[field.slice(4)] : undefined;
}

/** In a query "25" may mean the text or the number, "false" also the truth value. */
function spellings(value: Scalar): Scalar[] {
  if (typeof value === "number" || typeof value === "boolean") return [value, String(value)];
  if (value === "true" || value === "false") return [value, value === "true"];
  if (value !== null && value !== "" && String(Number(value)) === value) return [value, Number(value)];
  return [value];
}

function scalar(field: string, value: unknown): Scalar {
  if (value === null || ["string", "number", "boolean"].includes(typeof value)) return value as Scalar;
  if (value instanceof Date) return value.toISOString();
  throw bad(`has no plain value for ${field}`, value);
}

/** "2026/03": from local midnight of the first day to that of the next month's. */
function monthRange(value: unknown): Range {
  const [, year, month] = /^(\d{4})\/(0[1-9]|1[0-2])$/.exec(String(value)) ?? [];
  if (!year) throw bad('needs a month as "YYYY/MM"', value);
  return {
    from: new Date(Number(year), Number(month) - 1, 1).getTime(),
    until: new Date(Number(year), Number(month), 1).getTime(),
  };
}

function calendarRange(where: Where): Range {
  // A bound that is there without a value must not open the range.
  const from = "start" in where ? instant(where["start"], 0) : -MAX_INSTANT;
  const until = "end" in where ? instant(where["end"], 1) : MAX_INSTANT;
  // The same instant twice asks for what goes on at that moment.
  return { from, until: until === from ? until + 1 : until };
}

/** A day alone is the whole local day: `dayOffset` 1 gives its end. */
function instant(value: unknown, dayOffset: 0 | 1): number {
  const text = value instanceof Date ? value.toISOString() : String(value);
  const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)$/.exec(text) ?? [];
  // Any text that ends with a number is a date to the runtime.
  if (!/^\d{4}-\d\d/.test(text)) throw bad("needs dates or times", value);
  // A plus sign that wasn't escaped in a query arrives as a blank.
  const time = year
    ? new Date(Number(year), Number(month) - 1, Number(day) + dayOffset).getTime()
    : Date.parse(text.replace(/ (\d\d:?\d\d)$/, "+$1"));
  if (Number.isNaN(time)) throw bad("needs dates or times", value);
  return time;
}

function isRecord(value: unknown): value is { [key: string]: unknown } {
  return typeof value === "object" && value !== null && !Array.isArray(value) && !(value instanceof Date);
}

function bad(what: string, value: unknown): StoreError {
  return new StoreError(400, "BadWhere", `where ${what}: ${JSON.stringify(value)}`);
}
