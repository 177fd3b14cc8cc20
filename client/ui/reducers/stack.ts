import * as jsonPatch from "fast-json-patch";
import { Map as ImmutableMap, type MapOf } from "immutable";
import type { EcasenkaQueue } from "../../../shared/types/ecasenka.ts";
import type { StackData, StackPatient, StackPatients } from "../../../shared/types/stack.ts";
import type { UiMessagePayload } from "../../../shared/types/ui-message.ts";
import { derived } from "../libs/derived.ts";
import { createAction } from "./create-action.ts";
import { createReducer } from "./create-reducer.ts";
import type { RootState } from "./index.ts";

export type { StackData, StackPatient, StackPatients };

export type StackListName = "patientsList" | "pastPatientsList";

type StackShape = {
  patients: StackPatients;
  /** Waiting. */
  patientsList: readonly string[];
  /** Handled. */
  pastPatientsList: readonly string[];
  filter: number | false;
  ecasenka: readonly EcasenkaQueue[] | false;
  /** How often the service was heard of, if only to say that nothing has changed or that something failed. */
  ecasenkaAnswers: number;
  /** Lines whose patient got another code, by their present key: the one by which the page knows them. */
  moved: { readonly [query: string]: string };
  /** The server's stack has to be loaded anew. */
  forceSync: boolean;
  /** What this window changed and the server has not confirmed yet. */
  _changes: readonly jsonPatch.Operation[];
};
export type StackState = MapOf<StackShape>;

export const FILTER_PRESENT = 1;
export const FILTER_PAST = 2;
export const FILTER_ALL = 3;

export const redStackAddPatient = createAction<{
  query: string;
  person: StackPatient;
  /** To the front of the list. */
  unshift?: boolean;
  /** An entry that waits already stays where it is. */
  lazy?: boolean;
  targetList?: StackListName;
}>("RED_STACK_ADD_PATIENT");
export const redStackReorderPatients = createAction<{ patient: string; direction: "up" | "down" | "first" }>(
  "RED_STACK_REORDER_PATIENTS",
);
export const redStackMoveToList = createAction<{ query: string; to?: "past" | "waiting" }>(
  "RED_STACK_MOVE_TO_LIST",
);
export const redUpdateStackPatients = createAction<{ patients: StackPatients }>("RED_UPDATE_STACK_PATIENTS");
export const redStackDeletePatient = createAction<string>("RED_STACK_DELETE_PATIENT");
export const redStackSetData = createAction<StackData>("RED_STACK_SET_DATA");
export const redStackSetFilter = createAction<number>("RED_STACK_SET_FILTER");
export const redStackClearChanges = createAction("RED_STACK_CLEAR_CHANGES");
/** They were posted, or refused. Newer ones stay. */
export const redStackDismissChanges =
  createAction<readonly jsonPatch.Operation[]>("RED_STACK_DISMISS_CHANGES");
/** Those of a day that could not be begun anew go back before newer ones. */
export const redStackRestoreChanges =
  createAction<readonly jsonPatch.Operation[]>("RED_STACK_RESTORE_CHANGES");
export const redStackForceSync = createAction("RED_STACK_FORCE_SYNC");

export const sagaStackLoad = createAction("SAGA_STACK_LOAD");
export const sagaStackStartNew = createAction<boolean | undefined>("SAGA_STACK_START_NEW");
export const sagaStackForceSave = createAction("SAGA_STACK_FORCE_SAVE");

/** Rooms that add somebody at the same time give both the same place: then the keys decide, in every window alike. */
const byOrder =
  (patients: StackPatients) =>
  (a: string, b: string): number =>
    (patients[a]?.order ?? 0) - (patients[b]?.order ?? 0) || (a < b ? -1 : 1);

function withPatients(state: StackState, patients: StackPatients): StackState {
  const keys = Object.keys(patients).sort(byOrder(patients));
  return state
    .set("patients", patients)
    .set(
      "patientsList",
      keys.filter((key) => !patients[key]?.past),
    )
    .set(
      "pastPatientsList",
      keys.filter((key) => patients[key]?.past),
    );
}

/**
 * A change made here: the difference waits for its post. The server has no member that is undefined here, and would
 * refuse to replace it.
 */
function change(state: StackState, patients: StackPatients): StackState {
  const changes = jsonPatch.compare({ patients: jsonPatch.deepClone(state.get("patients")) }, { patients });
  if (changes.length === 0) return state;
  return withPatients(state, patients).update("_changes", (old) => [...old, ...changes]);
}

