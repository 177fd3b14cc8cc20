/*
 * Checks the code lists from the outside: label lookups, the conversion of the drug list's form
 * and route texts, and the defaults that are built from both for a whole drug. The tables of cases
 * pin down the edges, above all which kind of "nothing" comes back: null, an empty text or
 * undefined.
 */
import { describe, expect, it } from "vitest";
import {
  getFormaLabel,
  getJednotkaLabel,
  getPeriodicitaLabel,
  jruz2eReceptFormaLieky,
  jruz2eReceptSposobPodania,
  liekToERecept,
} from "./erecept-ciselniky.ts";

describe("e-prescription code lists", () => {
  it("tells no code, an unknown code and a known one apart", () => {
    expect([getJednotkaLabel(""), getJednotkaLabel("vdy"), getJednotkaLabel("VDY")]).toEqual([
      null,
      "",
      "strek(y)/vdych(y)",
    ]);
    // Codes are compared exactly, so a lower-case "d" is unknown although "D" is in the list.
    expect([getPeriodicitaLabel("d"), getFormaLabel("CON")]).toEqual(["", "koncentrát"]);
  });

  // The first fitting piece wins. In " TBL" that is the empty piece before the space, which
  // matches the empty choice; in "TBL " the code comes first.
  it.each([
    ["tbl", "TBL"],
    ["xyz tbl", "TBL"],
    ["FLM TBL", "FLM"],
    [" TBL", ""],
    ["TBL ", "TBL"],
    [undefined, ""],
  ])("converts the form %j of the drug list", (text, id) => {
    expect(jruz2eReceptFormaLieky(text)).toBe(id);
  });

  // Unlike forms, routes keep their case, so "ORA" finds nothing. "constructor" would be found on
  // a plain object, but not in a Map.
  it.each([
    ["ora", "PO"],
    ["ORA", ""],
    ["xyz inh", "IN"],
    ["constructor", ""],
    [null, ""],
  ])("converts the route %j of the drug list", (text, id) => {
    expect(jruz2eReceptSposobPodania(text)).toBe(id);
  });

  // "add" preselects the empty unit, while "plv" preselects none and gets no unit at all.
  it.each([
    ["tbl", { code: "TAB", t: "tableta(y)" }],
    ["aer", { code: "VDY", t: "strek(y)/vdych(y)" }],
    ["add", { code: "", t: "" }],
    ["plu", { code: "", t: "" }],
    ["plv", undefined],
    [undefined, undefined],
  ])("gives the unit of a drug of the form %j", (idF, unit) => {
    expect(liekToERecept({ value: "Liek", props: { idF } }).unit).toEqual(unit);
  });

  it("gives the defaults of a drug, also of one that is hardly known", () => {
    const props = { id: "12345", idAtc: "N02BE01", idUl: "paracetamol", idSp: "ora", idF: "TBL" };
    expect(liekToERecept({ value: "Paralen", props })).toEqual({
      kod: "12345",
      nazov: "Paralen",
      atc: "N02BE01",
      ul: "paracetamol",
      sposobPodania: { code: "PO", t: "perorálne" },
      forma: { code: "TBL", t: "tablety" },
      period: { code: "D", t: "denne" },
      unit: { code: "TAB", t: "tableta(y)" },
    });
    expect(liekToERecept({})).toMatchObject({
      sposobPodania: { code: "", t: null },
      forma: { code: "", t: null },
      period: { code: "D", t: "denne" },
    });
  });
});
