export function* slices<T>(list: readonly T[], size: number): Generator<T[]> {
  for (let start = 0; start < list.length; start += size) yield list.slice(start, start + size);
}

/** By the characters' codes: the same order in each language. */
export const byText = (a = "", b = ""): number => (a < b ? -1 : a > b ? 1 : 0);
