/*
 * Checks the helpers that turn typed text into search queries and patients, make records and
 * temporary ids, copy and merge reporting sections, and label appointments. Tables that name only
 * some fields compare with toMatchObject, which ignores the others. The reporting tests build a
 * fresh record each time, since merging raises the section orders in the copy it is given.
 */
import { describe, expect, it } from "vitest";
import { content, hr, pl, section, vd, vv } from "../test/builders.ts";
import {
  cleanAppointmentTypes,
  findLatestSessionWithSection,
  getAppoType,
  getQueryIdForPerson,
  getTempPatientId,
  getTempSessionId,
  isTempPatientId,
  isTempSessionId,
  mergeHrReporting,
  parseSearchQuery,
  prepareDummyPatient,
  prepareNewHr,
  prepareNewHrReporting,
  prepareNewPatient,
} from "./clever-data.ts";
import { HrHelper } from "./hr-helper.ts";
import type { Hr } from "./types/record.ts";

describe("search line", () => {
  const allowed = ["pacient", "liek", "?"];

  it.each([
    [
      "Nováková rc=760216/1237",
      {
        words: ["Novakova"],
        text: "Novakova",
        tags: ["pacient"],
        hints: { rc: { val: "760216/1237", op: null } },
      },
    ],
    [
      'para @liek @nic  +sila="500 mg" ?atc= hore=1',
      {
        words: ["para"],
        tags: ["liek"],
        hints: { sila: { val: "500 mg", op: "+" }, atc: { val: null, op: "?" } },
        special: { hore: { val: "1", op: null } },
      },
    ],
    ["@? ako tlačiť", { words: ["@?", "ako", "tlacit"], tags: ["?"] }],
    ["jan@novak.sk @Pacient\u00a0", { words: ["jan@novak.sk"], tags: ["Pacient"] }],
  ])("%s", (line, parts) => {
    expect(parseSearchQuery(line, ["pacient"], allowed)).toMatchObject(parts);
  });

  // Guards the running time as well as the result: if a hint's name could begin at any letter, the
  // work would grow with the square of the word's length.
  it("takes a word as long as a page, and a hint behind it", () => {
    const word = "a".repeat(1_000_000);
    expect(parseSearchQuery(`${word} rc=1`)).toMatchObject({ words: [word], hints: { rc: { val: "1" } } });
  });

  it("is nothing when blank", () => {
    expect([parseSearchQuery(""), parseSearchQuery(" \u00a0 "), parseSearchQuery(null)]).toEqual([
      false,
      false,
      false,
    ]);
  });
});

