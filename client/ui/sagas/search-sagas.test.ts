/*
 * Runs the search sagas against the real root reducer and a small HTTP server on this machine. A
 * test sets `found`, dispatches a line through `search`, waits until the state shows an answer,
 * and then compares the rows, the messages and the requests noted in `asked`. Each test starts
 * with a new store and emptied shared variables, while the server stays the same throughout, so
 * tests must not run side by side. The table at the end calls `searchDelay` directly, without
 * store or server.
 */
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { applyMiddleware, legacy_createStore } from "redux";
import createSagaMiddleware from "redux-saga";
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import { Store } from "../features/store-adaptor.ts";
import { environment } from "../libs/environment.ts";
import { selAppointmentPatientSearch } from "../reducers/appointments.ts";
import { cuLoaded } from "../reducers/current-user.ts";
import { rootReducer } from "../reducers/index.ts";
import { redSetPatientBilance, redSwitchCurrentPatient } from "../reducers/patient.ts";
import { type SearchEmit, type SearchItem, sagaSearchEmit, selSearchState } from "../reducers/search.ts";
import { configureEndpoint } from "./apis/endpoint.ts";
import searchSagas, { searchDelay } from "./search-sagas.ts";

environment.debug = false;

const drug = (code: string, dpl?: number | null): SearchItem => ({
  sourceId: "liek",
  classId: "liek",
  itemId: `liek/${code}`,
  displayName: code,
  displayCode1: code,
  displayProps: {},
  payloadSlim: { ids: { id: code }, props: { dpl } },
});

let server: Server;
/** What the server finds, and what each of its answers waits for. */
let found: SearchItem[];
/**
 * Maps a piece of query text to a promise; a request containing that text is answered only after
 * the promise resolves.
 */
let held: Map<string, Promise<void>>;
const asked: string[][] = [];

beforeAll(async () => {
  server = createServer(async (request, response) => {
    const queries = new URL(request.url ?? "", "http://x").searchParams.getAll("queries[]");
    asked.push(queries);
    // Taken before the wait, so a held request answers with the rows that stood when it came in,
    // even if the test has since replaced `found`.
    const items = found;
    for (const [word, wait] of held) if (queries.join().includes(word)) await wait;
    response.end(JSON.stringify({ items, sources: [{ src: "liek", all: true }], queryInfo: [] }));
  });
  // Port 0 lets the system choose a free one, which can be read only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
});
afterAll(() => {
  server.close();
});

const state = () => selSearchState(Store.instance.getState());
/**
 * `rerun` makes `searchDelay` return 0, so the tests do not sit through the typing delay.
 */
const search = (payload: SearchEmit) => Store.instance.dispatch(sagaSearchEmit({ rerun: true, ...payload }));
const names = () =>
  state()
    .get("results")
    .map(({ displayName }) => displayName);
const isAnswered = () => expect.poll(() => state().get("status")).toBe("responded");

beforeEach(() => {
  const sagaMiddleware = createSagaMiddleware();
  const store = legacy_createStore(rootReducer as never, applyMiddleware(sagaMiddleware));
  Store.configure({ store: store as never, sagaMiddleware, sagas: searchSagas }).run();
  configureEndpoint({ server: `http://127.0.0.1:${(server.address() as AddressInfo).port}` });
  const user = { id: "a", userName: "doktor", identities: {}, prefs: {}, ci: "" };
  Store.instance.dispatch(cuLoaded({ user }));
  found = [];
  held = new Map();
  // Emptied in place, since the server's handler writes to this same array.
  asked.length = 0;
});

describe("a search", () => {
  it("sorts drugs by what the patient pays, either way, and tells when he last had them", async () => {
    found = [drug("b", 3), drug("none", null), drug("a", 0.5), drug("c", 3)];
    // The patient and his data must be in the state before the answer comes, because the rows are
    // completed from it then.
    Store.instance.dispatch(redSwitchCurrentPatient({ patientId: "p" }));
    Store.instance.dispatch(redSetPatientBilance({ id: "p", data: { "liek/c": "2026-03-01" } }));
    search({ query: "@liek ibal" });
    await isAnswered();
    // "b" and "c" both cost 3 and keep the order in which they were found.
    expect(names()).toEqual(["a", "b", "c", "none"]);
    expect(state().get("results")[2]?.displayProps).toEqual({ last: "2026-03-01" });
    search({ query: "@liek ibal dole=doplatok" });
    // The names are polled, since the status was "responded" already after the first search. The
    // whole list is turned round, so "c" now stands before "b".
    await expect.poll(names).toEqual(["none", "c", "b", "a"]);
  });

  it("asks the server once for all its scopes, and for patients tells the calendar", async () => {
    search({ query: "novak @pacient @liek" });
    await isAnswered();
    // One inner array means one request, and it carries both queries.
    expect(asked).toEqual([["@pacient novak", "@liek novak"]]);
    expect(selAppointmentPatientSearch(Store.instance.getState())).toBe("novak @pacient @liek");
    // The advice on adding a new patient is missing because "liek" was searched as well.
    expect(state().get("queryInfo")).toEqual(["Pre hľadaný výraz neboli nájdené žiadne dokumenty."]);
  });

  it("puts nothing any more once a newer one has begun", async () => {
    let release = () => {};
    held.set("stary", new Promise((resolve) => (release = resolve)));
    found = [drug("starý")];
    search({ query: "@liek stary" });
    // Only when the first request has arrived, with its rows taken, may `found` be changed for the
    // second.
    await expect.poll(() => asked.length).toBe(1);
    found = [drug("nový")];
    search({ query: "@liek novy" });
    await isAnswered();
    release();
    // Gives the released answer time to arrive; without the wait the check would pass before it
    // could do harm.
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(names()).toEqual(["nový"]);
  });

  it("keeps the opener's rows while there is nothing to look for yet", async () => {
    search({ query: "@mesto", results: [drug("z minula")] });
    await isAnswered();
    expect(names()).toEqual(["z minula"]);
    expect(state().get("queryInfo")).toEqual(["Pre spustenie vyhľadavania napíšte viac znakov."]);
    expect(asked).toEqual([]);
  });

  it("says that the server can't be asked", async () => {
    // Nothing is expected to listen on this port, so the connection itself fails.
    configureEndpoint({ server: "http://127.0.0.1:9" });
    search({ query: "novak" });
    await isAnswered();
    expect(state().get("queryInfo")).toEqual(["Nastal problém so serverom, prosím kontaktujte správcu."]);
  });
});

// The no-break space ends the wait at once because it is the `endCharacter`; as an ordinary blank
// it would still cost 200 ms. An array is not being typed and does not wait either.
it.each<[SearchEmit, number]>([
  [{ isOpen: true }, 0],
  [{ query: " " }, 0],
  [{ query: "@liek\u00a0" }, 0],
  [{ query: "novak" }, 750],
  [{ query: "novak " }, 200],
  [{ query: "novak", rerun: true }, 0],
  [{ query: ["novak", "kovac"] }, 0],
])("%j waits %i ms", (payload, delay) => {
  expect(searchDelay({ payload })).toBe(delay);
});
