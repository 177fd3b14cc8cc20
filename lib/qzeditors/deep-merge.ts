type Members = { [key: string]: unknown };

function isMembers(value: unknown): value is Members {
  return typeof value === "object" && value !== null;
}

/** A new value in which `over` wins; nested objects and lists are merged member by member. */
export function deepMerge<Base, Over>(base: Base, over: Over): Base & Over {
  if (!isMembers(over) || over instanceof Date) return (over === undefined ? base : over) as Base & Over;
  const merged = (Array.isArray(over) ? [] : {}) as Members;
  if (isMembers(base) && Array.isArray(base) === Array.isArray(over)) {
    for (const key of Object.keys(base)) merged[key] = deepMerge(undefined, (base as Members)[key]);
  }
  for (const [key, value] of Object.entries(over)) {
    if (key !== "__proto__") merged[key] = deepMerge(merged[key], value);
  }
  return merged as Base & Over;
}
