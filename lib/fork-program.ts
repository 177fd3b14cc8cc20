import { type ChildProcess, type ForkOptions, fork } from "node:child_process";
import type { Socket } from "node:net";
import type { Logger } from "./logger.ts";

/** Starts a program of these sources as a process of its own. A debugger stays with this one. */
export function forkProgram(path: string, words: string[] = [], options: ForkOptions = {}): ChildProcess {
  const execArgv = process.execArgv.filter((flag) => !/^--(debug|inspect)/.test(flag));
  const child = fork(path, words, { ...options, execArgv });
  // Each message to one that could not start, or has just ended, is another error.
  child.on("error", () => {});
  return child;
}

/** The same for one that nobody waits for when this process ends. `log` gets what it could not log itself. */
export function forkBeside(path: string, words: string[], log: Logger, options: ForkOptions): ChildProcess {
  const child = forkProgram(path, words, { ...options, stdio: ["ignore", "ignore", "pipe", "ipc"] });
  child.stderr?.on("data", (text) => log.error(String(text).trim()));
  for (const link of [child, child.channel, child.stderr as Socket | null]) link?.unref();
  return child;
}
