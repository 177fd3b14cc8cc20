/*
 * Runs real action creators through the whole root reducer and checks the outcome through
 * selectors, so effects that cross slices, such as a new record id reaching the save queue and the
 * messages, are tested as one. The tests share a single module-level state that every dispatch
 * replaces and that is rebuilt with a logged-in user before each test. Within a test the order of
 * dispatches therefore matters, while tests do not depend on each other. Other windows, rooms and
 * the server are played by swapping that state or by dispatching the `REMOTE_STACK_*` actions by
 * hand.
 */
import type { Action } from "redux";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { addDays } from "../../../shared/calendar-helper.ts";
import type { Hr } from "../../../shared/types/record.ts";
import { redSetAppointmentCals, selAppointmentSelectedCals } from "./appointments.ts";
import { cuLoaded, redCuSetIdentity } from "./current-user.ts";
import { type RootState, rootReducer } from "./index.ts";
import { redAddUiMessage, redCleanMessages, selMessagesList } from "./messages.ts";
import * as patient from "./patient.ts";
import { redStoreChangeProcessed, redStoreChangeSave, selReduxStoreChanges } from "./redux-store-changes.ts";
import * as stack from "./stack.ts";

/**
 * Some tests also assign this directly to step into another window or room. A reference kept
 * earlier stays a snapshot of that moment.
 */
let state: RootState;
/**
 * Folds the actions from left to right. All arguments are built before the first one is reduced,
 * so an action that needs a value read from the new state has to go into a later call.
 */
const dispatch = (...actions: Action<string>[]): RootState => {
  for (const action of actions) state = rootReducer(state, action);
  return state;
};

/**
 * `ci` has to be a key of `identities`, and `userName` equals the default `u` of `record`, which
 * makes those records the user's own.
 */
const user = {
  id: "a1",
  userName: "doktor",
  identities: { "A1020@P1": { roles: ["lekar"], info: { name: "MUDr. Jana Malá" } } },
  prefs: {},
  ci: "A1020@P1",
};
/**
 * The defaults describe an open record made today by the current user for p1, so a test overrides
 * just the condition it wants to break.
 */
const record = (id: string, changes: Partial<Hr> = {}): Hr => ({
  id,
  patientId: "p1",
  state: 0,
  u: "doktor",
  type: "examination",
  time: new Date().toISOString(),
  data: {},
  ...changes,
});

beforeEach(() => {
  state = rootReducer(undefined, { type: "@@start" });
  dispatch(cuLoaded({ user }));
});

it("chooses no calendar that the doctor doesn't have", () => {
  const identityWith = (...keys: string[]) => ({
    roles: ["lekar"],
    info: { name: "", config: { appointmentCals: keys.map((key) => ({ key, label: key })) } },
  });
  // Calendar b belongs to both identities, a and c to one each. With A1020@P1 current, the request
  // for a and c in the week view keeps a alone.
  const identities = { "A1020@P1": identityWith("a", "b"), "A1021@P1": identityWith("b", "c") };
  dispatch(cuLoaded({ user: { ...user, identities } }));
  dispatch(redSetAppointmentCals({ week: ["a", "c"], month: "b" }));
  expect(selAppointmentSelectedCals(state)).toEqual({ week: ["a"], month: "b" });
  // Choosing the identity that is already current must not reset the selection.
  dispatch(redCuSetIdentity("A1020@P1"));
  expect(selAppointmentSelectedCals(state)).toEqual({ week: ["a"], month: "b" });
  // The month becomes null although b exists under the new identity too: a switch starts with no
  // choice instead of filtering the old one.
  dispatch(redCuSetIdentity("A1021@P1"));
  expect(selAppointmentSelectedCals(state)).toEqual({ week: [], month: null });
});

