/*
 * Runs the whole save path against a fake data server: edits go into form models, from there into
 * the Redux store and its queue of changed keys, and the sagas post them over real requests. Each
 * test then looks at what the server holds, what is still queued and which messages are shown. The
 * hooks build server, store and root sagas anew for each test and hand them over in module
 * variables, while the form models are singletons that have to be destroyed. Failures, slow
 * answers and other windows are played by changing the server's fields or its collections in the
 * middle of a test. As requests take real time, a step that depends on one waits for a condition
 * first.
 */
import { applyMiddleware, legacy_createStore } from "redux";
import createSagaMiddleware, { type Saga } from "redux-saga";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { Hr } from "../../../../shared/types/record.ts";
import { FakeDataServer } from "../../../../test/fake-data-server.ts";
import { Store } from "../../features/store-adaptor.ts";
import { environment } from "../../libs/environment.ts";
import {
  destroyModel,
  patientDataModel,
  pushModelsToStore,
  sessionDataModel,
  sessionReportingDataModel,
  useContentConverter,
} from "../../models/index.ts";
import { cuLoaded } from "../../reducers/current-user.ts";
import { rootReducer } from "../../reducers/index.ts";
import { redAddUiMessage, selMessagesItems } from "../../reducers/messages.ts";
import * as patient from "../../reducers/patient.ts";
import {
  redStoreChangeSave,
  sagaStoreForceProcessing,
  selReduxStoreChanges,
} from "../../reducers/redux-store-changes.ts";
import {
  redStackAddPatient,
  sagaStackLoad,
  sagaStackStartNew,
  selPastPatientsCount,
  selStack,
  selStackFilter,
} from "../../reducers/stack.ts";
import { configureEndpoint } from "../apis/endpoint.ts";
import stackSagas from "../stack-sagas.ts";
import { isPosting, postToHx, postWhenLeaving } from "./hx-post.ts";
import storeChangesSaga, {
  workCleanPatientStore,
  workProcessReduxStoreChanges,
} from "./store-changes-saga.ts";

environment.debug = false;

/**
 * Filled by `beforeEach`. The helpers read these variables when they are called, so they work
 * inside a test or hook, not while the describe blocks are being set up.
 */
let server: FakeDataServer;
/**
 * Runs one saga beside the root sagas and resolves with what it returns. The `never[]` is why
 * callers cast their arguments.
 */
let run: (saga: Saga, ...args: never[]) => Promise<unknown>;
/**
 * The root sagas alone. What a test starts with `run` is not cancelled at the end, so the test has
 * to await it.
 */
let tasks: { cancel(): void }[];

const state = () => Store.instance.getState();
const dispatch = (...actions: { type: string }[]) => {
  for (const action of actions) Store.instance.dispatch(action);
};
/**
 * Keys such as `session_p1|h1`, `patient_p1` or `stack_`. An empty list means that nothing waits
 * to be posted.
 */
const queue = () => [...selReduxStoreChanges(state()).keys()];
const messages = () => [...selMessagesItems(state()).values()].map(({ text }) => text);
/** Lets real requests and the workflows behind them go on until the condition holds. */
const until = (check: () => boolean) => vi.waitFor(() => expect(check()).toBe(true), { timeout: 30_000 });
/**
 * Returns as soon as the server has seen one more request or nothing is queued, not when the
 * answer is there; that is why callers go on with an `until` of their own. The count is taken
 * before the dispatch so that a quick request is not missed. If the loop is busy with a run, it
 * does not hear the action, and the entry waits for the next round after 10 s, well within the 30
 * s of `until`.
 */
const processQueue = async () => {
  const before = server.requests.length;
  dispatch(sagaStoreForceProcessing());
  await until(() => server.requests.length > before || queue().length === 0);
};

const user = {
  id: "a",
  userName: "doktor",
  identities: { "A@P": { roles: [], info: {} } },
  prefs: {},
  ci: "A@P",
};
/**
 * Record data with a single section of the given kind. It also serves as the content converter, so
 * the text "z" typed into the form becomes `section("z")`.
 */
