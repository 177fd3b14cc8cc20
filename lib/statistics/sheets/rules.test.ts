/*
 * Builds the overview sheets from invented patients and checks the cells that single rules decide.
 * Calls of add collect patients and calls of expectRow collect expected rows while the module
 * loads; beforeAll then writes the recovery files and builds the sheets once for all tests. The
 * later tests look at sums, order and whole rows, so a patient added for one rule can change their
 * results too. At the end the stored values of formulas are compared with a new calculation.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import type { DemoPatient } from "../../../demo/cast.ts";
import {
  aid,
  capitation,
  capitationEnd,
  content,
  type DemoSection,
  diagnosis,
  drug,
  lab,
  permanent,
  procedure,
  reminder,
  unreadResults,
  vaccination,
} from "../../../demo/records.ts";
import { buildOverviews, calculateAnew, type Row } from "../../../test/overviews.ts";

// Today is 2026-05-13 for all expectations, which is what a formula gives where nothing was done
// before. Just Date is faked, so real timers still run for the asynchronous work.
vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-05-13T10:00:00") });
const root = mkdtempSync(join(tmpdir(), "olva-overviews-"));
afterAll(() => rmSync(root, { recursive: true }));

/** Patients who were made for one rule each. */
const patients: DemoPatient[] = [];
/**
 * A time without a zone is read as local; the bare day would mean midnight by UTC.
 */
const local = (day: string) => new Date(`${day}T00:00`);
type Visit = [when: string, ...sections: DemoSection[]];

/**
 * The code comes from the number of patients so far, so it is unique unless fields give another
 * one. Fields are spread over the defaults and can replace any of them, but not the records. A
 * visit given as a bare day takes place at 09:00 local time.
 */
function add(lastName: string, fields: { [name: string]: unknown }, ...visits: Visit[]): void {
  const code = `X${String(patients.length).padStart(4, "0")}`;
  const data = visits.map(([when, ...sections]) => ({
    time: new Date(when.includes("T") ? when : `${when}T09:00`).toISOString(),
    owner: "MUDr. Lipová",
    type: "examination",
    state: 1,
    billTo: fields["billTo"] ?? "25",
    data: content(sections),
  }));
  patients.push({
    code,
    lastName,
    firstName: "Ján",
    gender: "male",
    birthDate: "1970-05-05",
    billTo: "25",
    ...fields,
    __: { hrs: { data }, appointments: { data: [] } },
  });
}
const done = (code: string, name = "") => procedure(code, name);
const ours = capitation(local("2020-01-01"));
/**
 * Turns the code of a section from text into a number, since queries have to find both spellings.
 */
const numbered = (section: DemoSection): DemoSection => {
  const id = section.value["id"]!;
  return {
    ...section,
    value: { ...section.value, id: { ...id, props: { ...id.props, id: Number(id.props?.["id"]) } } },
  };
};

/** Cells of the one row that a patient has in a sheet; nothing where he has none. */
const cells: [lastName: string, sheet: string, row: Row | undefined][] = [];
/**
 * Belongs to the patient added last, so it must follow his add directly.
 */
const expectRow = (sheet: string, row: Row | undefined) =>
  cells.push([patients.at(-1)!.lastName, sheet, row]);

// The last check is on 2023-03-10 and the claim comes two years later: on 1 January for 24 and 25,
// on the first of the month for 27, and on the same day where no insurer is known. 2521 has to be
// treated as 25. The older check from 2021 must not win.
for (const [billTo, due] of [
  ["24", "2025-01-01"],
  ["25", "2025-01-01"],
  ["27", "2025-03-01"],
  ["2521", "2025-01-01"],
  ["", "2025-03-10"],
]) {
  add(
    `Prehliadka ${billTo}`,
    { billTo },
    ["2023-03-10", ours, numbered(done("160"))],
    ["2021-03-10", done("160")],
  );
  expectRow("Preventívky", { "Naposledy 160": "2023-03-10", "Nárok od": due });
}
// 22:00 UTC on 30 May is already 31 May here. With no check before, the claim starts today, when
// he is still 39, so the list for those under 40 applies.
add("Neprehliadnutý", { birthDate: "1986-05-30T22:00:00.000Z", billTo: "27" }, ["2023-03-10", ours]);
expectRow("Preventívky", { Narodený: "1986-05-31", "Nárok od": "2026-05-13", "Nárok na": "160,3671" });
add("Nenarodený", { birthDate: "" }, ["2023-03-10", ours]);
expectRow("Preventívky", { Vek: undefined, "Vek nabudúce": undefined });

