import { setImmediate as nextTurn } from "node:timers/promises";

/** Nobody notices a wait of so many milliseconds. */
const SHARE = 5;

let since = 0;

/**
 * Lets waiting requests in when the work has gone on for a few milliseconds. An `await` on something that is ready
 * lets nobody in, so long loops call this between two steps.
 */
export async function giveWay(): Promise<void> {
  if (performance.now() - since < SHARE) return;
  await nextTurn();
  since = performance.now();
}
