import { logFromChildProcess } from "../child-process-log.ts";

/** Where exports and overviews tell how they go. */
export interface StatisticsLog {
  info(...parts: unknown[]): void;
  warn(...parts: unknown[]): void;
  error(...parts: unknown[]): void;
  /** A log for a part of the work. */
  ref(label: string): StatisticsLog;
}

/** Writes to the console, or in a child of the data server to that one's log. */
export class Log implements StatisticsLog {
  info(...parts: unknown[]): void {
    logFromChildProcess("info", ...parts);
  }

  warn(...parts: unknown[]): void {
    logFromChildProcess("warn", ...parts);
  }

  error(...parts: unknown[]): void {
    logFromChildProcess("error", ...parts);
  }

  ref(_label: string): this {
    return this;
  }
}