add("Zrušený", {}, ["2023-03-10", ours], ["2024-03-10", done("160")]);
// State 2 marks a cancelled record, whose check must not count.
patients.at(-1)!.__.hrs.data[1]!["state"] = 2;
expectRow("Preventívky", { "Naposledy 160": undefined });
add("Odišiel", {}, ["2023-03-10", ours], ["2024-03-10", capitationEnd(local("2024-03-10"))]);
expectRow("Preventívky", undefined);
// The end of the old agreement is written after the beginning of the new one.
const changed = local("2024-03-10");
add("Prešiel", {}, ["2024-03-10T08:00", capitation(changed)], ["2024-03-10T08:10", capitationEnd(changed)]);
expectRow("Tetanus", { Najbližšie: "2026-05-13" });
add("Očkovaný", {}, ["2024-03-10", ours, vaccination("T", "Tetanus", local("2012-07-03"))]);
// The next dose is expected fifteen years after the last one.
expectRow("Tetanus", { "Naposledy očkovaný": "2012-07-03", Najbližšie: "2027-07-03" });

/**
 * The days are those of the test, of the check 160 and of the reminder. A case without a state
 * must be missing from the sheet. Prvý and Druhý stand on both sides of a month's border: on
 * 2026-05-13 a check from 14 April is still in its first month, one from 13 April already in its
 * second.
 */
const fobs: [
  lastName: string,
  code: string,
  tested: string,
  checked: string,
  note: string,
  state?: string,
][] = [
  ["Negatívny", "159z", "2026-02-10", "", ""],
  ["Pozitívny", "159a", "2026-02-10", "", "", "pozitívny"],
  ["Nevrátil", "159x", "2026-02-10", "", "2026-01-09", "nevrátil, aktívna pripomienka zo dňa 09.01.26"],
  ["Vydaný", "159x", "2026-02-10", "2026-02-10", "2026-02-10", "nevrátil a nevykázané"],
  ["Nevydaný", "159", "2025-02-10", "2026-02-10", "", "nevydané pri poslednej PP"],
  ["Prvý", "90130X", "2026-04-14", "2026-04-14", "", "nevrátené v 1. mesiaci od PP"],
  ["Druhý", "159", "2026-04-13", "2026-04-13", "", "nevrátené v 2. mesiaci od PP"],
  ["Neznámy", "159", "2026-04-13", "", "", "???"],
];
for (const [lastName, code, tested, checked, note, state] of fobs) {
  add(
    lastName,
    {},
    [tested, code === "159" ? numbered(done(code)) : done(code)],
    ...(checked ? [[checked, done("160")] as Visit] : []),
    ...(note ? [[note, reminder("FOB test vydaný&nbsp;", local(note))] as Visit] : []),
  );
  expectRow("FOB", state ? { Vyhodnotenie: state } : undefined);
}

const pressure = diagnosis("I10", "Hypertenzia");
add(
  "Tlak",
  { billTo: "24" },
  ["2025-06-10", ours, pressure, done("10")],
  ["2026-01-10", diagnosis("J00", ""), done("62"), diagnosis("I11.9", ""), done("H0003")],
);
// Procedure 10 from 2025-06-10 is due again after a year. The cells for H0003 stay empty with
// insurer 24, although it was done.
expectRow("Hypertonici", {
  "Budúce 10": "2026-06-10",
  "Budúce H0003": undefined,
  "Vek pri H0003": undefined,
  "TD/VD": 2,
});
// J00 stands between the hypertension and procedure 10 here, so the procedure is not taken as done
// for the hypertension and is due today.
add("Nádcha", { billTo: "24" }, ["2025-06-10", ours, pressure, diagnosis("J00", ""), done("10")]);
expectRow("Hypertonici", { "Naposledy 10": undefined, "Budúce 10": "2026-05-13" });

// The permanent diagnosis was cancelled; what later visits say counts.
const cancelling = (code: string): DemoSection => ({
  ...permanent(code, "", local("2019-02-03")),
  code: "xtd",
});
// Both lose the permanent I10 in 2020. A later J00 takes the patient off the sheet, while a later
// I11.9 keeps him there.
for (const [lastName, later] of [
  ["Vyliečený", "J00"],
  ["Znova tlak", "I11.9"],
] as const) {
  add(lastName, {}, ["2020-01-10", ours, cancelling("I10"), pressure], ["2026-01-10", diagnosis(later, "")]);
  expectRow("Hypertonici", later === "J00" ? undefined : { "TD/VD": 2, "Budúce H0003": "2026-05-13" });
}

