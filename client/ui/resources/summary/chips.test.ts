/*
 * Runs patient summaries through the same steps as the panel and compares what a user would read:
 * label, value, severity and menu rows. The table `cases` holds small summaries with the expected
 * result, and a single test body goes over them. The tests after it take up grouping, merging of
 * items, items that throw, templates, and details of single chips. All share a clock that stands
 * still, because several expected texts depend on the present day.
 */
import { afterAll, beforeAll, describe, expect, it, vi } from "vitest";
import { section } from "../../../../test/builders.ts";
import type { PatientSummary } from "../../reducers/patient.ts";
import { processItemsToGroups } from "./builder.ts";
import { buildDropdownItems } from "./chip-menu.ts";
import { calcBodySurfaceArea } from "./chips/zfp.ts";
import { applySummaryConfig } from "./panel-groups.ts";
import { importVzory, putVzor, removeVzor } from "./template-links.ts";
import type { Chip, SummaryItem } from "./types.ts";

// Only `Date` is replaced, so real timers go on working. The expected texts are counted from this
// moment: a sick leave from 28.02.26 "trvá 10 dní", and of the three appointments that of 12.03.
// is the next. Another day here changes those results.
beforeAll(() => {
  vi.useFakeTimers({ now: new Date("2026-03-10T10:00:00"), toFake: ["Date"] });
});
afterAll(() => {
  vi.useRealTimers();
});

/**
 * Without a configuration as second argument the chips come in a single group of unplaced ones, so
 * flattening the groups loses nothing that these tests look at.
 */
const chipsOf = (summary: PatientSummary): Chip[] =>
  applySummaryConfig(summary).flatMap(({ chips }) => chips);
/**
 * Tags are dropped but entities stay as they are. Thus "&lt;b&gt;" in an expected text shows that
 * a title was escaped, while a bare <b> would vanish from it.
 */
const textOf = (html = ""): string => html.replace(/<[^>]*>/g, "").trim();
/**
 * Rows of the chip itself come first, then those of its items. The callback that would open a
 * submenu does nothing here, as only labels are compared; `submenus` reads the items' actions
 * directly.
 */
const menuOf = (chip: Chip): string[] => buildDropdownItems(chip, () => {}).map(({ label }) => textOf(label));
/** What can be done with each item that has a row in the menu. */
const submenus = ({ items }: Chip): string[][] =>
  items.flatMap(({ label, actions }) =>
    label && actions?.length ? [actions.map((action) => action.label)] : [],
  );

/**
 * One section of a record in the form in which summaries carry it. `props` is spread after `type`,
 * so a section that brings its own type keeps it.
 */
const entry = (code: string, fields: Parameters<typeof section>[1]) => {
  const { props, fields: value } = section(code, fields);
  return { id: 1, order: 0, props: { type: code, ...props }, value };
};
/**
 * Ties an item to a record, which is what gives it the row "Otvoriť v histórii". Cases that set
 * `hrId` to null expect no such row.
 */
const ofRecord = { hrId: "h1", sectionId: 1 };
/**
 * `data` is written after `...fields` and merged by hand; otherwise the fields' own `data` would
 * replace the tag and the record. Within it the case comes last, so `hrId: null` overrides "h1".
 */
const event = (tag: string, fields: SummaryItem) => ({
  events: [{ d: null, t: null, ...fields, data: { tag, ...ofRecord, ...fields.data } }],
});
/**
 * The tag stands twice, as summary key and in the note's data. The chip takes its text from
 * `label` and the date of the note: "HYPER" with 2026-03-01 reads "HYPER 01.03.26".
 */
const reminder = (tag: string, label: string) => ({
  [tag]: [
    {
      label,
      poznamky: [{ d: "2026-03-01T09:00:00", data: { tag, hrId: "h1" }, severity: 1 }],
      templateVars: {},
    },
  ],
});
/**
 * The value may be null, and then the chip shows the month alone: "VODIČ 05/2024" beside "ZBRAŇ +
 * 05/2024". `appendSection` is there for the row "Vložiť do dekurzu".
 */
const certificate = (value: string | null) => [
  {
    hrId: "h1",
    time: "2024-05-02T09:00:00",
    d: "2024-05-02T09:00:00",
    value,
    appendSection: { title: "Posudok", data: {} },
  },
];

/** Summary key with its value, the chip's text, its severity, its menu, and the menus of its items. */
type Case = [summary: PatientSummary, shown: string, severity: number, menu: string[], submenus?: string[][]];
/**
 * Has to be the exact label of the action, since menus are compared as whole texts.
 */
