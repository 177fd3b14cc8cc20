import { isMap } from "../is-map.ts";
import { badRequest } from "./errors.ts";

/** A file part of a multipart form, kept in a temporary file until the method has ended. */
export interface UploadedFile {
  /** The form's name of the part. */
  field: string;
  /** The name that the file had at the sender. */
  name: string;
  type: string;
  size: number;
  path: string;
}

export type ArgSource = "named" | "body" | "files";

export interface Arg<V> {
  readonly source: ArgSource;
  /** What the handler gets for an argument that was not sent; without it the call is refused. */
  readonly absent?: { value: V };
  read(raw: unknown): V;
}
export type Args = { [name: string]: Arg<unknown> };
export type ArgValues<A extends Args> = { [K in keyof A]: A[K] extends Arg<infer V> ? V : never };

class Declared<V> implements Arg<V> {
  readonly source: ArgSource;
  readonly read: (raw: unknown) => V;
  readonly absent?: { value: V };
  constructor(source: ArgSource, read: (raw: unknown) => V, absent?: { value: V }) {
    this.source = source;
    this.read = read;
    if (absent) this.absent = absent;
  }
  /** Undefined when it is not sent. */
  optional(): Declared<V | undefined> {
    return new Declared<V | undefined>(this.source, this.read, { value: undefined });
  }
  default<D>(value: D): Declared<V | D> {
    return new Declared<V | D>(this.source, this.read, { value });
  }
}

const refuse = (raw: unknown, wanted: string): never => {
  const shown = typeof raw === "string" ? JSON.stringify(raw.slice(0, 80)) : `a value of type ${typeof raw}`;
  throw badRequest(`${shown} is not ${wanted}`);
};

const json = (text: string, wanted: string): unknown => {
  try {
    return JSON.parse(text);
  } catch {
    return refuse(text, wanted);
  }
};

function readList(raw: unknown): unknown[] {
  if (Array.isArray(raw)) return raw;
  if (typeof raw === "string" && raw.trimStart().startsWith("[")) {
    const list = json(raw, "a list");
    return Array.isArray(list) ? list : refuse(raw, "a list");
  }
  // A list of one element may come as the element alone.
  return typeof raw === "object" ? refuse(raw, "a list") : [raw];
}

function readText(raw: unknown): string {
  return typeof raw === "object" ? refuse(raw, "a text") : String(raw);
}
const readAny = (raw: unknown): unknown => raw;
const takesEmptyText = new Set<unknown>([readText, readAny]);

/**
 * Declares the arguments of a remote method. A named one is taken from the path, else from the JSON body, else from
 * the query. It is required unless `.optional()` or `.default(value)` follows; null counts as not sent.
 */
export const arg = {
  string: () => new Declared<string>("named", readText),
  number: () =>
    new Declared<number>("named", (raw) => {
      const value = typeof raw === "string" && raw.trim() !== "" ? Number(raw) : raw;
      return typeof value === "number" && Number.isFinite(value) ? value : refuse(raw, "a number");
    }),
  boolean: () =>
    new Declared<boolean>("named", (raw) => {
      if (raw === true || raw === "true" || raw === 1 || raw === "1") return true;
      if (raw === false || raw === "false" || raw === 0 || raw === "0") return false;
      return refuse(raw, "true or false");
    }),
  /** A day alone means midnight UTC of that day. */
  date: () =>
    new Declared<Date>("named", (raw) => {
      const date = new Date(typeof raw === "string" || typeof raw === "number" ? raw : Number.NaN);
      return Number.isNaN(date.getTime()) ? refuse(raw, "a date") : date;
    }),
  /** From a query in bracket notation (its values are text then) or as JSON text. */
  object: <T extends object = { [key: string]: unknown }>() =>
    new Declared<T>("named", (raw) => {
      const value = typeof raw === "string" ? json(raw, "an object") : raw;
      return isMap(value) ? (value as T) : refuse(raw, "an object");
    }),
  /** A list of texts: ids, codes. */
  texts: () => new Declared<string[]>("named", (raw) => readList(raw).map(readText)),
  /** A list as it was sent, of objects as a rule. */
  list: <T = unknown>() => new Declared<T[]>("named", (raw) => readList(raw) as T[]),
  /** Any JSON value as it was sent. */
  any: () => new Declared<unknown>("named", readAny),
  /** The whole JSON body. */
  body: <T = { [key: string]: unknown }>() => new Declared<T>("body", (raw) => raw as T),
  /** The file parts of a multipart form; its other parts are named arguments. */
  files: () => new Declared<UploadedFile[]>("files", (raw) => raw as UploadedFile[]),
};

export interface Sent {
  params: { [name: string]: unknown };
  query: { [name: string]: unknown };
  body: unknown;
  files: UploadedFile[];
}

const own = (holder: unknown, name: string): unknown =>
  typeof holder === "object" && holder !== null && Object.hasOwn(holder, name)
    ? (holder as { [name: string]: unknown })[name]
    : undefined;

export function readArgs(declared: Args, sent: Sent): { [name: string]: unknown } {
  const values: { [name: string]: unknown } = {};
  for (const [name, declaration] of Object.entries(declared)) {
    const raw =
      declaration.source === "body"
        ? sent.body
        : declaration.source === "files"
          ? sent.files
          : (own(sent.params, name) ?? own(sent.body, name) ?? own(sent.query, name));
    // An emptied field of a form says nothing about a number, a date or a list.
    const isEmpty = raw === "" && declaration.source === "named" && !takesEmptyText.has(declaration.read);
    if (raw === undefined || raw === null || isEmpty) {
      if (!declaration.absent) throw badRequest(`${name} is a required argument`);
      values[name] = declaration.absent.value;
      continue;
    }
    try {
      values[name] = declaration.read(raw);
    } catch (error) {
      throw badRequest(`${name}: ${(error as Error).message}`);
    }
  }
  return values;
}
