/** Records and the summary chips and events that they give, on 12 June 2024 at 10:00. Run in Node and in a page. */
import { type FieldDraft, hr, patient, type SectionDraft, section, td, vd, vv } from "../../test/builders.ts";
import { calculatePatientBilance } from "../patient-bilance.ts";
import { collectEvents, datesAreInRange, type EventHelpers } from "../patient-events.ts";
import { calculatePatientSummary } from "../patient-summary.ts";
import { Chart, calcSCORE, collectInput } from "../score-calculator.ts";
import { ages, cholesterols, pressures, scoreSr } from "../score-sr.ts";
import type { Hr, Patient } from "../types/record.ts";
import type { Sessions, StateInfo } from "./types.ts";

/**
 * The cases only compute. Whoever takes the outcomes has to compare `expected` with `got` by
 * structure, since both sides are freshly built arrays and objects.
 */
export interface Outcome {
  /**
   * Not unique: rows for one summary key share its name.
   */
  name: string;
  expected: unknown;
  got: unknown;
}

/**
 * A time without a zone is read as local, so the ISO text depends on the machine: two hours ahead
 * of UTC, 08:00 becomes 06:00Z. Expected values go through here for that reason; a literal UTC
 * text would hold in one zone only.
 */
const iso = (time: string) => new Date(time).toISOString();
/**
 * A field as the pair of shown label and props. `code("I10")` gives the label `[I10]`, the blank
 * before the missing name being trimmed, and `{ id: "I10" }`. `codeOf` reads the id from the
 * props, so plain text such as "bez kódu" stands for an item without a code.
 */
const code = (id: string | number, name = ""): FieldDraft => [`[${id}] ${name}`.trim(), { id }];
/**
 * Local midnight of the day, whose ISO text can bear the date before it east of UTC. Such a field
 * outranks the time of the record: the flu vaccination written on 2024-01-02 but dated 2019-11-05
 * loses to the undated one of 2023-10-02.
 */
const date = (day: string): FieldDraft => [day, { propValue: iso(`${day}T00:00:00`) }];
/**
 * The label becomes text while `propValue` keeps its type. The cases use both `chosen(0)` and
 * `chosen("0")`, because a stored choice may be a number or a string and has to mean the same.
 */
const chosen = (propValue: string | number): FieldDraft => [String(propValue), { propValue }];

/** A record of the day; its id is the day. */
const on = (day: string, ...sections: SectionDraft[]): Hr => ({
  ...hr(...sections),
  time: iso(`${day}T08:00:00`),
});
/**
 * Ids are cut from the UTC text of the time. 08:00 local keeps its date up to eight hours ahead of
 * UTC, and the expected `hrId` values rely on that. Records of one case need different days, as a
 * later one would replace the earlier. The order of the list is kept, and some cases put the newer
 * record first on purpose.
 */
const keyed = (records: Hr[]): Sessions =>
  Object.fromEntries(records.map((record) => [record.time?.slice(0, 10) ?? "", record]));

/**
 * What a row changes against the defaults; `run` unpacks it, and a row without it gets the
 * builder's patient and an empty earlier summary.
 */
interface Given {
  patient?: Partial<Patient>;
  /**
   * The user, the open record, the month and what the plugin sent. `undefined` is handed on when a
   * row leaves it out.
   */
  state?: StateInfo;
  /** What an earlier run left. */
  before?: object;
  /** Keys worked out beside the one that is looked at. */
  also?: string[];
}

/**
 * An expected note of a diagnosis. The day serves as `hrId` too, because `keyed` uses it as the
 * id. Section ids count positions within the record from `s0`, so `s1` is the second section of
 * that day.
 */
const noteOf = (day: string, sectionId: string, text = "") => ({
  text,
  d: iso(`${day}T08:00:00`),
  data: { hrId: day, sectionId },
});
/**
 * The expected reminder. With `last` it points to the record of the claimed check-up and is due at
 * 08:00, the hour of that record; without it the day is the present moment, which holds only while
 * the clock stands still. For example, H0004 of 2023-06-02 plus 12 months is 2024-06-02, already
 * past, so severity 3; H0003 of the same day plus 24 months is 2025-06-02, so 1. Insurer 27 has
 * its own diagnoses: E66 before procedure 10 counts there even for `lipidemia`, but not for
 * insurer 24.
 */
const dispensary = (
  tag: string,
  label: string,
  td: string,
  severity: number,
  last?: [day: string, vv: string, due: string],
) => ({
  label,
  poznamky: [
    {
      d: iso(last ? `${last[2]}T08:00:00` : "2024-06-12T10:00:00"),
      data: { tag, hrId: last ? last[0] : null },
      severity,
    },
  ],
  templateVars: last ? { td, lastVv: last[1], lastVvDate: iso(`${last[2]}T08:00:00`) } : { td },
});

