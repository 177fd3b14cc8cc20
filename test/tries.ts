import { afterAll, beforeAll, beforeEach } from "vitest";

type End = () => Promise<unknown>;

let isShared = false;
/** Whether the present file does. */
export const sharesForTries = (): boolean => isShared;

/**
 * Starts what the tests of a file share, and starts it anew for a test that is tried again: open forms, a printed card
 * or a closed month would make it fail once more. `start` gives what ends it.
 */
export function shareForTries(start: () => Promise<End>): void {
  isShared = true;
  let end: End | undefined;
  const begin = async () => {
    end = await start();
  };
  const finish = async () => {
    const last = end;
    // Should the next start fail, the one after it has nothing to end.
    end = undefined;
    await last?.();
  };
  beforeAll(begin);
  beforeEach(async ({ task }) => {
    if (!task.result?.retryCount) return;
    await finish();
    await begin();
  });
  afterAll(finish);
}
