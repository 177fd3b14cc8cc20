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

/** Systems and SQLite name a full disk or a used-up quota apart, and Node has no name for the latter. */
export function isDiskFull(error: unknown): boolean {
  const { code = "", errno = 0 } = error as NodeJS.ErrnoException;
  return ["ENOSPC", "EDQUOT", "SQLITE_FULL"].includes(code) || errno === -constants.errno.EDQUOT;
}
