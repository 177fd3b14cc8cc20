/*
 * Holds the state of one detail view, the item it belongs to and the mask in use. The mask and the
 * rest change through separate actions, and readers get the whole map from the selector.
 */
import { Map as ImmutableMap, type MapOf } from "immutable";
import { createAction } from "./create-action.ts";
import { assign, createReducer } from "./create-reducer.ts";
import type { RootState } from "./index.ts";

type DetailShape = {
  /** The history mask in use. */
  mask: { readonly [key: string]: unknown };
  maskDefault: { readonly [key: string]: unknown };
  sourceId: string | null;
  itemId: string | null;
  loading: boolean;
  data: unknown;
  error: boolean | null;
  show: boolean;
};
export type DetailState = MapOf<DetailShape>;

export const redDetailChangeMask = createAction<{ readonly [key: string]: unknown }>(
  "RED_DETAIL_CHANGE_MASK",
);
export const redDetailSet =
  createAction<Partial<Omit<DetailShape, "mask" | "maskDefault">>>("RED_DETAIL_SET");
/**
 * Has no row in the reducer below, so sending it changes nothing in this slice.
 */
export const sagaDetailGetEmit = createAction<{ sourceId: string; itemId: string }>("SAGA_DETAIL_GET_EMIT");

const initial: DetailState = ImmutableMap<DetailShape>({
  mask: {},
  maskDefault: { hideEmpty: true, hide: false, collapse: false, style: null, priority: 0 },
  sourceId: null,
  itemId: null,
  loading: false,
  data: null,
  error: null,
  show: false,
});

export const detail = createReducer<DetailState>(initial, (on) => {
  // Replaces the whole mask: keys missing from the new one are gone, and `maskDefault` is not
  // merged in.
  on(redDetailChangeMask, (state, mask) => state.set("mask", mask));
  // Members left out or undefined keep their value, so clearing one takes an explicit null.
  on(redDetailSet, (state, patch) => assign<DetailShape>(state, patch));
});

export const selCurrentDetailState = (state: RootState): DetailState => state.get("detail");
