/*
 * Sends each action through the slice reducers and gathers their results in one immutable map, the
 * root. A slice gets its own former state, the action and the former root, so it may read its
 * neighbours without depending on the order in which they run.
 */
import { Map as ImmutableMap, type MapOf } from "immutable";
import type { Action } from "redux";
import { type AppState, app } from "./app.ts";
import { type AppointmentsState, appointments } from "./appointments.ts";
import type { Reducer } from "./create-reducer.ts";
import { type CurrentUserState, currentUser } from "./current-user.ts";
import { type DataState, data } from "./data.ts";
import { type DetailState, detail } from "./detail.ts";
import { type MessagesState, messages } from "./messages.ts";
import { type MonthState, month } from "./month.ts";
import { type PatientState, patient } from "./patient.ts";
import { type ReduxStoreChangesState, reduxStoreChanges } from "./redux-store-changes.ts";
import { type SearchState, search } from "./search.ts";
import { type StackState, stack } from "./stack.ts";
import { type TasksState, tasks } from "./tasks.ts";
import { type ToolboxState, toolbox } from "./toolbox.ts";

export type RootShape = {
  app: AppState;
  appointments: AppointmentsState;
  currentUser: CurrentUserState;
  data: DataState;
  detail: DetailState;
  messages: MessagesState;
  month: MonthState;
  patient: PatientState;
  reduxStoreChanges: ReduxStoreChangesState;
  search: SearchState;
  stack: StackState;
  tasks: TasksState;
  toolbox: ToolboxState;
};
export type RootState = MapOf<RootShape>;

/**
 * The mapped type ties this object to `RootShape`: a slice that is added there without a reducer
 * here does not compile.
 */
const slices: { [K in keyof RootShape]: Reducer<RootShape[K]> } = {
  app,
  appointments,
  currentUser,
  data,
  detail,
  messages,
  month,
  patient,
  reduxStoreChanges,
  search,
  stack,
  tasks,
  toolbox,
};
const names = Object.keys(slices) as (keyof RootShape)[];

/** Slices whose state is the same object after an action leave the root the same object too. */
export function rootReducer(state: RootState | undefined, action: Action<string>): RootState {
  const old = state ?? (ImmutableMap() as unknown as RootState);
  return old.withMutations((next) => {
    for (const name of names) {
      const reduce = slices[name] as Reducer<RootShape[typeof name]>;
      // Reads from `old`, not from `next`: the messages compare the patient to open with
      // `currentPatient` and look up the name of one who is being cleaned, and both need the
      // patient slice as it was before this action.
      next.set(name, reduce(old.get(name), action, old));
    }
  });
}