const found = permanent("I48.0", "", local("2015-02-03"));
// The same diagnosis is entered again a month after it was cancelled, so he is listed and its
// first date, 2015-02-03, stands. The next patient lacks that second entry and must be missing.
add(
  "Prepoistený",
  {},
  ["2018-01-10", ours, found],
  ["2024-01-10", cancelling("I48.0")],
  ["2024-02-10", found],
);
expectRow("POCT-INR", { "Odo dňa": "2015-02-03", "Budúce H0007": "2026-05-13" });
add("Prestal", {}, ["2018-01-10", ours, found], ["2024-01-10", cancelling("I48.0")]);
expectRow("POCT-INR", undefined);

add("Zrážanlivý", { billTo: "27" }, [
  "2026-01-31",
  ours,
  permanent("I48.0", "", local("2019-02-03")),
  done("3842a"),
]);
// A month after 31 January is 31 February, which DATE carries over to 3 March. H0007 has no
// formula for insurer 27, so its cell is empty.
expectRow("POCT-INR", { "Budúce 3842a": "2026-03-03", "Budúce H0007": undefined, "Odo dňa": "2019-02-03" });
add("Tuky", {}, [
  "2026-01-31",
  permanent("E78.0", "", local("2019-02-03")),
  lab("LDL", "S-LDL&nbsp;&amp; iné", "&lt;1,5", local("2026-01-31")),
]);
// Entities of the stored markup must come out as plain characters. Six months after 31 January is
// 31 July, with nothing to carry over. He has no capitation and is listed all the same.
expectRow("Lipidémia", {
  "Názvy testov": "[LDL] S-LDL & iné",
  "Výsledky testov": "<1,5",
  "Najbližši test": "2026-07-31",
});
add("Laboratórny", {}, [
  "2026-05-12",
  unreadResults(local("2026-05-12")),
  lab("CRP", "C-reaktívny", "86", local("2026-05-12"), "H"),
  lab("GLU", "Glukóza", "5", local("2026-05-12")),
]);
// CRP has a rank and counts as a problem, glucose has none. The name is cut after its first blank,
// which is kept, hence the blank at the end.
expectRow("Lab.výsledky", { "Zo dňa": "2026-05-12", Problematické: "[CRP] " });

/**
 * An entry without a row must not appear in the sheet, as with the nine-digit number from 1948. In
 * 761316 the month would be 13, so it is no birth number at all.
 */
const numbers: [rc: string, code: string, row?: Row][] = [
  // The missing check digit was filled up with a zero.
  [
    "480512/1230",
    "4805121230",
    {
      "Teraz Validné": "je to RČ: áno, kontrolný súčet: starý formát",
      RČ: "480512/123",
      Kód: "480512123",
      "Dat.nar.": "1948-05-12",
      Pohlavie: "m",
    },
  ],
  ["480512/123", "480512123"],
  ["760216/1234", "7602161234", { "Teraz Validné": "je to RČ: áno, kontrolný súčet: zle" }],
  ["761316/1234", "7613161234", { "Teraz Validné": "je to RČ: nie, kontrolný súčet: zle" }],
  ["", "X1-CZ", { "Teraz Validné": "cudzinec" }],
  ["", "X2", { "Teraz Validné": "prázdne RČ" }],
];
for (const [rc, code, row] of numbers) {
  add(`RČ ${code}`, { rc, code });
  expectRow("Problémové RC", row);
}
// Has the birth number of the first entry above, written without the slash, and must be offered
// for joining with that patient's code.
add("Dvojitý", { rc: "4805121230", ts: 1 });
expectRow("Duplicitný pacienti", { "Akcia: nič": "spoj: 4805121230" });

