/** What an error tells the error path besides its message. */
export interface ErrorDetails {
  /** What was being saved. */
  context?: string;
  /** Failed fields, each with its codes. */
  codes?: { [field: string]: readonly string[] };
  /** Handled like any other, but not shown. */
  mute?: boolean;
  severity?: number;
  /** Milliseconds after which its message goes by itself. */
  autoremove?: number;
  /** May end in a directive, as in "hr-already-closed=>dismiss-store-change". */
  name?: string;
  /** HTTP status of the answer that refused. */
  statusCode?: number;
  [key: string]: unknown;
}

export class UiError extends Error {
  details: ErrorDetails;
  constructor(message: string, details: ErrorDetails = {}) {
    super(message);
    this.details = details;
  }
}

export const createError = (message: string, details?: ErrorDetails): UiError =>
  new UiError(message, details);

/** The message says what the user wanted, the details still hold what went wrong. */
export function extendError(error: unknown, by: UiError): UiError {
  const cause = error instanceof Error ? error : new Error(String(error));
  const details = cause instanceof UiError ? cause.details : {};
  const extended = new UiError(by.message || cause.message, { ...details, ...by.details });
  extended.cause = cause;
  return extended;
}

interface ErrorBody {
  error?: { message?: string; name?: string; details?: ErrorDetails };
}

/** Any failure as an error with details; an HTTP answer gives what the server says of it. */
export async function normalizeError(error: unknown): Promise<UiError> {
  if (error instanceof UiError) return error;
  if (error instanceof Response) {
    const body = (await error.json().catch(() => null)) as ErrorBody | null;
    const { message, name, details } = body?.error ?? {};
    return new UiError(message || error.statusText || `HTTP ${error.status}`, {
      ...(name?.includes("=>") ? { name } : {}),
      ...details,
      statusCode: error.status,
    });
  }
  const normalized = new UiError(error instanceof Error ? error.message : String(error));
  normalized.cause = error;
  if (error instanceof Error) normalized.stack = error.stack;
  return normalized;
}

/** The texts with which browsers, and Node in tests, say that the server can't be reached. */
const lostConnection =
  /^(Failed to fetch|fetch failed|Load failed|NetworkError|Network request failed|signal timed out)|aborted due to timeout/i;

export const isLostConnection = (error: unknown): boolean =>
  error instanceof Error && lostConnection.test(error.message);

export const connectionIsLost = "spojenie so serverom prerušené...";

export const readableMessage = (error: Error): string =>
  isLostConnection(error) ? connectionIsLost : error.message;