const section = (code: string) => ({
  [code]: [{ id: 1, order: 0, props: { type: code }, value: {} }],
  _: {},
});
/**
 * Makes the patient the current one and loads him with his records as if they came from the
 * server: nothing is queued by this.
 */
const open = (sessions: Hr[] = [], id = "p1") =>
  dispatch(
    patient.redSwitchCurrentPatient({ patientId: id }),
    patient.redUpsertPatient({ id, data: { id, code: "7602161234", lastName: "Žiak" }, sessions }),
  );
/**
 * `changes` come last and win over the defaults. `patientId` stays "p1" unless it is among them,
 * whichever patient the record is opened under.
 */
const record = (id: string, changes: Partial<Hr> = {}): Hr => ({
  id,
  patientId: "p1",
  state: 0,
  u: "doktor",
  time: "2026-03-05T08:00:00.000Z",
  data: section("z"),
  ...changes,
});
/**
 * From here on, what is set on `sessionDataModel` is an edit of this record. The record must
 * already be loaded for p1, as the cast hides a missing one.
 */
const bindSession = (key: string) =>
  sessionDataModel.pullFromStore(patient.selSession(state(), "p1", key) as Hr, "p1", key);
/** A new record, open in the editor. */
const newRecord = (): string => {
  dispatch(patient.redPrepareNewHr({ switch: true }));
  // The reducer makes up the key of a new record, so it is read back from the selection, which
  // `switch` has moved there.
  const key = patient.selCurrentPatientSessionId(state()) as string;
  bindSession(key);
  return key;
};

beforeEach(async () => {
  server = new FakeDataServer();
  // The address is known only once the server has started, and the sagas may send requests as soon
  // as they run.
  configureEndpoint({ server: await server.start(), token: "t", identity: "A@P", spark: "w1" });
  const middleware = createSagaMiddleware();
  const store = legacy_createStore(rootReducer as never, applyMiddleware(middleware));
  Store.configure({ store: store as never });
  // The middleware can run sagas only after the store has been created with it. Starting
  // `storeChangesSaga` also sets its count of patients in creation back to 0, so an earlier test
  // cannot block the queue.
  tasks = [storeChangesSaga, stackSagas].map((saga) => middleware.run(saga));
  run = (saga, ...args) => middleware.run(saga, ...args).toPromise();
  vi.stubGlobal("localStorage", { getItem: () => null });
  useContentConverter((content) => section(content));
  // Comes last because a saga hears only what is dispatched after it has started.
  dispatch(cuLoaded({ user }));
});

afterEach(async () => {
  // The sagas go first, so that none of their loops turns to a server that has stopped. The models
  // would otherwise carry their record into the next test, and the timers may still be faked if a
  // test failed halfway.
  for (const task of tasks) task.cancel();
  for (const model of [patientDataModel, sessionDataModel, sessionReportingDataModel]) destroyModel(model);
  vi.unstubAllGlobals();
  vi.useRealTimers();
  await server.stop();
});

