import type { ChildProcess } from "node:child_process";

type Level = "trace" | "debug" | "info" | "warn" | "error" | "fatal";
type Write = (text: string) => void;

interface LogMessage {
  type: Level;
  text: string;
}

const levels: readonly string[] = ["trace", "debug", "info", "warn", "error", "fatal"] satisfies Level[];

function textOf(value: unknown): string {
  if (value instanceof Error) return `${value.name}: ${value.message}`;
  return typeof value === "object" && value !== null ? JSON.stringify(value) : String(value);
}

/** Writes the lines of a child process with the logger of its parent. */
export function attachLogToChildProcess(child: ChildProcess, logger: { [level in Level]: Write }): void {
  child.on("message", (message) => {
    const { type, text } = (message ?? {}) as Partial<LogMessage>;
    if (type && levels.includes(type)) logger[type](String(text));
  });
}

/** Sends a line to the log of the parent process; a process without one writes it to its own console. */
export function logFromChildProcess(type: "info" | "warn" | "error", ...args: unknown[]): void {
  // A parent may be gone before its child has ended.
  if (process.connected) process.send?.({ type, text: args.map(textOf).join("; ") } satisfies LogMessage);
  else console[type](...args);
}
