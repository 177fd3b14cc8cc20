const isRecord = (value: unknown): value is { [key: string]: unknown } =>
  typeof value === "object" && value !== null && Object.getPrototypeOf(value) === Object.prototype;

/**
 * Lays one configuration over another: records join key by key, lists by position, other values are replaced.
 * A missing value never replaces. Returns a new value.
 */
export function merge(under: unknown, over: unknown): unknown {
  if (over === undefined) return under;
  if (Array.isArray(under) && Array.isArray(over)) {
    const length = Math.max(under.length, over.length);
    return Array.from({ length }, (_, index) => merge(under[index], over[index]));
  }
  if (!isRecord(over)) return over;
  const merged: { [key: string]: unknown } = isRecord(under) ? { ...under } : {};
  for (const [key, value] of Object.entries(over)) {
    if (key === "__proto__") continue;
    merged[key] = merge(merged[key], value);
  }
  return merged;
}
