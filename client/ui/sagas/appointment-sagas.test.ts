/** What becomes of an appointment that is changed again before its last change is saved. */
import { runSaga } from "redux-saga";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { Workflows } from "../../../test/workflows.ts";
import { Store } from "../features/store-adaptor.ts";
import { environment } from "../libs/environment.ts";
import { type Appointment, selUnsavedAppointments } from "../reducers/appointments.ts";
import { redAddUiMessage } from "../reducers/messages.ts";
import { workSagaDeleteAppointment, workSagaSaveAppointment } from "./appointment-sagas.ts";

environment.debug = false;
/**
 * One instance serves all the tests in turn and its recorded writes pile up, so they are counted
 * from `earlier` or only the last one is looked at.
 */
const ui = new Workflows();
beforeAll(() => ui.start());
afterAll(() => ui.stop());

/**
 * Runs the saga directly, without its watcher; the promise resolves when the saga has ended. An
 * appointment without an id is sent without `before`, as a new one.
 */
const save = (before: Appointment, change: Partial<Appointment>, isTyped = false) => {
  const payload = { data: { ...before, ...change }, ...(before.id && { before }), isTyped };
  const io = { dispatch: ui.dispatch as never, getState: () => Store.instance.getState() };
  return runSaga(io, workSagaSaveAppointment as never, ...([{ payload }] as never)).toPromise();
};

it("both changes are kept", async () => {
  const stored = { id: "1", start: "2026-03-02T08:00", end: "2026-03-02T08:10", description: "" };
  ui.server.answers.set("GET appointments/1", { ...stored });
  let answer = () => {};
  ui.server.hold = new Promise((resolve) => {
    answer = resolve;
  });
  const described = save(stored, { description: "kontrola" });
  // Here `before` already has the description, so only start and end count as changed. The
  // description can reach this write only through the stored appointment.
  const moved = save(
    { ...stored, description: "kontrola" },
    { start: "2026-03-02T09:00", end: "2026-03-02T09:10" },
  );
  const writes = () => ui.server.writesTo("appointments/calendar/1");
  await ui.until(() => writes().length > 0);
  // Time for the second save to go wrong: if it didn't wait for its turn, it would fetch the
  // appointment now, still without the description, and write it back so.
  await new Promise((resolve) => setTimeout(resolve, 50));
  // Set before the answer is let go, because the second save fetches the appointment as soon as
  // the first has finished.
  ui.server.answers.set("GET appointments/1", writes()[0]?.body);
  answer();
  await Promise.all([described, moved]);
  expect(writes().at(-1)?.body).toMatchObject({ description: "kontrola", start: "2026-03-02T09:00" });
});

it("one that gets no answer is told, and holds back no other", async () => {
  const stored = { id: "1", start: "2026-03-02T08:00", end: "2026-03-02T08:10" };
  ui.server.answers.set("GET appointments/1", stored);
  const writes = () => ui.server.writesTo("appointments/calendar/1");
  const earlier = writes().length;
  // This promise never settles, so only the time limit can end the save.
  ui.server.hold = new Promise(() => {});
  // Faked before the save starts, so that its limit of 60 000 ms runs on the fake clock and can be
  // skipped below.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const unanswered = save(stored, { title: "A" });
  await ui.until(() => writes().length > earlier);
  await vi.advanceTimersByTimeAsync(60_000);
  vi.useRealTimers();
  await unanswered;
  expect(ui.messages()).toEqual([expect.stringContaining("Server neodpovedá")]);
  ui.server.hold = undefined;
  // It gets its turn although the first was never answered, and brings no further message.
  await save(stored, { title: "B" });
  expect([writes().at(-1)?.body, ui.messages()]).toMatchObject([{ title: "B" }, []]);
});

it("a new one that is booked again after its answer got lost stays one, and another person's is another", async () => {
  // With neither an id nor `before`, the booking is looked up under two keys: its start with the
  // patient's id, and its `objId`.
  const book = (objId: string, patientId = "p1") => {
    const ref = { source: "calendar", objId, patientId };
    return save({}, { title: "A", start: "2026-03-02T10:00", end: "2026-03-02T10:10", ref });
  };
  const writes = () =>
    ui.server.writesTo("appointments/calendar").map(({ method, path }) => `${method} ${path}`);
  const earlier = writes().length;
  ui.server.writes = "cut after storing";
  // The write is recorded but its answer is lost, so the creation stays noted under
  // `2026-03-02T10:00_p1` and under `o1`.
  await book("o1");
  const stored = { ...(ui.server.writesTo("appointments/calendar").at(-1)?.body as object), id: "7" };
  ui.server.writes = "normal";
  ui.server.answers.set("GET appointments", [stored]);
  await book("o2", "p2");
  // Its `objId` is new, but the start and person are those of `o1`. The stored appointment is
  // found, and its id 7 turns the creation into a PUT.
  await book("o3");
  // The answer to `o3` has settled the key of this time and person, so the same booking is now a
  // new appointment.
  await book("o4");
  const create = "POST appointments/calendar";
  expect(writes().slice(earlier)).toEqual([create, create, "PUT appointments/calendar/7", create]);
});