describe("what an edited form saves", () => {
  it("queues the record 800 ms after the last key, and saves one with a single kind of section", async () => {
    open();
    const key = newRecord();
    // Faked only after the record is open, and only these two functions.
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    sessionDataModel.content = "z";
    vi.advanceTimersByTime(700);
    sessionDataModel.summary = "Kontrola";
    vi.advanceTimersByTime(700);
    // 1400 ms have passed since the first edit but 700 since the second, so each edit starts the
    // wait again. The next 100 ms complete the 800.
    expect(queue()).toEqual([]);
    vi.advanceTimersByTime(100);
    expect(queue()).toEqual([`session_p1|${key}`]);
    // The requests and the polling in `until` need real time again.
    vi.useRealTimers();

    await processQueue();
    await until(() => queue().length === 0);
    expect(server.collections.get("patients/p1/hrs")).toMatchObject([
      { summary: "Kontrola", data: section("z") },
    ]);
    // The create was answered with the id "s1". The selection, the form and the store must all
    // move from the made-up key to it, or the next save would create a second record instead of a
    // PUT to `s1`.
    expect(patient.selCurrentPatientSessionId(state())).toBe("s1");
    expect(sessionDataModel).toMatchObject({ id: "s1", _storeSessionId: "s1" });
    const [stored] = server.collections.get("patients/p1/hrs") ?? [];
    expect(patient.selSession(state(), "p1", "s1")?.ts).toBe(stored?.ts);

    sessionDataModel.summary = "Kontrola 2";
    sessionDataModel.signalPushModelToHX(true);
    await until(() => queue().length === 0);
    expect(server.requests.at(-1)).toMatchObject({ method: "PUT", path: "patients/p1/hrs/s1" });
  });

  it("holds back an empty new record, and forgets it when no form holds it", async () => {
    open();
    const key = newRecord();
    dispatch(redStoreChangeSave({ id: `session_p1|${key}` }), sagaStoreForceProcessing());
    // That nothing is sent cannot be waited for as a condition, so a short real pause has to do.
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(queue()).toEqual([`session_p1|${key}`]);
    // The entry stays for as long as the form holds the record, since something may still be typed
    // into it. Without the form, the next run drops the entry without a request or a message.
    destroyModel(sessionDataModel);
    await processQueue();
    await until(() => queue().length === 0);
    expect(server.writesTo("patients")).toEqual([]);
    expect(messages()).toEqual([]);
  });

  it("keeps a patient's dates, and what belongs to this window alone stays here", async () => {
    const birthDate = new Date("1976-02-16");
    const data = { id: "p1", code: "7602161234", birthDate, "@last": 1 };
    dispatch(patient.redUpsertPatient({ id: "p1", data }), redStoreChangeSave({ id: "patient_p1" }));
    await processQueue();
    await until(() => queue().length === 0);
    expect(server.requests.at(-1)?.body).toEqual({ code: "7602161234", birthDate: "1976-02-16" });
  });

  it("leaves alone what another window changed in the patient", async () => {
    const data = { id: "p1", code: "7602161234", billTo: "25" };
    dispatch(patient.redUpsertPatient({ id: "p1", data }));
    patientDataModel.pullFromStore(patient.selPatient(state(), "p1") as patient.StorePatient, "p1");
    for (const comment of ["1", "2"]) {
      patientDataModel.comment = comment;
      patientDataModel.signalPushModelToHX(true);
      await until(() => queue().length === 0);
      Object.assign(server.collections.get("patients")?.[0] as object, { billTo: "24" });
    }
    expect(server.collections.get("patients")).toMatchObject([{ billTo: "24", comment: "2" }]);
  });

  it.each([
    ["h21", "in its form"],
    ["h22", "after its form has turned to something else"],
  ])("takes back the title of a record that came without one (%s), %s", async (id, place) => {
    // The title is absent both in the store and on the server, which is not the same as an empty
    // one.
    const { summary: _, ...stored } = record(id);
    server.collections.set("patients/p1/hrs", [{ ...stored, id }]);
    open([stored]);
    bindSession(id);
    const title = () => server.collections.get("patients/p1/hrs")?.[0]?.["summary"];
    const save = async () => {
      await processQueue();
      await until(() => queue().length === 0);
    };
    sessionDataModel.summary = "Kontrola";
    sessionDataModel.signalPushModelToHX();
    await save();
    expect(title()).toBe("Kontrola");
    // The emptied title has to be sent as "". Left out as if it were missing, it would leave
    // "Kontrola" on the server.
    sessionDataModel.summary = "";
    if (place === "in its form") sessionDataModel.signalPushModelToHX();
    else {
      // The order counts: once the form is gone, the save can read the record from the store
      // alone, so the empty title must be there before.
      pushModelsToStore();
      destroyModel(sessionDataModel);
    }
    await save();
    expect(title()).toBe("");
  });

  it("says which field a refused patient lacks", async () => {
    // There is no `code`, and the message has to name that field by its label, not by its name in
    // the data.
    dispatch(patient.redUpsertPatient({ id: "p1", data: { id: "p1", lastName: "<i>" } }));
    dispatch(redStoreChangeSave({ id: "patient_p1" }), sagaStoreForceProcessing());
    await until(() => messages().length === 1);
    expect(messages()[0]).toBe(
      'Chyba pri ukladaní pacienta. <span class="reference">Identifikátor pacienta/IČP</span> je povinný údaj.',
    );
    // A failed post never reaches `redStoreChangeProcessed`, so the entry is kept.
    expect(queue()).toEqual(["patient_p1"]);
  });
});