describe("stack", () => {
  // The query doubles as the key of the line, which is why the lists below can be compared with
  // plain letters.
  const add = (query: string, options = {}) =>
    stack.redStackAddPatient({ query, person: { lastName: query }, ...options });
  const waiting = () => stack.selStack(state).get("patientsList");
  const handled = () => stack.selStack(state).get("pastPatientsList");

  it("keeps the order that the receptionist made", () => {
    dispatch(add("A"), add("B"), add("C"));
    // A, B, C becomes C, A, B, and moving A up one place then gives A, C, B.
    dispatch(stack.redStackReorderPatients({ patient: "C", direction: "first" }));
    dispatch(stack.redStackReorderPatients({ patient: "A", direction: "up" }));
    expect(waiting()).toEqual(["A", "C", "B"]);
    // Neither action may have an effect: A is already at the top, and C is already waiting, so it
    // is neither doubled nor moved to the end.
    dispatch(stack.redStackReorderPatients({ patient: "A", direction: "up" }), add("C"));
    expect(waiting()).toEqual(["A", "C", "B"]);
    // The handled list puts the latest first, so C followed by B reads B, C.
    dispatch(stack.redStackMoveToList({ query: "C" }), stack.redStackMoveToList({ query: "B" }));
    expect([waiting(), handled()]).toEqual([["A"], ["B", "C"]]);
    // The same action works as a toggle: a handled line returns to the end of the waiting list.
    dispatch(stack.redStackMoveToList({ query: "C" }));
    expect([waiting(), handled()]).toEqual([["A", "C"], ["B"]]);
    // A lazy add leaves an existing line where it is, whatever list and position it asks for.
    dispatch(add("A", { lazy: true, unshift: true, targetList: "pastPatientsList" }));
    expect(waiting()).toEqual(["A", "C"]);
  });

  it("gives another window the same list, and does not answer it", () => {
    dispatch(add("A"), add("B"), stack.redStackMoveToList({ query: "A" }));
    // The patches recorded by the local actions, which here serve as the payload for the other
    // window. They must be read before the state is swapped.
    const changes = stack.selStack(state).get("_changes");
    const here = state;
    state = rootReducer(undefined, { type: "@@other window" });
    dispatch({ type: "REMOTE_STACK_APPLY_UPDATES", payload: changes } as Action<string>);
    expect(stack.selStackPatients(state)).toEqual(stack.selStackPatients(here));
    // Applied remote patches must not be recorded as local changes, or two windows would keep
    // sending them back to each other.
    expect(stack.selStack(state).get("_changes")).toEqual([]);
  });

  it("two rooms that add somebody at the same time show one order, which can be changed", () => {
    // Each room adds its patient to an empty stack, so neither knows of the other's line when it
    // gives its own a place.
    const rooms = ["A", "B"].map((name) => {
      state = rootReducer(undefined, { type: "@@room" });
      return [dispatch(add(name)), stack.selStack(state).get("_changes")] as const;
    });
    const told = rooms.map(([room], index) => {
      state = room;
      // With two rooms, `1 - index` picks the other one's patches: 0 receives those of 1, and 1
      // those of 0.
      const payload = rooms[1 - index]?.[1];
      dispatch({ type: "REMOTE_STACK_APPLY_UPDATES", payload } as Action<string>);
      return waiting();
    });
    expect(told[1]).toEqual(told[0]);
    // The state is still that of the second room. Two lines that were both added as first must
    // still be separable by a move: A, B, C turns into B, A, C and back.
    dispatch(add("C"), stack.redStackReorderPatients({ patient: "B", direction: "up" }));
    expect(waiting()).toEqual(["B", "A", "C"]);
    dispatch(stack.redStackReorderPatients({ patient: "B", direction: "down" }));
    expect(waiting()).toEqual(["A", "B", "C"]);
  });

  it("lays its own unposted changes over what the server sends", () => {
    // Clearing the changes makes A count as already posted, so only the reason and B's line remain
    // unposted.
    dispatch(add("A"), stack.redStackClearChanges());
    dispatch(stack.redUpdateStackPatients({ patients: { A: { reason: "kontrola" } } }), add("B"));
    const server = { patients: { C: { lastName: "C", order: 0, past: false } } };
    dispatch(stack.redStackSetData(server));
    // A was removed elsewhere: his new reason goes with him, B stays and is still to be posted.
    expect([...waiting()].sort()).toEqual(["B", "C"]);
    expect(stack.selStack(state).get("_changes")).toHaveLength(1);
  });

  it("goes on with a line whose patient gets another code, and takes nobody else for him", () => {
    dispatch(add("A"), stack.redStackClearChanges());
    dispatch(stack.redUpdateStackPatients({ patients: { A: { reason: "kontrola" } } }));
    const move = { op: "move", from: "/patients/A", path: "/patients/B" };
    // The patch renames the key A to B, and then a different patient arrives under the freed code
    // A.
    dispatch({ type: "REMOTE_STACK_APPLY_UPDATES", payload: [move] } as Action<string>, add("A"));
    // `id` follows the patient's code while `line` stays with the entry. The renamed one keeps
    // line A, so the newcomer gets A+ and an empty reason.
    expect(stack.selStackPatients(state)).toMatchObject([
      { id: "B", line: "A", reason: "kontrola" },
      { id: "A", line: "A+", reason: "" },
    ]);
    // The unposted reason was recorded under `/patients/A`. Without the rewritten path it would be
    // posted to the newcomer.
    expect(stack.selStack(state).get("_changes")[0]).toMatchObject({ path: "/patients/B/reason" });
  });

  it.each([
    [
      "both rooms wrote into one line",
      "REMOTE_STACK_APPLY_UPDATES",
      [{ op: "replace", path: "/patients/A/reason", value: "there" }],
    ],
    ["a new day began while a change was on its way", "REMOTE_STACK_SET_DATA", { patients: {} }],
  ])("asks for the whole stack when %s", (_when, type, payload) => {
    // The one unposted change is A's reason. The first case brings another value for that same
    // path, the second a stack in which A no longer exists.
    dispatch(add("A"), stack.redStackClearChanges());
    dispatch(stack.redUpdateStackPatients({ patients: { A: { reason: "here" } } }));
    dispatch({ type, payload } as Action<string>);
    expect(stack.selStackForceSync(state)).toBe(true);
  });

  it("asks for the whole stack when an update does not fit", () => {
    // The stack is empty, so the replace has no target. The reducer has to survive that and raise
    // the flag instead of throwing.
    dispatch({
      type: "REMOTE_STACK_APPLY_UPDATES",
      payload: [{ op: "replace", path: "/patients/X/reason", value: "?" }],
    } as Action<string>);
    expect(stack.selStackForceSync(state)).toBe(true);
  });
});

