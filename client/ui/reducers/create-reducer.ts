import type { MapOf } from "immutable";
import type { Action } from "redux";
import type { ActionCreator, AnyActionCreator, PayloadAction } from "./create-action.ts";
import type { RootState } from "./index.ts";

export type Reducer<S> = (state: S | undefined, action: Action<string>, root?: RootState) => S;

/** `root` is the whole state before the action, for the few changes that depend on another slice. */
type Handler<S, P> = (state: S, payload: P, root: RootState) => S;

interface Cases<S> {
  <P>(creator: ActionCreator<P>, handler: Handler<S, P>): void;
  /** For frames of the server and other actions that have no creator here. */
  (type: string, handler: Handler<S, unknown>): void;
}

/** A reducer as a table of action to change; an action without a row changes nothing. */
export function createReducer<S>(initial: S, build: (on: Cases<S>) => void): Reducer<S> {
  const handlers = new Map<string, Handler<S, never>>();
  build((key: AnyActionCreator | string, handler: Handler<S, never>) => {
    const type = typeof key === "string" ? key : key.type;
    if (handlers.has(type)) throw new Error(`two cases for ${type} in one reducer`);
    handlers.set(type, handler);
  });
  return (state = initial, action, root) => {
    const handler = handlers.get(action.type);
    return handler ? handler(state, (action as PayloadAction<never>).payload, root as RootState) : state;
  };
}

/** Sets the given members that are not undefined; the same object comes back when nothing changed. */
export function assign<R extends { [key in PropertyKey]: unknown }>(
  state: MapOf<R>,
  patch: Partial<R>,
): MapOf<R> {
  let next = state;
  for (const key of Object.keys(patch) as (keyof R)[]) {
    const value = patch[key];
    if (value !== undefined) next = next.set(key, value as R[keyof R]);
  }
  return next;
}

/** Only the named members, for payloads that carry more than the slice keeps. */
export function pick<T extends object, K extends keyof T>(
  source: T,
  keys: readonly K[],
): Partial<Pick<T, K>> {
  return Object.fromEntries(keys.filter((key) => key in source).map((key) => [key, source[key]])) as Partial<
    Pick<T, K>
  >;
}
