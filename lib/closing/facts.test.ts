import { expect, test } from "vitest";
import { type Fact, type FactPatch, FactStore } from "./facts.ts";

const fn = "davka-201-751a-N-25.001";

function storeOf(...facts: FactPatch[]): FactStore {
  const store = new FactStore();
  for (const fact of facts) store.updateFact(null, (empty) => ({ ...empty, ...fact }));
  return store;
}
const priced = (price: number | string, r: Fact["r"] = {}): FactPatch => ({ r: { price, ...r } });
const atRow = (rowId: number, file = fn): FactPatch => ({ origin: { fn: file, rowId, contextId: "751a" } });

test("facts are found by the row that carries them, also after they moved to another one", () => {
  const store = storeOf(atRow(1), atRow(2), atRow(1, "another"), { type: "money" });
  // Rows trade places: each fact moves once.
  store.updateFacts({ fn }, (fact) => ({
    ...fact,
    origin: { fn, contextId: "751a", rowId: 3 - Number(fact.origin?.rowId) },
  }));
  store.updateFacts({ fn, rowId: 1 }, { r: { label: "was row 2" } });
  store.updateFacts({ fn, rowId: 3 }, {}, (fact) => ({ ...fact, r: { label: "new" } }));
  expect(store.getAll().map(({ fId, r }) => [fId, r?.label])).toEqual([
    [0, undefined],
    [1, "was row 2"],
    [2, undefined],
    [3, undefined],
    [4, "new"],
  ]);
  expect(store.find(({ type }) => type === "money")?.fId).toBe(3);
});

test("a merged change leaves the other members of source and target alone", () => {
  const store = storeOf({ src: { hrId: "h1" }, r: { price: 4 } });
  store.updateFacts((fact) => fact.r?.price === 4, { src: { patientId: "p1" }, target: { fn: "fa" } });
  expect(store.getFact(0)).toEqual({
    fId: 0,
    src: { hrId: "h1", patientId: "p1" },
    r: { price: 4 },
    target: { fn: "fa" },
  });
});

test("what was dumped is read back by position, and new facts come after it", async () => {
  const store = storeOf({}, {}, { type: "money" });
  expect(await new FactStore().dump()).toBe("[]");
  store.cleanup();
  store.updateFact(null, (fact) => ({ ...fact, type: "report" }));
  const other = new FactStore();
  other.load(JSON.parse(await store.dump()));
  expect(other.getFact(0)).toEqual({ fId: 3, type: "report" });
  expect(other.updateFact(null, (fact) => fact).fId).toBe(1);
});

test("a group is summed in cents and split by key", () => {
  const store = storeOf(
    priced(10.1, { id: "160", label: "prevencia", count: 1, bodyCelkom: 250 }),
    priced(0.2, { id: "2", label: "výkon", count: 0.5 }),
    priced("4.00", { id: "160", label: "prevencia", count: 2 }),
    priced(1),
  );
  const index = { vv: { refs: [0, 1, 2, 3] } };
  const group = store.getFactGroup("vv", index);
  expect(group.total()).toEqual({ price: 1, count: 3.5, sum: 15.3, bodyCelkom: 250 });

  const byId = group.splitByFactKey(({ r }) => r?.id);
  expect([...byId].map(([id, part]) => [id, part.total(true).sum, part.total(true).label])).toEqual([
    ["160", 14.1, "prevencia"],
    ["2", 0.2, "výkon"],
  ]);
  expect(store.getFactGroup("pl", index).total(true)).toEqual({
    price: 0,
    count: 0,
    sum: 0,
    bodyCelkom: 0,
    _code: [],
    _label: [],
    _price: [],
  });

  group.updateFacts({ target: { fn: "fa-25", rowId: null } });
  group.cleanup();
  expect(group.refs()).toEqual([]);
  expect(index.vv.refs).toHaveLength(4);
  expect(store.getAll().every(({ target }) => target?.fn === "fa-25")).toBe(true);
});
