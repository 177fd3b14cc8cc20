import { constants } from "node:os";

/** A failure that ends the program with an exit code of its own. */
export class ExitError extends Error {
  readonly exitCode: number;

  constructor(message: string, exitCode = 1, options?: ErrorOptions) {
    super(message, options);
    this.exitCode = exitCode;
  }
}

export const exitCodeOf = (error: unknown): number => (error instanceof ExitError ? error.exitCode : 1);

/** Another tool works on the same folder of backups. */
export class BusyError extends Error {}

/**
 * Systems and databases name a full disk or a used-up quota apart, and Node has no name for the latter. Of an error of
 * the storage engines, the layer above them leaves the text alone.
 */
export function isDiskFull(error: unknown): boolean {
  const {
    code = "",
    errno = 0,
    name,
    message,
    reason,
  } = error as NodeJS.ErrnoException & { reason?: unknown };
  const isNamed = ["ENOSPC", "EDQUOT", "SQLITE_FULL"].includes(code) || name === "DiskFull";
  const isSaid = /disk is full|no space left|not enough space/i.test(`${reason} ${message}`);
  return isNamed || errno === -constants.errno.EDQUOT || isSaid;
}
