import { constants } from "node:os";

/** A failure that ends the tool with an exit code of its own. */
export class ExitError extends Error {
  readonly exitCode: number;

  constructor(message: string, exitCode = 1) {
    super(message);
    this.exitCode = exitCode;
  }
}

/** Another tool works on the same folder of backups. */
export class BusyError extends Error {}

/**
 * Systems and SQLite name a full disk or a used-up quota apart, and Node has no name for the latter. Of an error of
 * SQLite, the layer above it leaves the text alone.
 */
export function isDiskFull(error: unknown): boolean {
  const { code = "", errno = 0, reason = "" } = error as NodeJS.ErrnoException & { reason?: unknown };
  const isNamed = ["ENOSPC", "EDQUOT", "SQLITE_FULL"].includes(code);
  return isNamed || errno === -constants.errno.EDQUOT || String(reason).includes("disk is full");
}