// Month ends and leap years, by which formulas of dates differ.
const days = [
  "1944-02-29",
  "1961-08-31",
  "1962-12-30",
  "1990-02-28",
  "2001-01-31",
  "2024-02-29",
  "2025-03-31",
];
// Seven birth dates with five last days make 35 patients. They have no expected rows of their own;
// their formulas are compared in the last test. The insurer changes with the sum of both
// positions, so the dates meet different formulas.
for (const [place, birthDate] of days.entries()) {
  for (const [more, last] of [
    "2024-02-29",
    "2025-02-28",
    "2025-08-31",
    "2025-12-30",
    "2026-05-13",
  ].entries()) {
    const codes = ["160", "H0003", "H0004", "H0007", "3842a", "10"].map((code) => done(code));
    const billTo = ["24", "25", "27"][(place + more) % 3];
    const long = ["I10", "I48.0", "E78.0"].map((code) => permanent(code, "", local(last)));
    const test = lab("LDL", "LDL", "1", local(last));
    add("Dátum", { birthDate, billTo }, [
      last,
      ours,
      ...long,
      pressure,
      ...codes,
      test,
      vaccination("T", "Tetanus", local(last)),
    ]);
  }
}

// 2024-05-01 is the first day the sheet looks back to, so the case from 30 April must be left out,
// though it is in the same reporting week.
for (const [lastName, when, ...codes] of [
  // On a Friday, for which the next week's Thursday stands.
  ["Chrípka", "2026-05-08", "J10.1", "J00"],
  ["Tiež chrípka", "2026-05-08", "J11"],
  ["Zápal", "2026-05-13", "J20.9", "J18"],
  ["Dávna nádcha", "2024-05-01", "J00"],
  ["Pridávna nádcha", "2024-04-30", "J00"],
] as const) {
  const birthDate = lastName === "Zápal" ? "" : "1970-05-05";
  add(lastName, { birthDate }, [when, ...codes.map((code) => diagnosis(code, ""))]);
}
// The day of the vaccination differs from that of the visit, 2026-05-12, and decides the week:
// Thursday 7 May closes one, Friday 8 May opens the next, reported on 14 May.
for (const [gender, code, given] of [
  ["female", "FLU", "2026-05-08"],
  ["male", "FLU", "2026-05-07"],
  ["male", "CHR", "2026-05-07"],
  ["female", "CHR", "2026-05-07"],
  ["male", "T", "2026-05-07"],
] as const) {
  add("Vakcína", { gender, birthDate: "1950-05-05" }, [
    "2026-05-12",
    vaccination(code, "Skúšobná", local(given)),
  ]);
}

// Midnight on 1 April is still 31 March by UTC, yet both entries belong to April.
add("Neskorý", {}, ["2026-04-01T00:00", done("L1", "Dopísaný"), drug("L2", "Dopísaný", "1-0-0")]);

const again = diagnosis("U99.9", "");
add(
  "Áno",
  {},
  ["2026-02-03", again, aid("B20002", 3, "")],
  ["2026-03-03", again, aid("B20002", 4, ""), aid("B20005", 1, "")],
);
// In February the aid came with I10 and not U99, so just the March one is listed. Čas was added
// before Cas and is expected first: the names sort as equal and the code decides.
add("Čas", {}, ["2026-02-03", pressure, aid("B20002", 3, "")], ["2026-03-03", again, aid("B20002", 5, "")]);
add("Cas", {}, ["2026-03-03", again, aid("B20002", 6, "")]);

let sheets: Awaited<ReturnType<typeof buildOverviews>>;
const folder = join(root, "cases");
beforeAll(async () => {
  // The files lie one folder deeper, so the search has to go down. The .bak file is counted too.
  const recovery = join(folder, "data/ez-recovery/A111");
  mkdirSync(recovery, { recursive: true });
  const refusal = "Error: <kodChyby>E9</kodChyby><nazov>Chyba</nazov>";
  for (const [name, msg, ezIdPatient, created] of [
    ["1.json", "Error: offline", "1", "2026-05-10T22:30:00.000Z"],
    ["2.json.bak", "Error: offline", "1", "2026-05-11T10:00:00.000Z"],
    [
      "3.json",
      `${refusal}<detail><a>Prvá</a><a>Druhá</a><b>Tretia</b><c/></detail>`,
      "2",
      "2026-05-11T10:00:00.000Z",
    ],
    ["4.json", refusal, "3", "2026-05-11T10:00:00.000Z"],
    ["5.json", null, "3", "2026-05-11T10:00:00.000Z"],
  ])
    writeFileSync(
      join(recovery, name!),
      JSON.stringify({ action: "zapisVysetrenie", msg, ezIdPatient, created }),
    );
  // Broken JSON, like the null message of 5.json, must cost that one file and not the sheet.
  writeFileSync(join(recovery, "6.json"), "{");
  sheets = await buildOverviews(folder, patients, (name, ...more) => join(folder, "data", name!, ...more));
});

