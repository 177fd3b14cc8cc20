import type { Procedure } from "../types.ts";

/** Shows that the report works. */
export const testX = (): Procedure => ({
  headers: ["result"],
  testProc(_record, queue) {
    queue.addMessage(["some output, cell a1"]);
  },
});
