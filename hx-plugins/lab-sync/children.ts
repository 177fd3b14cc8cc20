/** The processes that fetch and import, so that the data server itself only waits for them. */
import { constants, setPriority } from "node:os";
import { join } from "node:path";
import { attachLogToChildProcess } from "../../lib/child-process-log.ts";
import { forkProgram } from "../../lib/fork-program.ts";
import type { Logger } from "../../lib/logger.ts";

/** Runs one of the programs beside this file with its order. Gives the exit code once it has ended. */
export function runChild(
  program: string,
  order: object,
  log: Logger,
): Promise<number | NodeJS.Signals | null> {
  const child = forkProgram(join(import.meta.dirname, program));
  attachLogToChildProcess(child, log);
  return new Promise((resolve, reject) => {
    child.once("error", reject);
    child.once("exit", (code, signal) => resolve(code ?? signal));
    child.send(order);
  });
}

/** In such a process: takes the order, works, and ends with the code that the work gives. An empty order ends it. */
export function workInChild<Order>(work: (order: Order) => Promise<number>): void {
  // Thousands of files may wait for the first run, and the practice works beside it.
  setPriority(constants.priority.PRIORITY_BELOW_NORMAL);
  process.once("disconnect", () => process.exit());
  process.once("message", async (order: Order | null) => {
    const code = order ? await work(order) : 0;
    // Behind its last words, which would be lost if it just ended.
    process.send?.(null, () => process.exit(code));
  });
}
