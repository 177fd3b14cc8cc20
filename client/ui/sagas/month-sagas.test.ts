/** What becomes of a month whose closing was asked for, however the connection fares. */
import { runSaga } from "redux-saga";
import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { textSection, Workflows } from "../../../test/workflows.ts";
import { Store } from "../features/store-adaptor.ts";
import { sessionDataModel } from "../models/index.ts";
import { sagaHandleError } from "../reducers/app.ts";
import { lastMonths, selIsMonthClosed } from "../reducers/month.ts";
import { sagaSwitchCurrentPatient } from "../reducers/patient.ts";
import { endpointUrl } from "./apis/endpoint.ts";
import { workFinalize } from "./month-sagas.ts";

const ui = new Workflows();
/**
 * Stands in for the channel to the desktop host, so the tests can count the files handed over.
 */
const toHost = vi.fn();
beforeAll(async () => {
  await ui.start();
  vi.stubGlobal("olvaDesktop", { send: toHost });
});
afterAll(() => ui.stop());
// Calls are forgotten between tests, or the one from the first test would spoil the check that
// nothing was sent in the second.
beforeEach(() => {
  toHost.mockClear();
  ui.server.writes = "normal";
});

const payload = { contextId: "auto", obdobie: "2026/03", closeReporting: true, serveBundle: true };
/**
 * A@P is the practice of this window; a test passes another one to close a month for somebody
 * else.
 */
const finalize = (identity = "A@P") => {
  const { instance } = Store;
  const io = { dispatch: ui.dispatch as never, getState: () => instance.getState() };
  return runSaga(
    io,
    workFinalize as never,
    ...([{ payload: { ...payload, identity } }] as never),
  ).toPromise();
};
/**
 * Both parts count: the flag and at least one entry in the list.
 */
const closed = { isFinalized: true, seqIdx: { list: [{}] } };

it("its files come once, and only a month with invoices counts as closed", async () => {
  const { processBundle } = await import("../commands/closing-bundle.ts");
  ui.server.answers.set("POST months/finishContext", { zipUrl: "http://data/1.zip" });
  ui.server.answers.set("GET months/list", {
    "2026/04": { isFinalized: true, seqIdx: { list: [] } },
    "2026/03": closed,
    "2026/02": closed,
  });
  await finalize();
  // The same address that the closing has just delivered, handed over once more; the single call
  // expected below shows that the repetition is ignored.
  processBundle("http://data/1.zip");
  // From where this window found the server, whatever name that gives itself.
  const url = `${endpointUrl()}1.zip`;
  expect(toHost.mock.calls).toEqual([["ui-process-bundle", { url, defaultPath: null }]]);
  // The date picks the month: 31 March falls into 2026/03, which is closed. 1 April falls into
  // 2026/04, which has the flag but an empty list and so counts as open.
  expect(selIsMonthClosed(ui.state, "2026-03-31T10:00")).toBe(true);
  expect(selIsMonthClosed(ui.state, "2026-04-01T10:00")).toBe(false);
  // The newest months come first, open ones included.
  expect(lastMonths(ui.state.get("month"), 2)).toEqual(["2026/04", "2026/03"]);
});

it("after a broken connection the list of the practice's months tells what became of it", async () => {
  const { requests } = ui.server;
  requests.length = 0;
  // The server carries out the write but its answer is lost, which is the case where only the list
  // of months can tell the result.
  ui.server.writes = "cut after storing";
  ui.server.answers.set("GET months/list", { "2026/03": { isFinalized: false, seqIdx: { list: [{}] } } });
  // The window has worked for another practice since the month was calculated.
  const end = finalize("B@P");
  // The list changes to closed only after the worker has announced that it is checking, so the
  // result can't come from anything known before the break.
  await ui.until(() => ui.messages().some((text) => String(text).includes("Overuje sa")));
  ui.server.answers.set("GET months/list", { "2026/03": closed });
  await end;
  // A single message is left, since the outcome has the same id as the announcement and takes its
  // place.
  expect(ui.messages()).toEqual([expect.stringContaining("Mesiac 2026/03 je uzavretý.")]);
  // The address of the files was in the lost answer, so nothing could be handed over.
  expect(toHost).not.toHaveBeenCalled();
  // The closing and the repeated questions about it carry B@P. The last request is the refresh at
  // the end of workFinalize, which names no practice and so goes out as A@P.
  const asked = requests
    .filter(({ path }) => path.startsWith("months"))
    .map(({ headers }) => headers["identity"]);
  // What this window knows of closed months is that of its own practice.
  expect([new Set(asked.slice(0, -1)), asked.at(-1)]).toEqual([new Set(["B@P"]), "A@P"]);
});

// Status 422 is an answer of the server itself, unlike 408, 502, 503 or 504, so the worker reports
// it at once and does not start asking for the list.
it("a refusal is told as the server says it", async () => {
  ui.server.writes = { status: 422, error: { message: "Uzatvorenie mesiaca už prebieha" } };
  await finalize();
  const told = ui.actions.filter(({ type }) => type === sagaHandleError.type).at(-1);
  expect(told?.payload).toMatchObject({ error: { message: "Uzatvorenie mesiaca už prebieha" } });
});

it("it stays open while a visit can't be saved", async () => {
  // The visit is stored with the text "a"; changing the bound model to "b" makes an unsaved change
  // that the closing has to save first.
  ui.store("p1", [{ id: "h1", patientId: "p1", state: 0, data: { t: [textSection(1, "a")] } }]);
  ui.dispatch(sagaSwitchCurrentPatient({ patientId: "p1", sessionId: "h1" }));
  await ui.ready();
  ui.bindSession("p1", "h1");
  sessionDataModel.content = "b";
  ui.server.writes = { status: 422, error: { message: "nie" } };
  // Emptied after the visit has been opened, so that only the requests of the closing are looked
  // at.
  ui.server.requests.length = 0;
  await finalize();
  // The failed save stops the worker before it asks for the closing, so no write for months goes
  // out at all.
  expect(ui.server.writesTo("months")).toEqual([]);
  // The closing's own error is the last one reported, after that of the refused visit.
  const told = ui.actions.filter(({ type }) => type === sagaHandleError.type).at(-1);
  expect(told?.payload).toMatchObject({ error: { message: expect.stringContaining("sa neuzavrel") } });
});