describe("patient", () => {
  // Selects the patient before his data arrive, as a fetch would. Calling it again plays a second
  // fetch of the same card.
  const open = (sessions: Hr[]) =>
    dispatch(
      patient.redSwitchCurrentPatient({ patientId: "p1" }),
      patient.redUpsertPatient({
        id: "p1",
        data: { id: "p1", code: "7602161234", billTo: "25" },
        sessions,
        reportings: [],
      }),
    );

  it("takes the user's open record of today, else prepares one when asked", () => {
    // Each record fails exactly one condition: yesterday's date, closed state, another user. None
    // is chosen until a new one is asked for.
    open([
      record("old", { time: addDays(new Date(), -1).toISOString() }),
      record("closed", { state: 1 }),
      record("hers", { u: "sestra" }),
    ]);
    expect(patient.selCurrentPatientSessionId(state)).toBeNull();
    dispatch(patient.redPatientOrganize({ patientId: "p1", prepareNewSession: true }));
    expect(patient.selCurrentPatientSessionId(state)).toMatch(/^hr-\d+$/);
    expect(patient.selCurrentPatientSession(state)).toMatchObject({ patientId: "p1", u: "doktor", state: 0 });
  });

  it("hands a visit that has waited for its first word since yesterday on to the card's new insurer", () => {
    // The clock is set back so that the prepared record is dated yesterday, and it is restored
    // before the card's insurer changes from 25 to 24.
    vi.setSystemTime(addDays(new Date(), -1));
    open([]);
    dispatch(patient.redPatientOrganize({ patientId: "p1", prepareNewSession: true }));
    vi.useRealTimers();
    dispatch(patient.redPatientPartialUpdate({ patientId: "p1", data: { billTo: "24" } }));
    expect(patient.selCurrentPatientSession(state)?.billTo).toBe("24");
  });

  it("gives who wants to write no closed record", () => {
    open([record("closed", { state: 1 })]);
    dispatch(patient.redSwitchCurrentSession({ sessionId: "closed" }));
    // Without `prepareNewSession` a closed record picked by hand stays selected for reading; with
    // it, a new one replaces it.
    dispatch(patient.redPatientOrganize({ patientId: "p1" }));
    expect(patient.selCurrentPatientSessionId(state)).toBe("closed");
    dispatch(patient.redPatientOrganize({ patientId: "p1", prepareNewSession: true }));
    expect(patient.selCurrentPatientSessionId(state)).toMatch(/^hr-/);
  });

  it("does not overwrite unsaved work with what a fetch brings", () => {
    open([record("h1", { summary: "old" }), record("h2", { summary: "old" })]);
    dispatch(patient.redPrepareNewHr({ switch: true }));
    const created = patient.selCurrentPatientSessionId(state) as string;
    // Queue ids have the form `session_<patient>|<record>`. h1 and the new record get an entry and
    // h2 does not, which decides what the next fetch may replace.
    dispatch(
      patient.redSessionPartialUpdate({ patientId: "p1", sessionId: "h1", data: { summary: "typed" } }),
      redStoreChangeSave({ id: "session_p1|h1" }),
      redStoreChangeSave({ id: `session_p1|${created}` }),
    );
    // The fetched list lacks the new record, which must survive all the same, since it exists only
    // here.
    open([record("h1", { summary: "server" }), record("h2", { summary: "server" })]);
    const { items } = patient.selPatientSessions(state, "p1");
    expect([items["h1"]?.summary, items["h2"]?.summary, created in items]).toEqual(["typed", "server", true]);
  });

  it("moves a stored record to its id in the store, in the queue and in what is said of it", () => {
    open([]);
    dispatch(patient.redPrepareNewHr({ switch: true }));
    const key = patient.selCurrentPatientSessionId(state) as string;
    dispatch(redStoreChangeSave({ id: `session_p1|${key}` }));
    dispatch(redAddUiMessage({ id: `close|${key}`, session: key, text: "ostal otvorený" }));
    // The temporary key occurs as the selected id, inside the queue id, and in the message's id
    // and `session`. All must change together, or the queue would point to a record no longer
    // found under that key.
    dispatch(patient.redRefreshStoreKey({ type: "session", patientId: "p1", key, id: "h9" }));
    expect(patient.selCurrentPatientSessionId(state)).toBe("h9");
    expect(patient.selCurrentPatientSession(state)?.id).toBe("h9");
    expect([...selReduxStoreChanges(state).keys()]).toEqual(["session_p1|h9"]);
    expect(selMessagesList(state)).toEqual(["close|h9"]);
  });

  it("moves a stored patient with his records, and what is said of them", () => {
    const data = { code: "7602161234" };
    // Only the patient's part of the ids changes: hr-5 has not been stored yet and keeps its own
    // key under patient 77.
    dispatch(
      patient.redSwitchCurrentPatient({ patientId: "p-1" }),
      patient.redUpsertPatient({ id: "p-1", data, sessions: [record("hr-5", { patientId: "p-1" })] }),
      redStoreChangeSave({ id: "session_p-1|hr-5" }),
      redAddUiMessage({ id: "session_p-1|hr-5", patient: "p-1", text: "neuložené" }),
      patient.redRefreshStoreKey({ type: "patient", patientId: "p-1", id: "77" }),
    );
    expect(patient.selCurrentPatientId(state)).toBe("77");
    expect(patient.selSession(state, "77", "hr-5")?.patientId).toBe("77");
    expect([...selReduxStoreChanges(state).keys()]).toEqual(["session_77|hr-5"]);
    expect(selMessagesList(state)).toEqual(["session_77|hr-5"]);
  });
});

