/*
 * Checks how record content becomes short text, from laboratory results through drugs to whole
 * records and rendered HTML. Sections are built with the builders, gathered by content and passed
 * to the converters, whose exact output is compared. The renderer and parser are set once before
 * the tests, because htmlToText and the sections without a converter of their own can't do without
 * them. Expected times are local ones, one hour ahead of UTC in winter and two in summer, so the
 * tests need such a time zone.
 */
import { beforeAll, describe, expect, it } from "vitest";
import { parseHtml } from "../lib/qzeditors/dom.ts";
import { content, r, type SectionDraft, section, td, vd } from "../test/builders.ts";
import {
  dekurzToText,
  htmlToText,
  type LabConfig,
  lvToText,
  rToText,
  setUpDekurzToText,
  withoutResults,
} from "./dekurz-to-text.ts";
import type { DekurzJSON, SectionEntry } from "./types/record.ts";

beforeAll(() =>
  setUpDekurzToText({
    parseHtml,
    // Shows only the type and id of a section. For the section "o" below, htmlToText joins label
    // and field with a space and drops the final break, which leaves "o bez nálezu".
    JSONToDekurz: (json) =>
      (Object.values(json) as SectionEntry[][])
        .flat()
        .map((s) => `<section><label>${s.props.type}</label><div>${s.value.id?.value ?? ""}</div></section>`)
        .join(""),
  }),
);

/**
 * The lower-case test id is what the practice's definitions are looked up by; the id as given is
 * what gets printed when they have no entry.
 */
const lv = (id: string, value: string, rank = "", props = {}) =>
  section("lv", { id: [id, { propLabTestId: id.toLowerCase() }], value, rank: [rank, props] });

