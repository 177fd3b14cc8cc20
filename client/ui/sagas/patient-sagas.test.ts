/*
 * Drives opening, saving, creating and deleting patients through the whole user interface against
 * a simulated server. A test puts patients on the server, dispatches an action as a user or the
 * server would, waits for a state that can be observed, and compares the store, the forms, the
 * messages and the server's collections. Failures are made by setting `server.writes` for writing,
 * or an entry of `server.answers` for a single request. What could not be written waits in the
 * queue until `sagaStoreForceProcessing` is sent. `ui` and `server` are made anew for every test,
 * while the models are shared by the module.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { addDays } from "../../../shared/calendar-helper.ts";
import type { Hr } from "../../../shared/types/record.ts";
import { textSection, Workflows } from "../../../test/workflows.ts";
import { environment } from "../libs/environment.ts";
import { destroyModel, patientDataModel, sessionDataModel, signalPushModelsToHX } from "../models/index.ts";
import { cuChangeIdentity, cuIdentityChanged, redCuSetIdentity } from "../reducers/current-user.ts";
import * as patient from "../reducers/patient.ts";
import { sagaStoreForceProcessing } from "../reducers/redux-store-changes.ts";
import { sagaSearchEmit } from "../reducers/search.ts";
import { postWhenLeaving } from "./saving/hx-post.ts";

environment.debug = false;
// Each prompt is confirmed at once, with the name "Ziak" as what was entered.
vi.mock("../libs/prompt.ts", () => ({
  prompt: async () => ({ wasCancelled: false, output: { data: { value: "Ziak" } } }),
}));

let ui: Workflows;
let server: Workflows["server"];

const today = new Date().toISOString();
const yesterday = addDays(new Date(), -1).toISOString();
/**
 * An open examination of today that belongs to the identity A@P; a test names only the fields in
 * which its record differs.
 */
const record = (id: string, patientId: string, changes: Partial<Hr> = {}): Hr => ({
  id,
  patientId,
  state: 0,
  u: "doktor",
  ownerId: "A@P",
  type: "examination",
  time: today,
  data: { t: [textSection(1, "text")] },
  ...changes,
});
/**
 * Waits until the interface is ready, so the patient is loaded, or has failed to load, when a test
 * goes on.
 */
const open = async (patientId: string | null, request: Partial<patient.SwitchPatient> = {}) => {
  ui.dispatch(patient.sagaSwitchCurrentPatient({ patientId, ...request }));
  await ui.ready();
};

beforeEach(async () => {
  ui = await new Workflows().start();
  server = ui.server;
});
afterEach(() => ui.stop());