describe("what the server refuses", () => {
  const tries = () => server.writesTo("patients").length;
  // One pass of the queue as the timer would start it, with `isAsked` false, without the wait of
  // 10 s.
  const nextRound = () => run(workProcessReduxStoreChanges, ...([false] as never[]));
  const post = async () => {
    const before = tries();
    dispatch(sagaStoreForceProcessing());
    // While the key is still being posted, a pass skips it, and the counts below would be wrong.
    await until(() => tries() > before && !isPosting("patient_p-9"));
  };

  it("waits until it is changed or somebody asks, when it was refused for its content", async () => {
    const data = { code: "7602161234", lastName: "Žiak" };
    dispatch(patient.redUpsertPatient({ id: "p-9", data }), redStoreChangeSave({ id: "patient_p-9" }));
    server.writes = { status: 422, error: { message: "Duplicitný kód" } };
    await post();
    await until(() => messages().length === 1);
    // Takes the message away, so that another refusal would be seen in the list below.
    dispatch(redAddUiMessage({ id: "patient_p-9", text: true }));
    await nextRound();
    // Still one try: a round that nobody asked for passes over what was refused and has not
    // changed. The `post` after it asks, and makes the second.
    expect([tries(), messages()]).toEqual([1, []]);
    await post();
    await until(() => messages().length === 1);

    // The new code lifts the hold, so the unasked round makes the third try.
    dispatch(patient.redPatientPartialUpdate({ patientId: "p-9", data: { code: "7602161245" } }));
    server.writes = { status: 401, error: { message: "Authorization Required" } };
    await nextRound();
    server.writes = "normal";
    await nextRound();
    // The 401 said nothing against the content, so the following unasked round tried a fourth time
    // without a change. Its success cleared both the entry and the message.
    expect([tries(), queue(), messages()]).toEqual([4, [], []]);
  });
});