/**
 * The value is text, as typed. An empty one stands for a section in which nothing was measured, so
 * an older record has to supply the pressure.
 */
const pressure = (sys: string) => section("zfp", { sys });
/**
 * Laboratory values come as text with a decimal comma, such as `8,5`. The name tells which test it
 * is: `S-CHOL-HDL` is only a fraction of the cholesterol and must not be taken for the total.
 */
const cholesterol = (value: string, name = "S-CHOL celkový") => section("lv", { id: name, value });
/**
 * Makes `isGeneralPractitioner` true, so that rows with this user expect `isPayable`; rows without
 * it expect the key to be absent.
 */
const practitioner = { info: { specialization: "020" } };
/**
 * The standing diagnosis that feeds `summary.td`, then the diagnosis of the visit, which has to
 * come before the procedure. In the first `hypertenzia` row the record of 2024-02-02 has H0004
 * ahead of its `vd`, so it is passed over and 2023-06-02 counts.
 */
const hypertension = [td("I10"), vd("I10")];

/** Summary key, the patient's records and what stands under the key. */
const summaries: [key: string, records: Hr[], expected: unknown, given?: Given][] = [
  ["last", [on("2024-01-02"), on("2024-03-04")], iso("2024-03-04T08:00:00")],
  [
    "print-zaznam-vysetrenia",
    [on("2024-01-02")],
    { posTop: 5 },
    { before: { "@my": { print: { "zaznam-vysetrenia": { posTop: 5 } } } } },
  ],
  [
    "kolono",
    [
      on("2023-01-02", section("pv", { typ: "kolono" })),
      on(
        "2024-01-02",
        section("pv", { typ: "ekg" }),
        section("pv", { typ: "kolono", date: date("2020-05-04") }),
      ),
    ],
    [
      {
        hrId: "2023-01-02",
        d: iso("2023-01-02T08:00:00"),
        time: iso("2023-01-02T08:00:00"),
        hrPreview: {
          pv: [{ id: "s0", order: 0, props: { type: "pv" }, value: { typ: { value: "kolono", props: {} } } }],
        },
        data: {},
      },
    ],
  ],
  ["oc-chr", [], undefined, { patient: { birthDate: undefined } }],
  ["oc-chr", [], [{ hrId: null, d: "---", severity: 2 }], { patient: { birthDate: "1964-06-12" } }],
  [
    "oc-chr",
    [on("2024-01-02", section("oc", { id: code("T") }))],
    undefined,
    { patient: { birthDate: "1984-06-12" } },
  ],
  [
    "oc-chr",
    [
      on("2023-10-02", section("oc", { id: code("chr") })),
      on("2024-01-02", section("oc", { id: code("CHR"), datum: date("2019-11-05") })),
    ],
    [{ hrId: "2023-10-02", d: iso("2023-10-02T08:00:00"), severity: 2 }],
  ],
  [
    "oc-chr",
    [on("2024-01-02", section("oc", { id: code("CHR"), datum: date("2019-11-05") }))],
    [{ hrId: "2024-01-02", d: iso("2019-11-05T00:00:00"), severity: 2 }],
  ],
  [
    "pn",
    [
      on("2024-01-02", section("pn", { id: "A1" }), section("pn", { id: "A2", date: date("2024-01-05") })),
      on("2024-01-20", section("xpn", { id: "A1&nbsp;" }), section("xpn", { id: "A9" })),
      on("2024-02-01", section("pn", { id: "A1" })),
    ],
    [
      {
        d: iso("2024-01-05T00:00:00"),
        data: { tag: "pn", hrId: "2024-01-02", sectionId: "s1", pnCislo: "A2" },
      },
    ],
  ],
  [
    "td",
    [
      on("2020-01-02", td("I10", { text: "prvá" }), td("E78"), section("td", { id: "bez kódu" })),
      on(
        "2021-01-02",
        section("td", {
          id: code("I10", "iný názov"),
          text: "druhá <script>x</script>",
          dispenzarizacia: chosen(0),
        }),
      ),
      on(
        "2022-01-02",
        section("xtd", { id: code("I10"), text: "prvá" }),
        section("xtd", { id: code("E78") }),
        section("xtd", { id: code("J45") }),
      ),
    ],
    [{ id: "I10", title: "", dispenzarizacia: 0, poznamky: [noteOf("2021-01-02", "s0", "druhá ")] }],
  ],
  // The note of the only one may say why it ends; of several it says which.
  [
    "td",
    [
      on("2020-01-02", td("E78", { text: "dieta" }), td("Z88", { text: "penicilín" })),
      on("2021-01-02", td("Z88", { text: "jód" })),
      on("2022-01-02", ...["E78", "Z88"].map((id) => section("xtd", { id: code(id), text: "omyl" }))),
    ],
    [
      {
        id: "Z88",
        title: "",
        dispenzarizacia: undefined,
        poznamky: [noteOf("2020-01-02", "s1", "penicilín"), noteOf("2021-01-02", "s0", "jód")],
      },
    ],
  ],
  [
    "td",
    [on("2024-01-02", td("Z32", { to: date("2024-06-11") }), td("Z33", { to: date("2024-06-12") }))],
    [{ id: "Z33", title: "", dispenzarizacia: undefined, poznamky: [noteOf("2024-01-02", "s1")] }],
  ],
  [
    "anam",
    [
      on("2020-01-02", section("oa", { text: "a" }), section("oa", { text: "b" })),
      on("2021-01-02", section("ra", { text: "" }), section("ra", { text: "c" })),
      on("2022-01-02", section("ra", { text: "&nbsp;<br>" }), section("oa")),
    ],
    {
      oa: [{ id: "s0", order: 0, props: { type: "oa" }, value: { text: { value: "a", props: {} } } }],
      ra: [{ id: "s1", order: 1, props: { type: "ra" }, value: { text: { value: "c", props: {} } } }],
    },
  ],
  [
    "ab",
    [on("2020-01-02", section("ab", { fajciar: chosen("1"), kava: "" })), on("2021-01-02", section("ab"))],
    [{ hrId: "2020-01-02", d: new Date("2020-01-02T08:00:00"), data: { fajciar: "1" } }],
  ],
  [
    "zfp",
    [
      on("2020-01-02", section("zfp", { sys: "120", height: "180" })),
      on("2021-01-02", section("zfp", { sys: "140", height: "0", weight: "" })),
    ],
    [
      { hrId: "2020-01-02", time: iso("2020-01-02T08:00:00"), data: { height: "180" } },
      { hrId: "2021-01-02", time: iso("2021-01-02T08:00:00"), data: { sys: "140" } },
    ],
  ],
  [
    "ko",
    [on("2020-01-02", section("ko", { meno: "Eva" }))],
    [
      {
        hrId: "2020-01-02",
        time: iso("2020-01-02T08:00:00"),
        data: { id: "s0", order: 0, props: { type: "ko" }, value: { meno: { value: "Eva", props: {} } } },
      },
    ],
  ],
  ["documents", [], { count: 2 }, { state: { pluginDocuments: { _data: { count: 2 } } } }],
  [
    "documents",
    [],
    "kept",
    { state: { pluginDocuments: { enabled: false } }, before: { documents: "kept" } },
  ],
  [
    "vv-totals",
    [
      on("2024-05-31", vv("60", { propBody: 100 }, 1)),
      on("2024-06-03", vv("60", { propBody: "100" }, 2), vv("25", { propBody: 50 }, 1)),
      on("2024-06-12", vv("60", { propBody: 100 }, 1), section("vv", {})),
    ],
    { value: { hr: { "60": { body: 100 } }, month: { "60": { body: 300 }, "25": { body: 50 } } } },
    { state: { currentPatientSession: "2024-06-12", dMonth: "2024/06" } },
  ],
  ["vv-totals", [on("2024-06-12")], { value: { hr: false, month: {} } }],
  ["vv-totals", [], undefined],
  [
    "poct-inr",
    [on("2024-04-02", vv("H0007"))],
    [
      {
        label: "POCT INR",
        poznamky: [
          { d: iso("2024-06-02T08:00:00"), data: { tag: "poct-inr", hrId: "2024-04-02" }, severity: 2 },
        ],
      },
    ],
    { before: { td: [{ id: "I48.0", poznamky: [] }] } },
  ],
  ["poct-inr", [on("2024-04-02", vv("H0007"))], undefined, { before: { td: [{ id: "I10", poznamky: [] }] } }],
  // The first rule of the insurer 25 ends the look-up, the second stands in when it is not met.
  [
    "hypertenzia",
    [
      on("2022-06-02", ...hypertension, vv("H0003")),
      on("2023-06-02", vd("I10"), vv("H0004")),
      on("2024-02-02", vv("H0004"), vd("I10")),
    ],
    [dispensary("hypertenzia", "HYPER", "I10", 3, ["2023-06-02", "H0004", "2024-06-02"])],
    { also: ["td"] },
  ],
  [
    "hypertenzia",
    [on("2023-06-02", ...hypertension, vv("H0003"))],
    [dispensary("hypertenzia", "HYPER", "I10", 1, ["2023-06-02", "H0003", "2025-06-02"])],
    { also: ["td"] },
  ],
  [
    "hypertenzia",
    [on("2023-06-02", td("I10", { dispenzarizacia: chosen("0") }))],
    [dispensary("hypertenzia", "HYPER - Disp. mimo", "I10", 1)],
    { also: ["td"], patient: { billTo: "27" } },
  ],
  [
    "hypertenzia",
    [on("2023-06-02", ...hypertension)],
    undefined,
    { also: ["td"], patient: { billTo: "26" } },
  ],
  [
    "lipidemia",
    [on("2023-11-02", td("E78"), vd("E66"), vv("10", { id: 10 }))],
    [dispensary("lipidemia", "LIPID ", "E78", 3, ["2023-11-02", "10", "2024-05-02"])],
    { also: ["td"], patient: { billTo: 27 } },
  ],
  [
    "lipidemia",
    [on("2023-11-02", td("E78"), vd("E66"), vv("10"))],
    [dispensary("lipidemia", "LIPID ", "E78", 3)],
    { also: ["td"], patient: { billTo: "24" } },
  ],
  // The newest filled values count, and the date of the one that completes them.
  [
    "score",
    [
      on("2021-01-02", section("ab", {}), pressure("180"), cholesterol("8,5")),
      on("2022-01-02", cholesterol("7,5")),
      on("2023-01-02", pressure("135"), cholesterol("", "Cholest-celk"), cholesterol("9", "S-CHOL-HDL")),
      on("2024-01-02", pressure("")),
    ],
    { score: 3, color: 4, date: iso("2021-01-02T08:00:00"), isPayable: true },
    {
      patient: { birthDate: "1970-06-13" },
      state: { currentUserIdentity: practitioner, currentPatientSession: "2024-01-02" },
    },
  ],
  [
    "score",
    [on("2023-06-13", section("ab", {}), pressure("185"), cholesterol("8,4"), vv("H0006"))],
    { score: 2, color: 3, date: iso("2023-06-13T08:00:00"), isPayable: false },
    {
      patient: { birthDate: "1986-06-12" },
      state: { currentUserIdentity: practitioner, currentPatientSession: "2023-06-13" },
    },
  ],
  ["score", [on("2023-06-13", section("ab", {}), pressure("185"))], undefined],
  // The laboratory has corrected the first one.
  [
    "score",
    [on("2023-06-13", section("ab", {}), pressure("180"), cholesterol("8"), cholesterol("4"))],
    { score: 14, color: 6, date: iso("2023-06-13T08:00:00") },
    { patient: { birthDate: "1957-06-12" } },
  ],
  // The first one may be somebody else's.
  [
    "score",
    [
      on("2023-06-13", section("ab", {}), pressure("180")),
      on(
        "2023-06-12",
        section("b-lv", { lab: "na meno Iná" }),
        cholesterol("8"),
        section("b-lv"),
        cholesterol("4"),
      ),
    ],
    { score: 14, color: 6, date: iso("2023-06-12T08:00:00") },
    { patient: { birthDate: "1957-06-12" } },
  ],
  [
    "score",
    [
      on("2022-06-13", section("ab", { fajciar: chosen("1") }), pressure("180"), cholesterol("8")),
      on("2023-06-13", section("ab")),
    ],
    { score: 14, color: 6, date: iso("2022-06-13T08:00:00") },
    { patient: { birthDate: "1970-06-13" } },
  ],
];

