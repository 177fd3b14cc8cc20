/*
 * Exercises the record search through its index, updateIndex and search calls, against a redux
 * store driven by the application's own reducers. Each test gets a new store with one user and the
 * patient "jan", whose three records differ in author, age and sections. The searched object is
 * one shared instance, so its index outlives a test; a test that depends on a freshly built index
 * calls index() first.
 */
import { legacy_createStore } from "redux";
import { beforeEach, describe, expect, it } from "vitest";
import { parseSearchQuery } from "../../../../shared/clever-data.ts";
import type { DekurzJSON, Hr } from "../../../../shared/types/record.ts";
import { Store } from "../../features/store-adaptor.ts";
import { cuLoaded } from "../../reducers/current-user.ts";
import { rootReducer } from "../../reducers/index.ts";
import { redSwitchCurrentPatient, redUpsertPatient } from "../../reducers/patient.ts";
import type { SearchEngineQuery } from "../../reducers/search.ts";
import records from "./hrs.ts";

/**
 * Times count back from now, so that the `d=` hints pick the same records whenever the tests run.
 */
const daysAgo = (days: number): string => new Date(Date.now() - days * 86_400_000).toISOString();

/**
 * Wraps each plain text as `{ value }`, the shape in which the search reads fields; `id` also sets
 * the order.
 */
const section = (type: string, value: { [field: string]: string }, id = 1): DekurzJSON => ({
  [type]: [
    {
      id,
      order: id,
      props: { type },
      value: Object.fromEntries(Object.entries(value).map(([name, text]) => [name, { value: text }])),
    },
  ],
});
/**
 * `more` is spread last, so a test can replace the default author.
 */
const record = (id: string, days: number, data: DekurzJSON, more: Partial<Hr> = {}): Hr => ({
  id,
  time: daysAgo(days),
  type: "examination",
  owner: "MUDr. Nováková",
  ownerId: "P1@Z1",
  summary: `návšteva ${id}`,
  data,
  ...more,
});

/**
 * The search learns of a patient only through the store. `dispatch` is taken off its instance, so
 * `call` gives it back its `this`.
 */
function open(id: string, sessions: Hr[]): void {
  const { dispatch } = Store.instance;
  dispatch.call(Store.instance, redSwitchCurrentPatient({ patientId: id }));
  dispatch.call(Store.instance, redUpsertPatient({ id, data: { id, code: id }, sessions }));
}

/**
 * Shortens item ids: "zz/b" becomes "b" for a record, "zz/b/4" becomes "b/4" for section 4 of it.
 */
async function find(line: string): Promise<string[]> {
  const parsed = parseSearchQuery(line) || { words: [], text: "", hints: {}, special: {} };
  const { items } = await records.search(parsed as unknown as SearchEngineQuery);
  return items.map(({ itemId = "" }) => itemId.replace("zz/", ""));
}

beforeEach(() => {
  Store.configure({ store: legacy_createStore(rootReducer as never) as never });
  Store.instance.dispatch(
    cuLoaded({
      user: {
        id: "u",
        userName: "doktor",
        identities: { "P1@Z1": { roles: [], info: {} } },
        prefs: {},
        ci: "P1@Z1",
      },
    }),
  );
  open("jan", [
    record("a", 2, { ...section("t", { t: "Bolesti hrdla<br>a&nbsp;Hlavy" }), _: {} }),
    record("b", 9, section("r", { id: "Paralen 500", qty: "2", recommendedBy: "Dr. Malý" }, 4), {
      owner: "Dr. Kováč",
      ownerId: "P2@Z1",
    }),
    record("c", 400, section("t", { t: "Bolesti kolena" })),
  ]);
});

describe("records of the current patient", () => {
  // Expected ids stand newest first. "bo" is too short to search without a hint, and "a=nov" finds
  // nothing because an author is matched from the beginning of the name, here "MUDr.".
  it.each([
    ["bolest", ["a", "c"]],
    ["hlavy", ["a"]],
    ["BOLESTÍ hrdla d=1mesiac", ["a"]],
    ["návšteva", ["a", "b", "c"]],
    ["bo", []],
    ["a=nov", []],
    ["a=MUDr", ["a", "c"]],
    ["a=p2", ["b"]],
    ["t=s,d a=p2", ["b", "b/4"]],
    ["s=r", ["b/4"]],
    ["t=dekurz d=2tyzdne", ["a", "b"]],
  ])("are found by %s", async (line, expected) => {
    expect(await find(line)).toEqual(expected);
  });

  it("show a prescription with who recommended it, and how many packages", async () => {
    const { items } = await records.search({
      text: "paralen",
      hints: { s: { val: "r", op: null } },
    } as unknown as SearchEngineQuery);
    expect(items).toMatchObject([
      {
        displayName: "r: Paralen 500",
        doctor: "Dr. Kováč",
        displayDesc1: "Odp: Dr. Malý",
        displayProps: { qty: "Balení: 2" },
      },
    ]);
  });

  it("are another patient's as soon as he is open", async () => {
    await records.index();
    open("eva", [record("x", 1, section("t", { t: "Bolesti brucha" }))]);
    expect(await find("bolesti")).toEqual(["x"]);
  });

  it("follow their changes: what was deleted from a record is no longer found in it", async () => {
    await records.index();
    // Only the index is told of the change; the store keeps the first text, so both answers show
    // what the index holds.
    const [old, changed] = [
      record("a", 2, section("t", { t: "Bolesti hrdla" })),
      record("a", 2, section("t", { t: "Kašeľ" })),
    ];
    records.updateIndex("a", old, "a", changed);
    expect(await find("hrdla")).toEqual([]);
    expect(await find("kašeľ")).toEqual(["a"]);
  });

  it("are found also while they are indexed anew", async () => {
    const many = Array.from({ length: 50 }, (_, index) =>
      record(`n${index}`, index, section("t", { t: "Nic" })),
    );
    open("eva", [...many, record("z", 60, section("t", { t: "Cudzilin" }))]);
    // This search starts a run itself; the index() below replaces it before it ends, and the
    // search has to wait for the newer one.
    const found = find("cudzilin");
    void records.index();
    expect(await found).toEqual(["z"]);
  });
});