describe("when the connection fails", () => {
  it("saves what is no longer open in any form", async () => {
    open([record("h1")]);
    bindSession("h1");
    sessionDataModel.summary = "typed";
    server.writes = "cut";
    sessionDataModel.signalPushModelToHX(true);
    await until(() => messages().length === 1);
    expect(messages()).toEqual(["spojenie so serverom prerušené..."]);
    // The typed title moves to the store, the form goes and another patient becomes the current
    // one. From then on, the queue entry is all that keeps `workCleanPatientStore` from dropping
    // p1 with the unsaved text.
    dispatch(
      patient.redPushModelsToStore({
        session: { patientKey: "p1", storeKey: "h1", data: sessionDataModel.dataToState() as Hr },
      }),
    );
    destroyModel(sessionDataModel);
    open([], "p2");
    await run(workCleanPatientStore);
    server.writes = "normal";
    await processQueue();
    await until(() => queue().length === 0);
    expect(server.collections.get("patients/p1/hrs")).toMatchObject([{ id: "h1", summary: "typed" }]);
    expect(messages()).toEqual([]);
  });

  it("makes one record of a create whose answer was lost", async () => {
    open();
    newRecord();
    sessionDataModel.summary = "first";
    // The record is stored, but the client gets no answer and cannot tell this from a post that
    // never arrived.
    server.writes = "cut after storing";
    sessionDataModel.signalPushModelToHX(true);
    await until(() => messages().length === 1);
    sessionDataModel.summary = "second";
    // A lost record is recognised by its `time` and `u`. The search must use the body that was
    // sent, with 5 March; with the corrected 4 March it would find nothing and post a second
    // record.
    sessionDataModel.time = "2026-03-04T08:00:00.000Z";
    server.writes = "normal";
    await processQueue();
    await until(() => queue().length === 0);
    // The array must match in length too, so this also proves that there is just one record.
    // "second" got there by a PUT to `s1`.
    expect(server.collections.get("patients/p1/hrs")).toMatchObject([{ id: "s1", summary: "second" }]);
    expect(sessionDataModel.id).toBe("s1");
    expect(messages()).toEqual([]);
  });

  it("takes nobody who was there before for the patient of a lost create", async () => {
    const typed = { code: "7602161234", lastName: "Žiak" };
    // Code and name are the same as typed, but the telephone was never sent. `isOurs` compares
    // each stored member that is not the server's own, so this patient does not count as the lost
    // create.
    server.collections.set("patients", [{ id: "old", ...typed, telephone: "+421905123456" }]);
    dispatch(patient.redUpsertPatient({ id: "p-1", data: typed }), redStoreChangeSave({ id: "patient_p-1" }));
    server.writes = "cut";
    dispatch(sagaStoreForceProcessing());
    await until(() => messages().length === 1);
    server.writes = { status: 422, error: { message: "Duplicitný kód" } };
    dispatch(sagaStoreForceProcessing());
    await until(() => messages().join() === "Duplicitný kód");
    // A POST and not a PUT to `old`, which would have replaced the patient who was there before.
    expect(server.requests.at(-1)).toMatchObject({ method: "POST", path: "patients" });
  });

  it("keeps the name of who waits as it stands on his card, and his reason", async () => {
    const card = { id: "p1", code: "7602161234", lastName: "Žiaková", birthDate: "1976-02-16" };
    // The code is all that this line of the waiting room and the card have in common; the surnames
    // differ on purpose.
    const query = "@pacient kod=7602161234";
    dispatch(redStackAddPatient({ query, person: { lastName: "Žiak", reason: "odbery" } }));
    dispatch(patient.redUpsertPatient({ id: "p1", data: card }), redStoreChangeSave({ id: "patient_p1" }));
    await processQueue();
    const line = () => selStack(state()).get("patients")[query];
    await until(() => line()?.lastName === "Žiaková");
    // The birth date comes from the card, while the reason is known to the line alone and must
    // outlive the update.
    expect(line()).toMatchObject({ birthDate: "1976-02-16", reason: "odbery" });
  });

  it("puts waiting-room changes back before newer ones", async () => {
    server.answers.set("POST stacks/data", { ok: true });
    server.writes = "cut";
    dispatch(redStackAddPatient({ query: "A", person: {} }), redStoreChangeSave({ id: "stack_" }));
    await processQueue();
    dispatch(redStackAddPatient({ query: "B", person: {} }));
    // The failed post has put A back beside B, which was added while A was on its way.
    await until(() => selStack(state()).get("_changes").length === 2);
    server.writes = "normal";
    await processQueue();
    await until(() => queue().length === 0);
    const body = server.writesTo("stacks/data").at(-1)?.body;
    // The order is part of the check: A was changed first and must be sent first.
    expect(body).toMatchObject([{ path: "/patients/A" }, { path: "/patients/B" }]);
  });

  it("sends a change of the waiting room that is on its way not once more when the page is left", async () => {
    await until(() => selStackFilter(state()) !== false);
    server.answers.set("POST stacks/data", { ok: true });
    // The promise calls its function at once, so this is replaced before anybody can call it; the
    // empty one only gives the variable a value to start with.
    let letGo = (): void => {};
    server.hold = new Promise((resolve) => {
      letGo = resolve;
    });
    dispatch(redStackAddPatient({ query: "A", person: {} }), redStoreChangeSave({ id: "stack_" }));
    await processQueue();
    dispatch(redStackAddPatient({ query: "B", person: {} }));
    // The post of A is still held by the server at this moment, so the last request may carry B
    // and nothing else.
    postWhenLeaving(state());
    await until(() => server.writesTo("stacks/data").length === 2);
    expect(server.writesTo("stacks/data").at(-1)?.body).toMatchObject([{ path: "/patients/B" }]);
    letGo();
    await until(() => !isPosting("stack_"));
  });

  it("loads the waiting room again when another room changed it meanwhile", async () => {
    await until(() => selStackFilter(state()) !== false);
    // Each answer is turned into JSON when it is sent, and takes the next entry: the first load
    // gets an empty list, the second one with C.
    const days = [{}, { patients: { C: { order: 0, past: false } } }];
    server.answers.set("GET stacks/data", { toJSON: () => days.shift() });
    const payload = [{ op: "add", path: "/patients/C", value: { order: 0, past: false } }];
    // The other room's change arrives while the load is under way, whose answer does not know of C
    // yet. An empty `days` below shows that a second load was made.
    dispatch(sagaStackLoad(), { type: "REMOTE_STACK_APPLY_UPDATES", payload });
    await until(() => days.length === 0 && selStack(state()).get("patientsList").join() === "C");
  });

  it("leaves the old day's patients out of a new one, also those it has not posted yet", async () => {
    server.answers.set("POST stacks/start-new", {});
    // A is already among the past patients and B still waits. After the new day begins, B alone is
    // carried over, and no pending change may be left that would bring A back.
    dispatch(redStackAddPatient({ query: "A", person: {}, targetList: "pastPatientsList" }));
    dispatch(redStackAddPatient({ query: "B", person: {} }), sagaStackStartNew(true));
    // The list that was asked for at login may come in between.
    await until(
      () => selPastPatientsCount(state()) === 0 && selStack(state()).get("patientsList").length > 0,
    );
    expect(selStack(state()).get("patientsList")).toEqual(["B"]);
    expect(selStack(state()).get("_changes")).toEqual([]);
  });

  it("keeps refused waiting-room changes until it knows which of them still fit", async () => {
    await until(() => selStackFilter(state()) !== false);
    server.writes = { status: 422, error: { message: "no" } };
    // After a refusal, the server's list decides which changes still fit. As long as it cannot be
    // read, A has to be kept, and it is posted once reading works again.
    server.areReadsCut = true;
    dispatch(redStackAddPatient({ query: "A", person: {} }), redStoreChangeSave({ id: "stack_" }));
    await processQueue();
    await until(() => messages().length > 0 && !isPosting("stack_"));
    server.writes = "normal";
    server.areReadsCut = false;
    server.answers.set("POST stacks/data", { ok: true });
    await processQueue();
    await until(() => queue().length === 0);
    expect(server.writesTo("stacks/data").at(-1)?.body).toMatchObject([{ path: "/patients/A" }]);
  });

  it("drops waiting-room changes that the server refuses, and loads the stack anew", async () => {
    server.writes = { status: 422, error: { message: "no" } };
    // Here the list can be read after the refusal. It holds C alone, so A disappears from the list
    // and from the pending changes.
    server.answers.set("GET stacks/data", { patients: { C: { order: 0, past: false } } });
    dispatch(redStackAddPatient({ query: "A", person: {} }), redStoreChangeSave({ id: "stack_" }));
    await processQueue();
    await until(() => messages().length === 1 && selStack(state()).get("patientsList").join() === "C");
    expect(selStack(state()).get("_changes")).toEqual([]);
  });
});

