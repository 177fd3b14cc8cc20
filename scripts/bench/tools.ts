import { readFileSync } from "node:fs";

const WARM_UP = 50;

/** Gives the milliseconds that its work took. */
export type Timed<T> = (item: T) => Promise<number>;

export async function milliseconds(work: () => Promise<unknown>): Promise<number> {
  const began = performance.now();
  await work();
  return performance.now() - began;
}

/**
 * The middle one of each rival's times. They take turns with every item, so that all of them meet the same load of the
 * machine. Of many items the first run beforehand: a server that has just started is not the one that a practice works
 * with.
 */
export async function medians<T>(items: readonly T[], rivals: readonly Timed<T>[]): Promise<number[]> {
  const warmUp = items.length > WARM_UP ? items.slice(0, WARM_UP) : [];
  const times = rivals.map((): number[] => []);
  for (const [place, item] of [...warmUp, ...items].entries()) {
    for (const turn of rivals.keys()) {
      // Who follows on whom changes, too.
      const rival = (place + turn) % rivals.length;
      const took = await rivals[rival]!(item);
      if (place >= warmUp.length) times[rival]!.push(took);
    }
  }
  return times.map((list) => list.sort((a, b) => a - b)[Math.floor(list.length / 2)] ?? Number.NaN);
}

export const seconds = async (work: () => Promise<unknown>): Promise<number> =>
  (await milliseconds(work)) / 1000;

export function* slices<T>(items: Iterable<T>, size: number): Generator<T[]> {
  let slice: T[] = [];
  for (const item of items) {
    if (slice.push(item) < size) continue;
    yield slice;
    slice = [];
  }
  if (slice.length > 0) yield slice;
}

/** The time that this share of them stays below. */
export const percentile = (sorted: readonly number[], share: number): number =>
  sorted[Math.floor(sorted.length * share)] ?? Number.NaN;

/** Waits until a process has ended what it does by itself after its start. Linux only. */
export async function untilQuiet(pid: number | undefined): Promise<void> {
  const ticks = () => {
    const fields = readFileSync(`/proc/${pid}/stat`, "utf8").split(") ")[1]!.split(" ");
    return Number(fields[11]) + Number(fields[12]);
  };
  for (let last = Number.NEGATIVE_INFINITY, now = ticks(); now - last > 5; now = ticks()) {
    last = now;
    await new Promise((resolve) => setTimeout(resolve, 1000));
  }
}
