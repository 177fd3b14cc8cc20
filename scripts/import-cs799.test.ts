import { expect, it } from "vitest";
import { readSelectedDiseases } from "./import-cs799.ts";

it("reads the usual forms of a list", () => {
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
