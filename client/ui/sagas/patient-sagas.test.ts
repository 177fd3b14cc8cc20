import { applyMiddleware, legacy_createStore } from "redux";
import createSagaMiddleware from "redux-saga";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { Hr } from "../../../shared/types/record.ts";
import { FakeDataServer } from "../../../test/fake-data-server.ts";
import { environment } from "../environment.ts";
import { Store } from "../features/store-adaptor.ts";
import {
  destroyModel,
  patientDataModel,
  sessionDataModel,
  sessionReportingDataModel,
  useContentConverter,
} from "../models/index.ts";
import { selBusy } from "../reducers/app.ts";
import { cuChangeIdentity, cuIdentityChanged, cuLoaded, redCuSetIdentity } from "../reducers/current-user.ts";
import { rootReducer } from "../reducers/index.ts";
import { selMessagesItems } from "../reducers/messages.ts";
import * as patient from "../reducers/patient.ts";
import { sagaStoreForceProcessing, selReduxStoreChanges } from "../reducers/redux-store-changes.ts";
import { sagaSearchEmit } from "../reducers/search.ts";
import { configureEndpoint } from "./apis/endpoint.ts";
import patientSagas from "./patient-sagas.ts";
import storeChangesSaga from "./store-changes-saga.ts";

environment.debug = false;

let server: FakeDataServer;
let tasks: { cancel(): void }[];
let actions: { type: string; payload?: unknown }[];

const state = () => Store.instance.getState();
const dispatch = (action: { type: string }) => Store.instance.dispatch(action);
const until = (check: () => boolean) => vi.waitFor(() => expect(check()).toBe(true), { timeout: 5000 });
const isReady = () => selBusy(state()).active === 0;
/** A run begins a moment after it was asked for. */
const ready = async () => {
  await new Promise((resolve) => setTimeout(resolve));
  await until(isReady);
};
const queue = () => [...selReduxStoreChanges(state()).keys()];
const messages = () => [...selMessagesItems(state()).values()].map(({ text }) => text);
const sent = (type: string) => actions.filter((action) => action.type === type);

const today = new Date().toISOString();
const yesterday = new Date(Date.now() - 86_400_000).toISOString();
const record = (id: string, patientId: string, changes: Partial<Hr> = {}): Hr => ({
  id,
  patientId,
  state: 0,
  u: "doktor",
  ownerId: "A@P",
  type: "examination",
  time: today,
  data: { t: [section(1, "text")] },
  ...changes,
});
const section = (id: number, value: string) => ({
  id,
  order: id,
  props: { type: "t" },
  value: { t: { value } },
});
const store = (id: string, records: Hr[] = [], changes = {}) => {
  server.collections.set("patients", [
    ...(server.collections.get("patients") ?? []),
    { id, code: `code-${id}`, lastName: id.toUpperCase(), ...changes },
  ]);
  server.collections.set(`patients/${id}/hrs`, records as never);
};
const open = async (patientId: string | null, request: Partial<patient.SwitchPatient> = {}) => {
  dispatch(patient.sagaSwitchCurrentPatient({ patientId, ...request }));
  await ready();
};
const bindSession = (patientId: string, key: string) =>
  sessionDataModel.pullFromStore(patient.selSession(state(), patientId, key) as Hr, patientId, key);

beforeEach(async () => {
  server = new FakeDataServer();
  server.answers.set("GET patients/checkKapitovany", { identity: null });
  server.answers.set("GET patientInfos/byCode", {});
  configureEndpoint({ server: await server.start(), token: "t", identity: "A@P", spark: "w1" });
  const middleware = createSagaMiddleware();
  actions = [];
  const remember = () => (next: (action: never) => unknown) => (action: unknown) => {
    actions.push(action as never);
    return next(action as never);
  };
  const root = legacy_createStore(rootReducer as never, applyMiddleware(remember as never, middleware));
  Store.configure({ store: root as never });
  tasks = [storeChangesSaga, patientSagas].map((saga) => middleware.run(saga));
  vi.stubGlobal("localStorage", { getItem: () => null, setItem: () => {} });
  useContentConverter((content) => ({ t: [section(1, content)] }) as never);
  const identity = { roles: [], info: { name: "Ambulancia" } };
  const user = {
    id: "a",
    userName: "doktor",
    identities: { "A@P": identity, "B@P": identity },
    prefs: {},
    ci: "A@P",
  };
  dispatch(cuLoaded({ user }));
});

afterEach(async () => {
  for (const task of tasks) task.cancel();
  for (const model of [patientDataModel, sessionDataModel, sessionReportingDataModel]) destroyModel(model);
  vi.unstubAllGlobals();
  await server.stop();
});