/** Applies what can be applied. Another window may have removed the patient that an operation speaks of. */
function applyChanges(
  patients: StackPatients,
  changes: readonly jsonPatch.Operation[],
): { patients: StackPatients; applied: jsonPatch.Operation[] } {
  let document = { patients };
  const applied = changes.filter((operation) => {
    try {
      document = jsonPatch.applyPatch(document, [operation], true, false).newDocument;
      return true;
    } catch {
      return false;
    }
  });
  return { patients: document.patients, applied };
}

/** A line that gets another key takes along what still waits for its post, and whoever writes in it. */
function followMove(state: StackState, { from, path }: jsonPatch.MoveOperation): StackState {
  const keyOf = (place: string): string => jsonPatch.unescapePathComponent(place.split("/")[2] ?? "");
  const isOfLine = (place: string): boolean => place === from || place.startsWith(`${from}/`);
  const follow = <T extends jsonPatch.Operation>(change: T): T =>
    isOfLine(change.path) ? { ...change, path: path + change.path.slice(from.length) } : change;
  const { [keyOf(from)]: first = keyOf(from), ...others } = state.get("moved");
  return state
    .set("moved", { ...others, [keyOf(path)]: first })
    .update("_changes", (changes) => changes.map(follow));
}

/** Stored days of older windows have lists, but entries without `order` and `past`. */
function readData({ patients = {}, patientsList = [], pastPatientsList = [] }: StackData): StackPatients {
  const place = (key: string): Pick<StackPatient, "order" | "past"> => {
    const past = pastPatientsList.indexOf(key);
    return past >= 0 ? { order: past, past: true } : { order: patientsList.indexOf(key), past: false };
  };
  return Object.fromEntries(
    Object.entries(patients).map(([key, entry]) => [
      key,
      entry.order === undefined ? { ...entry, ...place(key) } : entry,
    ]),
  );
}

function setData(state: StackState, data: StackData | undefined): StackState {
  const { patients, applied } = applyChanges(readData(data ?? {}), state.get("_changes"));
  return withPatients(state, patients).set("_changes", applied).set("forceSync", false);
}

const edgeOrder = (state: StackState, list: StackListName, atStart: boolean): number => {
  const keys = state.get(list);
  if (keys.length === 0) return 0;
  const edge = state.get("patients")[keys[atStart ? 0 : keys.length - 1] as string]?.order ?? 0;
  return atStart ? edge - 1 : edge + 1;
};

const answered = (state: StackState): StackState => state.update("ecasenkaAnswers", (count) => count + 1);

const initial: StackState = ImmutableMap<StackShape>({
  patients: {},
  patientsList: [],
  pastPatientsList: [],
  filter: false,
  ecasenka: false,
  ecasenkaAnswers: 0,
  moved: {},
  forceSync: false,
  _changes: [],
});

