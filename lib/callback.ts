import type { Callback } from "./db/client.ts";

/**
 * Lets an operation serve callers that await it as well as those that hand over a callback. The callback runs once,
 * outside the promise, so that an error thrown in it stays its own; what such a caller awaits never fails.
 */
export function answerTo<T>(cb: Callback<T> | undefined, work: Promise<T>): Promise<T | undefined> {
  if (!cb) return work;
  return work.then(
    (result) => {
      setImmediate(cb, null, result);
      return result;
    },
    (error) => {
      setImmediate(cb, error);
      return undefined;
    },
  );
}