describe("new patient", () => {
  // A mobile number and a birth number of 2009 can both be ten digits starting with 09. 0905123450
  // is divisible by 11 and counts as a birth number, 0905123453 leaves 3 and becomes a telephone.
  // When 760216/1237 is also there, it is found first among the words that are not mobile numbers,
  // so 0905123450 falls to the telephone.
  it.each([
    ["nováková", { rc: null, code: null, billTo: "0", lastName: "Nováková", firstName: "" }],
    [
      "novák ján +421 905 123456 25",
      { rc: null, code: null, billTo: "25", telephone: "+421905123456", firstName: "Ján" },
    ],
    ["novák +421 905123456 7602161237", { rc: "760216/1237", telephone: "+421905123456", firstName: "" }],
    ["novák ján 0905123453", { rc: null, code: null, telephone: "+421905123453", firstName: "Ján" }],
    ["novák ján 0905123450", { rc: "090512/3450", code: "0905123450", firstName: "Ján" }],
    // Beside another birth number, the same is his telephone.
    ["novák 0905123450 760216/1237", { code: "7602161237", telephone: "+421905123450" }],
    ["novák 760216 1237 0905123450", { code: "7602161237", telephone: "+421905123450" }],
    ["novák 0905123450 090511/1222", { code: "0905111222", telephone: "+421905123450" }],
    ["novák 090511/1222", { rc: "090511/1222", code: "0905111222", lastName: "Novák" }],
    ["novák 090511 1222", { rc: "090511/1222", code: "0905111222" }],
    ["novák ján 25", { rc: null, billTo: "25", lastName: "Novák", firstName: "Ján" }],
    ["7602161237 NOVÁK ján", { rc: "760216/1237", code: "7602161237", lastName: "Novák", firstName: "Ján" }],
    ["KOVÁČOVÁ-horská anna-mária", { lastName: "Kováčová-Horská", firstName: "Anna-Mária" }],
    ["o'neil JOHN", { lastName: "O'Neil", firstName: "John" }],
    ["Solov’jov mar'yana", { lastName: "Solov’jov", firstName: "Mar'yana" }],
    ["Солов'йов мар’яна", { lastName: "Солов'йов", firstName: "Мар’яна" }],
    ["novák rc=760216/1237", { rc: "760216/1237", code: "7602161237", gender: "male" }],
    ["NOVÁK RC=760216/1237", { rc: "760216/1237", lastName: "Novák" }],
    ["novák 760216 / 1237", { rc: "760216/1237", lastName: "Novák", firstName: "" }],
    ["novák p760216 ján", { rc: null, code: "760216", lastName: "Novák", firstName: "Ján" }],
    ["novák +421905123456", { rc: null, code: null, telephone: "+421905123456", lastName: "Novák" }],
    ["jan.760216@novak.sk novák", { rc: null, code: null, email: "jan.760216@novak.sk", lastName: "Novák" }],
  ])("%s", (line, fields) => {
    expect(prepareNewPatient(line)).toMatchObject(fields);
  });

  it.each([
    "0905/111222",
    "0905/111 222",
    "0905 111 222",
    "0905-111-222",
    "+421 905/111222",
    "+421 0905 111 222",
  ])("has the telephone %s", (number) => {
    // The telephone patterns end after the number's last digit, so the 25 behind the next blank is
    // left over for billTo.
    expect(prepareNewPatient(`Malý Ján ${number} 25`)).toEqual({
      rc: null,
      code: null,
      telephone: "+421905111222",
      lastName: "Malý",
      firstName: "Ján",
      billTo: "25",
    });
  });

  it("has a name and a code of its own when nothing is known", () => {
    const [a, b] = [prepareDummyPatient(), prepareDummyPatient("Záhadný")];
    expect([a.lastName, b.lastName]).toEqual(["dočasný", "Záhadný"]);
    expect(a.code).toMatch(/^TMP\d{13}$/);
    expect(a.code).not.toBe(b.code);
  });
});

it("never gives one temporary id twice", () => {
  const ids = Array.from({ length: 200 }, (_, i) => (i % 2 ? getTempSessionId() : getTempPatientId()));
  // Letters are stripped before counting, so hr- and p- ids with the same number would count as
  // one: both kinds must draw on one counter.
  expect(new Set(ids.map((id) => id.replace(/\D/g, ""))).size).toBe(200);
  expect(ids.filter(isTempSessionId)).toHaveLength(100);
  expect(ids.filter(isTempPatientId)).toHaveLength(100);
  expect(isTempSessionId("")).toBe(false);
});

it("makes an open record of the patient for the doctor", () => {
  const made = prepareNewHr(
    { ci: "P12345020@P98765" },
    "MUDr. Malá",
    "p-1",
    { billTo: "24", code: "123" },
    null,
    "mala",
  );
  expect(Date.now() - Date.parse(made.time)).toBeLessThan(5000);
  // The patient data has no id, so the key p-1 becomes patientId. The time was checked for
  // nearness above and is blanked for this exact comparison.
  expect({ ...made, time: "" }).toEqual({
    state: 0,
    time: "",
    timeReportProper: null,
    timeReportAmended: null,
    billTo: "24",
    ownerId: "P12345020@P98765",
    owner: "MUDr. Malá [765]",
    summary: "",
    type: "examination",
    force: false,
    data: {},
    patientId: "p-1",
    code: "123",
    u: "mala",
  });
});

