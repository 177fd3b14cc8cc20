import { join } from "node:path";
import { format } from "node:util";
import { createStream, type RotatingFileStream } from "rotating-file-stream";

export interface Logger {
  info(text: string, ...more: unknown[]): void;
  warn(text: string, ...more: unknown[]): void;
  error(text: string, ...more: unknown[]): void;
}

let file: RotatingFileStream | undefined;

/** Also into a file, once the desktop knows where. */
export function logInto(folder: string): void {
  file = createStream("desktop.log", { path: join(folder, "log"), size: "5M", maxFiles: 3 });
  // Without a log the doctor can still work.
  file.on("error", () => {});
}

// The terminal may be closed. Reporting that would fail again, without end.
process.stderr.on("error", () => {});

function write(level: keyof Logger, text: string, more: unknown[]): void {
  const line = `${new Date().toISOString()} [${level}] ${format(text, ...more)}\n`;
  process.stderr.write(line);
  file?.write(line);
}

/** Names what happened, never a patient. */
export const log: Logger = {
  info: (text, ...more) => write("info", text, more),
  warn: (text, ...more) => write("warn", text, more),
  error: (text, ...more) => write("error", text, more),
};