describe("switching patients", () => {
  it("runs one after another: the last one asked for is open, with a record of his own", async () => {
    for (const id of ["p1", "p2", "p3"]) ui.store(id);
    // The three requests are sent without waiting between them, so each comes while an earlier one
    // may still be running.
    for (const patientId of ["p1", "p2", "p3"]) {
      ui.dispatch(patient.sagaSwitchCurrentPatient({ patientId, changeMode: "session" }));
    }
    await ui.until(() => patient.selCurrentPatientId(ui.state) === "p3" && ui.isReady());
    expect(patient.selCurrentPatientSession(ui.state)).toMatchObject({ patientId: "p3", code: "code-p3" });
    // The patients who were open only in passing have one record each, and it is their own: a slow
    // step for one must not write into another.
    for (const id of ["p1", "p2"]) {
      const records = Object.values(patient.selPatientSessions(ui.state, id).items);
      expect(records.map(({ patientId }) => patientId)).toEqual([id]);
    }
    expect(patientDataModel.lastName).toBe("P3");
  });

  it("saves what was typed into the card under the patient for whom it was typed, also after an outage", async () => {
    ui.store("p1");
    ui.store("p2");
    await open("p1");
    patientDataModel.comment = "písané";
    await open("p2");
    // The first patient on the server is p1: the words went to him although p2 was the open one by
    // the time they could be saved.
    expect(server.collections.get("patients")?.[0]).toMatchObject({ comment: "písané" });

    server.writes = "cut";
    patientDataModel.comment = "počas výpadku";
    await open("p1");
    // The change waits under p2, for whom it was typed, while the form already shows p1 with his
    // own saved comment. Once writing works, each comment is found with its own patient.
    expect(ui.queue()).toEqual(["patient_p2"]);
    expect(patientDataModel.comment).toBe("písané");
    server.writes = "normal";
    ui.dispatch(sagaStoreForceProcessing());
    await ui.until(() => ui.queue().length === 0);
    const comments = server.collections.get("patients")?.map(({ comment }) => comment);
    expect(comments).toEqual(["písané", "počas výpadku"]);
  });

  // The last value lists the messages expected after two more patients were opened. Only the 422
  // has to be corrected by the user, so it is told; an outage and a 503 can pass without him, so
  // they stay silent.
  it.each([
    [
      "a code that somebody else has",
      { status: 422, error: { message: "Duplicitný kód" } },
      ["Duplicitný kód"],
    ],
    ["an outage, which ends by itself", "cut" as const, []],
    ["a server that is overloaded", { status: 503, error: { message: "Zaneprázdnený" } }, []],
  ])("tells over the next patients only of what waits to be corrected: %s", async (_name, writes, told) => {
    for (const id of ["p1", "p2", "p3"]) ui.store(id);
    await open("p1");
    server.writes = writes;
    patientDataModel.telephone = "0905 123 456";
    await open("p2");
    await open("p3");
    expect(ui.messages()).toEqual(told);
    server.writes = "normal";
    ui.dispatch(sagaStoreForceProcessing());
    // The message goes away along with the queue, once the telephone was accepted.
    await ui.until(() => ui.queue().length === 0 && ui.messages().length === 0);
  });

  it("keeps what was typed a moment before the same patient is loaded anew", async () => {
    ui.store("p1");
    await open("p1");
    patientDataModel.comment = "písané";
    // With writing cut, the server can only answer with the patient without his comment, so the
    // reload would lose the words if it simply replaced the form's content.
    server.writes = "cut";
    await open("p1", { reload: true });
    expect(patientDataModel.comment).toBe("písané");
    server.writes = "normal";
    ui.dispatch(sagaStoreForceProcessing());
    await ui.until(() => server.collections.get("patients")?.[0]?.["comment"] === "písané");
  });

  it("loads a visit of which something still waits here: what another window wrote meanwhile stays", async () => {
    ui.store("p1", [record("h1", "p1")]);
    ui.store("p2");
    await open("p1", { changeMode: "session" });
    ui.bindSession("p1", "h1");
    server.writes = "cut";
    sessionDataModel.summary = "Kontrola";
    await open("p2");
    // Looked up on each call instead of being kept, so a comparison sees what the server holds at
    // that moment.
    const stored = () => server.collections.get("patients/p1/hrs")?.[0] as Hr;
    const data = { t: [textSection(1, "text"), textSection(2, "tlak 120/80")] };
    // Puts a second section into the server's record without telling the interface, as another
    // window would. Only the summary was typed here, so in the end both have to be there.
    stored().data = data;
    await open("p1", { changeMode: "session" });
    server.writes = "normal";
    // The page may be left before the words are saved: then nothing is written over the others.
    const posts = server.writesTo("patients/p1/hrs/h1").length;
    postWhenLeaving(ui.state);
    await ui.until(() => server.writesTo("patients/p1/hrs/h1").length > posts);
    expect(stored().data).toEqual(data);
    ui.dispatch(sagaStoreForceProcessing());
    await ui.until(() => ui.queue().length === 0);
    expect(stored()).toMatchObject({ summary: "Kontrola", data });
  });

  it("writes nothing over what another window has written, when the page is left with unsaved words", async () => {
    ui.store("p1", [record("h1", "p1")]);
    await open("p1", { changeMode: "session" });
    ui.bindSession("p1", "h1");
    sessionDataModel.summary = "Kontrola";
    const stored = () => server.collections.get("patients/p1/hrs")?.[0] as Hr;
    const data = { t: [textSection(1, "text"), textSection(2, "tlak 120/80")] };
    stored().data = data;
    // Here the patient stays open and learns of the other window's change by a message from the
    // server, unlike above, where he is opened again.
    ui.dispatch({
      type: "REMOTE_PATIENT_INFO_CHANGED",
      payload: { identity: "A@P", patientCode: "code-p1", data: {} },
    } as never);
    // The first of the two came with the opening, so the second shows that the patient was loaded
    // anew. Only then are the typed words pushed.
    await ui.until(() => ui.sent(patient.redUpsertPatient.type).length === 2);
    signalPushModelsToHX();
    postWhenLeaving(ui.state);
    await ui.until(() => server.writesTo("patients/p1/hrs/h1").length > 0);
    expect(stored()).toMatchObject({ data });
  });

  it("leaves nothing of the old patient when the new one can't be loaded, and opens him when he can", async () => {
    ui.store("p1");
    ui.store("p2");
    await open("p1");
    const done = vi.fn();
    // A text where a list of records is expected makes the load fail after it has begun.
    server.answers.set("GET patients/p2/hrs", "no list");
    await open("p2", { cbDone: done });
    expect(ui.messages()).toEqual(["Nepodarilo sa načítať pacienta."]);
    // The form must be neither bound to a patient nor frozen: p1's data under p2's name, or a form
    // that takes no input, would be left otherwise.
    expect(patientDataModel).toMatchObject({ lastName: "", _storePatientId: null });
    expect(patientDataModel.isFrozen()).toBe(false);

    server.answers.delete("GET patients/p2/hrs");
    await open("p2", { cbDone: done });
    expect(patientDataModel.lastName).toBe("P2");
    // The count covers both attempts, as the same callback was given to each.
    await ui.until(() => done.mock.calls.length === 1);
  });

  it("goes to no patient with empty forms", async () => {
    ui.store("p1");
    await open("p1");
    await open(null);
    expect(patient.selCurrentPatientId(ui.state)).toBeNull();
    expect(patientDataModel).toMatchObject({ lastName: "", _storePatientId: null });
  });
});