it("keeps what another window writes into the same record, also in the next saves", async () => {
  const text = (id: number, value: string) => ({
    id,
    order: id,
    props: { type: "z" },
    value: { z: { value } },
  });
  // Numbers the pieces by their place: "a3,tlak 120/80" gives section 1 with "a3" and section 2
  // with "tlak 120/80".
  useContentConverter((content) => ({ _: {}, z: content.split(",").map((value, i) => text(i + 1, value)) }));
  const stored = () => server.collections.get("patients/p1/hrs")?.[0] as Hr;
  const values = () => stored().data?.["z"]?.map(({ value }) => value["z"]?.value);
  const first = record("h5", { billTo: "25", data: { _: {}, z: [text(1, "a")] } as never });
  server.collections.set("patients/p1/hrs", [{ ...first, id: "h5" }]);
  open([first]);
  bindSession("h5");
  const save = async (content: string, ...expected: string[]) => {
    sessionDataModel.content = content;
    sessionDataModel.signalPushModelToHX(true);
    // Waits for the server's state first and then for the end of the post, so that the next step
    // does not change the record while an answer is still being worked in.
    await expect.poll(values).toEqual(expected);
    await until(() => !isPosting("session_p1|h5"));
  };
  await save("a1", "a1");
  // Writes into the server's record directly, as another window would, without this one hearing of
  // it.
  stored().data = { _: {}, z: [text(1, "a1"), text(2, "tlak 120/80")] } as never;
  await save("a2", "a2", "tlak 120/80");
  // The editor shows both by now.
  expect(sessionDataModel.content).toBe(null);
  // Both windows changed section 1, to "b" there and "a3" here, and the text of the window that
  // saves wins. Section 2 was changed only there, so "tlak 130/80" stays although this form still
  // sends 120/80.
  stored().data = { _: {}, z: [text(1, "b"), text(2, "tlak 130/80")] } as never;
  await save("a3,tlak 120/80", "a3", "tlak 130/80");

  // Both windows begin a section, and number it alike.
  stored().data = { _: {}, z: [text(1, "a3"), text(2, "tlak 130/80"), text(3, "teplota 37")] } as never;
  // Both new sections are number 3. The one already on the server keeps it, and "pulz 60" becomes
  // number 4.
  await save("a3,tlak 130/80,pulz 60", "a3", "tlak 130/80", "teplota 37", "pulz 60");
  expect(stored().data?.["z"]?.map(({ id }) => id)).toEqual([1, 2, 3, 4]);

  // What arrived without an answer is nobody else's.
  server.writes = "cut after storing";
  await save("a3,b,c,d,e", "a3", "b", "c", "d", "e");
  server.writes = "normal";
  // Section 5 is on the server as "e" without an answer having come. Taken for another window's,
  // it would stay there and "e1" would be added after it.
  await save("a3,b,c,d,e1", "a3", "b", "c", "d", "e1");

  // The network comes back between the question what the others wrote and the save.
  stored().data = { _: {}, z: [...stored().data!["z"]!, text(6, "inde")] } as never;
  server.areReadsCut = true;
  // The expected values are the old ones: without knowing what the others wrote, "a4" is not
  // saved. The same content goes through in the next step, and "inde" survives.
  await save("a4,b,c,d,e1", "a3", "b", "c", "d", "e1", "inde");
  server.areReadsCut = false;
  await save("a4,b,c,d,e1", "a4", "b", "c", "d", "e1", "inde");

  // Saved from the form, and once more without a new word: what was written here is not yet in the store.
  await save("a4,b,c,d,e1,inde,nové", "a4", "b", "c", "d", "e1", "inde", "nové");
  stored().data = { _: {}, z: [...stored().data!["z"]!, text(8, "tam")] } as never;
  // The form does not know "tam" and sends the same seven sections again; this must neither remove
  // "tam" nor double "nové".
  await save("a4,b,c,d,e1,inde,nové", "a4", "b", "c", "d", "e1", "inde", "nové", "tam");
  await until(() => queue().length === 0);
  expect(values()).toEqual(["a4", "b", "c", "d", "e1", "inde", "nové", "tam"]);

  // Another window saves between the question and the answer.
  const saveTogether = async (write: () => void) => {
    let release = () => {};
    server.hold = new Promise((resolve) => {
      release = resolve;
    });
    const { length } = server.writesTo("patients");
    sessionDataModel.signalPushModelToHX(true);
    await until(() => server.writesTo("patients").length > length);
    write();
    release();
    await until(() => !isPosting("session_p1|h5"));
  };
  sessionDataModel.content = "a5,b,c,d,e1,inde,nové,tam";
  await saveTogether(() => {
    stored().data = { _: {}, z: [...stored().data!["z"]!, text(9, "zároveň")] } as never;
  });
  expect([values()?.[0], values()?.at(-1)]).toEqual(["a5", "zároveň"]);
  sessionDataModel.summary = "Kontrola";
  await saveTogether(() => {
    stored().billTo = "27";
  });
  // Each window changed a different member. The form still holds the old `billTo` "25", which must
  // not come back with the new title.
  expect(stored()).toMatchObject({ summary: "Kontrola", billTo: "27" });

  // The other window goes on with a title that was saved from the form, and is not yet in the store.
  const saveTitle = async () => {
    sessionDataModel.signalPushModelToHX(true);
    await until(() => !isPosting("session_p1|h5"));
  };
  sessionDataModel.summary = "Tlak";
  await saveTitle();
  stored().summary = "Tlak 120/80";
  await saveTitle();
  // "Tlak" was already saved from here, so in the second save it is no change of this window. The
  // longer title wins, and the form takes it over.
  expect([stored().summary, sessionDataModel.summary]).toEqual(["Tlak 120/80", "Tlak 120/80"]);
});