/**
 * The given fields are spread last, so a row could also replace `datum`.
 */
const certificate = (day: string, fields: { [name: string]: FieldDraft }) =>
  section("t-sposobilost-vodica", { datum: date(day), ...fields });
/**
 * Expected are the day, the shown value and, where there is one, the end of validity. In the first
 * row two certificates share the latest day and the earlier section is expected; `<b>` stays in
 * its value while the attributes of `<img>` go. Absent fields show as `-/-`, but two empty ones
 * give null. Sections without a date take the day of the record. "nespôsobilý" contains
 * "spôsobilý", so a plain search for the positive word would turn the last but one row round.
 */
const certificates: [sections: SectionDraft[], expected: unknown][] = [
  [
    [
      certificate("2024-01-02", { nesposobily: "C", obmedzene_sposobily: "<b>B</b><img src=x onerror=y>" }),
      certificate("2023-01-02", {}),
      certificate("2024-01-02", {}),
    ],
    ["2024-01-02", "<span>C/<b>B</b><img>"],
  ],
  [[certificate("2024-01-02", {})], ["2024-01-02", "<span>-/-"]],
  [
    [certificate("2024-01-02", { nesposobily: "", obmedzene_sposobily: "", platny: date("2029-01-02") })],
    ["2024-01-02", null, iso("2029-01-02T00:00:00")],
  ],
  [[section("t-drzanie-zbrane", { sposobily: chosen("0") })], ["2024-06-12", "-"]],
  [[section("t-drzanie-zbrane", { sposobily: chosen(1) })], ["2024-06-12", "+"]],
  [[section("t-drzanie-zbrane", { sposobily: "nespôsobilý" })], ["2024-06-12", "-"]],
  [[section("t-drzanie-zbrane", { sposobily: "spôsobilý" })], ["2024-06-12", "+"]],
];

