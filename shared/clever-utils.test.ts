/*
 * Checks by example how the helpers read, normalise and build birth numbers, patient codes,
 * insurer codes, telephone numbers and short texts. Tables send rows of input and expected result
 * through one helper, and single tests cover rules that need a computed input or several helpers.
 * The tests share no state and can run in any order. Bare six-digit birth dates depend on the
 * clock, since their century is chosen by comparison with today.
 */
import { describe, expect, it } from "vitest";
import {
  analyzePatientCode,
  billToLabel,
  billto2ZP,
  buildPatientCode,
  codeForVisit,
  detectPatientCode,
  firstLine,
  firstWords,
  fixCode,
  fixPhoneNumber,
  fixRc,
  jeLekarKapitujuci,
  jeSpecialista,
  jsonDotized,
  mineCreatePatientString,
  normalizePhoneNumber,
  rcToFields,
  verifyRC,
} from "./clever-utils.ts";

describe("birth numbers", () => {
  // Birth dates are midnight UTC, so the day is cut from the ISO text; local getters could give
  // the day before.
  const day = (date: Date | null) => date?.toISOString().slice(0, 10) ?? null;

  // With ten digits, years below 54 are 20xx and the others 19xx; nine digits move both back a
  // century, so 530101/123 is 1953 and 540101/123 is 1854. Month 25 is May in 2004 but no month in
  // 2003. A bare date falls in this century unless that day is still to come, so 680101 reads as
  // 1968 only until 2068.
  it.each([
    // number, valid, old, checked, birth date, gender
    ["760216/1237", true, false, true, "1976-02-16", "male"],
    ["7602161238", true, false, false, "1976-02-16", "male"],
    [" 765216 / 1237 ", true, false, false, "1976-02-16", "female"],
    ["530101/123", true, true, false, "1953-01-01", "male"],
    ["540101/123", true, true, false, "1854-01-01", "male"],
    ["0425101238", true, false, false, "2004-05-10", "male"],
    ["0475101238", true, false, false, "2004-05-10", "female"],
    ["0325101239", false, false, false, null, "male"],
    ["7602301237", false, false, false, null, "male"],
    ["760216", false, false, false, "1976-02-16", null],
    ["060216", false, false, false, "2006-02-16", null],
    ["19760216", false, false, false, "1976-02-16", null],
    ["680101", false, false, false, "1968-01-01", null],
    ["690101", false, false, false, "1969-01-01", null],
    ["Novák", false, false, false, null, null],
  ])("%s", (text, isValid, isOld, isChecked, birthDate, gender) => {
    const rc = verifyRC(text);
    expect({ ...rc, birthDate: day(rc.birthDate) }).toEqual({ isValid, isOld, isChecked, birthDate, gender });
  });

  it("takes a remainder of 10 for the check digit 0", () => {
    // Eleven consecutive numbers cover every remainder of 11, so one is always found: here
    // 760216104.
    const serial = Array.from({ length: 11 }, (_, i) => 760216100 + i).find((n) => n % 11 === 10);
    expect(verifyRC(`${serial}0`).isChecked).toBe(true);
  });

  it("gives the fields of a new patient", () => {
    expect(rcToFields("7602161237")).toMatchObject({ code: "7602161237", rc: "760216/1237", gender: "male" });
    // A bare date is not a valid number, so the key itself is absent, not merely undefined.
    expect(rcToFields("760216")).not.toHaveProperty("rc");
    expect(fixCode("760216 / 1237")).toBe("7602161237");
    expect(fixRc("760216/1237")).toBe("760216/1237");
  });
});

describe("patient codes", () => {
  // BE is cut off only for a Slovak code; with a foreign country it stays part of the code. A
  // blank inside is an error, an empty code is not.
  it.each([
    ["7602161237", { code: "7602161237", stat: "SK", typ: "normal", error: false }],
    ["be123", { code: "123", stat: "SK", typ: "bezdomovec", error: false }],
    ["123-CZ", { code: "123", stat: "CZ", typ: "eu", error: false }],
    ["be123-ua", { code: "BE123", stat: "UA", typ: "cudzinec", error: false }],
    ["12 3", { code: "", stat: "", typ: "", error: true }],
    ["", { code: "", stat: "", typ: "", error: false }],
  ])("%j", (code, parts) => {
    expect(analyzePatientCode(code)).toEqual(parts);
  });

  it("are built with a country only when it is a foreign one", () => {
    expect(buildPatientCode({ typ: "", code: "123", stat: "sk" })).toBe("123");
    expect(buildPatientCode({ code: "123a", stat: "at" })).toBe("123A-AT");
    expect(buildPatientCode({ typ: "BE", code: "123" })).toBe("BE123");
  });

  // Capitals are required, and a digit or hyphen too: ABC-CZ passes by its hyphen alone.
  it("are told from names", () => {
    expect(["NOVAK", "AB12", "ABC-CZ", "ab12", ""].map(detectPatientCode)).toEqual([
      false,
      true,
      true,
      false,
      false,
    ]);
  });
});