describe("the record that is opened", () => {
  const old = record("h1", "p1", { time: yesterday });
  const closed = record("h2", "p1", { state: 1 });
  const current = () => patient.selCurrentPatientSessionId(ui.state);
  // Counts the warnings that were sent and not the ones on display, so one that replaces another
  // under the same id is counted too.
  const warnings = () =>
    ui.sent("RED_ADD_UI_MESSAGE").filter(({ payload }) => (payload as { id: string }).id === "hr-age");

  it("warns of one from yesterday once for each opened patient", async () => {
    ui.store("p1", [old]);
    ui.store("p2");
    const request = { sessionId: "h1", changeMode: "session" };
    await open("p1", request);
    await open("p1", request);
    // Asking for the same open patient twice gives one warning. After p2 was open in between, the
    // count goes up to 2.
    expect([current(), warnings().length]).toEqual(["h1", 1]);
    await open("p2");
    await open("p1", request);
    expect(warnings()).toHaveLength(2);
  });

  // The closed record h2 is asked for in each case; the last value says if it becomes the current
  // one or a new one takes its place. The first row is the rule, the others are its exceptions.
  it.each<[string, Partial<patient.SwitchPatient>, "new" | "closed"]>([
    ["a closed one gives way to a new one", { changeMode: "session" }, "new"],
    ["unless it may be edited", { changeMode: "session", allowEditClosed: true }, "closed"],
    ["or is reported", { changeMode: "rProper" }, "closed"],
    ["or a new one is forbidden", { changeMode: "session", forcePrepareNewSession: false }, "closed"],
    ["and in the history it is only shown", { changeMode: "history" }, "closed"],
  ])("%s", async (_name, request, expected) => {
    ui.store("p1", [closed]);
    await open("p1", { sessionId: "h2", ...request });
    // The id of a new record is "hr-" with digits after it, which are removed to make it
    // comparable: "hr-17" becomes "hr-". Any other id stays as it is and fails the test.
    expect(current() === "h2" ? "closed" : current()?.replace(/\d+/, "")).toBe(
      expected === "new" ? "hr-" : "closed",
    );
    // Whichever record is current, the one that was asked for is unfolded in the list.
    expect(patient.selPatientSessions(ui.state, "p1").expandedItems.includes("h2")).toBe(true);
  });
});