it.each(cells)("shows %s in %s", (lastName, sheet, row) => {
  // Finds the first patient of that name, so a name with an expected row may be used once.
  const { code } = patients.find((patient) => patient.lastName === lastName)!;
  // Sheets that propose corrections show the stored code under "Teraz Kód" and the corrected one
  // under "Kód", so the former is tried first.
  const found = sheets[sheet]!.filter((own) => (own["Teraz Kód"] ?? own["Kód"]) === code);
  expect(found).toHaveLength(row ? 1 : 0);
  if (row)
    expect(Object.fromEntries(Object.keys(row).map((header) => [header, found[0]![header]]))).toEqual(row);
});

const rowsOf = (sheet: string, isWanted: (row: Row) => boolean = () => true) =>
  sheets[sheet]!.filter(isWanted).map((row) => Object.values(row).join(" "));

it("counts a record whose time is only a day for that day", () => {
  const isLate = (row: Row) => Object.values(row).some((value) => /Dopísan/.test(String(value)));
  expect(rowsOf("Výkony po dňoch", isLate)).toEqual([expect.stringMatching(/^2026-04-01 1 4 2026 25 L1 1 /)]);
  expect(rowsOf("Predp.lieky", isLate)).toEqual([expect.stringMatching(/^2026 04 L2 /)]);
  expect(rowsOf("Výkon užívateľa", isLate)).toEqual([expect.stringMatching(/^01\.04\.2026 /)]);
});

it("counts diseases by the weeks in which they are reported", () => {
  const weeks = ["2026-05-14", "2024-05-02", "2024-04-30"];
  // Chrípka has J10.1 and J00 in one visit and counts once, with Tiež chrípka making 2. Zápal has
  // no birth date and falls into the older group.
  expect(rowsOf("Respiračné hlásenie", (row) => weeks.includes(row["Ku dňu"] as string))).toEqual([
    "2026-05-14 vek >=60 0 0 1",
    "2026-05-14 vek <60 2 2 0",
    "2024-05-02 vek <60 1 0 0",
  ]);
});

it("counts vaccinations by the day on which they were given", () => {
  expect(
    rowsOf("Vykonané očkovanie obyvateľstva", (row) => String(row["Typ očkovania"]).includes("Skúšobná")),
  ).toEqual([
    "2026-05-07 [CHR] Skúšobná * vek >=60 2",
    "2026-05-14 [FLU] Skúšobná žena vek >=60 1",
    "2026-05-07 [FLU] Skúšobná muž vek >=60 1",
    "2026-05-07 [T] Skúšobná muž * 1",
  ]);
});

it("lists aids once for each patient", () => {
  const rows = sheets["Pomôcky - príprava"]!.map((row) =>
    [row["Kód pom."], row["Kusov"], row["Farba"]].join(" "),
  );
  expect(rows).toEqual(["B20002 4 a", "B20005 1 a", "B20002 5 b", "B20002 6 a"]);
});

it("tells what the national system answered", () => {
  expect(rowsOf("eZdravie Recovery")).toEqual([
    "2026-05-11 2 1 Error: offline zapisVysetrenie",
    "2026-05-11 1 1 Prvá;Tretia zapisVysetrenie",
    "2026-05-11 1 1 E9;Chyba zapisVysetrenie",
  ]);
});

it("adds up points by months and insurers", () => {
  const sum = (sheet: string, column: string) =>
    sheets[sheet]!.reduce((total, row) => total + Number(row["Mesiac"] === "Rok" ? 0 : row[column]), 0);
  // The row "Rok" is left out, as it would add the months a second time.
  expect(sum("Výkony po dňoch", "Body celkom")).toBeGreaterThan(0);
  expect(sum("Body po mesiacoch", "Spolu")).toBe(sum("Výkony po dňoch", "Body celkom"));
});

it("calculates every formula as LibreOffice does", async () => {
  const formulas = await calculateAnew(folder);
  // An empty list of formulas would pass the comparison below, so their number is checked first.
  expect(formulas.length).toBeGreaterThan(500);
  expect(formulas.filter(({ stored, calculated }) => stored !== calculated)).toEqual([]);
});