/**
 * Works through both tables with a separate calculation for each row, then adds cases about the
 * run as a whole. The `pn` row covers three rules at once: `A1&nbsp;` ends `A1`, writing `A1`
 * again on 2024-02-01 does not reopen it, and an end without a start, `A9`, leaves no entry.
 */
function summaryCases(): Outcome[] {
  const run = (key: string, records: Hr[], { patient: fields, state, before, also = [] }: Given = {}) => {
    // Limits the calculation to the named keys. A `hypertenzia` row has to name `td` in `also`,
    // because the reminder reads the finished `summary.td`; this gives `{ hypertenzia: true, td:
    // true }`. The `poct-inr` rows put a ready `td` into `before` instead.
    const partial = { summary: Object.fromEntries([key, ...also].map((name) => [name, true])) };
    // The earlier summary is copied, so keys set during the run do not end up in the table. The
    // copy is shallow: lists inside it are still those of the row.
    return calculatePatientSummary(
      patient(fields),
      keyed(records),
      { sessions: true },
      { ...before },
      state,
      partial,
    );
  };
  const outcomes: Outcome[] = summaries.map(([key, records, expected, given]) => {
    const { data, errors } = run(key, records, given);
    // The errors are compared as well. A key that failed could otherwise pass for one that rightly
    // stays `undefined`.
    return { name: key, expected: [expected, []], got: [data[key], errors] };
  });
  for (const [sections, expected] of certificates) {
    // The key to look at is the code of the first section, so the sections of one row have to be
    // of one kind.
    const key = sections[0]?.code ?? "";
    const found = run(key, [on("2024-06-12", ...sections)]).data[key] as {
      d: string;
      value: string;
      data?: { platiDo?: string };
    }[];
    // The Swedish locale prints a day as 2024-01-02, in local time, which undoes the local
    // midnight of `date`; cutting the ISO text could give the day before. The end of validity is
    // added only when present, so the other rows stay pairs.
    const got = found.map(({ d, value, data }) => [
      new Date(d).toLocaleDateString("sv"),
      value,
      ...(data?.platiDo ? [data.platiDo] : []),
    ]);
    // The list around `expected` demands exactly one entry, also for the row with three
    // certificates.
    outcomes.push({ name: key, expected: [expected], got });
  }

  // Looks like the result of an earlier run. It has to come back untouched when no records were
  // handed over as new, and when only `td` is worked out, `pn` has to stay while `td` disappears
  // for want of records.
  const kept = { td: [], pn: [{ data: { pnCislo: "A1" } }] };
  // `sectionsOf` calls `map` on the sections, which a number does not have, so `pn` throws; the
  // empty `ko` is valid. The types forbid such a record, hence the cast.
  const broken = { "2024-01-02": { time: "2024-01-02", data: { pn: 5, ko: [] } } } as unknown as Sessions;
  // Null in place of the chosen keys lets the whole set run, apart from the excluded `ab`. One
  // error is expected, from `pn`. `vv-totals` comes after `pn` in the order of the transforms, so
  // its presence shows that the run went on, and `own`, which belongs to no transform, has to
  // survive.
  const failed = calculatePatientSummary(patient(), broken, { sessions: true }, { own: 1 }, {}, null, {
    excludedKeys: ["ab"],
  });
  outcomes.push(
    {
      name: "nothing new, nothing worked out",
      expected: { data: kept },
      got: calculatePatientSummary(patient(), {}, { patient: true }, kept),
    },
    {
      name: "only the chosen key",
      expected: [undefined, kept.pn],
      got: [run("td", [], { before: kept }).data.td, run("td", [], { before: kept }).data.pn],
    },
    {
      name: "a failing key leaves the others",
      expected: [1, 1, true],
      got: [failed.errors?.length, failed.data["own"], "vv-totals" in failed.data],
    },
  );
  return outcomes;
}