describe("switching patients", () => {
  it("runs one after another: the last one asked for is open, with a record of his own", async () => {
    for (const id of ["p1", "p2", "p3"]) store(id);
    for (const patientId of ["p1", "p2", "p3"]) {
      dispatch(patient.sagaSwitchCurrentPatient({ patientId, changeMode: "session" }));
    }
    await until(() => patient.selCurrentPatientId(state()) === "p3" && isReady());
    expect(patient.selCurrentPatientSession(state())).toMatchObject({ patientId: "p3", code: "code-p3" });
    for (const id of ["p1", "p2"]) {
      const records = Object.values(patient.selPatientSessions(state(), id).items);
      expect(records.map(({ patientId }) => patientId)).toEqual([id]);
    }
    expect(patientDataModel.lastName).toBe("P3");
  });

  it("saves what was typed into the card under the patient for whom it was typed, also after an outage", async () => {
    store("p1");
    store("p2");
    await open("p1");
    patientDataModel.comment = "písané";
    await open("p2");
    expect(server.collections.get("patients")?.[0]).toMatchObject({ comment: "písané" });

    server.writes = "cut";
    patientDataModel.comment = "počas výpadku";
    await open("p1");
    expect(queue()).toEqual(["patient_p2"]);
    expect(patientDataModel.comment).toBe("písané");
    server.writes = "normal";
    dispatch(sagaStoreForceProcessing());
    await until(() => queue().length === 0);
    const comments = server.collections.get("patients")?.map(({ comment }) => comment);
    expect(comments).toEqual(["písané", "počas výpadku"]);
  });

  it("keeps what was typed a moment before the same patient is loaded anew", async () => {
    store("p1");
    await open("p1");
    patientDataModel.comment = "písané";
    server.writes = "cut";
    await open("p1", { reload: true });
    expect(patientDataModel.comment).toBe("písané");
    server.writes = "normal";
    dispatch(sagaStoreForceProcessing());
    await until(() => server.collections.get("patients")?.[0]?.["comment"] === "písané");
  });

  it("leaves nothing of the old patient when the new one can't be loaded, and opens him when he can", async () => {
    store("p1");
    store("p2");
    await open("p1");
    const done = vi.fn();
    server.answers.set("GET patients/p2/hrs", "no list");
    await open("p2", { cbDone: done });
    expect(messages()).toEqual(["Nepodarilo sa načítať pacienta."]);
    expect(patientDataModel).toMatchObject({ lastName: "", _storePatientId: null });
    expect(patientDataModel.isFrozen()).toBe(false);

    server.answers.delete("GET patients/p2/hrs");
    await open("p2", { cbDone: done });
    expect(patientDataModel.lastName).toBe("P2");
    await until(() => done.mock.calls.length === 1);
  });

  it("goes to no patient with empty forms", async () => {
    store("p1");
    await open("p1");
    await open(null);
    expect(patient.selCurrentPatientId(state())).toBeNull();
    expect(patientDataModel).toMatchObject({ lastName: "", _storePatientId: null });
  });
});

describe("the record that is opened", () => {
  const old = record("h1", "p1", { time: yesterday });
  const closed = record("h2", "p1", { state: 1 });
  const current = () => patient.selCurrentPatientSessionId(state());
  const warnings = () =>
    sent("RED_ADD_UI_MESSAGE").filter(({ payload }) => (payload as { id: string }).id === "hr-age");

  it("warns of one from yesterday once for each opened patient", async () => {
    store("p1", [old]);
    store("p2");
    const request = { sessionId: "h1", changeMode: "session" };
    await open("p1", request);
    await open("p1", request);
    expect([current(), warnings().length]).toEqual(["h1", 1]);
    await open("p2");
    await open("p1", request);
    expect(warnings()).toHaveLength(2);
  });

  it.each<[string, Partial<patient.SwitchPatient>, "new" | "closed"]>([
    ["a closed one gives way to a new one", { changeMode: "session" }, "new"],
    ["unless it may be edited", { changeMode: "session", allowEditClosed: true }, "closed"],
    ["or is reported", { changeMode: "rProper" }, "closed"],
    ["or a new one is forbidden", { changeMode: "session", forcePrepareNewSession: false }, "closed"],
    ["and in the history it is only shown", { changeMode: "history" }, "closed"],
  ])("%s", async (_name, request, expected) => {
    store("p1", [closed]);
    await open("p1", { sessionId: "h2", ...request });
    expect(current() === "h2" ? "closed" : current()?.replace(/\d+/, "")).toBe(
      expected === "new" ? "hr-" : "closed",
    );
    expect(patient.selPatientSessions(state(), "p1").expandedItems.includes("h2")).toBe(true);
  });
});

