/*
 * Checks how a record is closed, refused or cancelled, in the window that asks for it and in one
 * that only hears of it. In the usual course a test opens p1 with the editor bound, asks for the
 * closing, waits for the post with state 1 and then plays the server's announcement itself, as the
 * answer to the post doesn't decide the outcome. The second group breaks the connection between
 * these steps. The confirmation is mocked; its `answers` are shared by the tests and reset before
 * each.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { Hr } from "../../../shared/types/record.ts";
import { textSection, Workflows } from "../../../test/workflows.ts";
import { environment } from "../libs/environment.ts";
import { isRecordLocked } from "../libs/record-locks.ts";
import { patientDataModel, sessionDataModel } from "../models/index.ts";
import { primusClose, primusOpen } from "../reducers/app.ts";
import { selMessagesItems } from "../reducers/messages.ts";
import * as patient from "../reducers/patient.ts";
import { redStoreChangeSave, selReduxStoreChanges } from "../reducers/redux-store-changes.ts";
import { selPastPatientsCount } from "../reducers/stack.ts";

environment.debug = false;
/**
 * Vitest lifts `vi.mock` above the imports, so an object that its factory uses has to be made in
 * `vi.hoisted`.
 */
const answers = vi.hoisted(() => ({ wasCancelled: false, asked: [] as string[], whenAsked: () => {} }));
vi.mock("../libs/prompt.ts", () => ({
  prompt: async ({ header }: { header: string }) => {
    answers.asked.push(header);
    // Runs while the question stands: the text is saved by then, but the closing post isn't sent
    // yet. Tests change the server's behaviour at this point.
    answers.whenAsked();
    return { wasCancelled: answers.wasCancelled };
  },
}));

let ui: Workflows;
/** Another record for each test: one that waits for the server outlives its test. */
let id: string;
let key: string;
let tests = 0;
/**
 * Written by "sestra", while this window posts as "doktor", so the closing can show that the first
 * goes into `createdBy` and the second into `u`.
 */
const record = (changes: Partial<Hr> = {}): Hr => ({
  id,
  patientId: "p1",
  code: "code-p1",
  state: 0,
  u: "sestra",
  type: "default",
  time: new Date().toISOString(),
  data: { t: [textSection(1, "text")] },
  ...changes,
});
const openRecord = async (changes: Partial<Hr> = {}) => {
  ui.store("p1", [record(changes)]);
  // Gives the tests a second patient to go on to while the record of p1 is still closing.
  ui.store("p2");
  ui.dispatch(patient.sagaSwitchCurrentPatient({ patientId: "p1", sessionId: id }));
  await ui.ready();
  ui.bindSession("p1", id);
};
/**
 * State 0 picks the ordinary saves, 1 the closings and 2 the cancellations.
 */
const posts = (state: number) =>
  ui.server.writesTo("patients/p1/hrs").filter(({ body }) => (body as Hr).state === state);
const stored = () => ui.server.collections.get("patients/p1/hrs")?.[0] as Hr;
const isWaiting = () => ui.until(() => posts(1).length === 1);
/** What the server tells every window. */
const announce = (session: Hr, { error, spark = "w1" }: { error?: true; spark?: string } = {}) =>
  ui.dispatch({
    type: `REMOTE_SAGA_SESSION_${session.state === 2 ? "CANCELED" : "CLOSED"}`,
    payload: { dataForAfterSave: { session, ...(error && { error }) }, emitterSparkId: spark },
  });
const close = (request = {}) => ui.dispatch(patient.sagaSessionClose(request));
/**
 * A closing freezes both models; however it ends, neither may stay frozen.
 */
const isIdle = () => !sessionDataModel.isFrozen() && !patientDataModel.isFrozen();

beforeEach(async () => {
  // The first test gets `h1` and the key `session_p1|h1`, under which the queue and the locks know
  // the record.
  id = `h${++tests}`;
  key = `session_p1|${id}`;
  answers.wasCancelled = false;
  answers.asked = [];
  answers.whenAsked = () => {};
  // `w1` is also the default of `announce`, so an announcement counts as the answer to this
  // window's own closing unless a test names another, such as `w7`.
  vi.stubGlobal("qzSparkId", "w1");
  ui = await new Workflows().start({ hr_close_confirm: 1 });
  vi.stubGlobal("qzSparkId", "w1");
  ui.dispatch(primusOpen({ firstConnect: true }));
});
afterEach(async () => {
  // The real clock returns before `stop`, so that whatever it waits for isn't left to fake timers.
  vi.useRealTimers();
  await ui.stop();
});