describe("laboratory results", () => {
  const batch = (date: string) => section("b-lv", { date: ["", { propValue: date }] });

  it("are one line that begins with the time of the earliest batch", () => {
    const results = [lv("GLU", "7.9", "H"), lv("CRP", "1")];
    expect(lvToText(content(...results))).toBe("GLU:<b><u>7.9</u></b>, CRP:1");
    // Both results follow the second block, so only its heading appears: 22:30 UTC on 1 July is
    // 00:30 on 2 July. A block without results adds no line.
    expect(lvToText(content(batch("2024-07-02T06:05:00Z"), batch("2024-07-01T22:30:00Z"), ...results))).toBe(
      "02.07.2024 00:30. GLU:<b><u>7.9</u></b>, CRP:1",
    );
    expect(lvToText(content(batch("2024-07-02")))).toBe("");
  });

  it("of several lines stand on their own, in letters of one width", () => {
    const table = '<br><span style="font-family: monospace; white-space: pre-wrap"> a b<br>S R</span><br>';
    const results = content(lv("GLU", "7"), lv("KUL", " a b<br>S R"), lv("CRP", "1<br>"));
    // The table is followed by a break in place of the comma, while the value "1<br>" stays in the
    // line as it is.
    expect(lvToText(results)).toBe(`GLU:7, KUL:${table}CRP:1<br>`);
    // Even an empty configuration chooses the configured form, with a space after the colon.
    expect(lvToText(results, false, {})).toBe(`GLU: 7, KUL: ${table}CRP: 1<br>`);
  });

  it("are taken out of a text into which they were written, and nothing else is", () => {
    const results = content(
      batch("2024-07-02T06:05:00Z"),
      lv("GLU", "7.9", "H"),
      lv("CRP", "3"),
      lv("Na+", "140"),
    );
    const config: LabConfig = {
      def: { lvMap: { glu: { group: "b", order: 1 } }, groups: { b: { label: "Krv" } } },
    };
    for (const labels of [undefined, config]) {
      const take = withoutResults([results], labels);
      // The look-alikes at the end must survive: a result isn't taken out when a digit follows, as
      // in "CRP:31", or a point and a digit, as in "CRP:3.5".
      const written = `Stav: ${lvToText(results, false, labels)}. CRP:31, CRP:3.5, tlak 130/80<br>`;
      // With the configuration, GLU has a group and the others have none, so a break parts them.
      // Gaps are joined only across commas, which is why breaks may remain.
      expect(take(written)).toMatch(/^Stav: (<br>)*\. CRP:31, CRP:3\.5, tlak 130\/80<br>$/);
    }
  });

  it("of several blocks each keep their own time", () => {
    const [older, newer, again, untimed] = [
      batch("2026-12-30T23:00:00Z"),
      batch("2027-01-01T07:00:00Z"),
      batch("2027-01-01T07:00:30Z"),
      batch(""),
    ];
    // The blocks newer and again are 30 seconds apart, but headings stop at the minute, so CRP 112
    // and GLU share a line.
    const record = content(newer, lv("CRP", "112"), older, lv("CRP", "86"), again, lv("GLU", "5"));
    expect(lvToText(record)).toBe("31.12.2026 00:00. CRP:86<br>01.01.2027 08:00. CRP:112, GLU:5");
    // HB stands before the first block and CRP 86 under one without a time; both have an empty
    // heading and come first together.
    expect(lvToText(content(lv("HB", "140"), newer, lv("CRP", "112"), untimed, lv("CRP", "86")))).toBe(
      "HB:140, CRP:86<br>01.01.2027 08:00. CRP:112",
    );
    expect(lvToText(record, false, { def: {} })).toBe(
      "31.12.2026<br>CRP: 86<br>01.01.2027<br>CRP: 112, GLU: 5",
    );
    // Both blocks fall on one day, so the configured form leaves the date out.
    expect(lvToText(content(newer, lv("CRP", "112"), again, lv("GLU", "5")), false, {})).toBe(
      "CRP: 112, GLU: 5",
    );
  });

  it("that came under another surname say so, apart from the patient's own of that time", () => {
    const named = (lab: string) =>
      section("b-lv", { date: ["", { propValue: "2027-01-01T07:00:00Z" }], lab });
    const own = [named("Laboratórium Údolie"), lv("CRP", "5")];
    const strange = [named("Laboratórium Údolie, na meno Kováčik"), lv("CRP", "186")];
    const time = "01.01.2027 08:00";
    // The surname is part of the heading, which keeps two blocks of the same minute apart; equal
    // times stay in the order in which they were met.
    expect(lvToText(content(...own, ...strange))).toBe(`${time}. CRP:5<br>${time}, na meno Kováčik. CRP:186`);
    expect(lvToText(content(...strange))).toBe(`${time}, na meno Kováčik. CRP:186`);
    // A single day normally needs no date here, but a block under another surname brings the
    // heading back.
    expect(lvToText(content(...strange), false, {})).toBe("01.01.2027, na meno Kováčik<br>CRP: 186");
    expect(lvToText(content(...own, ...strange), false, {})).toBe(
      "01.01.2027<br>CRP: 5<br>01.01.2027, na meno Kováčik<br>CRP: 186",
    );
    expect(lvToText(content(section("b-lv", { lab: "na meno Kováčik" }), lv("CRP", "186")))).toBe(
      "na meno Kováčik. CRP:186",
    );
  });

  it("are left out when a later report has replaced them", () => {
    // The sampling time is the same for all reports; they differ in dLab, the minute of which
    // decides which one is later.
    const report = (minute: number, props = {}, lab = "", ref = "") =>
      section(
        "b-lv",
        { date: ["", { propValue: "2027-01-01T07:00:00Z" }], lab, ref },
        { dLab: `2027-01-01T12:0${minute}:00.000Z`, ...props },
      );
    const again = { resubmit: true };
    // Strips the shared time and the bracketed test numbers, so that the expectations show only
    // which results are left.
    const shown = (...sections: SectionDraft[]) =>
      lvToText(content(...sections))
        .replace(/\d\d\.[\d.]+ 08:00(, |\. )/g, "")
        .replace(/\[\d+\] /g, "");
    const blood = [report(1), lv("[1] Hb", "45"), lv("[2] Leukocyty", "6")];
    // The number and name identify the test even though the later name carries a reference range.
    // Leukocyty stays, because the later report doesn't mention it.
    expect(shown(...blood, report(2), lv("[1] Hb [120 - 160]", "145"))).toBe(
      "Leukocyty:6, Hb [120 - 160]:145",
    );
    // The later report stands first where a record of another day has it.
    expect(shown(report(2), lv("[1] Hb", "145"), ...blood)).toBe("Hb:145, Leukocyty:6");
    // In urine.
    expect(shown(...blood, report(2), lv("[3] Leukocyty", "0"))).toBe("Hb:45, Leukocyty:6, Leukocyty:0");
    expect(shown(...blood, report(2, {}, "L, na meno Kováčik"), lv("[1] Hb", "99"))).toBe(
      "Hb:45, Leukocyty:6<br>na meno Kováčik. Hb:99",
    );
    // Reports of the same minute replace nothing in each other.
    expect(shown(report(1), lv("[1] Hb", "45"), report(1), lv("[1] Hb", "46"))).toBe("Hb:45, Hb:46");

    // What came again unchanged is not recorded again, so a germ that was found later comes alone.
    const germs = [
      report(1),
      lv("[9] Kultivácia", "E. coli"),
      report(2, again),
      lv("[9] Kultivácia", "Proteus"),
    ];
    expect(shown(...germs)).toBe("Kultivácia:E. coli, Kultivácia:Proteus");
    const both = [report(1), lv("[9] Kultivácia", "E. coli"), lv("[9] Kultivácia", "Proteus")];
    const corrected = { ...lv("[9] Kultivácia", "Candida"), props: { resubmit: 2 } };
    // Two earlier findings share the test, so the correction removes neither; with only one, as in
    // the next expectation, it takes its place.
    expect(shown(...both, report(2, again), corrected)).toContain("E. coli, Kultivácia:Proteus");
    expect(shown(report(1), lv("[9] Kultivácia", "E. coli"), report(2, again), corrected)).toBe(
      "Kultivácia:Candida",
    );

    // The throat and the nose were swabbed at once, each for a request of its own.
    const swab = (minute: number, ref: string, found: string) => [
      report(minute, again, "", ref),
      { ...lv("[9] Kultivácia", found), props: { resubmit: 2 } },
    ];
    // The requests "501,502" and "503" have no number in common, so both findings stay. The third
    // swab names 502 and replaces only the first.
    const swabs = [...swab(1, "501,502", "Streptococcus"), ...swab(2, "503", "negat.")];
    expect(shown(...swabs)).toBe("Kultivácia:Streptococcus, Kultivácia:negat.");
    expect(shown(...swabs, ...swab(3, "502", "Candida"))).toBe("Kultivácia:negat., Kultivácia:Candida");
  });

  it("of several records go by the block that they know, not by their order", () => {
    const [one, other] = [batch("2026-12-31T08:00:00Z"), batch("2027-01-01T08:00:00Z")].map((block) => {
      const { "b-lv": blocks, lv: values } = content(block, lv("CRP", "1"));
      // byTime looks a block up by object identity, so the value refers to the very object that
      // the record lists under b-lv.
      return { block: blocks![0]!, value: { ...values![0]!, _parentBlv: blocks![0]! } };
    });
    const gathered = { "b-lv": [other!.block, one!.block], lv: [other!.value, one!.value] } as DekurzJSON;
    expect(lvToText(gathered)).toBe("31.12.2026 09:00. CRP:1<br>01.01.2027 09:00. CRP:1");
    // Chosen without their blocks, they have no time.
    expect(lvToText({ lv: gathered["lv"] } as DekurzJSON)).toBe("CRP:1, CRP:1");
  });

  it("are grouped and labelled by the practice's definitions", () => {
    const config: LabConfig = {
      map: { medirex: { glu: "Glukóza" } },
      def: {
        lvMap: {
          Glukóza: { group: "bio", order: 2 },
          crp: { group: "bio", order: 1 },
          hb: { group: "ko", order: 1 },
        },
        groups: { bio: { label: "Biochémia", order: 2 }, ko: { label: "Krvný obraz", order: 1 } },
      },
    };
    // The limits of CRP are not printed, because its rank is empty. HB has a lower limit of 0,
    // which still counts as given, while the missing one of GLU is written as x.
    const results = [
      lv("XYZ", "neg"),
      lv("GLU", "7.9", "H", { propRefMax: 5.6 }),
      lv("CRP", "1", "", { propRefMin: 0 }),
      lv("HB", "99", "L", { propRefMin: 0, propRefMax: 160 }),
    ];
    // Groups go by their order, 1 before 2, and results without a definition come last with 1000.
    // Inside a group the order of the test decides, so crp precedes Glukóza although GLU was
    // entered first.
    expect(lvToText(content(...results), false, config).split("<br>")).toEqual([
      "<b>Krvný obraz:</b> hb [0 - 160]: <b><u>99</u></b>L",
      "<b>Biochémia:</b> crp: 1, Glukóza [x - 5.6]: <b><u>7.9</u></b>H",
      "XYZ: neg",
    ]);
  });
});