describe("two saves of one record", () => {
  it("waits for the running one, and saves again what changed since", async () => {
    open([record("h1")]);
    bindSession("h1");
    let release = () => {};
    server.hold = new Promise((resolve) => {
      release = resolve;
    });
    sessionDataModel.summary = "1";
    const first = run(postToHx as Saga, ...(["session_p1|h1", sessionDataModel] as never[]));
    await until(() => server.writesTo("patients").length === 1);
    const same = run(postToHx as Saga, ...(["session_p1|h1", sessionDataModel] as never[]));
    // The queue passes the key over and keeps its entry.
    dispatch(redStoreChangeSave({ id: "session_p1|h1" }), sagaStoreForceProcessing());
    release();
    expect(await Promise.all([first, same])).toEqual([true, true]);
    // The second call waited for the first and found nothing changed since, so it reports success
    // without a request of its own.
    expect(server.writesTo("patients")).toHaveLength(1);
    expect(queue()).toEqual(["session_p1|h1"]);

    // The earlier promise is already resolved and would hold nothing back.
    server.hold = new Promise((resolve) => {
      release = resolve;
    });
    const third = run(postToHx as Saga, ...(["session_p1|h1", sessionDataModel] as never[]));
    await until(() => server.writesTo("patients").length === 2);
    // Changed after the third save had left with "1". The fourth waits for it, sees the difference
    // and sends "2".
    sessionDataModel.summary = "2";
    const fourth = run(postToHx as Saga, ...(["session_p1|h1", sessionDataModel] as never[]));
    release();
    expect(await Promise.all([third, fourth])).toEqual([true, true]);
    expect(server.collections.get("patients/p1/hrs")).toMatchObject([{ id: "h1", summary: "2" }]);
  });
});

it("keeps loaded patients for whom something waits, and the names of those of whom a message tells", async () => {
  for (const id of ["p1", "p2", "p3", "p4"]) open([record(`h${id}`)], id);
  // p4 was opened last and is the current patient, p1 and p2 get queue entries, and for p3 there
  // is just this message.
  dispatch(redAddUiMessage({ id: "lost", text: "Nezapísané slová", patient: "p3", stays: true }));
  dispatch(redStoreChangeSave({ id: "session_p1|hp1" }), redStoreChangeSave({ id: "patient_p2" }));
  await run(workCleanPatientStore);
  expect([...patient.selAllLoadedPatients(state()).keys()].sort()).toEqual(["p1", "p2", "p4"]);
  // A message does not keep its patient loaded, so it must hold the name itself once p3 is gone
  // from the store.
  expect(selMessagesItems(state()).get("lost")?.patientName).toBe("Žiak");
});