const history = "Otvoriť v histórii";

/**
 * Each key names a test, so several cases can cover one kind. Numbers are chosen so that a mix-up
 * shows: `pulse` is 70 and `sf` 72, and the chip must say 72/min; the monthly total of "vv-totals"
 * is 420 + 30 = 450, beside 210 for the record. The two vaccinations come oldest first, yet the
 * chip shows 06/2024 and the menu begins with it. Results that begin alike are shortened in the
 * middle or at the start, so that the part in which they differ can still be read.
 */
const cases: { [kind: string]: Case } = {
  zfp: [
    {
      zfp: [
        {
          hrId: "h1",
          time: "2026-02-03T09:00:00",
          data: { weight: "80,5", height: "", sys: "120", pulse: "70", sf: "72", temp: "37" },
        },
      ],
    },
    "02/26 80,5kg,72/min",
    1,
    ["Merania v historii", "Zobraz detail", "Meranie: 03.02.26"],
    [[history]],
  ],
  last: [{ last: "2026-03-09T08:15:00" }, "Posl.: 09.03.26 08:15", 1, []],
  print: [
    { "print-zaznam-vysetrenia": { lastFromTime: "2019-01-31T10:15:00" } },
    "Záznam vyšetrenia: 31.01.19 10:15",
    1,
    [],
  ],
  oc: [
    {
      events: ["2020-01-05", "2024-06-07"].map((day) => ({
        d: `${day}T09:00:00`,
        t: null,
        title: "",
        data: { tag: "event:oc-*", ...ofRecord, id: { id: "T" }, poznamka: "2. dávka" },
      })),
    },
    "OČ-* T 06/2024",
    1,
    ["T 06/2024 – 2. dávka", "T 01/2020 – 2. dávka"],
    [[history], [history]],
  ],
  "vv-totals": [
    {
      "vv-totals": {
        value: { hr: { "62": { body: 210 } }, month: { "62": { body: 420 }, "1": { body: 30 } } },
      },
    },
    "VV body 210 / 450",
    1,
    ["Zobraz detail"],
  ],
  fob: [event("event:FOB", { title: "pozit.", value: "pozit.", severity: 3 }), "FOB pozit.", 3, [history]],
  hr: [
    event("event:TAT", { d: "2026-03-30T09:00:00", title: "očkovanie tetanus", data: { hrId: null } }),
    "TAT 30.03.26",
    2,
    [],
  ],
  pp: [
    event("event:PP", { d: "2026-03-01T09:00:00", title: "", data: { hrId: null } }),
    "PP 01.03.26",
    3,
    [],
  ],
  p: [
    event("event:P", {
      d: "2026-03-01T09:00:00",
      title: "volať <b>do</b> lab &amp; späť",
      html: "x",
      data: { priority: 20, _hrIsOpen: false },
    }),
    "01.03.26 volať do lab",
    1,
    ["01.03.2026  volať do lab &amp; späť"],
    [[history, "Vybavené"]],
  ],
  "p of an open record": [
    event("event:P", { title: "volať", html: "x", data: { _hrIsOpen: true } }),
    "volať",
    1,
    ["volať"],
    [["Upravovať dekurz"]],
  ],
  "p of two notes": [
    {
      events: ["Volala dcéra kvôli liekom", "volať"].map((title) => ({
        title,
        html: "",
        data: { tag: "event:P", _hrIsOpen: true },
      })),
    },
    "Volala dcéra kvôli (2)",
    1,
    ["Volala dcéra kvôli liekom", "volať"],
    [["Upravovať dekurz"], ["Upravovať dekurz"]],
  ],
  appo: [
    {
      events: ["2026-03-01T08:00:00", "2026-03-12T08:30:00", "2026-04-01T08:00:00"].map((d) => ({
        d,
        t: d,
        title: "Kontrola <b>",
        html: "",
        data: { tag: "event:OBJ", priority: 10 },
      })),
    },
    "OBJ 12.03.26 08:30 Kontrola &lt;b&gt;",
    1,
    ["01.03.2026 08:00", "12.03.2026 08:30", "01.04.2026 08:00"].map((when) => `${when} Kontrola &lt;b&gt;`),
  ],
  "appo in the past": [
    event("event:OBJ", { d: "2026-03-01T08:00:00", title: "Odber" }),
    "OBJ 01.03.26 Odber",
    0,
    ["01.03.2026  Odber"],
    [[history]],
  ],
  blv: [
    event("event:b-lv", {
      d: "2026-03-08T00:00:00",
      title: "Laboratórne výsledky",
      data: {
        priority: 20,
        result: { name: "Protilátky proti tkanivovej transglutamináze IgA", value: "<0,1 neg." },
      },
    }),
    "Výsledky 08.03.26",
    3,
    [history, "Laboratórne výsledky (08.03.26): Protilátky proti tkanivovej transglutamináze &lt;0,1 neg."],
    [[history, "Prečítané"]],
  ],
  "blv of texts that begin alike": [
    {
      events: [
        ["Kultivácia", "Materiál: výter z tonzíl Streptococcus pyogenes"],
        ["Kultivácia", "Materiál: výter z nosa"],
        ["Kultivácia", "Materiál: výter z nosa Staphylococcus aureus"],
        ["Protilátky proti vírusu hepatitídy B", "negat."],
        ["Protilátky proti vírusu hepatitídy C", "negat."],
      ].map(([name, value]) => ({
        d: "2026-03-08T00:00:00",
        title: "Laboratórne výsledky",
        data: { tag: "event:b-lv", ...ofRecord, priority: 20, result: { name, value } },
      })),
    },
    "Výsledky 08.03.26 (5)",
    3,
    [
      history,
      ...[
        "Kultivácia … tonzíl Streptococcus pyogenes",
        "Kultivácia … výter z nosa",
        "Kultivácia … nosa Staphylococcus aureus",
        "… proti vírusu hepatitídy B negat.",
        "… proti vírusu hepatitídy C negat.",
      ].map((result) => `Laboratórne výsledky (08.03.26): ${result}`),
    ],
    Array(5).fill([history, "Prečítané"]),
  ],
  pn: [
    { pn: [{ d: "2026-02-28T09:00:00", data: { tag: "pn", ...ofRecord, pnCislo: "123" } }] },
    "PN od 28.02.26",
    2,
    ["PN 123, trvá 10 dní(od 28.02.26)"],
    [[history, "Ukončiť PN", "Preukaz o trvaní PN"]],
  ],
  td: [
    {
      td: [
        {
          id: "I10",
          title: "Hypertenzia",
          poznamky: [
            { text: "", d: "2020-01-02T09:00:00", data: ofRecord },
            { text: "po otcovi", d: "2021-01-02T09:00:00", data: ofRecord },
          ],
        },
      ],
    },
    "TD I10 Hypertenzia",
    1,
    ["Hypertenzia (02.01.20)", "po otcovi (02.01.21)"],
    [[history], [history]],
  ],
  "simple: colonoscopy": [
    {
      kolono: [
        {
          hrId: "h1",
          d: "2020-01-02T09:00:00",
          hrPreview: { pv: [entry("pv", { popis: "Polyp" })] },
          data: {},
        },
      ],
    },
    "KOLONO 02.01.20",
    1,
    ["Zobraz detail", history],
  ],
  "simple: never vaccinated": [{ "oc-chr": [{ hrId: null, d: "---", severity: 3 }] }, "OČ-CHR ---", 3, []],
  "simple: weapon": [
    { "t-drzanie-zbrane": certificate("+") },
    "ZBRAŇ + 05/2024",
    1,
    [history, "Vložiť do dekurzu"],
  ],
  "simple: driver": [
    { "t-sposobilost-vodica": certificate(null) },
    "VODIČ 05/2024",
    1,
    [history, "Vložiť do dekurzu"],
  ],
  ab: [
    { ab: [{ hrId: "h1", d: "2026-01-02", data: { alkohol: "1", kava: "1", drogy: "-1" } }] },
    "Abúzy A1 D? K1",
    1,
    [history, "Zobraz detail"],
  ],
  anamnezy: [
    { anam: { oa: [entry("oa", { text: "Astma" })], aa: [entry("aa", { text: "Penicilín<br>Jód<br>" })] } },
    "OA, AA Penicilín, Jód",
    1,
    ["Zobraz detail"],
  ],
  ko: [
    { ko: [{ hrId: "h1", time: "2026-01-02", data: entry("ko", { meno: "Eva", email: "e@x.sk" }) }] },
    "Eva, e@x.sk",
    1,
    ["Zobraz detail", "Eva, e@x.sk"],
    [[history]],
  ],
  documents: [
    { documents: { count: 3, lastFile: "2026-03-01T09:00:00" } },
    "3/01.03.26",
    2,
    ["Otvor súbory", "Cesta k súborom do schránky", "Cesta k súboru do schránky + dátum"],
  ],
  score: [{ score: { score: 5, color: 5, date: "2026-01-02T09:00:00" } }, "SKORE 5 % 02.01.26", 1, []],
  hypertenzia: [reminder("hypertenzia", "HYPER"), "HYPER 01.03.26", 1, [history]],
  lipidemia: [reminder("lipidemia", "LIPID - Disp. mimo"), "LIPID - Disp. mimo 01.03.26", 1, [history]],
  "poct-int": [reminder("poct-inr", "POCT INR"), "POCT INR 01.03.26", 1, [history]],
};