describe("reporting copies", () => {
  // The sections get the orders 0 to 3 as they are listed; the entry under _ is no list of
  // sections.
  const origin = (): Hr => {
    const record = hr(section("o", { o: "text" }), vd("I10"), vv("1"), pl("00502"));
    record.data!._ = { errors: {} };
    return record;
  };

  it.each([
    ["rProper", ["_", "pl", "vd", "vv"]],
    ["rAmend", ["_", "pl", "vd", "vv"]],
    ["rAdditive", ["_", "o", "pl", "vd", "vv"]],
  ])("keep what %s reports", (mode, codes) => {
    const record = origin();
    const copy = prepareNewHrReporting(record, mode);
    expect(Object.keys(copy.data ?? {}).sort()).toEqual(codes);
    expect(copy).toMatchObject({ originHrId: "hr1", type: "reporting", mode, patientId: "p1" });
    // Shared sections would let a correction in the copy alter the record.
    copy.data!.vd[0].order = 99;
    expect(record.data?.vd[0].order).toBe(1);
  });

  it("are laid over their record without changing it", () => {
    const record = origin();
    const before = structuredClone(record);
    const copy = { mode: "rAmend", data: content(vd("E11"), vv("2")) };
    // The highest order is 3, so the copy's orders 0 and 1 are raised by 4 and stand behind o as 4
    // and 5.
    const merged = mergeHrReporting("rAmend", record, copy, new HrHelper(record).getMaxOrder());
    expect(record).toEqual(before);
    // The mode carries pl but the copy has none, so it is taken out of the result rather than kept
    // from the record.
    expect(merged.data).not.toHaveProperty("pl");
    const order = new HrHelper(merged).getSectionsByOrder().map((s) => [s.sectionType, s.order]);
    expect(order).toEqual([
      ["o", 0],
      ["vd", 4],
      ["vv", 5],
    ]);
  });

  it("leave the record as it is when they carry no sections", () => {
    const record = origin();
    // This mode has no filter, so the record itself comes back, not a copy.
    expect(mergeHrReporting("original", record, {}, 3)).toBe(record);
    expect(mergeHrReporting("rProper", record, {}, 3)).toEqual(record);
    // rAdditive keeps all sections of the record, so its copy is not laid over: E11 must not show
    // up.
    expect(mergeHrReporting("rAdditive", record, { data: content(vd("E11")) }, 3)).toEqual(record);
  });
});

it("finds the latest record with a section", () => {
  const records = { a: hr(vd("I10")), b: hr(vd("E11"), vv("1")), c: hr(vv("2")) };
  expect(findLatestSessionWithSection(records, "vd")).toBe(records.b);
  // No record has xx, and the vd of b fails the test with E11, so the search from the end goes
  // back to a.
  expect(findLatestSessionWithSection(records, ["xx", "vd"], (s) => s.value.id.props?.id === "I10")).toBe(
    records.a,
  );
  expect(findLatestSessionWithSection(records, "td")).toBeUndefined();
});

describe("appointment types", () => {
  it("are the usual ones, or the identity's own with defaults", () => {
    expect(cleanAppointmentTypes(null)[0]).toMatchObject({ id: "O", duration: 5, style: 0, display: 1 });
    // The id comes from the position, 0, and not from the key x.
    expect(cleanAppointmentTypes({ x: { label: "EKG", duration: 20 } })).toEqual([
      { id: "0", label: "EKG", duration: 20, style: 0, display: 1 },
    ]);
  });

  // Typed text wins over the type, then comes the label of a known id, then the id as it stands;
  // with neither, the first type in the list gives its label.
  it.each([
    [{ typeText: "vlastný", type: "K" }, "vlastný"],
    [{ type: "K" }, "Kontrola"],
    [{ type: "neznámy" }, "neznámy"],
    [{}, "Objednanie"],
  ])("label %j as %s", (appointment, label) => {
    expect(getAppoType(null, appointment)).toBe(label);
  });
});

// A code wins over a name wherever it stands, as several people can share a name.
it.each([
  [{ payloadSlim: { ids: { code: "123" } }, displayName: "Ján Novák" }, "@pacient kod=123"],
  [{ displayName: "Ján Novák" }, "@pacient Ján Novák"],
  [{ code: "123", firstName: "Ján" }, "@pacient kod=123"],
  [{ firstName: "Ján", lastName: "Novák" }, "@pacient Ján Novák"],
])("%j stands in the day's stack as %s", (person, key) => {
  expect(getQueryIdForPerson(person)).toBe(key);
});
