/** A value as SQLite takes it. */
export type Stored = string | number | bigint | null;

/** All leaves of a section in one level: the keys on the way to each, list places too, joined by "_". */
export function flatten(value: object, path = ""): [key: string, leaf: unknown][] {
  return Object.entries(value).flatMap(([key, inner]): [string, unknown][] =>
    inner !== null && typeof inner === "object" ? flatten(inner, `${path}${key}_`) : [[path + key, inner]],
  );
}

/** Under which name a column asks for a key. */
export const sanitise = (key: string): string => key.replace(/[@[\]]/g, "__").toLowerCase();

export const quote = (name: string): string => `"${name.replaceAll('"', '""')}"`;

export function toStored(value: unknown): Stored {
  if (value === undefined || value === null) return null;
  if (typeof value === "boolean") return value ? 1n : 0n;
  // A plain number would be stored as 160.0.
  if (typeof value === "number") return Number.isSafeInteger(value) ? BigInt(value) : value;
  return typeof value === "object" ? JSON.stringify(value) : String(value);
}