/**
 * Input of the chart by variable name. The index signature allows a cell to be built up one axis
 * at a time.
 */
interface Cell {
  [variable: string]: string | number | boolean;
}
/**
 * The names have to be those the chart reads, and each list has to run from lower to higher risk,
 * because `neighbours` takes the next entry for the riskier one. Sex is left out, as it is not a
 * step of that kind.
 */
const axes = { smoker: [false, true], age: ages, syst: pressures, cholest: cholesterols };
/**
 * The product of the axes: each round replaces a cell by one copy for each value of the axis. Two
 * cells, one for each sex, become four after `smoker`, and then grow by the length of each further
 * list.
 */
const cells = Object.entries(axes).reduce<Cell[]>(
  (list, [name, values]) => list.flatMap((cell) => values.map((value) => ({ ...cell, [name]: value }))),
  [{ sex: "m" }, { sex: "f" }],
);
/** Each cell with the next one along each axis. */
const neighbours = cells.flatMap((cell) =>
  Object.entries(axes).flatMap(([name, values]): [Cell, Cell][] => {
    // The value is found again by identity in the list it was taken from. For `smoker`, false is
    // at 0 and its neighbour is true; true is at 1, nothing follows, and the cell gives no pair on
    // this axis. The test is for `undefined`, so a neighbour of 0 or false would still count.
    const next = (values as unknown[])[(values as unknown[]).indexOf(cell[name]) + 1];
    return next === undefined ? [] : [[cell, { ...cell, [name]: next as number }]];
  }),
);

