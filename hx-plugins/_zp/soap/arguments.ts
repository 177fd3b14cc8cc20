import { unwritable } from "../../../lib/xml.ts";

/** A type as the SOAP client describes it: its members in their order, a list's with "[]" behind the name. */
export type Shape = { [member: string]: Shape | string } | string | undefined;

const isRecord = (value: unknown): value is { [name: string]: unknown } =>
  typeof value === "object" && value !== null && !Array.isArray(value) && !(value instanceof Date);

/**
 * A call's arguments as the SOAP client writes them rightly: members in the order of the service's description,
 * without those that have no value, and without letters that would make the request unreadable.
 */
export function arrange(value: unknown, shape: Shape): unknown {
  if (typeof value === "string") return value.replace(unwritable, "");
  if (value instanceof Date) return value.toISOString();
  if (Array.isArray(value)) return value.filter((one) => one != null).map((one) => arrange(one, shape));
  if (!isRecord(value)) return value;
  const known = typeof shape === "object" ? shape : {};
  const order = Object.keys(known).map((name) => name.replace(/\[\]$/, ""));
  const placeOf = (name: string) => (order.includes(name) ? order.indexOf(name) : order.length);
  return Object.fromEntries(
    Object.entries(value)
      .filter(([, member]) => member != null)
      .sort(([one], [other]) => placeOf(one) - placeOf(other))
      .map(([name, member]) => [name, arrange(member, known[name] ?? known[`${name}[]`])]),
  );
}
