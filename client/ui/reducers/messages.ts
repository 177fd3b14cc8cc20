import { Map as ImmutableMap, type MapOf } from "immutable";
import { createAction } from "./create-action.ts";
import { createReducer } from "./create-reducer.ts";
import type { RootState } from "./index.ts";

export interface MessageAction {
  code: string;
  title: string;
  payload?: { [key: string]: unknown };
}

/** What a message offers to download: content in Base64, or an address. */
export interface Download {
  url?: string;
  fnUrl?: string;
  content?: string;
  fn?: string;
  /** Folder below the user's Documents. */
  prefix?: string;
  pdf?: boolean;
}

export interface UiMessage {
  id?: string;
  /** HTML. `true` removes the message of that id instead. */
  text?: string | true;
  /** 0 information, 1 advice, 5 warning, 10 important. */
  severity?: number;
  from?: string;
  when?: string | Date;
  processId?: string;
  patient?: string | true;
  session?: string;
  html?: string;
  view?: string;
  browser?: string;
  download?: Download;
  data?: unknown;
  grid?: { def?: unknown; data?: unknown } | true;
  search?: string;
  section?: string;
  field?: string;
  dropdown?: readonly { label: string; action: () => void }[];
  actions?: readonly MessageAction[];
  dialog?: { body?: string; hasCancel?: boolean; only?: boolean } | true;
  autoOpen?: boolean;
  autoremove?: number;
  modal?: boolean;
  /** Runs when the user acts on a message of this window's own making. */
  action?: () => void;
}

type MessagesShape = {
  /** Ids in order of arrival. */
  list: readonly string[];
  items: ImmutableMap<string, UiMessage>;
};
export type MessagesState = MapOf<MessagesShape>;

export const redAddUiMessage = createAction<UiMessage>("RED_ADD_UI_MESSAGE");
export const redCleanMessages = createAction<{ processId?: string; keepPatientId?: string | null }>(
  "RED_CLEAN_MESSAGES",
);

const remove = (state: MessagesState, matches: (message: UiMessage) => boolean): MessagesState => {
  const items = state.get("items").filterNot(matches);
  if (items.size === state.get("items").size) return state;
  return state.set("items", items).set(
    "list",
    state.get("list").filter((id) => items.has(id)),
  );
};

/** An id made of the time, moved on while it is taken: two messages may come in one millisecond. */
const freeId = (items: ImmutableMap<string, UiMessage>): string => {
  let time = Date.now();
  while (items.has(String(time))) time++;
  return String(time);
};

function add(state: MessagesState, message: UiMessage): MessagesState {
  if (message.text === true) {
    return message.id ? remove(state, ({ id }) => id === message.id) : state;
  }
  if (typeof message.dialog === "object" && message.dialog?.only) return state;
  const id = message.id ?? freeId(state.get("items"));
  const next = state.set("items", state.get("items").set(id, { ...message, id }));
  return state.get("items").has(id) ? next : next.set("list", [...state.get("list"), id]);
}

const initial: MessagesState = ImmutableMap<MessagesShape>({ list: [], items: ImmutableMap() });

export const messages = createReducer<MessagesState>(initial, (on) => {
  on(redAddUiMessage, add);
  on("REMOTE_MESSAGE", (state, message) => add(state, message as UiMessage));
  on("REMOTE_STATUS", (state, message) => add(state, message as UiMessage));
  // A plugin that starts anew takes back what it said before.
  on("REMOTE_START", (state, payload) => {
    const { processId } = payload as { processId?: string };
    return processId ? remove(state, (message) => message.processId === processId) : state;
  });
  on(redCleanMessages, (state, { processId, keepPatientId }) => {
    if (processId) return remove(state, (message) => message.processId === processId);
    if (keepPatientId) return remove(state, (message) => message.patient !== keepPatientId);
    return state;
  });
});

const slice = (state: RootState): MessagesState => state.get("messages");
export const selMessagesList = (state: RootState) => slice(state).get("list");
export const selMessagesItems = (state: RootState) => slice(state).get("items");
export const selMessagesCount = (state: RootState) => slice(state).get("list").length;
export const selMessagesGlobalSeverity = (state: RootState): number =>
  selMessagesItems(state).reduce((highest, { severity = 0 }) => Math.max(highest, severity), 0);