describe("queue and messages", () => {
  it("keeps an entry that was queued again while its post ran", () => {
    dispatch(redStoreChangeSave({ id: "patient_1" }));
    // `changed` marks the version that the running post carries. The second save renews it, so
    // finishing the older post must not remove the entry.
    const changed = selReduxStoreChanges(state).get("patient_1")?.changed as number;
    dispatch(redStoreChangeSave({ id: "patient_1" }), redStoreChangeProcessed({ id: "patient_1", changed }));
    expect(selReduxStoreChanges(state).has("patient_1")).toBe(true);
  });

  it("replaces, removes and keeps apart messages", () => {
    dispatch(redAddUiMessage({ text: "a" }), redAddUiMessage({ text: "b" }));
    expect(selMessagesList(state)).toHaveLength(2);
    // Messages without an id each stand alone, while the second one with id x replaces the first:
    // three in all.
    dispatch(redAddUiMessage({ id: "x", text: "c" }), redAddUiMessage({ id: "x", text: "d" }));
    expect(selMessagesList(state)).toHaveLength(3);
    // A text of `true` removes the message with that id, and without an id it adds nothing. The
    // dialog-only message is not listed either, which leaves two.
    dispatch(redAddUiMessage({ id: "x", text: true }), redAddUiMessage({ text: true }));
    dispatch(redAddUiMessage({ text: "only a dialog", dialog: { only: true } }));
    expect(selMessagesList(state)).toHaveLength(2);
    // No message here belongs to patient 7, so only the one marked `stays` is left.
    dispatch(
      redAddUiMessage({ id: "stays", text: "e", stays: true }),
      redCleanMessages({ keepPatientId: "7" }),
    );
    expect(selMessagesList(state)).toEqual(["stays"]);
  });
});

it("gives the same lists while nothing changed", () => {
  const selectors = [stack.selStackPatients, patient.selCurrentPatientSessionsItems];
  const before = selectors.map((select) => select(state));
  const old = state;
  // No reducer handles this type. The same state object must come back, and the selectors must
  // return the identical arrays, because a new reference would look like a change to whoever
  // compares them.
  dispatch({ type: "~~~ log saga: something" });
  expect(state).toBe(old);
  for (const [index, select] of selectors.entries()) expect(select(state)).toBe(before[index]);
});
