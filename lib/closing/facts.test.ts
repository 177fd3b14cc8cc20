/*
 * Checks how the fact store merges changes, writes itself as JSON, and sums, splits and updates
 * groups. Each test fills a new store through storeOf, where the null id appends, so the ids used
 * in the groups are the places of the arguments.
 */
import { expect, test } from "vitest";
import { type FactPatch, FactStore } from "./facts.ts";

function storeOf(...facts: FactPatch[]): FactStore {
  const store = new FactStore();
  for (const fact of facts) store.updateFact(null, fact);
  return store;
}

test("a change of a fact leaves alone what it doesn't name", () => {
  const store = storeOf({ type: "report" }, { src: { hrId: "h1" }, r: { price: 4 } });
  store.updateFact(1, { src: { patientId: "p1" }, target: { fn: "fa" } });
  expect(store.getAll()).toEqual([
    { fId: 0, type: "report" },
    { fId: 1, src: { hrId: "h1", patientId: "p1" }, r: { price: 4 }, target: { fn: "fa" } },
  ]);
});

test("facts are written as a list indented by two blanks", async () => {
  const store = storeOf({ type: "money", r: { label: "a\nb" } }, { errors: [] });
  // The store serialises fact by fact, so a line break in a text and an empty list must come out
  // just as when the whole list is serialised at once.
  expect(await store.dump()).toBe(JSON.stringify(store.getAll(), null, 2));
  expect(await new FactStore().dump()).toBe("[]");
});

test("a group is summed in cents and split by key", () => {
  const store = storeOf(
    { r: { price: 10.1, id: "160", label: "prevencia", count: 1, bodyCelkom: 250 } },
    { r: { price: 0.2, id: "2", label: "výkon", count: 0.5 } },
    { r: { price: "4.00", id: "160", label: "prevencia", count: 2 } },
    { r: { price: 1 } },
  );
  const index = { pl: { refs: [0, 1, 2, 3] } };
  const group = store.getFactGroup("pl", index);
  // The text "4.00" is summed like a number: 10.1 + 0.2 + 4 + 1 = 15.3. The price is that of the
  // last fact.
  expect(group.total()).toEqual({ price: 1, count: 3.5, sum: 15.3, bodyCelkom: 250 });

  // The fourth fact has no id and falls out, so "160" gets 10.1 + 4 = 14.1.
  const byId = group.splitByFactKey(({ r }) => r?.id);
  expect([...byId].map(([id, part]) => [id, part.total(true).sum, part.total(true).label])).toEqual([
    ["160", 14.1, "prevencia"],
    ["2", 0.2, "výkon"],
  ]);
  const nothing = { price: 0, count: 0, sum: 0, bodyCelkom: 0, _code: [], _label: [], _price: [] };
  expect(store.getFactGroup("gSocPoist", index).total(true)).toEqual(nothing);

  group.updateFacts({ target: { fn: "fa-25", rowId: null } });
  expect(store.getAll().every(({ target }) => target?.fn === "fa-25")).toBe(true);
});
