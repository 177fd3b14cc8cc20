/*
 * Checks with a faked clock that a noted time counts only on the day the page was last seen.
 */
import { afterEach, expect, it, vi } from "vitest";
import { lastTime, noteSeen, noteTime } from "./present-days.ts";

afterEach(() => void vi.useRealTimers());

it("a day goes on at the time at which the page was left, and the next one begins with its morning", () => {
  vi.useFakeTimers({ now: new Date(2027, 0, 12, 15) });
  // The module's first moment came from the real clock, at import.
  noteSeen();
  noteTime("14:30:00");
  // A month has no time.
  noteTime(undefined);
  expect(lastTime()).toBe("14:30:00");
  vi.setSystemTime(new Date(2027, 0, 13, 7));
  expect(lastTime()).toBeUndefined();
});
