import { readFileSync } from "node:fs";

const WARM_UP = 50;

/**
 * The middle one of the times, in milliseconds, that the work took with each item. Of many items the first run
 * beforehand: a server that has just started is not the one that a practice works with.
 */
export async function median<T>(items: readonly T[], work: (item: T) => Promise<unknown>): Promise<number> {
  if (items.length > WARM_UP) for (const item of items.slice(0, WARM_UP)) await work(item);
  const times: number[] = [];
  for (const item of items) {
    const began = performance.now();
    await work(item);
    times.push(performance.now() - began);
  }
  times.sort((a, b) => a - b);
  return times[Math.floor(times.length / 2)] ?? Number.NaN;
}

export async function seconds(work: () => Promise<unknown>): Promise<number> {
  const began = performance.now();
  await work();
  return (performance.now() - began) / 1000;
}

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