/**
 * Checks the chart by itself, then `calcSCORE` on values collected from records, and last a
 * property of the whole chart that single examples could not show.
 */
function scoreCases(): Outcome[] {
  const chart = new Chart(scoreSr);
  // The base that each row overrides in part: `{ age: 70 }` means a man of 70 who does not smoke,
  // with pressure 120 and cholesterol 4.
  const man = { sex: "m", smoker: false, age: 40, syst: 120, cholest: 4 };
  // Brings the three ways an evaluation can end to one comparable value: score and colour, the
  // text of the error, or what is missing. An explicit `undefined` in the row overrides the base,
  // which is how `smoker` gets lost.
  const cell = (data: object) => {
    const { result, error, missing } = chart.eval({ ...man, ...data });
    return result ? [result.SCORE, result.color] : (error ?? missing ?? result);
  };
  // An empty text and NaN count as given and end in a failed search; only `undefined` is reported
  // as missing, by the bare name of the variable.
  const cases: [data: object, expected: unknown][] = [
    [{}, [0, 1]],
    [{ age: 38, syst: 185, cholest: 8.4 }, [2, 3]],
    [{ age: 54, syst: 121, cholest: 6.1 }, [3, 4]],
    [{ age: 49, syst: 120, cholest: 5.1 }, [1, 2]],
    [{ age: 70 }, [4, 4]],
    [{ sex: "f", smoker: true, age: 61, syst: 161, cholest: 7.2 }, [13, 6]],
    [{ sex: "x" }, "3:match of value failed (sex=x)"],
    [{ syst: "" }, "2:search for value failed (syst)"],
    [{ cholest: Number.NaN }, "2:search for value failed (cholest)"],
    [{ smoker: undefined }, "smoker"],
  ];
  // NaN stands for a cell without a score. Comparisons with NaN are false, so the negated `<=`
  // below reports such a pair; a plain `>` would let it through.
  const risk = (cell: Cell) => chart.eval(cell).result?.SCORE ?? Number.NaN;
  // The laboratory wrote a word where a number belongs. The outcome is still an object, with the
  // error as `score`, colour 0 and no date, unlike a missing cholesterol, for which the summary
  // stays without the key.
  const unread = collectInput([
    on("2024-01-02", section("ab", {}), pressure("120"), cholesterol("hemolýza")),
  ]);
  // The last case returns the pairs that break the rule instead of a yes or no, so a failure names
  // the cells concerned.
  return [
    {
      name: "the chart",
      expected: cases.map(([, expected]) => expected),
      got: cases.map(([data]) => cell(data)),
    },
    {
      name: "a value that is no number",
      expected: { score: "2:search for value failed (cholest)", color: 0, date: null },
      got: calcSCORE(45, "male", unread),
    },
    {
      name: "a woman",
      expected: { score: 12, color: 6, date: iso("2024-01-02T08:00:00") },
      got: calcSCORE(
        65,
        "female",
        collectInput([on("2024-01-02", section("ab", {}), pressure("180"), cholesterol("8"))]),
      ),
    },
    {
      name: "every risk grows with age, pressure, cholesterol and smoking",
      expected: [],
      got: neighbours.filter(([lower, higher]) => !(risk(lower) <= risk(higher))),
    },
  ];
}

/**
 * The default of the event rows: with no specialization, no preventive check-ups are expected
 * among the events.
 */
const anybody: EventHelpers = { checkCurrentUserSpecialization: () => false };
/**
 * Says yes only when 020 is among the codes asked for, and so brings in the check-ups. Their dates
 * stop at the end of a shorter month: a tetanus vaccination of 2012-02-29 is due again 15 years
 * later on 2027-02-28, and procedure 160 of 2020-02-29 after two years on 2022-02-28. The child
 * born on 2006-06-13 is still 17 on the day of the cases.
 */
const generalist: EventHelpers = { checkCurrentUserSpecialization: (codes) => codes.includes("020") };

