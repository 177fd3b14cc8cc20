import { isCollection } from "immutable";

/** Plain data of an immutable value; plain values come back as they are, missing ones as the default. */
export function wtfToJs<T = unknown>(value: unknown, defaultValue?: T): T {
  if (value === undefined || value === null) return defaultValue as T;
  return (isCollection(value) ? value.toJS() : value) as T;
}
