/** Clocks of two computers that share a folder differ by as much. */
const TOLERANCE = 60_000;

/**
 * Milliseconds since the file was written. One that seems to come from the future was written before the clock was set
 * back: it is old, and must not stay new until that day.
 */
export function ageOf({ mtimeMs }: { mtimeMs: number }): number {
  const age = Date.now() - mtimeMs;
  return age < -TOLERANCE ? Number.POSITIVE_INFINITY : age;
}
