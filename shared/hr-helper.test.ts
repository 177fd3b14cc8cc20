/*
 * Checks how a stored record is read, from whole sections down to single fields and their
 * identifiers. Builders make small records, which go through `HrHelper` for order, ranges and
 * groups, and through `SectionHelper` for field values. Much of it pins down which kind of
 * "nothing" comes back: false, undefined, an empty text or an empty list. Callers branch on that
 * difference, so a change of it shows here.
 */
import { describe, expect, it } from "vitest";
import { content, field, hr, r, section, vd, vv } from "../test/builders.ts";
import { getFieldValue, HrHelper, parseEzId, SectionHelper } from "./hr-helper.ts";
import type { DekurzJSON, SectionEntry } from "./types/record.ts";

/**
 * The first "id" names the identifier, the second the field that carries it.
 */
const ids = (sections: SectionHelper[]) => sections.map((s) => s.getIdFromField("id", "id"));

describe("sections of a record", () => {
  it("tells a missing code from an empty one", () => {
    const helper = new HrHelper({ data: { vd: [] } as unknown as DekurzJSON });
    expect(helper.getSectionsByType("vd")).toEqual([]);
    expect(helper.getSectionsByType("vv")).toBe(false);
    expect(helper.getSectionsBetweenOrder("vv", null, null)).toEqual([]);
  });

  it("reads a record without content and one with metadata only", () => {
    // The key "_" holds metadata and must not be taken for a section code.
    for (const data of [undefined, null, { _: { errors: {} } } as unknown as DekurzJSON]) {
      const helper = new HrHelper({ data });
      expect(helper.getSectionsByOrder()).toEqual([]);
      expect(helper.toObject()).toEqual({});
      expect(helper.getMaxOrder()).toBe(-1);
      expect(helper.findBefore("vd", new SectionHelper("r", content(r("X")).r[0]))).toBe(false);
    }
  });

  it("takes both ends of a range of orders", () => {
    const helper = new HrHelper(hr(vv("0"), vd("I10"), vv("2"), vv("3"), vv("4"), vv("5")));
    expect(ids(helper.getSectionsBetweenOrder("vv", 2, 4))).toEqual(["2", "3", "4"]);
    expect(ids(helper.getSectionsBetweenOrder("vv", 3, null))).toEqual(["3", "4", "5"]);
    // An end without a start gives nothing, though a start without an end runs to the last
    // section.
    expect(helper.getSectionsBetweenOrder("vv", null, 4)).toEqual([]);
  });

  it("finds the diagnosis that stands before a section, also where orders have gaps", () => {
    const record = hr(vd("I10"), vv("1"), vd("E11"), r("Paralen"), vd("J45"));
    // A new helper for each call, as an index once built keeps its sorting when orders change
    // later.
    const diagnosisOfDrug = () => {
      const helper = new HrHelper(record);
      const [recept] = helper.getSectionsByType("r") || [];
      return ids([helper.findBefore("vd", recept) as SectionHelper]);
    };
    expect(diagnosisOfDrug()).toEqual(["E11"]);
    for (const sections of Object.values(record.data ?? {}) as SectionEntry[][]) {
      // Orders 0 to 4 become 5, 15, 25, 35 and 45. The drug at 35 must still find E11 at 25, not
      // I10 at 5 or J45 behind it.
      for (const each of sections) each.order = each.order * 10 + 5;
    }
    expect(diagnosisOfDrug()).toEqual(["E11"]);
    const helper = new HrHelper(record);
    expect(helper.findBefore("vd", helper.getSectionsByOrder()[0])).toBe(false);
    expect(helper.findBefore("vd", false)).toBe(false);
    expect(helper.getMaxOrder()).toBe(45);
  });

  it("groups laboratory results under a header whose id is 0", () => {
    const data = content(
      section("b-lv", {}, { group: true }),
      section("lv", {}, { parent: 0 }),
      section("lv"),
    );
    // Zero is falsy but still a valid parent. The header's code must precede "lv" in the data,
    // because `buildIndex` opens a group at its header and adds only to open groups. The second
    // result names no parent and stays out.
    data["b-lv"][0].id = 0;
    const helper = new HrHelper({ data });
    helper.buildIndex();
    expect(helper.byGroup).toEqual({ 0: [data.lv[0]] });
  });

  it("reads another record after useData", () => {
    const helper = new HrHelper(hr(vd("I10")));
    // This call builds the index, so the next line proves that `useData` drops it.
    expect(ids(helper.getSectionsByOrder())).toEqual(["I10"]);
    expect(ids(helper.useData(hr(vv("1"), vv("2"))).getSectionsByOrder())).toEqual(["1", "2"]);
    expect(helper.useData({ time: "2024-01-01" }).getTs()).toBe("2024-01-01");
  });

  it.each([
    [["a", "b"], 1, "b"],
    [["a", "b"], 2, false],
    [null, 0, false],
    [false as const, 0, false],
  ])("getNth(%j, %i) is %j", (list, index, expected) => {
    expect(new HrHelper().getNth(list, index)).toBe(expected);
  });
});

