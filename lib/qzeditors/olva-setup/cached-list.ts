import type { Section } from "../sections/index.ts";

/**
 * Gives the list that all callers share, or with `ignoreCache` a fresh one: editors need sections of their own,
 * as these hold the editor that they are bound to.
 */
export function cachedList(build: () => Section[]): (ignoreCache: boolean) => Section[] {
  let cached: Section[] | undefined;
  return (ignoreCache) => {
    if (ignoreCache) return build();
    cached ??= build();
    return cached;
  };
}