describe("a new patient", () => {
  const create = async (query: string) => {
    const before = sent("SAGA_CREATE_PATIENT_DONE").length;
    dispatch(patient.sagaCreatePatient({ query }));
    await until(() => sent("SAGA_CREATE_PATIENT_DONE").length > before);
    await ready();
    return patient.selCurrentPatientId(state()) as string;
  };

  it("is saved at once when the query holds a birth number", async () => {
    const id = await create("žiak ján 760216/1237");
    expect(server.collections.get("patients")).toMatchObject([{ id, code: "7602161237", lastName: "Žiak" }]);
    expect(patientDataModel).toMatchObject({ id, rc: "760216/1237" });
  });

  it("never takes the place of one into whom something was written", async () => {
    const first = await create("Žiak");
    expect(messages()).toHaveLength(1);
    patientDataModel.telephone = "0905";
    const second = await create("");
    expect(second).not.toBe(first);
    expect(patient.selPatient(state(), first)).toMatchObject({ lastName: "Žiak", telephone: "0905" });
    expect(await create("Nová")).toBe(second);
  });

  it("lets the window save again when something failed on the way", async () => {
    store("p1");
    await open("p1");
    const broken = vi.spyOn(patientDataModel, "pullFromStore").mockImplementationOnce(() => {
      throw new Error("broken");
    });
    await create("Žiak");
    broken.mockRestore();
    await open("p1");
    patientDataModel.comment = "x";
    patientDataModel.signalPushModelToHX(true);
    await until(() => server.collections.get("patients")?.[0]?.["comment"] === "x");
  });
});

describe("capitation", () => {
  it("brings the identity when a patient is opened, and leaves the doctor's own choice alone later", async () => {
    store("p1");
    server.answers.set("GET patients/checkKapitovany", { identity: "B@P" });
    await open("p1");
    await until(() => sent(cuChangeIdentity.type).length === 1);
    dispatch(patient.sagaPatientCheckKapitovany());
    dispatch({
      type: "REMOTE_PATIENT_INFO_CHANGED",
      payload: { identity: "A@P", patientCode: "code-p1", data: {} },
    } as never);
    const asked = () => server.requests.filter(({ path }) => path.includes("checkKapitovany")).length;
    await until(() => asked() === 3);
    await until(() => patient.selCurrentPatientSummary(state())?._kapitovanyFor === "B@P");
    expect(sent(cuChangeIdentity.type)).toHaveLength(1);
  });

  it("gives an untouched new record to the new identity, and no other", async () => {
    store("p1");
    await open("p1", { changeMode: "session" });
    const owner = () => patient.selCurrentPatientSession(state())?.ownerId;
    dispatch(redCuSetIdentity("B@P"));
    dispatch(cuIdentityChanged("B@P"));
    await until(() => owner() === "B@P");
    bindSession("p1", patient.selCurrentPatientSessionId(state()) as string);
    sessionDataModel.summary = "písané";
    dispatch(redCuSetIdentity("A@P"));
    dispatch(cuIdentityChanged("A@P"));
    expect(owner()).toBe("B@P");
  });
});

describe("what the server sends", () => {
  const alter = (data: Hr["data"]) =>
    dispatch({
      type: "REMOTE_PATIENT_HR_ALTERED",
      payload: { patientId: "p1", hr: record("h1", "p1", { data }) },
    } as never);
  const content = () => {
    const sections = patient.selSession(state(), "p1", "h1")?.data?.["t"] ?? [];
    return sections.map(({ id, value }) => `${id} ${value["t"]?.value}`);
  };

  it("replaces a record, but only its altered sections where something typed is not saved yet", async () => {
    store("p1", [record("h1", "p1")]);
    await open("p1");
    bindSession("p1", "h1");
    sessionDataModel.content = "písané";
    alter({ t: [section(1, "text"), section(2, "zo servera")] });
    expect(content()).toEqual(["1 písané", "2 zo servera"]);
    destroyModel(sessionDataModel);
    dispatch(sagaStoreForceProcessing());
    await until(() => queue().length === 0);
    alter({ t: [section(2, "zo servera")] });
    expect(content()).toEqual(["2 zo servera"]);
  });

  it.each([
    ["one hit", ["76"], "p76"],
    ["several, one of them exactly he", ["760", "76"], "p76"],
    ["several others", ["760", "761"], undefined],
    ["nobody", [], undefined],
  ])("opens a patient from outside: %s", async (_name, codes, expected) => {
    const items = codes.map((code) => ({ itemId: `p${code}`, payloadSlim: { ids: { code } } }));
    server.answers.set("GET search/multi", { items, sources: [] });
    dispatch({ type: "REMOTE_OPEN_NEW_PATIENT", payload: { code: "76", lastName: "Žiak" } } as never);
    const switches = () => sent(patient.sagaSwitchCurrentPatient.type);
    await until(() => switches().length + sent(sagaSearchEmit.type).length > 0);
    expect(switches()[0]?.payload).toEqual(expected && expect.objectContaining({ patientId: expected }));
    if (!expected) expect(sent(sagaSearchEmit.type)[0]?.payload).toMatchObject({ query: "76 Žiak\u00a0" });
  });
});