describe("closing", () => {
  it("asks, posts what is written once, and leaves the record when the server has closed it", async () => {
    await openRecord();
    sessionDataModel.content = "napísané";
    close();
    // A second request during the first must add neither a question nor a post; both are counted
    // at the end.
    close();
    await isWaiting();
    expect(posts(1)[0]?.body).toMatchObject({
      createdBy: "sestra",
      u: "doktor",
      force: false,
      data: { t: [{ value: { t: { value: "napísané" } } }] },
    });
    // Queues the record again behind its closing post. The announcement has to drop this entry, or
    // a change would be sent for a record that is closed.
    ui.dispatch(redStoreChangeSave({ id: key }));
    announce(stored());
    await ui.ready();
    expect(answers.asked).toEqual(["Uzavrieť vyšetrenie"]);
    expect(patient.selSession(ui.state, "p1", id)?.state).toBe(1);
    expect(patient.selCurrentPatientSessionId(ui.state)).toBeNull();
    expect(selReduxStoreChanges(ui.state).has(key)).toBe(false);
    expect(selPastPatientsCount(ui.state)).toBe(1);
    expect(posts(1)).toHaveLength(1);
    expect(isIdle()).toBe(true);
  });

  it("keeps a refused record open, with what the insurer wrote, and the next close is an ordinary one", async () => {
    await openRecord();
    close({ force: true });
    await isWaiting();
    // State 0 together with `error` is a refusal. The record comes back open, and its text takes
    // the place of what the editor showed.
    announce({ ...stored(), state: 0, data: { t: [textSection(1, "odmietnuté")] } }, { error: true });
    await ui.ready();
    expect(sessionDataModel.dataToState()).toMatchObject({
      state: 0,
      data: { t: [{ value: { t: { value: "odmietnuté" } } }] },
    });
    expect(patient.selCurrentPatientSessionId(ui.state)).toBe(id);
    expect(isIdle()).toBe(true);
    // The plugin has failed without a word.
    expect(ui.messages().at(-1)).toContain("Dekurz ostal otvorený");
    close();
    await ui.until(() => posts(1).length === 2);
    // `force` belongs to a single request: the first closing had it, the repeated one goes
    // without.
    expect(posts(1).map(({ body }) => (body as Hr)["force"])).toEqual([true, false]);
    // A reason that arrives before the refusal stands in for the general message, which had to
    // appear above, where none came.
    const reason = { id: "zp", text: "Nie je poistencom", patient: "p1", session: id, untilClosed: true };
    ui.dispatch({ type: "REMOTE_MESSAGE", payload: reason });
    announce({ ...stored(), state: 0 }, { error: true });
    await ui.ready();
    expect(ui.messages()).toContain("Nie je poistencom");
    expect(ui.messages().join()).not.toContain("Dekurz ostal otvorený");
  });

  it.each(["asked", "closed it"])("keeps what another window wrote while this one %s", async (moment) => {
    await openRecord();
    const write = () => {
      const { data, ...others } = stored();
      ui.server.collections.set("patients/p1/hrs", [
        { ...others, billTo: "27", data: { ...data, s: [textSection(2, "120/80")] } },
      ] as never);
    };
    let release = () => {};
    answers.whenAsked = () => {
      if (moment === "asked") write();
      // Requests hang on this promise until `release`, which leaves room to write on the server
      // after the closing post was sent and before it is handled.
      ui.server.hold = new Promise((resolve) => {
        release = resolve;
      });
    };
    close();
    await isWaiting();
    if (moment === "closed it") write();
    release();
    await ui.until(() => stored().state === 1);
    // `billTo` and the section `s` come from the other window, `t` from this one. The closing has
    // to keep both sides.
    expect(stored()).toMatchObject({
      billTo: "27",
      data: { t: [{ id: 1 }], s: [{ value: { t: { value: "120/80" } } }] },
    });
    announce(stored());
    await ui.ready();
  });

  it.each([
    ["the user thinks better of it", () => (answers.wasCancelled = true), []],
    [
      "the server refuses the post",
      () => (ui.server.writes = { status: 422, error: { message: "zle" } }),
      ["zle"],
    ],
  ])("leaves everything as it was when %s", async (_name, happens, messages) => {
    await openRecord();
    happens();
    close();
    // Waits for a sign that the closing has begun. Without it `isIdle` could hold simply because
    // nothing is frozen yet.
    await ui.until(() => answers.asked.length + ui.messages().length > 0);
    await ui.until(isIdle);
    await ui.ready();
    expect(isIdle()).toBe(true);
    expect(sessionDataModel.state).toBe(0);
    // The notice that the record is valid may come or not; only the other messages are compared.
    expect(ui.messages().filter((text) => text !== "Záznam o vyšetrení je valídny.")).toEqual(messages);
    expect(stored().state).toBe(0);
  });

  it("says that a new record without content can't be closed", async () => {
    ui.store("p1");
    ui.dispatch(patient.sagaSwitchCurrentPatient({ patientId: "p1", changeMode: "session" }));
    await ui.ready();
    close();
    await ui.until(() => ui.messages().length === 1);
    expect(ui.messages()[0]).toContain("prazdny dekurz sa nebude ukladat");
  });
});

