import { normalizeError, readableMessage, type UiError } from "../libs/ui-error.ts";
import { sagaHandleError } from "../reducers/app.ts";
import { Store } from "./store-adaptor.ts";

export * from "../libs/ui-error.ts";

/** Reports a REST failure under its scope, or takes the scope's message back when there is no error. */
export async function handleErrorFromApi(
  scope: string | null,
  error?: unknown,
): Promise<UiError | undefined> {
  const key = scope ?? "";
  if (!error) {
    Store.instance.dispatch(sagaHandleError({ key, error: null }));
    return undefined;
  }
  const normalized = await normalizeError(error);
  if (normalized.message) {
    const { details } = normalized;
    Store.instance.dispatch(
      sagaHandleError({ key, error: { message: readableMessage(normalized), details } }),
    );
  }
  return normalized;
}

/** The answer; a failure is reported under the scope before it goes on. */
export async function reported<T>(scope: string, request: () => Promise<T>): Promise<T> {
  try {
    return await request();
  } catch (error) {
    await handleErrorFromApi(scope, error);
    throw error;
  }
}

/** The answer; a failure is reported under the scope and gives nothing back. */
export const orReport = <T>(scope: string, request: () => Promise<T>): Promise<T | undefined> =>
  reported(scope, request).catch(() => undefined);
