/*
 * Checks, without a page, which targets a bundle and the open patient leave to choose from, which
 * question is put before the import, and which data pass as a bundle. The record jan serves them
 * all but the last: it has a code for comparing with the open patient, and markup in the last name
 * to show that questions escape it.
 */
import { expect, it } from "vitest";
import { isKnown, questionFor, targetsFor } from "./import-plan.ts";

const jan = { code: "0101010000", firstName: "Ján", lastName: "<b>Malý" };
const either = ["current", "dummy"];

it.each([
  ["the open patient", jan, jan, either, "current"],
  ["another one", jan, { code: "1" }, [], "included"],
  ["somebody under his number", jan, { ...jan, firstName: "Jana" }, ["included", "current"], "included"],
  ["nobody's", jan, undefined, [], "included"],
  ["records alone", {}, { code: "1" }, either, "current"],
  ["records alone, and nobody open", {}, undefined, ["dummy"], "dummy"],
])("of %s", (_name, data, active, enabled, chosen) => {
  expect(targetsFor(data, active)).toEqual({ enabled, chosen });
});

it("asks whenever something that is there may change, with names as they are written", () => {
  const ask = (...[target, data, answers]: Partial<Parameters<typeof questionFor>>) =>
    questionFor(target!, data!, { dummyName: "", isStored: false, ...answers });
  // A patient who isn't stored yet has nothing to lose, so nobody is asked.
  expect(ask("included", jan)).toBeUndefined();
  expect(ask("included", jan, { dummyName: "", isStored: true })).toContain("Ján &lt;b&gt;Malý");
  expect(ask("current", jan)).toContain("budú prepísané");
  expect(ask("current", {})).toContain("samotné HR záznamy");
  expect(ask("dummy", {}, { dummyName: "<i>", isStored: false })).toBe(
    "Import vytvorí dočasného pacienta menom '&lt;i&gt;'. Pokračovať?",
  );
});

it("takes nothing that only looks like a bundle", () => {
  const known = [
    { type: "vzor", data: [{}] },
    { type: "pacient", data: {} },
  ];
  // Each misses in one point: an object where a list is due, a list with a string in it, a list
  // where an object is due, an unknown type.
  const others = [
    { type: "vzor", data: {} },
    { type: "vzor", data: ["x"] },
    { type: "pacient", data: [] },
    { type: "iné", data: {} },
  ];
  expect([...known, ...others].map((one) => isKnown({ msg: "", ...one }))).toEqual([
    true,
    true,
    ...others.map(() => false),
  ]);
});
