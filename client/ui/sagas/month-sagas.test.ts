/** What becomes of a month whose closing was asked for, however the connection fares. */
import { runSaga } from "redux-saga";
import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { Workflows } from "../../../test/workflows.ts";
import { Store } from "../features/store-adaptor.ts";
import { sagaHandleError } from "../reducers/app.ts";
import { selIsMonthClosed, selLastMonths } from "../reducers/month.ts";
import { endpointUrl } from "./apis/endpoint.ts";
import { workFinalize } from "./month-sagas.ts";

const ui = new Workflows();
const toHost = vi.fn();
beforeAll(async () => {
  await ui.start();
  vi.stubGlobal("olvaDesktop", { send: toHost });
});
afterAll(() => ui.stop());
beforeEach(() => {
  toHost.mockClear();
  ui.server.writes = "normal";
});

const payload = { contextId: "auto", obdobie: "2026/03", closeReporting: true, serveBundle: true };
const finalize = () => {
  const { instance } = Store;
  const io = { dispatch: ui.dispatch as never, getState: () => instance.getState() };
  return runSaga(io, workFinalize as never, ...([{ payload }] as never)).toPromise();
};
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
  processBundle("http://data/1.zip");
  // From where this window found the server, whatever name that gives itself.
  const url = `${endpointUrl()}1.zip`;
  expect(toHost.mock.calls).toEqual([["ui-process-bundle", { url, defaultPath: null }]]);
  expect(selIsMonthClosed(ui.state, "2026-03-31T10:00")).toBe(true);
  expect(selIsMonthClosed(ui.state, "2026-04-01T10:00")).toBe(false);
  expect(selLastMonths(ui.state, 2)).toEqual(["2026/04", "2026/03"]);
});

it("after a broken connection the list of months tells what became of it", async () => {
  ui.server.writes = "cut after storing";
  ui.server.answers.set("GET months/list", { "2026/03": { isFinalized: false, seqIdx: { list: [{}] } } });
  const end = finalize();
  await ui.until(() => ui.messages().some((text) => String(text).includes("Overuje sa")));
  ui.server.answers.set("GET months/list", { "2026/03": closed });
  await end;
  expect(ui.messages()).toEqual([expect.stringContaining("Mesiac 2026/03 je uzavretý.")]);
  expect(toHost).not.toHaveBeenCalled();
});

it("a refusal is told as the server says it", async () => {
  ui.server.writes = { status: 422, error: { message: "Uzatvorenie mesiaca už prebieha" } };
  await finalize();
  const told = ui.actions.filter(({ type }) => type === sagaHandleError.type).at(-1);
  expect(told?.payload).toMatchObject({ error: { message: "Uzatvorenie mesiaca už prebieha" } });
});