describe("a new patient", () => {
  const create = async (query: string) => {
    // Counted beforehand, because a test may create several patients, and the event of an earlier
    // one must not end the wait.
    const before = ui.sent("SAGA_CREATE_PATIENT_DONE").length;
    ui.dispatch(patient.sagaCreatePatient({ query }));
    await ui.until(() => ui.sent("SAGA_CREATE_PATIENT_DONE").length > before);
    await ui.ready();
    return patient.selCurrentPatientId(ui.state) as string;
  };

  // The birth number is recognised at the end of the query. It becomes the code without its slash,
  // 760216/1237 giving 7602161237, while the form shows it with the slash, and the name gets its
  // capital letter.
  it("is saved at once when the query holds a birth number", async () => {
    const id = await create("žiak ján 760216/1237");
    expect(server.collections.get("patients")).toMatchObject([{ id, code: "7602161237", lastName: "Žiak" }]);
    expect(patientDataModel).toMatchObject({ id, rc: "760216/1237" });
  });

  it("never takes the place of one into whom something was written", async () => {
    const first = await create("Žiak");
    expect(ui.messages()).toHaveLength(1);
    patientDataModel.telephone = "0905";
    const second = await create("");
    expect(second).not.toBe(first);
    expect(patient.selPatient(ui.state, first)).toMatchObject({ lastName: "Žiak", telephone: "0905" });
    // Nothing was written into the second patient, so the third request gets him again. The first
    // one, who has a telephone, was left alone and a new patient was made instead.
    expect(await create("Nová")).toBe(second);
  });

  it("lets the window save again when something failed on the way", async () => {
    ui.store("p1");
    await open("p1");
    // Fails just once, in the middle of creating a patient. `create` still has to see its final
    // event, and the saving below shows that nothing stayed blocked by the failure.
    const broken = vi.spyOn(patientDataModel, "pullFromStore").mockImplementationOnce(() => {
      throw new Error("broken");
    });
    await create("Žiak");
    broken.mockRestore();
    await open("p1");
    patientDataModel.comment = "x";
    patientDataModel.signalPushModelToHX(true);
    await ui.until(() => server.collections.get("patients")?.[0]?.["comment"] === "x");
  });
});