describe("fields of a section", () => {
  const [data] = content(
    section("zfp", {
      vaha: [
        "80 kg",
        { id: "v", idEzid: "123@2", propValue: "80", propUnit: "", propCode_0: "a", propCode_1: "b" },
      ],
      vyska: ["180", { propValue: "" }],
      pulz: ["", { propCodeX: "c" }],
    }),
  ).zfp;
  const zfp = new SectionHelper<string>("zfp", data);
  // Turns the false of a missing field into undefined, which `?.` can skip.
  const vaha = zfp.getField("vaha") || undefined;

  it("gives stored empty properties, and defaults only for those never stored", () => {
    expect(vaha?.getProperty("unit", "kg")).toBe("");
    expect(vaha?.getProperty("other", "kg")).toBe("kg");
    expect(vaha?.getPropertyAsArray("code")).toEqual(["a", "b"]);
    expect(vaha?.getId("ezid")).toBe("123@2");
    expect(vaha?.getId("pzs")).toBe("");
    expect(vaha?.getEzId()).toEqual({ ezId: "123", version: "2" });
  });

  it("answers for missing fields without failing", () => {
    // An inherited name such as "toString" is no field, since only own keys count.
    expect(zfp.getField("toString")).toBe(false);
    expect(zfp.getValueFromField("bmi")).toBeUndefined();
    expect(zfp.getIdFromField("id", "bmi")).toBeUndefined();
    expect(zfp.print("bmi")).toBe("");
    expect(zfp.print("vaha")).toBe("80 kg");
  });

  it("maps fields to display texts or machine values", () => {
    expect(zfp.buildFieldValueMap()).toEqual({ vaha: "80 kg", vyska: "180", pulz: "" });
    // The empty machine value of `vyska` wins in the map, whereas `getFieldValue` below falls back
    // to "180".
    expect(zfp.buildFieldValueMap(false, true)).toEqual({ vaha: "80", vyska: "", pulz: "" });
    expect(zfp.buildFieldValueMap(true, true)).toEqual({ vaha: "80" });
    expect(getFieldValue(data.value.vyska)).toBe("180");
    // "0" is a non-empty text and therefore truthy, so it beats the display text.
    expect(getFieldValue(field("nie", { propValue: "0" }))).toBe("0");
    expect(getFieldValue(undefined)).toBeUndefined();
  });

  it("reads raw sections", () => {
    const helper = new HrHelper();
    expect(helper.getParamIdFromSection("vaha", "id", data)).toBe("v");
    expect(helper.getParamPropFromSection("vaha", "value", data)).toBe("80");
    // The raw reader turns a stored empty unit into false, unlike `getProperty`, which returns it.
    expect(helper.getParamPropFromSection("vaha", "unit", data)).toBe(false);
    expect(helper.getParamIdFromSection("vaha", "id", undefined)).toBe(false);
  });
});

// Only the first two parts around "@" count, and empty input comes back unchanged as the id.
it.each([
  ["123@2", { ezId: "123", version: "2" }, "123"],
  ["123", { ezId: "123", version: null }, "123"],
  ["123@2@3", { ezId: "123", version: "2" }, "123"],
  ["", { ezId: "", version: null }, ""],
  [undefined, { ezId: undefined, version: null }, undefined],
])("parseEzId(%j)", (text, withVersion, without) => {
  expect(parseEzId(text)).toEqual(withVersion);
  expect(parseEzId(text, false)).toBe(without);
});
