/*
 * Pins down how `readSelectedDiseases` turns a pasted list into a table from diagnosis code to
 * disease number. Two kinds of input are covered: plain lists with a code and a number on each
 * line, and the text of the decree's annex, whose rows may be broken anywhere. Codes come out in
 * lower case and without the dot. A faulty input has to throw and name the place, by line in a
 * list and by disease in the annex.
 */
import { expect, it } from "vitest";
import { readSelectedDiseases } from "./import-cs799.ts";

it("reads the usual forms of a list", () => {
  // Mixes a byte order mark, a heading, both kinds of line ends, an empty line, four separators,
  // quotes and a small letter.
  const text =
    '\uFEFFDiagnóza;Číslo choroby\r\nI20.0;74;Nestabilná angína\r\n\r\n"E11.90","45"\nA15.0\t2\nx60 52\n';
  expect(readSelectedDiseases(text)).toEqual({ a150: 2, e1190: 45, i200: 74, x60: 52 });
});

it("names every faulty line and takes nothing", () => {
  const text = "I20.0;74\nangína;74\nI21.0;148\nI21.1;\nI20.0;75";
  expect(() => readSelectedDiseases(text)).toThrow(
    [
      'line 2: "angína" is no diagnosis code',
      'line 3: "148" is no number from 1 to 147',
      'line 4: "" is no number from 1 to 147',
      "line 5: I20.0 has the numbers 74 and 75",
    ].join("\n"),
  );
  expect(() => readSelectedDiseases("Diagnóza;Číslo\n")).toThrow("the list is empty");
});

/**
 * Breaks run through codes: "A15." and "1" make A15.1, "A1" and "6.1" make A16.1. "3. mesiac" and
 * "4. iného typu" begin lines like new rows but belong to the rows before them.
 */
const annex = `Príloha k vyhláške č. 127/2014 Z. z.
ZOZNAM VYBRANÝCH CHORÔB
P. č.\tNázov choroby\tKód choroby\tFrekvencia
1.\tSkríning po 2. kontakte\tZ11.1\traz za
2 mesiace
2.
Tuberkulóza dýchacích
orgánov A15.0; A15.
1; A15.2;
A.16.0; A1
6.1 najmenej raz za
3. mesiac, potom 2x ročne
3. Anémia z nedostatku vitamínu B12 alebo
4. iného typu D51; E11.9
0; E11.91\t4
 4. Syfilis\u00a0A50.0*, A50.1 raz ročne
`;

it("reads the annex of the decree, wherever its rows are broken", () => {
  expect(readSelectedDiseases(annex.replaceAll("\n", "\r\n"))).toEqual({
    z111: 1,
    ...{ a150: 2, a151: 2, a152: 2, a160: 2, a161: 2 },
    ...{ d51: 3, e1190: 3, e1191: 3 },
    ...{ a500: 4, a501: 4 },
  });
  // Disease 33 is the one row that may lack a code, and may even be absent. Without 35, however,
  // "36." isn't taken for a new row, and the text between A34.0 and A36.0 is reported.
  const rows = (...numbers: number[]) =>
    numbers.map((n) => `${n}. Choroba ${n === 33 ? "" : `A${n}.0`} raz ročne`);
  const found = { a320: 32, a340: 34 };
  for (const numbers of [
    [32, 33, 34],
    [32, 34],
  ])
    expect(readSelectedDiseases(rows(...numbers).join("\n"))).toEqual(found);
  expect(() => readSelectedDiseases(rows(34, 36).join("\n"))).toThrow('disease 34: "raz ročne 36. Choroba"');
});

it.each([
  ["a mistyped code", "A15.2;", "AI5.2;", 'disease 2: "AI5.2" is no diagnosis code'],
  ["one at the beginning", "orgánov A15.0", "orgánov Al5.0", 'disease 2: "Al5.0" is no diagnosis code'],
  ["one at the end", "A50.1 raz", "A50.1; A5O.2 raz", 'disease 4: "A5O.2" is no diagnosis code'],
  ["a row without codes", "Z11.1", "Z", "disease 1: no diagnosis code"],
  ["a code of two diseases", "A50.1", "A15.0", "disease 4: A15.0 has the numbers 2 and 4"],
])("names %s in the annex and takes nothing", (_what, right, wrong, fault) => {
  // If the annex no longer held the text, `replace` would change nothing and the case would test
  // no fault.
  expect(annex).toContain(right);
  expect(() => readSelectedDiseases(annex.replace(right, wrong))).toThrow(fault);
});