describe("insurers", () => {
  it.each([
    ["25", "25"],
    [24, "24"],
    ["2500", "25"],
    ["CU25", "25"],
    ["0", false],
    ["", null],
    ["99", "99"],
  ])("billto2ZP(%j) is %j", (billTo, zp) => {
    // toBe keeps false (no insurer) apart from null (nothing stored).
    expect(billto2ZP(billTo)).toBe(zp);
  });

  it.each([
    ["7602161237", "25", "VšZP"],
    ["7602161237", "0", "samoplátca"],
    ["7602161237", "", "samoplátca"],
    ["123-CZ", "24", "DÔVERA  / eu"],
    ["BE123", "27", "Union  / ?"],
  ])("%s billed to %j is labelled %s", (code, billTo, label) => {
    expect(billToLabel(code, billTo)).toBe(label);
  });

  it("are found in a typed line only as one word of their own", () => {
    expect(mineCreatePatientString("Novák 25")).toEqual({ billto: "25" });
    // The blank between the two is not consumed by the first match, so both count and neither is
    // chosen.
    expect(mineCreatePatientString("Novák 24 25")).toEqual({});
    expect(mineCreatePatientString("Novák 250216/1234")).toEqual({});
  });
});

it.each([
  ["0905 123 456", "+421905123456"],
  ["905/123456", "+421905123456"],
  ["00421 905 123 456", "+421905123456"],
  ["+421 0905 123 456", "+421905123456"],
  ["+420 777 000 111", "+420777000111"],
  ["421 905 123 456", "+421905123456"],
  ["420777000111", "+420777000111"],
  // As a sheet or another program stored it.
  [905123456 as unknown as string, "+421905123456"],
  ["+1234567890123456789", "+12345678901234"],
  ["nemá", ""],
  ["", ""],
])("telephone %j is %j", (typed, number) => {
  expect(normalizePhoneNumber(typed)).toBe(number);
});

// A row with one element expects its text back unchanged. The two Austrian numbers run together
// are cut to 14 digits, one more than is accepted, so they are not taken for one.
it.each([
  ["0905/123 456", "+421905123456"],
  ["(02) 5443-1122", "+421254431122"],
  ["0043 1 234 567 89", "+43123456789"],
  ["0905 111 222, 0911 333 444"],
  ["0905111222 0911333444"],
  ["0905111222/3"],
  ["+43 1 2345678 0043 1 2345679"],
  ["0905 111 222 (dcéra Eva)"],
  ["543 112"],
])("in the field for telephones %j becomes one number, or stays", (typed, number = typed) => {
  expect(fixPhoneNumber(typed)).toBe(number);
});

// Codes of the normal kind, even a TMP one, give way to the patient's present code; foreign and BE
// codes stay.
it.each([
  ["7602161248", "7602161237"],
  [undefined, "7602161237"],
  ["TMP1767200000000", "7602161237"],
  ["X1-DE", "X1-DE"],
  ["BE77", "BE77"],
])("a visit under %j is printed under %j", (code, printed) => {
  expect(codeForVisit({ code }, { code: "7602161237" })).toBe(printed);
});

it("tells doctors apart by the end of their code", () => {
  expect(jeSpecialista("P12345010@P98765")).toBe(true);
  // The 010 after the @ does not count, only the end of the part before it.
  expect(jeSpecialista("P12345020@P98765010")).toBe(false);
  expect(jeLekarKapitujuci("P12345009@P98765")).toBe(true);
  expect(jeSpecialista(undefined)).toBe(false);
});

it("shortens texts", () => {
  expect(firstWords("  Ján   Novák ml. ", 2)).toBe("Ján Novák");
  expect(firstWords(null)).toBe("");
  expect(firstLine("prvý<BR />druhý<br>tretí")).toBe("prvý");
  expect(firstLine("")).toBeUndefined();
  expect(JSON.parse(jsonDotized({ a: { b: [1, { c: null }] }, d: "x" }))).toEqual({
    "a.b.0": 1,
    "a.b.1.c": null,
    d: "x",
  });
});
