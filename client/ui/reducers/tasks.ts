/*
 * Keeps the list of plugin tasks that run or have failed, and whether their pane is expanded. A
 * start from the server puts a task in as yellow; its end takes the task out, or turns it red when
 * there was an error. The selectors read this slice and reduce the list to a count or a single
 * colour.
 */
import { Map as ImmutableMap, type MapOf } from "immutable";
import { primusOpen } from "./app.ts";
import { createAction } from "./create-action.ts";
import { createReducer } from "./create-reducer.ts";
import type { RootState } from "./index.ts";

/** What a plugin of the data server works on at the moment. */
export interface Task {
  id: string;
  text?: string;
  from?: string;
  processId?: string;
  status: "yellow" | "red";
}

type TasksShape = { items: readonly Task[]; expanded: boolean };
export type TasksState = MapOf<TasksShape>;

export const toggleTaskPane = createAction("TOGGLE_TASK_PANE");

export const tasks = createReducer<TasksState>(
  ImmutableMap<TasksShape>({ items: [], expanded: false }),
  (on) => {
    on(toggleTaskPane, (state) => state.update("expanded", (expanded) => !expanded));
    on("REMOTE_START", (state, payload) => {
      const task = payload as Task;
      // A repeated id replaces its older entry and moves to the end, so a red task that starts
      // again is yellow.
      const others = state.get("items").filter(({ id }) => id !== task.id);
      return state.set("items", [...others, { ...task, status: "yellow" }]);
    });
    on("REMOTE_END", (state, payload) => {
      const { id, error } = payload as { id: string; error?: unknown };
      // An end whose id isn't listed adds nothing, even with an error.
      return state.update("items", (items) =>
        error
          ? items.map((task) => (task.id === id ? { ...task, status: "red" as const } : task))
          : items.filter((task) => task.id !== id),
      );
    });
    // The server tells an end only to the connection that heard of the beginning.
    on(primusOpen, (state) =>
      state.update("items", (items) => items.filter(({ status }) => status === "red")),
    );
  },
);

export const selTaskSlice = (state: RootState): TasksState => state.get("tasks");
export const selTasksExpanded = (state: RootState) => selTaskSlice(state).get("expanded");
export const taskItemsSelector = (state: RootState) => selTaskSlice(state).get("items");
export const taskCountSelector = (state: RootState) => taskItemsSelector(state).length;
export const taskGlobalStatus = (state: RootState): "red" | "yellow" | "green" => {
  const items = taskItemsSelector(state);
  // One red among three yellow gives red; green means an empty list.
  if (items.some(({ status }) => status === "red")) return "red";
  return items.length ? "yellow" : "green";
};