// Without a closing bracket the code ends at the first space; in each form the name ends at the
// bar.
it.each([
  ["[12345] Paralen 500 mg|tbl 24", "Paralen 500 mg"],
  ["[12345 Paralen", "Paralen"],
  ["Paralen", "Paralen"],
])("names the drug of %j", (id, name) => {
  expect(rToText(content(section("r", { id, schedule: "1-0-1" })))).toBe(`${name}, davkovanie: 1-0-1`);
});

it("puts the texts of a record one after another, the other sections last", () => {
  const record = content(
    section("o", { id: "bez nálezu<br>" }),
    vd("J06"),
    r("Paralen", "1-0-1"),
    td("I10", { text: "od 2020" }),
    section("oc", { id: "TAT", datum: "1.2.2024" }),
  );
  // The parts are joined with nothing between them, and the diagnosis J06 is left out. The section
  // "o" was entered first but comes last, after the types that have their own converter.
  expect(dekurzToText(record, false, false)).toBe(
    "Paralen, davkovanie: 1-0-1[I10] - od 2020Druh očkovania:<br />TAT, Dátum: 1.2.2024o bez nálezu",
  );
  expect(dekurzToText(content())).toBe("");
});

it("reads the visible text of record HTML", () => {
  const html = `<label>TT</label><div class="x hidden">0</div><div>38 <b>°C</b></div><div> </div><div>a<div>b</div></div>`;
  // A nested field is read twice, once within its parent as "ab" and once by itself as "b". The
  // hidden field and the blank one add nothing.
  expect(htmlToText(html)).toBe("TT 38 °C ab b");
  expect(htmlToText(html, true)).toBe("TT 38 <b>°C</b> a<div>b</div> b");
});
