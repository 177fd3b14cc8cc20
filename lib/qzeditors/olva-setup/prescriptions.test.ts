/*
 * Fills in prescription sections as a doctor would and reads back the shown text, stored
 * attributes, errors and visible fields. The helper editSections puts one or more copies of a
 * section into an edited document; tests with two copies change one and check that the other stays
 * as it was. The clock stands still at a fixed moment, from which the expected dates and limits
 * are counted. The last group also compares what a cancellation learns from a found record with
 * what the prescription's own history action passes on.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { editSections } from "../../../test/edited-section.ts";
import { addDuration } from "../date-time.ts";
import type { FieldInput, FieldSearchHistory, SearchItem } from "../fields/index.ts";
import {
  SectionPredpisanaPomocka,
  SectionRecept,
  SectionReceptVlastnaUhrada,
  SectionReceptX,
} from "./index.ts";

/**
 * Months count from zero, so this is 15 March 2024. The hour matters: limits that are compared by
 * whole days must hold at half past ten as well as at midnight.
 */
const NOW = new Date(2024, 2, 15, 10, 30);

beforeEach(() => {
  // Only Date is replaced; timeouts and other timers keep running for real.
  vi.useFakeTimers({ toFake: ["Date"], now: NOW });
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * A chosen item as the search field stores it. The props carry what a test varies, such as the
 * surcharge or the restrictions.
 */
const drug = (props: { [name: string]: unknown } = {}, classid = "liek"): FieldInput => ({
  value: "[12345] Liek",
  ids: { id: "12345", classid },
  props,
});
/**
 * Midnight of the fixed day moved by whole days: day(0) is today, day(-1) yesterday.
 */
const day = (days: number) => addDuration(new Date(2024, 2, 15), { days });

describe("the price", () => {
  // Columns are the section code, the props of the drug, the quantity, the shown price and the
  // stored one. Code r multiplies dpl and r-p multiplies cena: 1.25 × 2 shows "2,5" and stores
  // "2.50". A missing amount counts as 0, while an unreadable one leaves the price empty.
  it.each([
    ["r", { dpl: "1.25" }, "2", "2,5", "2.50"],
    ["r", { dpl: 0 }, "2", "0", "0.00"],
    ["r", {}, "2", "0", "0.00"],
    ["r", { dpl: "1.25" }, "", "0", "0.00"],
    ["r", { dpl: "neznámy" }, "2", "", null],
    ["r-p", { dpl: "neznámy", cena: "10.10" }, "3", "30,3", "30.30"],
    ["r-p", {}, "3", "0", "0.00"],
  ])("%s of a drug with %j, %s times: %s", (code, props, qty, shown, stored) => {
    const section = editSections(code === "r" ? new SectionRecept() : new SectionReceptVlastnaUhrada());
    section.set({ qty, id: drug(props) });
    expect([section.text("payoff"), section.attribute("payoff", "data-prop-value")]).toEqual([shown, stored]);
    // The error belongs to the empty price alone; a price of 0 is a valid result.
    expect(section.error("payoff")).toBe(
      shown ? null : 'Chýbajúci údaj "doplatok za liek". Nie je možné určiť celkový doplatok.',
    );
  });

  // Both copies share one definition, so an error raised for the first must not land on the
  // second. Correcting the first to 3 then clears its error.
  it("keeps its error in its own prescription", () => {
    const section = editSections(new SectionRecept(), {}, 2);
    section.set({ id: drug({ dpl: "?" }) }, 0);
    section.set({ id: drug({ dpl: 1 }) }, 1);
    expect([section.error("payoff", 0), section.error("payoff", 1)]).toEqual([expect.any(String), null]);
    section.set({ id: drug({ dpl: 3 }) }, 0);
    expect([section.text("payoff", 0), section.error("payoff", 0)]).toEqual(["3", null]);
  });
});

it("moves the packages that the dosage wizard found to their field", () => {
  // The wizard leaves its 3 packages in the props of the dosage. They must end up in the quantity,
  // and the price follows: 3 × 2 = 6.
  const section = editSections(new SectionRecept());
  const dosage = { type: "AMM", pocetBaleni: 3 };
  section.set({ schedule: { value: "", props: dosage }, id: drug({ dpl: 2 }) });
  expect([section.text("qty"), section.text("schedule"), section.text("payoff")]).toEqual([
    "3",
    "Ad Manus Medici",
    "6",
  ]);
  // Were the number to stay in the dosage, it could overwrite the quantity of 1 that is typed
  // next.
  expect(section.attribute("schedule", "data-prop-pocet-baleni")).toBeNull();
  section.set({ qty: 1 });
  expect([section.text("qty"), section.attribute("schedule", "data-prop-type")]).toEqual(["1", "AMM"]);
});

// The last column lists which of the two fields appear. A drug gets one or the other depending on
// its props; an item of class atc gets neither.
it.each([
  ["liek", { gp: 1 }, ["noReplacement"]],
  ["liek", { gp: "0" }, ["atc"]],
  ["liek", {}, ["atc"]],
  ["atc", { gp: 1 }, []],
])("offers ways to prescribe a %s with %j", (classid, props, offered) => {
  const section = editSections(new SectionRecept());
  section.set({ id: drug(props, classid) });
  // Other visible fields are filtered out, so a new field in the section does not break this test.
  expect(section.shown().filter((name) => name === "atc" || name === "noReplacement")).toEqual(offered);
});

describe("another drug in the same prescription", () => {
  const item = (id: string, f: string, sp = "ora", classid = "liek"): FieldInput => ({
    value: `[${id}] Liek`,
    ids: { id, classid, f, sp },
    props: {},
  });
  // A dosage in tablets. It survives a change to another drug in tablet form and is dropped for
  // drops, whose units do not include TAB.
  const TABLETS = { type: "PEV1", parts: { morning: "1" }, unit: { id: "TAB", t: "tableta(y)" } };
  const former = item("1", "tbl");
  // The state after the insurer has answered: all three fields belong to the former drug and must
  // not pass to another one.
  const registered = { barcode: "25", status: 1, note_zp: "schválené" };

  // Columns are the name, the fields set along with the former drug, the choices made one after
  // another, and the expected barcode, status, note and dosage. A null empties the drug field,
  // after which the former drug must still be remembered. Status 2 without a barcode stays 2,
  // while status -1 is reset to 0. The last "1" only says that some dosage remains.
  it.each<[string, { [name: string]: FieldInput }, FieldInput[], string[]]>([
    [
      "leaves the barcode, and keeps a dosage that fits",
      registered,
      [item("2", "tbl flm")],
      ["", "0", "", "1"],
    ],
    ["is none when the same is chosen", registered, [former], ["25", "1", "schválené", "1"]],
    ["nor after the field was emptied", registered, [null, former], ["25", "1", "schválené", "1"]],
    ["is one after the field was emptied", registered, [null, item("2", "tbl")], ["", "0", "", "1"]],
    ["is sent later, where one waits", { status: 2 }, [item("2", "tbl")], ["", "2", "", "1"]],
    ["is sent when the former was refused", { status: -1 }, [item("2", "tbl")], ["", "0", "", "1"]],
    ["has no tablets when it is drops", {}, [item("2", "gtt por")], ["", "0", "", ""]],
    ["is taken in its own way", {}, [item("2", "tbl", "vag")], ["", "0", "", ""]],
    [
      "has no half tablets when it is drops",
      { schedule: "1/2-0-0 tbl" },
      [item("2", "gtt por")],
      ["", "0", "", ""],
    ],
    [
      "keeps a free text in the same form",
      { schedule: "1/2-0-0 tbl" },
      [item("2", "tbl flm")],
      ["", "0", "", "1"],
    ],
  ])("%s", (_name, answer, chosen, [barcode, status, note, dosage]) => {
    // Both kinds of prescription must follow the same rules, so the rows run through each of them.
    for (const definition of [new SectionRecept(), new SectionReceptVlastnaUhrada()]) {
      const section = editSections(definition, {}, 2);
      // Both copies start alike; only the second gets another drug, so the first shows whether a
      // change leaks.
      for (const at of [0, 1])
        section.set({ id: former, schedule: { value: "", props: TABLETS }, ...answer }, at);
      for (const id of chosen) section.set({ id }, 1);
      const now = (at: number) => ["barcode", "status", "note_zp"].map((name) => section.text(name, at));
      expect(now(1)).toEqual([barcode, status, note]);
      // Only whether a dosage is left counts here, not its wording.
      expect(Boolean(section.text("schedule", 1))).toBe(Boolean(dosage));
      // Both dosages used in the rows contain a "1", so this holds as long as the first copy is
      // untouched.
      expect(section.text("schedule", 0)).toContain("1");
      expect(section.text("barcode", 0)).toBe(String(answer["barcode"] ?? ""));
    }
  });

  // Two cases. An aid drops its barcode and status as a drug does. A template holds a dosage with
  // no drug yet; as there is no former item, the dosage is judged only by whether its unit suits
  // the first drug chosen.
  it("leaves the barcode of an aid, and a dosage that was there before the first drug", () => {
    const aid = editSections(new SectionPredpisanaPomocka());
    aid.set({ id: item("1", "", "", "pomocka"), ...registered });
    aid.set({ id: item("2", "", "", "pomocka") });
    expect([aid.text("barcode"), aid.text("status")]).toEqual(["", "0"]);
    const template = editSections(new SectionRecept());
    template.set({ schedule: { value: "", props: TABLETS }, id: former });
    expect(template.text("schedule")).toContain("tableta");
  });
});

describe("a recommendation", () => {
  const DOCTOR = "Predpis má preskripčné obmedzenia, nezadali ste odporúčajúcého lekára";
  const DATE = "Predpis má preskripčné obmedzenia, nezadali ste dátum odporúčania";
  const EXPIRED = "Platnosť odporúčania vypršala";

  // The errors stand in the order doctor, date, end date. One matching code is enough: "KAR, DIA"
  // passes through DIA, which the identity below lists, and "KAR, NEU, REU" passes while "KAR,
  // NEU" does not. An end date of today, day(0), is still accepted; yesterday's is reported even
  // for a forced entry.
  it.each<[string, { [name: string]: FieldInput | Date }, (string | null)[]]>([
    ["no restriction", { id: drug() }, [null, null, null]],
    ["an ignored one", { id: drug({ po: "KAR, DIA" }) }, [null, null, null]],
    ["one of the doctor's own field", { id: drug({ po: "KAR, NEU, REU" }) }, [null, null, null]],
    ["one as a text", { id: drug({ po: "KAR, NEU" }) }, [DOCTOR, DATE, null]],
    ["a list", { id: drug({ po: ["KAR"] }) }, [DOCTOR, DATE, null]],
    [
      "a forced entry",
      { id: drug({ po: "KAR" }), force: 1, recommendedBy: "MUDr. A", untilDate: day(-1) },
      [null, null, EXPIRED],
    ],
    [
      "all that it takes",
      { id: drug({ po: "KAR" }), recommendedBy: "MUDr. A", recommendedDate: day(-9), untilDate: day(0) },
      [null, null, null],
    ],
  ])("with %s", (_name, values, errors) => {
    const identity = { info: { code: "P12345045", config: { prescrObmedzenia: ["DIA"] } } };
    for (const definition of [new SectionRecept(), new SectionPredpisanaPomocka()]) {
      const section = editSections(definition, { currentUserIdentity: identity }, 2);
      // Drops the values for which the section has no field, so one table serves both kinds.
      const known = Object.entries(values).filter(([name]) => definition.byName()[name]);
      section.set(Object.fromEntries(known), 1);
      const found = (at: number) =>
        ["recommendedBy", "recommendedDate", "untilDate"].map((name) => section.error(name, at));
      expect(found(0)).toEqual([null, null, null]);
      // Aids can't be forced.
      const isForced = "force" in values && definition instanceof SectionPredpisanaPomocka;
      // As an aid loses the force value, its missing date is reported after all; the doctor is
      // filled in, and the end date has expired either way.
      expect(found(1)).toEqual(isForced ? [null, DATE, EXPIRED] : errors);
    }
  });

  // The four dates sit on both edges of the warning. On 15 March 2024 eleven months have passed
  // since 15 April 2023 but not since 16 April; twelve have passed since 15 March 2023 but not
  // since 16 March.
  it.each([
    ["2023-04-16", false],
    ["2023-04-15", true],
    ["2023-03-16", true],
    ["2023-03-15", false],
  ])("of %s warns of its end: %s", (date, warns) => {
    const section = editSections(new SectionRecept());
    section.set({
      id: drug({ po: "KAR" }),
      recommendedBy: "MUDr. A",
      recommendedDate: new Date(`${date}T00:00:00`),
    });
    // The 1 in the id is the data-x-id of the edited section. The last message counts, since
    // setting the fields may have sent earlier ones.
    const id = "session_editor_1_validityExpiring";
    expect(section.editor.messages.at(-1)).toMatchObject(
      warns
        ? { id, processId: "session_editor_1", text: "Blíži sa vypršanie platnosti odporúčania", severity: 5 }
        : { id, text: true },
    );
  });
});

describe("a repeated prescription", () => {
  const edit = (billTo: string, time = "2024-03-15T10:30:00") =>
    editSections(new SectionRecept(), { sessionModel: { time, billTo } });

  // The insurer decides unless there is a recommendation: 27, also written as 2700, gives 364
  // days, and 25 gives twelve months. The last row counts six months from 29 February instead.
  it.each([
    ["27", {}, "14.03.2025"],
    ["2700", {}, "14.03.2025"],
    ["25", {}, "15.03.2025"],
    ["25", { recommendedBy: "MUDr. A", recommendedDate: new Date(2024, 1, 29) }, "29.08.2024"],
  ])("gets its last day, insurer %s, %j", (billTo, values, expected) => {
    const section = edit(billTo);
    expect(section.shown()).not.toContain("repeatLast");
    // A count above one fills the last day in by itself, and that proposal must pass the check.
    section.set({ ...values, repeatCount: 2 });
    expect([section.text("repeatLast"), section.error("repeatLast")]).toEqual([expected, null]);
    // A day chosen by hand, here 100 days on, stays when the count changes; emptying the count
    // clears it.
    section.set({ repeatLast: day(100), repeatCount: 3 });
    expect(section.text("repeatLast")).toBe("23.06.2024");
    section.set({ repeatCount: "" });
    expect(section.text("repeatLast")).toBe("");
  });

  // Each limit is tried on both sides: 67 days is too soon and 68 is not, 365 is allowed and 366
  // is too late.
  it.each<[{ [name: string]: FieldInput | Date }, string, string | null]>([
    [{ repeatAfter: "" }, "repeatAfter", "Musíte vyplniť počet opakovaní receptu."],
    [{ repeatLast: "" }, "repeatLast", "Musíte vyplniť dátum posledného možného výberu receptu."],
    [
      { repeatLast: day(366) },
      "repeatLast",
      "Dátum posledného možného výberu nemôže byť tak neskoro (max. 15.03.25).",
    ],
    [
      { repeatLast: day(67) },
      "repeatLast",
      "Dátum posledného možného výberu je príliš skoro (min. 22.05.24).",
    ],
    // The days that the messages name.
    [{ repeatLast: day(68) }, "repeatLast", null],
    [{ repeatLast: day(365) }, "repeatLast", null],
  ])("with %j", (values, name, error) => {
    const section = edit("25");
    // The count goes first and alone, so that the interval and the last day are proposed; the next
    // step then spoils a single one of them.
    section.set({ repeatCount: 2 });
    section.set(values);
    expect(section.error(name)).toBe(error);
  });
});

describe("a cancellation", () => {
  // An empty count means not repeated. The fact is read in two ways that must agree: from a record
  // found in the history, and from the prescription being edited.
  it.each([
    ["3", true],
    ["", false],
  ])("knows that a prescription of %j packages is repeated: %s", (repeatCount, opakovany) => {
    const value = { barcode: { value: "123456" }, repeatCount: { value: repeatCount } };
    // The shape of a search result that holds a whole stored section, from which both the barcode
    // and the count are taken.
    const item: SearchItem = { classId: "zz_section", payloadSlim: { props: { section: { value } } } };
    const field = new SectionReceptX().byName<FieldSearchHistory>("barcode");
    expect(field._mapFn!(item)).toEqual({ classId: "zz_section", value: "123456", props: { opakovany } });

    const section = editSections(new SectionRecept());
    section.set({ barcode: "123456", repeatCount });
    const [action] = new SectionRecept().getHistoryActions();
    const data = { barcode: { value: "123456" }, repeatCount: { value: repeatCount } };
    expect(action!.isAvailable!(data, section.element(0))).toBe(true);
    expect(action!.payload!(data, section.element(0))).toEqual([{ barcode: "123456", opakovany }]);
  });
});
