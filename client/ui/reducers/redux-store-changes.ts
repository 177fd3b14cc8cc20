/*
 * Keeps a map of reference keys whose changes wait to be posted, each with a stamp of its latest
 * edit. An edit adds or restamps an entry, and a processed report removes it only if no newer edit
 * came in between. When a record gets another id, the keys are rewritten so that its entry stays
 * queued under the new one.
 */
import { Map as ImmutableMap } from "immutable";
import { buildRefKey, reduxChangeKeyToRef } from "../libs/ref-key.ts";
import { createAction } from "./create-action.ts";
import { createReducer } from "./create-reducer.ts";
import type { RootState } from "./index.ts";
import { redPatientPartialUpdate, redRefreshStoreKey } from "./patient-actions.ts";

export interface StoreChange {
  /** Always -1: a stored entry leaves the queue. */
  stored: number;
  /**
   * Milliseconds, but strictly growing while the key is queued: with 1000 stored and the clock
   * still at 1000, the next edit gets 1001.
   */
  changed: number;
}

export const redStoreChangeSave = createAction<{ id: string }>("RED_STORE_CHANGE_SAVE");
export const redStoreChangeProcessed = createAction<{ id: string; changed: number }>(
  "RED_STORE_CHANGE_PROCESSED",
);
export const redStoreDismissChange = createAction<{ id?: string | null }>("RED_STORE_DISMISS_CHANGE");

export const sagaStoreForceProcessing = createAction("SAGA_STORE_FORCE_PROCESSING");
export const sagaDisposePatientNow = createAction("SAGA_DISPOSE_PATIENT_NOW");

/** What waits for its post, by reference key. */
export type ReduxStoreChangesState = ImmutableMap<string, StoreChange>;

/**
 * Two edits within one millisecond must not look like one, or a change made while its post runs would leave
 * the queue with it.
 */
const queue = (state: ReduxStoreChangesState, id: string): ReduxStoreChangesState =>
  state.set(id, { stored: -1, changed: Math.max(Date.now(), (state.get(id)?.changed ?? 0) + 1) });

export const reduxStoreChanges = createReducer<ReduxStoreChangesState>(ImmutableMap(), (on) => {
  on(redStoreChangeSave, (state, { id }) => queue(state, id));
  on(redPatientPartialUpdate, (state, { patientId }) => queue(state, buildRefKey("patient", patientId)));
  on(redStoreChangeProcessed, (state, { id, changed }) => {
    const entry = state.get(id);
    // A report for stamp 1000 leaves an entry restamped to 1001 in the queue; an unknown id
    // changes nothing.
    return entry && entry.changed <= changed ? state.delete(id) : state;
  });
  on(redStoreDismissChange, (state, { id }) => (id ? state.delete(id) : state));
  on(redRefreshStoreKey, (state, { type, patientId, key, id }) =>
    state.mapKeys((queued) => {
      const ref = reduxChangeKeyToRef(queued);
      if (ref.primId !== patientId) return queued;
      // A new patient id touches all keys of that patient, whatever their type; otherwise only the
      // key with the old secondary id changes.
      if (type === "patient") return buildRefKey(ref.type, id, ref.secId);
      return ref.type === type && ref.secId === key ? buildRefKey(type, patientId, id) : queued;
    }),
  );
});

export const selReduxStoreChanges = (state: RootState): ReduxStoreChangesState =>
  state.get("reduxStoreChanges");