describe("capitation", () => {
  it("brings the identity when a patient is opened, and leaves the doctor's own choice alone later", async () => {
    ui.store("p1");
    // The answer differs from the identity in use, so opening the patient has to change it.
    server.answers.set("GET patients/checkKapitovany", { identity: "B@P" });
    await open("p1");
    await ui.until(() => ui.sent(cuChangeIdentity.type).length === 1);
    ui.dispatch(patient.sagaPatientCheckKapitovany());
    ui.dispatch({
      type: "REMOTE_PATIENT_INFO_CHANGED",
      payload: { identity: "A@P", patientCode: "code-p1", data: {} },
    } as never);
    const asked = () => server.requests.filter(({ path }) => path.includes("checkKapitovany")).length;
    // Three questions in all: on opening, by the action, and after the message from the server.
    // The one change of identity belongs to the first, and the later answers, though the same,
    // cause no other.
    await ui.until(() => asked() === 3);
    await ui.until(() => patient.selCurrentPatientSummary(ui.state)?._kapitovanyFor === "B@P");
    expect(ui.sent(cuChangeIdentity.type)).toHaveLength(1);
  });

  it("leaves the identity that the doctor has chosen while it was asked for", async () => {
    ui.store("p1");
    server.answers.set("GET patients/checkKapitovany", { identity: "A@P" });
    const { answers } = server;
    // Bound to its object because the method on that object is replaced next, and the original
    // still needs its own `this`.
    const answer = answers.get.bind(answers);
    answers.get = (path) => {
      // Changes the identity while the question is being answered, so the answer A@P arrives after
      // the doctor's choice of B@P and must not undo it. The answer itself is still noted in the
      // patient's summary.
      if (path.endsWith("checkKapitovany")) ui.dispatch(redCuSetIdentity("B@P"));
      return answer(path);
    };
    await open("p1");
    await ui.until(() => patient.selCurrentPatientSummary(ui.state)?._kapitovanyFor === "A@P");
    expect(ui.sent(cuChangeIdentity.type)).toEqual([]);
  });

  it("gives an untouched new record to the new identity, and no other", async () => {
    ui.store("p1");
    await open("p1", { changeMode: "session" });
    const owner = () => patient.selCurrentPatientSession(ui.state)?.ownerId;
    ui.dispatch(redCuSetIdentity("B@P"));
    ui.dispatch(cuIdentityChanged("B@P"));
    // The new record is untouched, so it follows the identity. Once the summary is written, the
    // same steps in the other direction leave it with B@P.
    await ui.until(() => owner() === "B@P");
    ui.bindSession("p1", patient.selCurrentPatientSessionId(ui.state) as string);
    sessionDataModel.summary = "písané";
    ui.dispatch(redCuSetIdentity("A@P"));
    ui.dispatch(cuIdentityChanged("A@P"));
    expect(owner()).toBe("B@P");
  });

  it("gives no visit away whose prescription only its own doctor can take back", async () => {
    // Both visits belong to B@P and have a prescription; they differ only in the barcode. An empty
    // one lets the visit go over to A@P, while a filled one keeps it with its doctor and gives a
    // message.
    const prescribed = (id: string, barcode: string) => {
      const recipe = { id: 2, order: 2, props: { type: "r" }, value: { barcode: { value: barcode } } };
      return record(id, "p1", { ownerId: "B@P", data: { r: [recipe] } });
    };
    ui.store("p1", [prescribed("h1", ""), prescribed("h2", "1234567890123")]);
    for (const sessionId of ["h1", "h2"]) {
      await open("p1", { changeMode: "session", sessionId });
      ui.dispatch(patient.sagaTakeOverVisit());
      await ui.ready();
    }
    await ui.until(() => ui.messages().some((text) => String(text).includes("recept")));
    const owners = ["h1", "h2"].map((id) => patient.selSession(ui.state, "p1", id)?.ownerId);
    expect(owners).toEqual(["A@P", "B@P"]);
  });
});

// The patient exists here but was refused for a code that is already taken. Deleting him must
// therefore stay local: no DELETE is sent, and neither his waiting change nor its message remains.
it("drops a new patient whom the server refused, and leaves alone whoever has his code", async () => {
  server.writes = { status: 422, error: { message: "Duplicitný kód" } };
  ui.dispatch(patient.sagaCreatePatient({ query: "ŽIAK Ján 760216/1237" }));
  await ui.until(() => ui.messages().includes("Duplicitný kód") && ui.isReady());
  const patientId = patient.selCurrentPatientId(ui.state) as string;
  ui.dispatch(patient.sagaDevDeletePatient({ patientId }));
  await ui.until(() => patient.selPatient(ui.state, patientId) === undefined);
  expect(server.requests.filter(({ method }) => method === "DELETE")).toEqual([]);
  expect([ui.queue(), ui.messages()]).toEqual([[], []]);
});