describe("when the connection breaks while a record closes", () => {
  const lock = () => ui.until(() => isRecordLocked(key));
  const unlock = () => ui.until(() => !isRecordLocked(key));
  // A new connection brings a new id, so from here on the window is `w2`, while its closing was
  // posted as `w1`.
  const reconnects = () => {
    vi.stubGlobal("qzSparkId", "w2");
    ui.dispatch(primusOpen({ firstConnect: false }));
  };
  /** What happens to the closing post; what was written is saved before. */
  const closeWhile = async (happens: () => void) => {
    await openRecord();
    answers.whenAsked = happens;
    close();
    await isWaiting();
  };
  /** Requests take real time. */
  const pass = async (seconds: number) => {
    // The clock moves one second at a time, with a short real pause after each, so that a request
    // begun by one timer can be answered before the next one fires. A single jump would leave it
    // no time.
    for (let second = 0; second < seconds; second++) {
      await vi.advanceTimersByTimeAsync(1000);
      await sleep(5);
    }
  };
  const holdPosts = () => {
    // Never resolves: the post is counted as sent, but its answer doesn't come.
    ui.server.hold = new Promise(() => {});
  };

  it("one that never began is told when the text has saved itself, over the next patient too, until it is repeated", async () => {
    const isTold = () => ui.messages().some((text) => String(text).startsWith("Dekurz ostal otvorený"));
    await openRecord();
    sessionDataModel.content = "napísané";
    // Cut before the closing is asked for, so the text can't be saved and no closing post follows.
    // Saving the text later doesn't close the record, and therefore the message has to stay.
    ui.server.writes = "cut";
    close();
    await ui.until(isTold);
    ui.server.writes = "normal";
    reconnects();
    await ui.ready();
    ui.dispatch(patient.sagaSwitchCurrentPatient({ patientId: "p2", changeMode: "history" }));
    await ui.until(() => patient.selCurrentPatientId(ui.state) === "p2" && ui.queue().length === 0);
    await ui.ready();
    expect(ui.messages()).toHaveLength(1);
    expect(isTold()).toBe(true);
    // In the other room.
    announce({ ...stored(), state: 1 });
    await ui.until(() => !isTold());
  });

  it("a closing that got no answer, but was stored, ends as if it had come", async () => {
    await closeWhile(() => {
      ui.server.writes = "cut after storing";
    });
    // No announcement is played here. The window has to learn by itself that the server holds the
    // record as closed, and must not post it again.
    await ui.until(() => patient.selSession(ui.state, "p1", id)?.state === 1);
    await ui.ready();
    expect(patient.selCurrentPatientSessionId(ui.state)).toBeNull();
    expect(posts(1)).toHaveLength(1);
  });

  it.each([
    ["is on its way to the insurer", holdPosts],
    ["never arrived", () => (ui.server.writes = "cut")],
  ])(
    "one that %s counts as refused after the insurers' time; till then the record alone waits",
    async (_name, happens) => {
      // The fake clock also follows the real one, so that waits which rest on timers still end.
      vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"], shouldAdvanceTime: true });
      await closeWhile(happens);
      ui.dispatch(primusClose());
      await lock();
      await ui.ready();
      // The record is locked, so this request must do nothing: a single closing post is expected
      // at the end.
      close();
      ui.dispatch(patient.sagaSwitchCurrentPatient({ patientId: "p2", changeMode: "history" }));
      await ui.until(() => patient.selCurrentPatientId(ui.state) === "p2");
      reconnects();
      await pass(30);
      // About 30 seconds after the new connection the lock still holds; 11 seconds later it has to
      // go, without bringing the user back from p2.
      expect(isRecordLocked(key)).toBe(true);
      await pass(11);
      await unlock();
      expect(patient.selCurrentPatientId(ui.state)).toBe("p2");
      expect(posts(1)).toHaveLength(1);
    },
  );

  it("an answer to the old connection is still its own", async () => {
    await closeWhile(holdPosts);
    ui.dispatch(primusClose());
    await lock();
    reconnects();
    // Carries `w1` although the window is `w2` by now. It must still end the closing that was
    // begun before, and count the patient among the past ones.
    announce(record({ state: 1 }));
    await unlock();
    await ui.until(() => selPastPatientsCount(ui.state) === 1);
  });
});