it("what was typed comes back to its form, and stands once when it is saved at another time", async () => {
  const unsaved = () => selUnsavedAppointments(Store.instance.getState());
  const ref = { source: "calendar", objId: "o5", patientId: "p1" };
  const typed = {
    title: "A",
    start: "2026-03-02T11:00",
    end: "2026-03-02T11:10",
    ref,
    description: "nalačno",
  };
  ui.server.writes = "cut after storing";
  await save({}, typed, true);
  expect(unsaved()).toEqual([{ data: typed, before: undefined, isUnanswered: true }]);
  ui.server.writes = "cut";
  // With reads cut too, nobody can tell whether the first booking was stored. The save ends before
  // it sends anything, and what was typed is kept as a second unsaved entry.
  ui.server.areReadsCut = true;
  // Another start gives another first key; only the shared `objId` `o5` still leads to the
  // appointment stored as 8.
  const later = { ...typed, start: "2026-03-02T12:00", end: "2026-03-02T12:10" };
  await save({}, later, true);
  ui.server.writes = "normal";
  ui.server.areReadsCut = false;
  ui.server.answers.set("GET appointments", [{ ...typed, id: "8" }]);
  await save({}, later, true);
  expect(ui.server.writesTo("appointments/calendar").at(-1)).toMatchObject({
    path: "appointments/calendar/8",
    body: later,
  });

  const stored = { ...typed, id: "9" };
  ui.server.answers.set("GET appointments/9", stored);
  ui.server.writes = "cut";
  await save(stored, { description: "s mamou" }, true);
  // It fails like the one before, but it wasn't typed into a form, so nothing of it is kept.
  await save(stored, { start: "2026-03-02T13:00" });
  ui.server.writes = "normal";
  // The first two entries come from the two failed bookings above, so exactly one may follow.
  expect(unsaved().slice(2)).toMatchObject([{ data: { ...stored, description: "s mamou" }, before: stored }]);
});

it("the calendar gets what a record's section says last, also when the server was away, and nothing that was deleted", async () => {
  const payloadOf = (objId: string, text: string) => {
    const section = { obj: [{ props: { objId }, value: { text } }] };
    return { data: { patientId: "p1", hrId: "r1", objId, section }, source: "session" };
  };
  const io = { dispatch: ui.dispatch as never, getState: () => Store.instance.getState() };
  const run = (saga: unknown, payload: object) =>
    runSaga(io, saga as never, ...([{ payload }] as never)).toPromise();
  const writes = () => ui.server.writesTo("appointments/session");
  const toldBefore = ui.sent(redAddUiMessage.type).length;
  const told = () => ui.sent(redAddUiMessage.type).length - toldBefore;
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  try {
    ui.server.writes = "cut";
    // Both have the `objId` `s1`: "b" takes the place of "a", whose loop ends once it sees that
    // the entry is no longer its own.
    const saves = ["a", "b"].map((text) => run(workSagaSaveAppointment, payloadOf("s1", text)));
    saves.push(run(workSagaSaveAppointment, payloadOf("s2", "c")));
    // Each of the three has failed once by now and waits for its next try.
    await ui.until(() => told() >= 3);
    // The entry of `s2` is removed before the server is asked, so its retries end even though the
    // server is still away.
    await run(workSagaDeleteAppointment, payloadOf("s2", "c"));
    ui.server.writes = "normal";
    const earlier = writes().length;
    // As long as the pause between two tries: the loops wake, and only "b" still finds its own
    // entry and is sent.
    await vi.advanceTimersByTimeAsync(10_000);
    await Promise.all(saves);
    expect(
      writes()
        .slice(earlier)
        .map(({ body }) => body),
    ).toEqual([payloadOf("s1", "b").data]);
  } finally {
    vi.useRealTimers();
  }
});
