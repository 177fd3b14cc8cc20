/*
 * Checks without a browser how `slipsOf` spreads prescriptions over blanks and what lines it
 * writes for a drug. Both helpers build a record from sections and run `slipsOf` on it: `printed`
 * squeezes the whole result into a short string, so that a table can compare sharing and order,
 * while `textOf` looks at the first item of the first blank. The order of the sections matters, as
 * a diagnosis counts only for what follows it.
 */
import { expect, it } from "vitest";
import { hr, type SectionDraft, section, vd } from "../../../test/builders.ts";
import { RecordReader } from "../runtime/record.ts";
import { slipsOf } from "./slips.ts";

type Fields = NonNullable<Parameters<typeof section>[1]>;
/**
 * The name gives the code as well: `drug("A")` has the code "A1", and `printed` shows its first
 * letter. `props` are stored with the id, where `slipsOf` looks for the substance and the
 * controlled kind.
 */
const drug = (name: string, fields: Fields = {}, props: object = {}, code = "r"): SectionDraft =>
  section(code, {
    id: [`[${name}1] ${name} | tbl 20x10 mg`, { id: `${name}1`, ...props }],
    qty: "2",
    ...fields,
  });
const controlled = { propVnl: "Rb" };
/**
 * Doctor and date together make the group, so two drugs with the same date here may share a blank,
 * and those with different dates may not.
 */
const by = (date: string): Fields => ({
  recommendedBy: ["[L/P] Vrbová", { id: "L" }],
  recommendedDate: date,
});

/** "A+B" is a blank for two, "A/" a back side; "?" other paper or another side, "!" something to mend. */
function printed(sections: SectionDraft[], isSubstituting = false): string {
  return slipsOf(new RecordReader(hr(...sections)), undefined, isSubstituting)
    .map((item) => {
      // Both kinds of pause carry a question; the word for blue tells the change of paper from the
      // turning of a sheet.
      if ("question" in item) return item.question.includes("modrým") ? "?blue" : "?turn";
      if (!("side" in item)) return "!";
      // An item without a code shows as "ml", be it a compounded drug or one that is in no code
      // list.
      const names = item.items.map((one) => one?.code.slice(0, 1) || "ml").join("+");
      return item.side === "back" ? `${names}/` : names;
    })
    .join(" ");
}

// In the second case A waits for a partner, B with its barcode goes out at once, and C then joins
// A: "B A+C". Among the recommended drugs, B and D have one doctor and date and share, C has
// another date, and A without a recommendation sorts last. In the case with "r-p", the section
// with an empty id was begun and left, so it gives no blank.
it.each<[what: string, sections: SectionDraft[], expected: string, isSubstituting?: true]>([
  ["two share a blank, the third has its own", [vd("I10"), drug("A"), drug("B"), drug("C")], "A+B C"],
  [
    "one with a barcode stays alone, and the others share",
    [vd("I10"), drug("A"), drug("B", { barcode: "123" }), drug("C")],
    "B A+C",
  ],
  [
    "controlled drugs come last and three times, even after what patients pay",
    [
      vd("I10"),
      drug("A", {}, controlled),
      drug("B"),
      drug("P", {}, {}, "r-p"),
      drug("Q", {}, controlled, "r-p"),
    ],
    "B P ?blue A A A Q Q Q",
  ],
  ["a controlled drug alone asks for its paper first", [vd("I10"), drug("A", {}, controlled)], "?blue A A A"],
  [
    "recommended drugs come first, share by doctor and date, and have a back side",
    [vd("I10"), drug("A"), drug("B", by("1.2.2026")), drug("C", by("3.2.2026")), drug("D", by("1.2.2026"))],
    "B+D ?turn B+D/ C ?turn C/ A",
  ],
  ["a substitute signs on every back side", [vd("I10"), drug("A")], "A ?turn A/", true],
  [
    "what patients pay shares with nothing else",
    [
      vd("I10"),
      drug("A"),
      drug("P", {}, {}, "r-p"),
      section("r-ml", { title: "Ung." }),
      section("r", { id: "" }),
    ],
    "ml A P",
  ],
  ["a diagnosis that follows does not help", [drug("A"), vd("I10")], "! A"],
  ["a drug that is in no code list has no code", [vd("I10"), section("r", { id: "Paralen" })], "! ml"],
])("%s", (_, sections, expected, isSubstituting) => {
  expect(printed(sections, isSubstituting)).toBe(expected);
});

const textOf = (...sections: SectionDraft[]): string[] => {
  // Problems and pauses are left out, so the first entry left is the front of the first blank.
  const [first] = slipsOf(new RecordReader(hr(vd("M54.16"), ...sections)), undefined, false).filter(
    (item) => "side" in item,
  );
  const { lines = [], diagnosis, code } = first?.items[0] ?? {};
  return [
    `${diagnosis} ${code}`,
    ...lines.map((line) => (typeof line === "string" ? line : line.markup).trim()),
  ];
};

it("writes a drug as the pharmacy reads it", () => {
  const generic = { idAtc: "N02", propAtcName: "Morfín" };
  const schedule = "1-0-1";
  // What stands after the bar in the instruction replaces the usual words before the quantity, and
  // what stands before it becomes a line of its own at the end.
  expect(textOf(drug("A", { schedule, qty: "10", instruction: "po jedle|Exp. amp. orig. No." }))).toEqual([
    "M5416 A1",
    "<b>A </b>",
    "tbl 20x10 mg",
    "Exp. amp. orig. No. X (decem)",
    "D.S. 1-0-1",
    "po jedle",
  ]);
  // By the substance, the ATC code takes the place of the drug's own, the substance becomes the
  // title, and the drug's name moves to the end in brackets. The quantity is the 2 that `drug`
  // gives by default.
  const byName = [
    "M5416 N02",
    "<b>Morfín</b>",
    "tbl 20x10 mg",
    "Exp. orig. No. II (duas)",
    "D.S. 1-0-1",
    "(A)",
  ];
  expect(textOf(drug("A", { schedule }, { ...generic, propGp: 1 }))).toEqual(byName);
  // The electronic prescription goes by the substance, too.
  expect(textOf(drug("A", { schedule, atc: ["áno", { propValue: 1 }] }, generic))).toEqual(byName);
});

it("leaves out what it has no words for", () => {
  const insulin = section("r", {
    id: ["[1] Inzulín | sol 5x100 j/ml", { id: "1", propVnl: "Rb" }],
    qty: "podľa potreby",
  });
  // The quantity is no number, so its line ends after "No.". The drug is controlled, but its
  // strength has no complete Latin wording, so no such lines follow.
  expect(textOf(insulin)).toEqual(["M5416 1", "<b>Inzulín </b>", "sol 5x100 j/ml", "Exp. orig. No.", "D.S."]);
  const morphine = textOf(drug("A", {}, controlled));
  expect(morphine.slice(-2)).toEqual(["<i>(milligrammata decem)</i>", "<i>à XX (viginti) tbl </i>"]);
  // The instruction mixes a tag and a newline on purpose: both must end a line.
  const ointment = { title: "Ung.", schedule: "2x", instruction: "Mentholi 2,0<br>Vaselini\nM. f. ung." };
  expect(textOf(section("r-ml", ointment))).toEqual([
    "M5416 ",
    "<b>Ung.</b>",
    "D.S. 2x",
    "Mentholi 2,0",
    "Vaselini",
    "M. f. ung.",
  ]);
});