describe("what the server sends", () => {
  const alter = (data: Hr["data"]) =>
    ui.dispatch({
      type: "REMOTE_PATIENT_HR_ALTERED",
      payload: { patientId: "p1", hr: record("h1", "p1", { data }) },
    } as never);
  // Gives each text section as its id and text, such as "1 text", so that order, source and
  // content are compared in one go.
  const content = () => {
    const sections = patient.selSession(ui.state, "p1", "h1")?.data?.["t"] ?? [];
    return sections.map(({ id, value }) => `${id} ${value["t"]?.value}`);
  };

  it("replaces a record, but only its altered sections where something typed is not saved yet", async () => {
    ui.store("p1", [record("h1", "p1")]);
    await open("p1");
    ui.bindSession("p1", "h1");
    sessionDataModel.content = "písané";
    alter({ t: [textSection(1, "text"), textSection(2, "zo servera")] });
    // Section 1 came from the server as it was, so the typed text stays; section 2 is new and is
    // taken over.
    expect(content()).toEqual(["1 písané", "2 zo servera"]);
    destroyModel(sessionDataModel);
    ui.dispatch(sagaStoreForceProcessing());
    await ui.until(() => ui.queue().length === 0);
    alter({ t: [textSection(2, "zo servera")] });
    // With nothing waiting any more, the record is replaced as a whole, and section 1, which the
    // server didn't send, is gone.
    expect(content()).toEqual(["2 zo servera"]);
  });

  // The request is for code 76 and the name Žiak. Each row has the codes found, the last name they
  // all carry, and the patient to be opened, if any. An exact code wins whatever the name, also
  // with a country after it; a longer code such as 760 needs the same name, compared without case
  // and accents, and has to be the only one.
  it.each([
    ["he alone", ["76"], "Iný", "p76"],
    ["a foreigner", ["76-CZ"], "Iný", "p76-CZ"],
    ["several, one of them exactly he", ["760", "76"], "Iný", "p76"],
    ["one with the same beginning and name", ["760"], "ZIAK", "p760"],
    ["one with the same beginning", ["760"], "Iný", undefined],
    ["several with the same beginning", ["760", "761"], "Žiak", undefined],
    ["nobody", [], "", undefined],
  ])("opens a patient from outside: %s", async (_name, codes, lastName, expected) => {
    const items = codes.map((code) => ({
      itemId: `p${code}`,
      payloadSlim: { ids: { code }, props: { lastName } },
    }));
    server.answers.set("GET search/multi", { items, sources: [] });
    ui.dispatch({ type: "REMOTE_OPEN_NEW_PATIENT", payload: { code: "76", lastName: "Žiak" } } as never);
    const switches = () => ui.sent(patient.sagaSwitchCurrentPatient.type);
    // Either outcome ends the wait, so a wrong one fails in the comparison below and not by
    // running out of time.
    await ui.until(() => switches().length + ui.sent(sagaSearchEmit.type).length > 0);
    // Where no patient is expected, both sides are undefined, which also shows that no switch was
    // sent. The search then gets the code and the name, closed by a no-break space.
    expect(switches()[0]?.payload).toEqual(expected && expect.objectContaining({ patientId: expected }));
    if (!expected) expect(ui.sent(sagaSearchEmit.type)[0]?.payload).toMatchObject({ query: "76 Žiak\u00a0" });
  });

  // Without a code or a name the number is searched for under the prefix `tel=`, and it is kept
  // whole, with its plus sign.
  it("looks for a patient of whom only the telephone is known", async () => {
    ui.dispatch({ type: "REMOTE_OPEN_NEW_PATIENT", payload: { phone: "+421900002001" } } as never);
    await ui.until(() => ui.sent(sagaSearchEmit.type).length > 0);
    expect(ui.sent(sagaSearchEmit.type)[0]?.payload).toMatchObject({ query: "tel=+421900002001\u00a0" });
  });
});
