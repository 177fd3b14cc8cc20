/*
 * Builds small records with the test builders, turns them into tables and compares these as plain
 * lists of texts. The laboratory cases mostly settle which result stays when several fall on the
 * same test and day, and under which heading. The others cover the marks of a problem, the choice
 * and order of columns, and measurements of the body. Records go in with the newest first where a
 * case does not turn the order around on purpose.
 */
import { expect, it } from "vitest";
import type { Hr } from "../../../../../shared/types/record.ts";
import { content, type FieldDraft, hr, type SectionDraft, section } from "../../../../../test/builders.ts";
import { chooseColumns, lvTable, type Table, zfpTable } from "./overview-tables.ts";

const on = (time: string, ...sections: SectionDraft[]): Hr => ({ ...hr(), time, data: content(...sections) });
/**
 * The test's name goes into the field "id". The fields come last, so they can add a date, flag or
 * comment.
 */
const lv = (
  name: string,
  value: string,
  fields: { [name: string]: FieldDraft } = {},
  props = {},
): SectionDraft => section("lv", { id: name, value, ...fields }, props);
/**
 * A date field has a text to read and a propValue for the machine; both are given here, and other
 * cases below let them differ.
 */
const date = (day: string): FieldDraft => [day, { propValue: `${day}T08:00:00` }];

/**
 * The choice that leaves out only columns without values.
 */
const all = { problemOnly: false, problemLeft: false };
/** Heading and rows as they are read; a flag, remark or class stands behind its value. */
const read = ({ head, body }: Table) => [
  head.map(({ label }) => label),
  ...body.map((row) =>
    row.map(({ value, info, sup, cssClass = "" }) =>
      [value, info && `i:${info}`, sup && `(${sup})`, cssClass.replace("number", "").trim()]
        .filter(Boolean)
        .join(" "),
    ),
  ),
];

it("shows results by day, the newest first, also one that was entered late", () => {
  // Three sources of a day are mixed: the result's own date, the date of the heading section
  // before it, and the record's time. The second record is of 1 March, but its heading moves the
  // result to 28 February.
  const records = [
    on("2024-03-05T09:00:00", lv("[GLU] Glukóza", "6,1"), lv("Late", "1", { date: date("2020-01-02") })),
    on("2024-03-01T09:00:00", section("b-lv", { date: date("2024-02-28") }), lv("[GLU] Glukóza", "5.4")),
    on("2022-03-01T09:00:00", lv("[GLU] Glukóza", "5")),
  ];
  const table = lvTable(records);
  expect(read(table)).toEqual([
    ["Dátum", "Glukóza", "Late"],
    ["05.03.24", "6,1", ""],
    ["28.02.24", "5.4", ""],
    ["01.03.22", "5", ""],
    ["02.01.20", "", "1"],
  ]);
  // Comma and point both give a number, while the missing cell has none, so a chart gets a gap
  // there and not a zero.
  expect(table.body.map((row) => row[1]?.number)).toEqual([6.1, 5.4, 5, undefined]);
});

it("takes the record's day for a result whose date can't be read", () => {
  const unreadable: FieldDraft = ["marec", { propValue: "marec" }];
  const records = [
    on("2024-03-05T09:00:00", lv("K", "4,1")),
    on("2024-03-02T09:00:00", lv("K", "4,2", { date: unreadable })),
    on("2024-03-01T09:00:00", lv("K", "4,3")),
  ];
  expect(read(lvTable(records)).slice(1)).toEqual([
    ["05.03.24", "4,1"],
    ["02.03.24", "4,2"],
    ["01.03.24", "4,3"],
  ]);
});

it("keeps the corrected result of a day, and the last one within a record", () => {
  const taken = { date: date("2024-03-01") };
  // Three results compete for 1 March. The newer record beats the older one with "9,9", and within
  // it the later "4,5" beats "4,4".
  const records = [
    on("2024-03-09T09:00:00", lv("K", "4,4", taken), lv("K", "4,5", taken)),
    on("2024-03-02T09:00:00", lv("K", "9,9", { ...taken, rank: "H" })),
  ];
  const table = lvTable(records);
  expect(read(table)).toEqual([
    ["Dátum", "K"],
    ["01.03.24", "4,5"],
  ]);
  // The flagged "9,9" lost, so its flag must not mark the column either.
  expect(table.head[1]?.hasProblems).toBe(false);
});

