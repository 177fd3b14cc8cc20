import { Map as ImmutableMap, type MapOf } from "immutable";
import { hrStates } from "../../../shared/cs.ts";
import { type Person, patientText } from "../../../shared/same-person.ts";
import type { UiMessagePayload } from "../../../shared/types/ui-message.ts";
import { buildRefKey, reduxChangeKeyToRef } from "../libs/ref-key.ts";
import { connectionIsLost } from "../libs/ui-error.ts";
import { primusOpen } from "./app.ts";
import { type ActionCreator, createAction } from "./create-action.ts";
import { createReducer } from "./create-reducer.ts";
import type { RootState } from "./index.ts";
import {
  redCleanPatientData,
  redRefreshStoreKey,
  redSwitchCurrentPatient,
  redUpsertPatient,
} from "./patient-actions.ts";

export type {
  UiMessageAction as MessageAction,
  UiMessageDownload as Download,
} from "../../../shared/types/ui-message.ts";

/** What the server sends, and what this window tells its user itself. */
export interface UiMessage extends Omit<UiMessagePayload, "id" | "patient" | "dropdown"> {
  id?: string | number;
  /** Patient key; true when the message concerns whoever is open. */
  patient?: string | true;
  dropdown?: readonly { label: string; action?: () => void; callback?: () => void }[];
  /** Runs when the user acts on a message of this window's own making. */
  action?: () => void;
  /** Names the action on a button of its own. */
  actionLabel?: string;
}

type MessagesShape = {
  /** Ids in order of arrival. */
  list: readonly string[];
  items: ImmutableMap<string, UiMessage>;
};
export type MessagesState = MapOf<MessagesShape>;

let lastTime = 0;
/** The time, moved on while it is taken: two messages may come within one millisecond. */
const timeId = (): string => {
  lastTime = Math.max(Date.now(), lastTime + 1);
  return String(lastTime);
};

const addMessage = createAction<UiMessage>("RED_ADD_UI_MESSAGE");
/** Every message gets an id here, by which it can be removed later. */
export const redAddUiMessage: ActionCreator<UiMessage> = Object.assign(
  (message: UiMessage) =>
    addMessage(message.id || message.text === true ? message : { ...message, id: timeId() }),
  addMessage,
);
export const redCleanMessages = createAction<{
  processId?: string;
  /** A visit that is open no longer. */
  closedId?: string;
  keepPatientId?: string | null;
}>("RED_CLEAN_MESSAGES");

const remove = (state: MessagesState, matches: (message: UiMessage) => boolean): MessagesState => {
  const items = state.get("items").filterNot(matches);
  if (items.size === state.get("items").size) return state;
  return state.set("items", items).set(
    "list",
    state.get("list").filter((id) => items.has(id)),
  );
};

function add(state: MessagesState, message: UiMessage): MessagesState {
  if (message.text === true) {
    return message.id ? remove(state, ({ id }) => id === String(message.id)) : state;
  }
  if (typeof message.dialog === "object" && message.dialog?.only) return state;
  const id = message.id ? String(message.id) : timeId();
  if (message.refresh && !state.get("items").has(id)) return state;
  const next = state.set("items", state.get("items").set(id, { ...message, id }));
  return state.get("items").has(id) ? next : next.set("list", [...state.get("list"), id]);
}

/** In the same order, also those that get another id. */
function change(state: MessagesState, alter: (message: UiMessage) => UiMessage): MessagesState {
  const changed = state
    .get("list")
    .flatMap((id) => state.get("items").get(id) ?? [])
    .map(alter);
  const ids = changed.map(({ id }) => String(id));
  return state
    .set("items", ImmutableMap(changed.map((message, place) => [ids[place] as string, message])))
    .set("list", ids);
}

/** What is said of a new patient's records is found under his id from now on, to be taken back once they are saved. */
function followPatient(state: MessagesState, oldId: string, newId: string): MessagesState {
  const rename = (text: string): string => {
    const { type, primId, secId } = reduxChangeKeyToRef(text);
    return secId && primId === oldId ? buildRefKey(type, newId, secId) : text;
  };
  return change(state, (message) => {
    if (message.patient !== oldId) return message;
    const { processId } = message;
    const renamed = processId ? { processId: rename(processId) } : {};
    return { ...message, ...renamed, id: rename(String(message.id)), patient: newId };
  });
}

export const nameOf = (patient: Person | undefined): string => (patient ? patientText(patient) : "");

/** What the summary of the open patient has to say. */
export const summaryProcess = "patient-summary";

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
  // The document is saved now, so what was said about its temporary key no longer holds.
  on(redRefreshStoreKey, (state, { type, patientId, key, id: newId }) => {
    const old = buildRefKey(type, patientId, type === "patient" ? null : key);
    const others = remove(state, ({ id }) => id === old);
    if (type === "patient") return followPatient(others, patientId, newId);
    if (!key) return others;
    // Told once more, it takes the place of the former message.
    return change(others, (message) =>
      message.session === key
        ? { ...message, session: newId, id: String(message.id).replace(key, newId) }
        : message,
    );
  });
  // Deleted, or closed while this window did not hear of it.
  on(redUpsertPatient, (state, { id, sessions }, root) => {
    if (!sessions) return state;
    const queue = root.get("reduxStoreChanges");
    const isOpen = (key: string) =>
      queue.has(buildRefKey("session", id, key)) ||
      sessions.some((record) => record.id === key && record.state === hrStates.open);
    return remove(
      state,
      ({ untilClosed, patient, session = "" }) => untilClosed === true && patient === id && !isOpen(session),
    );
  });
  // The single requests that failed meanwhile say nothing more.
  on(primusOpen, (state) => remove(state, ({ text }) => text === connectionIsLost));
  on(redSwitchCurrentPatient, (state, { patientId }, root) =>
    (patientId || null) === root.get("patient").get("currentPatient")
      ? state
      : remove(state, (message) => message.processId === summaryProcess),
  );
  on(redCleanPatientData, (state, patientId, root) => {
    const patientName = nameOf(root.get("patient").get("patients").get(patientId));
    const items = state
      .get("items")
      .map((message) => (message.patient === patientId ? { ...message, patientName } : message));
    return state.set("items", items);
  });
  on(redCleanMessages, (state, { processId, closedId, keepPatientId }) => {
    if (processId) return remove(state, (message) => message.processId === processId);
    if (closedId)
      return remove(state, ({ untilClosed, session }) => untilClosed === true && session === closedId);
    if (keepPatientId) return remove(state, ({ stays, patient }) => !stays && patient !== keepPatientId);
    return state;
  });
});

/** An answer may come when the next patient is open already. An error that concerns nobody names an empty one. */
export const isAboutOpenPatient = ({ patient }: UiMessage, state: RootState): boolean =>
  !patient || typeof patient !== "string" || patient === state.get("patient").get("currentPatient");

const slice = (state: RootState): MessagesState => state.get("messages");
export const selMessagesList = (state: RootState) => slice(state).get("list");
export const selMessagesItems = (state: RootState) => slice(state).get("items");
export const selMessagesCount = (state: RootState) => slice(state).get("list").length;
export const selMessagesGlobalSeverity = (state: RootState): number =>
  selMessagesItems(state).reduce((highest, { severity = 0 }) => Math.max(highest, severity), 0);
