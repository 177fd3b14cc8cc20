/*
 * Checks the helpers that write addresses, patient numbers, insurers and telephones, and the
 * summaries of a record, by comparing their results with fixed texts. The tests of the summary
 * share one record and one `DekurzSummary` that has read it, so a changed section shows in several
 * expectations.
 */
import { describe, expect, it } from "vitest";
import type { PrintPatient, PrintUser } from "../../../shared/types/print.ts";
import { content, hr, section, vd, vv } from "../../../test/builders.ts";
import { buildAddress, buildIcp, chunkArray, getZpInfo, isOn, qzGetPhone } from "./format.ts";
import { DekurzSummary } from "./record-summary.ts";

// Empty and missing parts drop out before joining, so no stray comma or semicolon is left;
// contacts stand alone where there is no address.
it.each<[PrintPatient | undefined, address: string, withContacts: string]>([
  [
    { address: "Lesná 3", city: "Zvolen", postcode: "96001" },
    "Lesná 3, Zvolen, 96001",
    "Lesná 3, Zvolen, 96001",
  ],
  [{ address: "", city: "Zvolen", email: "a@b.sk" }, "Zvolen", "Zvolen; a@b.sk"],
  [{ telephone: "0900", email: "a@b.sk" }, "", "0900; a@b.sk"],
  [undefined, "", ""],
])("writes the address of %j", (patient, address, withContacts) => {
  expect([buildAddress(patient), buildAddress(patient, true)]).toEqual([address, withContacts]);
});

// The code is compared with the birth number without its slash: 760216/1237 equals 7602161237 and
// is shown once, while the ending -CZ makes it another number.
it.each<[rc: string | undefined, code: string | undefined, shown: string]>([
  ["760216/1237", "7602161237", "760216/1237"],
  ["885512/3456", "8855123456-CZ", "885512/3456, 8855123456-CZ"],
  [undefined, "BE90000001", "BE90000001"],
  [undefined, undefined, ""],
])("identifies the patient with %s and %s as %s", (rc, code, shown) => {
  expect(buildIcp({ ...(rc && { rc }), ...(code && { code }) })).toBe(shown);
});

// The whole code is looked up first, then its first two characters: 2521 finds 25, but 10 does not
// fall back to 1.
it.each([
  ["CU25", "VšZP [cudzinec]", "25"],
  ["2521", "VšZP", "25"],
  [24, "DÔVERA", "24"],
  ["0", "bez úhrady", undefined],
  ["1", "samoplátca", undefined],
  ["10", "neznáma", undefined],
  [undefined, "neznáma", undefined],
])("knows the insurer %s as %s", (code, label, portal) => {
  const info = getZpInfo(code);
  expect([info.label, info.portal?.match(/\d+/)?.[0]]).toEqual([label, portal]);
});

it("takes the nearest telephone, or the one that is asked for", () => {
  const user: PrintUser = { telephone: "1", identity: { tel: "2", pzs: { tel: "3" } } };
  const onlyPractice: PrintUser = { identity: { pzs: { tel: "3" } } };
  const phones = (u: PrintUser) => [0, 1, 2].map((mode) => qzGetPhone(u, "tel: ", ".", mode));
  // Mode 0 prefers the user's own number, 1 takes only the practice's, 2 prefers the identity's;
  // where the preferred one is missing, the search falls back towards the practice.
  expect(phones(user)).toEqual(["tel: 1.", "tel: 3.", "tel: 2."]);
  expect(phones(onlyPractice)).toEqual(["tel: 3.", "tel: 3.", "tel: 3."]);
  expect(phones({})).toEqual(["", "", ""]);
});

it("reads a switch from its value and from its text", () => {
  expect([1, "x", "áno", "1"].map(isOn)).toEqual([true, true, true, true]);
  expect([0, "", "0", null, undefined].map(isOn)).toEqual([false, false, false, false, false]);
});

it("parts a list into pages", () => {
  const rows = Array.from({ length: 61 }, (_, row) => row);
  expect(chunkArray(rows, 30).map(({ length }) => length)).toEqual([30, 30, 1]);
  // An empty list gives no page at all, not one empty page.
  expect(chunkArray([], 30)).toEqual([]);
});

describe("the summary of a record", () => {
  const long = "bolesť hrdla a&nbsp;<b>teplota</b> &lt;38 od včera, kašeľ";
  const record = hr(
    vd("J02.9"),
    section("s", { s: long }),
    vv("62"),
    vd("I10"),
    section("vd", { id: "bez kódu" }),
  );
  const summary = new DekurzSummary().useData(record);

  it("lists the codes of diagnoses and procedures", () => {
    expect([summary.renderListVD(), summary.renderListVV()]).toEqual(["J02.9, I10", "62"]);
    expect(new DekurzSummary().useData({ data: content() }).renderListVD()).toBe("");
  });

  it("cuts texts, and never the markup in which they are stored", () => {
    // The sections keep the order of the record, not that of the request. The text has 42
    // characters and is cut after 40, with `&lt;` counted as one.
    expect(summary.renderDekurzSummary(["s", "vd"]).markup).toBe(
      '<span class="_hrsec-VD">VD</span>:[J02.9]<br>' +
        '<span class="_hrsec-S">S</span>:bolesť hrdla a teplota &lt;38 od včera, kaš...<br>' +
        '<span class="_hrsec-VD">VD</span>:[I10]<br><span class="_hrsec-VD">VD</span>:bez kódu',
    );
    expect(summary.renderDekurzSummary(undefined).markup).toBe("");
  });

  it("fills the columns of a table, also those of sections that the record lacks", () => {
    // Here the texts are plain and uncut; a section that the record lacks gets an empty column but
    // no place in `_detail`.
    expect(summary.addDekurzSummary({ id: 1 }, ["s", "o"])).toEqual({
      id: 1,
      _detail_s: "bolesť hrdla a teplota <38 od včera, kašeľ",
      _detail_o: "",
      _detail: "S: bolesť hrdla a teplota <38 od včera, kašeľ",
    });
    expect(summary.addDekurzSummary({ id: 1 }, undefined)).toEqual({ id: 1 });
  });
});