export const stack = createReducer<StackState>(initial, (on) => {
  on(redStackAddPatient, (state, { query, person, unshift = false, lazy, targetList = "patientsList" }) => {
    const patients = state.get("patients");
    const old = patients[query];
    const isWaiting = old && !old.past;
    if (lazy && isWaiting) return state;
    // Whoever is put in once more keeps his turn.
    const keepsTurn = isWaiting && targetList === "patientsList" && !unshift;
    const entry: StackPatient = {
      ...person,
      reason: person.reason || old?.reason || "",
      query,
      order: keepsTurn ? (old.order ?? 0) : edgeOrder(state, targetList, unshift),
      past: targetList === "pastPatientsList",
    };
    return change(state, { ...patients, [query]: entry });
  });
  on(redStackReorderPatients, (state, { patient, direction }) => {
    const patients = state.get("patients");
    const list = state.get("patientsList");
    const index = list.indexOf(patient);
    const entry = patients[patient];
    if (index < 0 || !entry) return state;
    if (direction === "first") {
      if (index === 0) return state;
      return change(state, {
        ...patients,
        [patient]: { ...entry, order: edgeOrder(state, "patientsList", true) },
      });
    }
    const other = list[direction === "up" ? index - 1 : index + 1];
    const neighbour = other === undefined ? undefined : patients[other];
    if (other === undefined || !neighbour) return state;
    if (neighbour.order === entry.order) {
      const places = list.with(index, other).with(list.indexOf(other), patient);
      const numbered = places.map((key, order) => [key, { ...patients[key], order }]);
      return change(state, { ...patients, ...Object.fromEntries(numbered) });
    }
    return change(state, {
      ...patients,
      [patient]: { ...entry, order: neighbour.order ?? 0 },
      [other]: { ...neighbour, order: entry.order ?? 0 },
    });
  });
  on(redStackMoveToList, (state, { query, to }) => {
    const entry = state.get("patients")[query];
    if (!entry || to === (entry.past ? "past" : "waiting")) return state;
    const past = !entry.past;
    const order = past ? edgeOrder(state, "pastPatientsList", true) : edgeOrder(state, "patientsList", false);
    return change(state, { ...state.get("patients"), [query]: { ...entry, past, order } });
  });
  on(redUpdateStackPatients, (state, { patients }) => {
    const current = state.get("patients");
    const known = Object.entries(patients).filter(([query]) => current[query]);
    const merged = known.map(([query, { past: _, order: __, ...entry }]) => [
      query,
      { ...current[query], ...entry },
    ]);
    return change(state, { ...current, ...Object.fromEntries(merged) });
  });
  on(redStackDeletePatient, (state, query) => {
    const { [query]: removed, ...patients } = state.get("patients");
    return removed ? change(state, patients) : state;
  });

  on(redStackSetData, setData);
  // What is on its way to the server may have reached the old day: then it is gone there.
  on("REMOTE_STACK_SET_DATA", (state, data) =>
    setData(state, data as StackData).set("forceSync", state.get("_changes").length > 0),
  );
  on("REMOTE_STACK_APPLY_UPDATES", (state, payload) => {
    const updates = payload as readonly jsonPatch.Operation[];
    const { patients, applied } = applyChanges(state.get("patients"), updates);
    const moves = updates.filter((update) => update.op === "move");
    const next = moves.reduce(followMove, withPatients(state, patients));
    // Which of two changes of one line came last, this room's or the other's, only the server knows.
    const isCertain = applied.length === updates.length && state.get("_changes").length === 0;
    return isCertain ? next : next.set("forceSync", true);
  });
  on("REMOTE_ECASENKA_DATA", (state, payload) => {
    const data = (payload || false) as readonly EcasenkaQueue[] | false;
    const isKnown = JSON.stringify(state.get("ecasenka")) === JSON.stringify(data);
    return answered(isKnown ? state : state.set("ecasenka", data));
  });
  on("REMOTE_MESSAGE", (state, payload) =>
    (payload as UiMessagePayload).from === "ecasenka" ? answered(state) : state,
  );

  on(redStackSetFilter, (state, filter) => state.set("filter", filter));
  on(redStackClearChanges, (state) => state.set("_changes", []));
  on(redStackDismissChanges, (state, changes) =>
    state.update("_changes", (all) => all.filter((change) => !changes.includes(change))),
  );
  on(redStackRestoreChanges, (state, changes) => state.update("_changes", (newer) => [...changes, ...newer]));
  on(redStackForceSync, (state) => state.set("forceSync", true));
});

export const selStack = (state: RootState): StackState => state.get("stack");
export const selStackFilter = (state: RootState) => selStack(state).get("filter");
export const selStackEcasenka = (state: RootState) => selStack(state).get("ecasenka");
export const selStackEcasenkaAnswers = (state: RootState) => selStack(state).get("ecasenkaAnswers");
export const selStackForceSync = (state: RootState) => selStack(state).get("forceSync");
export const selPatientsCount = (state: RootState) => selStack(state).get("patientsList").length;
export const selPastPatientsCount = (state: RootState) => selStack(state).get("pastPatientsList").length;

const entriesOf = derived(
  (
    patients: StackPatients,
    waiting: readonly string[],
    handled: readonly string[],
    moved: StackShape["moved"],
  ) =>
    [...waiting, ...handled].map((id) => {
      // The old code may be that of somebody else, who waits, too.
      const own = Object.values(moved).includes(id) ? `${id}+` : id;
      return { ...patients[id], id, line: moved[id] ?? own, past: patients[id]?.past === true };
    }),
);
/** Those who wait, then those who were handled. */
export const selStackPatients = (state: RootState) =>
  entriesOf(
    selStack(state).get("patients"),
    selStack(state).get("patientsList"),
    selStack(state).get("pastPatientsList"),
    selStack(state).get("moved"),
  );
