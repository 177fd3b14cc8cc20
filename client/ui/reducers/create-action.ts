import type { Action } from "redux";

export interface PayloadAction<P = unknown> extends Action<string> {
  payload: P;
}

/** Makes actions of one type and carries that type, so that one name serves sender, reducer and workflow. */
export interface ActionCreator<P = undefined> {
  (...args: undefined extends P ? [payload?: P] : [payload: P]): PayloadAction<P>;
  readonly type: string;
  match(action: Action): action is PayloadAction<P>;
  toString(): string;
}

// biome-ignore lint/suspicious/noExplicitAny: a creator's payload is contravariant, so no other type takes them all
export type AnyActionCreator = ActionCreator<any>;

export function createAction<P = undefined>(type: string): ActionCreator<P> {
  const creator = (payload?: P) => ({ type, payload });
  return Object.assign(creator, {
    type,
    match: (action: Action) => action.type === type,
    toString: () => type,
  }) as unknown as ActionCreator<P>;
}