describe("every kind shows what counts, how urgent it is, and what can be done", () => {
  // The menus of items default to an empty list, so a case without the fifth element still claims
  // that no item has actions.
  it.each(Object.entries(cases))("%s", (_kind, [summary, shown, severity, menu, ofItems = []]) => {
    const chips = chipsOf(summary);
    // Several events of a case must fall into one chip; a second chip would mean that their ids
    // differ.
    expect(chips).toHaveLength(1);
    const [chip] = chips as [Chip];
    // Line breaks and double spaces from the markup are folded into one space, so the expected
    // text need not follow the layout of the HTML.
    expect(`${chip.label} ${textOf(chip.value)}`.replace(/\s+/g, " ").trim()).toBe(shown);
    // Compared as one array, so a failure shows severity, menu and submenus together. A missing
    // severity counts as 1, while the 0 of a past appointment is kept by `??`.
    expect([chip.severity ?? 1, menuOf(chip), submenus(chip)]).toEqual([severity, menu, ofItems]);
  });
});

describe("groups of the practice", () => {
  const summary = {
    last: "2026-03-09T08:15:00",
    documents: { count: 0 },
    pn: [],
    score: { score: 1, color: 2 },
  };
  // Turns bare chip codes into the configuration and reduces the result to code, title and tags.
  // `excludedKeys` is left out entirely when not given, so the first test runs without that key.
  const shown = (explicit: { code: string; title?: string; chips: string[] }[], excludedKeys?: string[]) =>
    applySummaryConfig(summary as PatientSummary, {
      explicit: explicit.map(({ chips, ...group }) => ({ ...group, chips: chips.map((code) => ({ code })) })),
      ...(excludedKeys && { excludedKeys }),
    }).map(({ code, title, chips }) => [code, title, ...chips.map(({ tag }) => tag)]);

  it("come in their order, each chip once, and what no group names at the end", () => {
    // `pn` is an empty list and makes no chip, but `documents` does so even with a count of 0.
    expect(shown([])).toEqual([["X", "Nezaradené", "last", "documents", "score"]]);
    // Groups with the same code are joined under the first title, and "score", named in both,
    // stays at its first place. Group A names only `pn`, for which there is no chip, so it
    // disappears.
    expect(
      shown([
        { code: "B", title: "prvá", chips: ["score"] },
        { code: "A", title: "bez čipov", chips: ["pn"] },
        { code: "B", title: "druhá", chips: ["last", "score"] },
      ]),
    ).toEqual([
      ["B", "prvá", "score", "last"],
      ["X", "Nezaradené", "documents"],
    ]);
  });

  it("never show what the identity has excluded", () => {
    // Exclusion wins over a group that names the chip. `documents` is excluded too, which leaves
    // nothing unplaced, so there is no group X.
    expect(shown([{ code: "A", title: "", chips: ["score", "last"] }], ["score", "documents"])).toEqual([
      ["A", "", "last"],
    ]);
  });
});