/** Records and the events they give: title, day or null, severity or priority. */
const events: [
  name: string,
  records: Hr[],
  expected: unknown[],
  helpers?: EventHelpers,
  birthDate?: string,
][] = [
  [
    "planned items",
    [
      on(
        "2024-01-02",
        section("p", { text: "zajtra", at: date("2024-06-13") }),
        section("p", { text: "hotové", at: date("2024-06-11"), done: date("2024-06-11") }),
        section("p", {
          text: "včera<br>riadok<script>x</script>",
          at: date("2024-06-11"),
          priority: chosen("10"),
        }),
        section("p", { text: "bez dátumu" }),
      ),
    ],
    [
      ["bez dátumu", null, 0],
      ["včera", "2024-06-11", 10],
    ],
  ],
  [
    "a planned item of another program, whose text is a number",
    [on("2024-01-02", section("p", { text: [2027 as unknown as string, {}] }))],
    [["2027", null, 0]],
  ],
  [
    "unread results",
    [
      on(
        "2024-01-02",
        section("b-lv", { date: date("2024-01-01") }, { priority: 19 }),
        section("b-lv", { date: date("2024-01-02") }, { priority: "20" }),
      ),
    ],
    [["Laboratórne výsledky", "2024-01-02", 20]],
  ],
  [
    "vaccinations",
    [on("2024-03-02", section("oc", { id: code("<T>") }), section("oc", { id: "bez kódu" }))],
    [["03/24&lt;T&gt;", "2024-03-02", 0]],
  ],
  ["a positive test", [on("2024-05-02", vv("159"), vv("159a"))], [["pozit.", null, 3]]],
  ["a test handed out two months ago", [on("2024-04-12", vv("159"))], [["pred 2m", null, 3]]],
  ["a test handed out earlier", [on("2024-04-11", vv("159"))], [["po 2m", null, 2]]],
  [
    "a test before a colonoscopy",
    [
      on("2024-05-02", vv("159a")),
      on("2024-05-03", section("pv", { typ: ["Kolonoskopia", { propValue: "KOLONO" }] })),
    ],
    [],
  ],
  [
    "a test before an old colonoscopy was written down",
    [
      on("2024-05-02", vv("159a")),
      on("2024-05-03", section("pv", { typ: "KOLONO", date: date("2020-05-04") })),
    ],
    [["pozit.", null, 3]],
  ],
  ["a negative test", [on("2024-05-02", vv("159z"), vv("159"))], []],
  [
    "check-ups of an adult",
    [
      on(
        "2020-02-29",
        section("oc", { id: code("CHR"), datum: date("2020-01-01") }),
        section("oc", { id: code("T"), datum: date("2012-02-29") }),
        vv("160"),
      ),
    ],
    [
      ["očkovanie tetanus", "2027-02-28", 0],
      ["preventívna prehliadka", "2022-02-28", "0"],
      ["01/20CHR", "2020-01-01", 0],
      ["02/12T", "2012-02-29", 0],
    ],
    generalist,
  ],
  [
    "a former vaccination that was written down later",
    [
      on("2019-05-05", section("oc", { id: code("T") })),
      on("2020-02-29", section("oc", { id: code("T"), datum: date("2010-02-01") })),
    ],
    [
      ["očkovanie tetanus", "2034-05-05", 0],
      ["preventívna prehliadka", "2020-02-29", "0"],
      ["05/19T", "2019-05-05", 0],
      ["02/10T", "2010-02-01", 0],
    ],
    generalist,
  ],
  [
    "check-ups of a child",
    [on("2024-02-28")],
    [["preventívna prehliadka", "2024-02-28", "0"]],
    generalist,
    "2006-06-13",
  ],
  ["no records", [], [], generalist],
];

/**
 * Runs the table of events, then looks closer at a whole event, at split results, at exclusion and
 * at the range check.
 */
