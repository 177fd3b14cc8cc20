/** Whether a value of unknown origin has named members: neither a list nor null. */
export const isMap = (value: unknown): value is { [key: string]: unknown } =>
  typeof value === "object" && value !== null && !Array.isArray(value);