it("keeps the result of the later report, also where its record bears an earlier day", () => {
  const taken = { date: date("2024-03-02") };
  // The property dLab holds the time of the report; without an argument the heading has none.
  const from = (dLab?: string) => section("b-lv", {}, dLab ? { dLab: `${dLab}T12:00:00.000Z` } : {});
  // Row 0 is the heading, so this is the first test's value on the newest day.
  const shown = (...records: Hr[]) => read(lvTable(records)).at(1)?.[1];
  const wrong = [from("2024-03-03"), lv("K", "6,9", { ...taken, rank: "H" })];
  const right = [from("2024-03-04"), lv("K", "4,1", taken)];
  // The report of 4 March wins over that of 3 March in both arrangements, so the records' days
  // don't decide.
  expect(shown(on("2024-03-02T09:00:00", ...wrong), on("2024-03-01T09:00:00", ...right))).toBe("4,1");
  expect(shown(on("2024-03-02T09:00:00", ...right), on("2024-03-01T09:00:00", ...wrong))).toBe("4,1");
  // Typed by hand, and taken in before the reports' times were kept.
  const typed = [from(), lv("K", "5", { date: ["", { propValue: "2024-03-02T00:00:00" }] })];
  // A date without a text, together with a heading without dLab, marks the value typed by hand. It
  // stays in front of the report.
  expect(shown(on("2024-03-02T09:00:00", ...typed), on("2024-03-01T09:00:00", ...right))).toBe("5");
  const before = [from(), lv("K", "6,9", taken)];
  expect(shown(on("2024-03-02T09:00:00", ...before), on("2024-03-01T09:00:00", ...right))).toBe("4,1");
  // Taken over into a visit, where it has the name of the code list.
  const visit = on("2024-03-05T09:00:00", lv("[7] Kálium", "6,9", taken));
  // Gives the reports the days from 2 March on, one for each value: "6,9" is of 2 March and "4,1"
  // of 3 March.
  const results = (...values: string[]) =>
    values.flatMap((value, place) => [from(`2024-03-0${place + 2}`), lv("[7] K", value, taken)]);
  // The visit repeats "6,9" from the first report under the same code 7. Though its record is
  // newer, the second report's "4,1" stays, and the column is named after the report.
  expect(read(lvTable([visit, on("2024-03-02T09:00:00", ...results("6,9", "4,1"))]))).toEqual([
    ["Dátum", "K"],
    ["02.03.24", "4,1"],
  ]);
  expect(shown(visit, on("2024-03-02T09:00:00", ...results("6,9")))).toBe("6,9");
});

it("keeps results under another surname in columns of their own", () => {
  const taken = { date: date("2024-03-02") };
  const heading = (lab: string) => section("b-lv", { lab }, { dLab: "2024-03-03T12:00:00.000Z" });
  const own = [heading("Údolie"), lv("Bilirubín (celkový)", "12", taken)];
  const strange = [heading("Údolie, na meno Kováčik &amp; Nová"), lv("Bilirubín (celkový)", "310", taken)];
  const table = lvTable([on("2024-03-02T09:00:00", ...own, ...strange)]);
  expect(read(table)).toEqual([
    ["Dátum", "Bilirubín (celkový)", "Bilirubín (celkový) (na meno Kováčik & Nová)"],
    ["02.03.24", "12", "310"],
  ]);
  // Only the last pair of parentheses moves to a line of its own, with the pair inside it left
  // alone. This heading is markup, so "&" is escaped here and plain in label.
  expect(table.head[2]?.labelTable).toBe("Bilirubín (celkový)<br>na meno Kováčik &amp; Nová");
});

it("tells problems: flags, priorities, and texts other than a negative finding", () => {
  const records = [
    on(
      "2024-03-05T09:00:00",
      lv("A", "1"),
      lv("B", "2", { rank: "H", comment: "po jedle<br>" }),
      lv("C", "3", {}, { priority: 10 }),
      lv("D", "pozit. <img src=x onerror=alert(1)>", { comment: "opakovať" }),
      lv("E", "Negatívny"),
      lv("F", "", { rank: "H" }),
    ),
  ];
  // A text moves from the value to the info, with the comment behind it. D loses its image tag and
  // counts as a problem, E is a text too but a negative one.
  const table = lvTable(records);
  expect(read(table)).toEqual([
    ["Dátum", "A", "B", "C", "D", "E", "F"],
    [
      "05.03.24",
      "1",
      "2 i:po jedle<br> (H) warning",
      "3 priority",
      "i:pozit.<br>opakovať",
      "i:Negatívny",
      "(H) warning",
    ],
  ]);
  const heads = (choice: object) =>
    chooseColumns(table, { ...all, ...choice }).head.map(({ label }) => label);
  // F has a flag but no value, so it is missing from all three choices although it is a problem.
  expect(heads({})).toEqual(["Dátum", "A", "B", "C", "D", "E"]);
  expect(heads({ problemOnly: true })).toEqual(["Dátum", "B", "C", "D"]);
  // Problems move forward while the order within both groups stays: B, C, D, then A, E. The date
  // counts as a problem and so keeps its place in front.
  expect(heads({ problemLeft: true })).toEqual(["Dátum", "B", "C", "D", "A", "E"]);
});

it("shows each measurement of the body, under the editor's names", () => {
  // Two sections in one record make two rows of the same day, unlike laboratory results, which
  // share one row.
  const records = [
    on("2024-03-05T09:00:00", section("zfp", { weight: "80,5" }), section("zfp", { weight: "81" })),
    on("2023-03-05T09:00:00", section("zfp", { weight: "79", height: "180" })),
  ];
  const table = chooseColumns(zfpTable(records), all);
  expect(table.head.map(({ labelTable }) => labelTable)).toEqual(["Dátum", "hmotnosť<br>kg", "výška<br>cm"]);
  expect(read(table).slice(1)).toEqual([
    ["05.03.24", "80,5", ""],
    ["05.03.24", "81", ""],
    ["05.03.23", "79", "180"],
  ]);
  // Without records only the date column is left, since it counts as filled.
  expect(chooseColumns(zfpTable([]), all).head).toHaveLength(1);
});
