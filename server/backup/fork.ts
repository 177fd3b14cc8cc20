import { join } from "node:path";
import type { ServerApp } from "../../lib/application.ts";
import { forkBeside } from "../../lib/fork-program.ts";
import { createLogger } from "../../lib/logger.ts";
import type { ToolMessage } from "./run.ts";
import { withSettings } from "./settings.ts";

export interface RunningTool {
  /** The data have been copied. Stays open when the tool ends before. */
  safe: Promise<void>;
  /**
   * Its exit code, or the signal that ended it; `busy` when another one is at work already, `diskAway` when there is no
   * disk to write on, `diskFull` when it has no room.
   */
  ended: Promise<number | string>;
}

export const busy = "busy";
export const diskAway = "disk away";
export const diskFull = "disk full";

/** Starts the backup tool, which goes on when this server ends. */
export function forkTool(app: ServerApp, words: string[]): RunningTool {
  const child = forkBeside(join(import.meta.dirname, "../forks/backup.ts"), words, createLogger("backup"), {
    env: withSettings(app),
    // A key that ends the server in its terminal would reach the tool, too.
    detached: true,
  });

  let outcome: number | string | undefined;
  return {
    safe: new Promise((resolve) => {
      child.on("message", (message: ToolMessage) => {
        if (message.type === "safe") resolve();
        // Outside Windows the process itself tells only the low eight bits.
        else if (message.isBusy) outcome = busy;
        else if (message.isDiskAway) outcome = diskAway;
        else outcome = message.isDiskFull ? diskFull : (message.exitCode ?? 0);
      });
    }),
    ended: new Promise((resolve, reject) => {
      child.once("error", reject);
      child.once("exit", (code, signal) => resolve(outcome ?? code ?? signal ?? 0));
    }),
  };
}