describe("items", () => {
  // Carries no data and therefore no tag; the tests force one. Severity is added only when given,
  // so that its absence is tested as well.
  const note = (id: string, severity?: number): SummaryItem => ({
    id,
    d: "2026-03-01",
    title: id,
    ...(severity !== undefined && { severity }),
  });

  it("with one id make one chip with the highest severity, and are left as they came", () => {
    const items = [note("a"), note("b", 3), note("a", 2)];
    const before = structuredClone(items);
    // The forced tag "td" groups by the item's id. The two "a" give max(1, 1, 2) = 2 with two
    // items, "b" gives 3 with one, in the order of first appearance.
    const build = () => processItemsToGroups(items, "td").map((chip) => [chip.severity, chip.items.length]);
    expect(build()).toEqual([
      [2, 2],
      [3, 1],
    ]);
    // Building again from the same items must give the same chips, as panel, messages and dialogs
    // all do so. An item changed by the first run would show up here or in the comparison with the
    // deep copy below.
    expect(build()).toEqual(build());
    expect(items).toEqual(before);
  });

  it("that can't be built leave the others alone", () => {
    // Keeps the expected error out of the output and counts it.
    const log = vi.spyOn(console, "error").mockImplementation(() => {});
    const broken = {
      data: {
        tag: "event:oc-*",
        // Throws as soon as the builder copies `data`, so the failure comes before the chip's
        // class has seen the item.
        get poznamka() {
          throw new Error("x");
        },
      },
    };
    const chips = processItemsToGroups([broken, { data: { tag: "event:FOB" }, value: "nevr." }]);
    expect(chips.map(({ tag, value }) => [tag, value])).toEqual([["event:FOB", "nevr."]]);
    // Logged once, not twice: the item never reached a group, so no chip is attempted for it.
    expect(log).toHaveBeenCalledOnce();
    log.mockRestore();
  });
});