function eventCases(): Outcome[] {
  // Reduces an event to title, local day and severity; planned items and unread results have a
  // priority instead. A null day is passed on as it is, since `new Date(null)` would turn it into
  // the start of 1970. The order of the events is compared too. The limit of two months is exact:
  // a test handed out on 2024-04-12 is still "pred 2m" with severity 3, one of 2024-04-11 is "po
  // 2m" with 2.
  const outcomes: Outcome[] = events.map(
    ([name, records, expected, helpers = anybody, birthDate = "1976-02-16"]) => ({
      name,
      expected,
      got: collectEvents(patient({ birthDate }), keyed(records), {}, [], {}, helpers).map(
        ({ title, d, severity, data }) => [
          title,
          d && new Date(d).toLocaleDateString("sv"),
          severity ?? data.priority,
        ],
      ),
    }),
  );
  // The label of the date is empty, so the day can only come from `propValue`, and the half past
  // seven has to survive. Of the text, the title takes the first line and `html` keeps both.
  const reminder = on(
    "2024-01-02",
    section("p", { text: "a<br>b", at: ["", { propValue: iso("2024-06-11T07:30:00") }] }),
  );
  // Priority 20 is the lowest that still gives an event: the row "unread results" drops 19 and
  // keeps "20".
  const unread = section("b-lv", {}, { priority: 20 });
  // The expected name is plain `Urea`: both the unit-like prefix and the range in brackets have to
  // go.
  const urea = section("lv", { id: "[U] Urea [2 - 8]", value: "31" });
  // Three heads divide the record: the first is followed by urea, the second by urea and TSH, the
  // third by nothing. The expected list runs from the last part to the first: no result, then TSH,
  // because the first part already had the urea, then Urea.
  const parts = on(
    "2024-01-02",
    unread,
    urea,
    unread,
    urea,
    section("lv", { id: "TSH", value: "2,1" }),
    unread,
  );
  // Null is passed for the options here, where the table passes an empty object; both have to mean
  // that nothing is excluded.
  const [event] = collectEvents(patient(), keyed([reminder]), {}, [], null, anybody);
  const at = iso("2024-06-11T07:30:00");
  // The excluded key `event:p` has to match the tag `event:P`, so case does not count. In the
  // ranges the last day belongs to the span: two months from 2018-06-28 reach 2018-08-28 but not
  // the 29th, a year from 2020-02-29 reaches 2021-02-28, and 2024-04-07 is eight days after
  // 2024-03-30, one too many for a week. Units are taken in singular and plural.
  outcomes.push(
    {
      name: "an event",
      expected: {
        d: at,
        t: at,
        title: "a",
        html: "a<br>b",
        data: { tag: "event:P", hrId: "2024-01-02", sectionId: "s0", priority: 0, _hrIsOpen: true },
      },
      got: event,
    },
    {
      name: "parts of one day's results, of which a later one repeats the former",
      expected: [undefined, { name: "TSH", value: "2,1" }, { name: "Urea", value: "31" }],
      got: collectEvents(patient(), keyed([parts]), {}, [], {}, anybody).map(({ data }) => data["result"]),
    },
    {
      name: "an excluded kind",
      expected: [],
      got: collectEvents(patient(), keyed([reminder]), {}, [], { excludedKeys: ["event:p"] }, anybody),
    },
    {
      name: "ranges",
      expected: [true, false, true, false],
      got: [
        datesAreInRange("2018-06-28", "2018-08-28", 2, "months"),
        datesAreInRange("2018-06-28", "2018-08-29", 2, "month"),
        datesAreInRange("2020-02-29", "2021-02-28", 1, "years"),
        datesAreInRange("2024-03-30", "2024-04-07", 1, "week"),
      ],
    },
  );
  return outcomes;
}

/**
 * Checks that the balance maps each item to the time of its latest record, from a list that mixes
 * plain records with wrapped ones.
 */
function bilanceCases(): Outcome[] {
  // Only the first section may count: the second has no code and the third is a procedure. The key
  // is made of class and id, with `liek` when no class is given, so the result is `liek/12` or
  // `potravina/12`.
  const given = (day: string, idClassid?: string) =>
    on(
      day,
      section("r", { id: ["", { id: 12, idClassid }] }),
      section("r", { id: "bez kódu" }),
      section("vv", { id: code("60") }),
    );
  const stored = given("2024-03-02");
  // Imitates a record held in an Immutable map: values are reached through `get`, and `data` has
  // to be turned into plain objects by `toJS`.
  const immutable = { get: (name: string) => (name === "data" ? { toJS: () => stored.data } : stored.time) };
  // Throws on the first read. The balance has to leave it out and still report an empty list of
  // errors.
  const unreadable = {
    get: () => {
      throw new Error("broken");
    },
  };
  // Not in order of time: `liek/12` occurs on 2024-02-02, 2024-03-02 and 2023-01-02. The expected
  // time is that of March, so neither the first nor the last of the list may simply win.
  const records = [
    given("2024-02-02"),
    immutable,
    unreadable,
    given("2024-01-02", "potravina"),
    given("2023-01-02"),
  ];
  return [
    {
      name: "the balance",
      expected: { data: { "liek/12": stored.time, "potravina/12": iso("2024-01-02T08:00:00") }, errors: [] },
      got: calculatePatientBilance(patient(), records),
    },
  ];
}

/**
 * The tables are filled when the module loads, but the results are worked out at this call. The
 * time zone has to be the same at both moments, and the clock has to be set before the call.
 */
export const runCases = (): Outcome[] => [
  ...summaryCases(),
  ...scoreCases(),
  ...eventCases(),
  ...bilanceCases(),
];