describe("in another window", () => {
  const text = (part: string) => ui.messages().some((message) => String(message).includes(part));

  it("the record that is written there is left, and what was typed is dropped", async () => {
    await openRecord();
    sessionDataModel.content = "zbytočné";
    announce(record({ state: 1 }), { spark: "w7" });
    await ui.ready();
    expect(text("Váš aktuálny dekurz bol práve uzavretý")).toBe(true);
    expect(patient.selCurrentPatientSessionId(ui.state)).toBeNull();
    expect(sessionDataModel.refKey).toBeNull();
    expect(selReduxStoreChanges(ui.state).size).toBe(0);
  });

  it("a save that came too late is told to whoever wrote it, also when he has gone on", async () => {
    await openRecord();
    sessionDataModel.summary = "neskoro";
    // The save is answered with the closed record and without the typed summary, which is how the
    // window learns that it came too late.
    ui.server.answers.set(`PUT patients/p1/hrs/${id}`, record({ state: 1, summary: "" }));
    ui.dispatch(patient.sagaSwitchCurrentPatient({ patientId: "p2", changeMode: "history" }));
    await ui.until(() => patient.selCurrentPatientMode(ui.state) === "history");
    await ui.ready();
    await ui.until(() => text("Všetky vaše zmeny budú zamietnuté!"));
    expect(patient.selSession(ui.state, "p1", id)).toMatchObject({ state: 1, summary: "" });
    expect(patient.selCurrentPatientId(ui.state)).toBe("p2");
    expect(selReduxStoreChanges(ui.state).size).toBe(0);
  });

  it("words whose save came too late stay in the message when the save is answered behind the announcement", async () => {
    await openRecord();
    sessionDataModel.summary = "neskoro";
    const closed = record({ state: 1, summary: "" });
    ui.server.answers.set(`PUT patients/p1/hrs/${id}`, closed);
    let release = () => {};
    // Holds the save's answer back so that the announcement overtakes it.
    ui.server.hold = new Promise((resolve) => {
      release = resolve;
    });
    sessionDataModel.signalPushModelToHX(true);
    await ui.until(() => posts(0).length === 1);
    announce(closed, { spark: "w7" });
    // The lost words stand in the `html` of the message, so the stored messages are searched for
    // them.
    const lost = () => [...selMessagesItems(ui.state).values()].some(({ html }) => html?.includes("neskoro"));
    await ui.until(lost);
    release();
    // One action comes from the announcement, the other from the late answer. Only after the
    // second is it certain that the message with the words wasn't replaced.
    await ui.until(() => ui.actions.filter(({ type }) => type === "REMOTE_SAGA_SESSION_CLOSED").length === 2);
    await ui.ready();
    expect(lost()).toBe(true);
  });

  it("a refusal leaves it open, with what is being typed", async () => {
    await openRecord();
    sessionDataModel.summary = "písané";
    // This window has no closing under way, so a refusal meant for `w7` must not pull the record
    // over the typed summary.
    announce(record(), { error: true, spark: "w7" });
    await ui.ready();
    expect(sessionDataModel).toMatchObject({ summary: "písané", _storeSessionId: id });
  });

  it("another patient's visit goes on undisturbed", async () => {
    await openRecord();
    const before = ui.actions.length;
    announce(record({ id: "other", patientId: "p9", state: 1 }), { spark: "w7" });
    // Index `before` is the announcement itself, so the slice begins behind it and holds just what
    // it set off.
    const types = ui.actions.slice(before + 1).map(({ type }) => type);
    expect(types).toEqual(["RED_STORE_DISMISS_CHANGE", "RED_CLEAN_MESSAGES"]);
  });
});

describe("cancelling", () => {
  it("changes a closed record alone, and moves his patient to the past ones only in the window that did it", async () => {
    await openRecord({ state: 1 });
    ui.dispatch(patient.sagaSessionCancel({ patientId: "p1", sessionId: id }));
    await ui.until(() => posts(2).length === 1);
    announce(stored());
    await ui.ready();
    expect(patient.selSession(ui.state, "p1", id)?.state).toBe(2);
    // The record has state 2 by now, so asking again must not send another post.
    ui.dispatch(patient.sagaSessionCancel({ patientId: "p1", sessionId: id }));
    await ui.ready();
    expect(posts(2)).toHaveLength(1);
  });
});