// Templates stay in their module between calls, and "a" is still there at the end. The case "pp"
// in the table expects an empty menu, so it has to run before this test.
it("offers the templates that carry the chip's link tag, by their present names", () => {
  const pp = event("event:PP", { d: "2026-03-01", title: "", data: { hrId: null } });
  // Builds the chip anew at each call, since actions are put together while it is built.
  const offered = () => menuOf(chipsOf(pp)[0]!);
  // "constructor" is a name that plain objects inherit, so a careless lookup by tag would find
  // something under it. The title with "<" must come out escaped.
  importVzory([
    { doc: { _id: "a", title: "Prehliadka <5r", tags: ["sumar-pp", "kontrola"] } },
    { doc: { _id: "b", title: "Iné", tags: ["constructor"] } },
  ]);
  expect(offered()).toEqual(["vzor: Prehliadka &lt;5r"]);
  // An id already known is replaced with its tags: "b" had no link to this chip before and is
  // offered now.
  putVzor({ _id: "b", title: "Druhý", tags: ["sumar-pp"] });
  putVzor({ _id: "a", title: "Premenovaný", tags: ["sumar-pp"] });
  expect(offered()).toEqual(["vzor: Druhý", "vzor: Premenovaný"]);
  removeVzor({ _id: "b" });
  expect(offered()).toEqual(["vzor: Premenovaný"]);
});

it("computes the body's surface by several authors, rounded up", () => {
  // `toMatchObject` looks only at the fields named, so other results of the calculation are left
  // unchecked.
  expect(calcBodySurfaceArea(180, 80)).toMatchObject({ dbsa: 2, mbsa: 2.01 });
  expect(calcBodySurfaceArea(160, 60)).toMatchObject({ dbsa: 1.63, bbsa: 1.66 });
});

// Values come as texts, with a decimal comma or without decimals. 35 itself already belongs to
// "sev-4".
it.each([
  ["29,9", ""],
  ["32,5", "sev-3"],
  ["35", "sev-4"],
  ["41", "sev-5"],
])("colours a BMI of %s", (bmi, colour) => {
  const [chip] = chipsOf({ zfp: [{ hrId: "h1", time: "2026-03-01", data: { bmi } }] });
  expect(/sev-\d/.exec(chip?.value ?? "")?.[0] ?? "").toBe(colour);
});

it("says since when and how much, as typed or as chosen", () => {
  // `fajciardlzka` is a typed date, the others are chosen ones. No field for drugs is given, so no
  // row for them may appear, whereas coffee with "0" gets its "nie".
  const habits = {
    fajciar: "2",
    fajciardlzka: "05.10.2010",
    fajciarexdate: "2015-03-04T00:00:00",
    alkohol: "1",
    alkdavka: "3",
    alkdlzka: "2001-02-03T00:00:00",
    alkpoznamka: "víno",
    kava: "0",
  };
  const [chip] = chipsOf({ ab: [{ hrId: "h1", d: "2026-01-02", data: habits }] });
  // Each tag becomes a bar, so "||" at the end of a habit is its empty comment row. The years of
  // abstinence run from 4 March 2015 to the fixed 10 March 2026, which makes 11.
  expect(String(chip?.html).replace(/<[^>]*>/g, "|")).toBe(
    "|Alkohol: od 01/02, množstvo 3|\n|víno|" +
      "|Fajčenie: od 10/10, množstvo , abstinuje od 15/03 (11)|\n||" +
      "|Káva: nie|\n||",
  );
});
