/*
 * Tests section definitions by their codes: which fields show, what is calculated, how typed
 * measures and dates are read, and which defaults come from the patient, the user or the record.
 * The usual path is to get a definition from fresh, place it in an edited document with
 * editSections, set values and read the fields back. Tables hold the cases, and application data
 * is passed in as plain objects. Where a result depends on today, the test sets the clock before
 * it builds the section.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { parseSequenceParts } from "../../../shared/clever-sequence.ts";
import { content, section as draft } from "../../../test/builders.ts";
import { editSections } from "../../../test/edited-section.ts";
import { fakeEditor } from "../../../test/fake-editor.ts";
import { JSONToDekurz } from "../data/index.ts";
import type { FieldInput, FieldSearchHistory, SearchItem } from "../fields/index.ts";
import { getOlvaSectionsForAccountingDocument, getOlvaSectionsForTemplates } from "./index.ts";

// Only some tests replace the clock; restoring it here keeps their date from reaching the next
// test.
afterEach(() => {
  vi.useRealTimers();
});

/**
 * Asks for the definitions anew on every call, as tests change them through setProp, setContext or
 * a bound node. Templates are searched first, so a code present in both lists gives the template's
 * section. An unknown code gives undefined despite the assertion, and the test fails where it is
 * used.
 */
function fresh(code: string) {
  const all = [
    ...getOlvaSectionsForTemplates(null, null, true),
    ...getOlvaSectionsForAccountingDocument(null, true),
  ];
  return all.find((section) => section.code === code)!;
}

describe("fields depend on others", () => {
  // Columns are the section code, the values set, fields that must show and fields that must not.
  // An empty list claims nothing: other fields may be visible without failing the row.
  it.each<[string, { [name: string]: FieldInput }, string[], string[]]>([
    ["td", {}, [], ["lekar", "ok", "frekvencia", "dlzka"]],
    ["td", { dispenzarizacia: 0 }, ["lekar"], ["ok", "frekvencia", "dlzka"]],
    ["td", { dispenzarizacia: 1 }, ["ok", "frekvencia", "dlzka"], ["lekar"]],
    ["ab", { fajciar: "1" }, ["cigariet", "fajciarpoznamka"], ["fajciarexdate"]],
    ["ab", { fajciar: "2" }, ["cigariet", "fajciarexdate"], ["alkpoznamka"]],
    ["ab", { alkohol: "3" }, ["alkpoznamka"], ["alkdavka", "alkdlzka", "alkexdate"]],
    ["od", { reason: "V" }, ["id"], ["datum"]],
    ["t-zdravotny-preukaz", { doba_urcita: 0 }, [], ["platny_do"]],
    ["t-sposobilost-vodica", { zdravotny_stav: 2 }, ["choroby"], ["navykove_latky"]],
    ["t-prikaz-na-prepravu", { so_sprievodcom: 1 }, ["odovodnenie"], []],
    ["t-prikaz-na-prepravu", { so_sprievodcom: null }, [], ["odovodnenie"]],
    ["u-umrtie", { policia: "1", dieta_1rok: 0 }, ["policia_meno"], ["dieta_kde"]],
    ["premenna", {}, ["value"], ["valueLong"]],
    ["premenna", { type: "fn-score" }, [], ["value", "valueLong"]],
    ["riadok", { dph: 20 }, ["spolu"], ["dph"]],
  ])("%s with %j", (code, values, shown, hidden) => {
    const section = editSections(fresh(code));
    section.set(values);
    const visible = section.shown();
    expect(visible).toEqual(expect.arrayContaining(shown));
    expect(hidden.filter((name) => visible.includes(name))).toEqual([]);
  });

  // The field is hidden in a new section but must appear when a stored record has an answer in it,
  // or that answer could not be seen.
  it("a question that is asked no more, on the answer that an older record has", () => {
    const kind = fresh("z-mr-vysetrenie");
    const section = editSections(kind);
    expect(section.shown()).not.toContain("rizika");
    // The stored record is written straight into the document, past the setters, so evaluate has
    // to be called before visibility is read.
    section.editor.elEdit.innerHTML = JSONToDekurz(content(draft(kind.code, { rizika: "Vek 80" })), [kind]);
    section.evaluate();
    expect(section.shown()).toContain("rizika");
  });
});

describe("fields are calculated", () => {
  // Steps are applied in order and only the final text is compared. For example 75 / 1.8² gives
  // 23,15, and 2 + 1 + 2 + 1 gives 6 points. Emptied input is treated differently by section: the
  // index keeps its 25 when the weight is emptied and goes blank for a height of 0, the risk goes
  // blank, and the line total becomes 0.
  it.each<[string, { [name: string]: FieldInput }[], string, string]>([
    ["zfp", [{ height: 180, weight: 75 }], "bmi", "23,15"],
    ["zfp", [{ height: "52,5", weight: "3,455" }], "bmi", "12,54"],
    ["zfp", [{ height: 180, weight: 81 }, { weight: "" }], "bmi", "25"],
    ["zfp", [{ height: 180, weight: 81 }, { height: 0 }], "bmi", ""],
    ["h-score", [{ score: 4, x: 1.5 }], "risk", "6"],
    ["h-score", [{ score: 10, x: 1.1 }], "risk", "11"],
    ["h-score", [{ score: 4 }, { score: "" }], "risk", ""],
    ["t-stratifikacia-cmp", [{ vek: 2, pohlavie: 1, prekonana_cmp: 2, diabet: 1 }], "pocet", "6"],
    ["riadok", [{ ks: 3, cenaj: "2,50" }], "spolu", "7,5"],
    ["riadok", [{ ks: 3, cenaj: "2,50" }, { cenaj: "" }], "spolu", "0"],
  ])("%s %j: %s = %s", (code, steps, name, expected) => {
    const section = editSections(fresh(code));
    // Separate calls, because a later step must act on a result that is already there.
    for (const values of steps) section.set(values);
    expect(section.text(name)).toBe(expected);
  });

  // The changes alternate between the two copies, so a calculation that worked on the first or on
  // the last edited one would show: the first is 1 × 2, the second 3 × 5.
  it("in the section that was changed, whichever else there is", () => {
    const section = editSections(fresh("riadok"), {}, 2);
    section.set({ cenaj: 5 }, 1);
    section.set({ cenaj: 2 }, 0);
    section.set({ ks: 3 }, 1);
    expect([section.text("spolu", 0), section.text("spolu", 1)]).toEqual(["2", "15"]);
  });
});

// Columns are section and field, a text with a fitting unit, the number expected, a text that must
// be refused, and values needed beforehand. Units are converted to that of the field: 3480 g
// becomes 3,48, 1,75 m becomes 175, 1,5 hours become 90 minutes, two months 60 days and a year and
// a half 18 months. Words that merely follow a number, as in "3 deti doma", must not pass for a
// quantity.
it.each<[string, string, string, string, { [name: string]: FieldInput }?]>([
  ["zfp.sys", "130 mmHg", "130", "130 kg"],
  ["zfp.diast", "85 mm Hg", "85", "85 %"],
  ["zfp.pulse", "72/min", "72", "72 bpm"],
  ["zfp.df", "16 / min", "16", "16 cm"],
  ["zfp.weight", "78 kg.", "78", "78 lb"],
  ["zfp.weight", "3480 g", "3,48", "3480 mg"],
  ["zfp.height", "1,75 m", "175", "175 °C"],
  ["zfp.oh", "0,92 m", "92", "92 kg"],
  ["zfp.op", "355 mm", "35,5", "35,5 ks"],
  ["zfp.o2", "98 %", "98", "98 cm"],
  ["zfp.temp", "37,5 °C", "37,5", "99 °F"],
  ["zfp.temp", "38,5°", "38,5", "38,5 %"],
  ["u-umrtie.dieta_hmotnost", "3,48 kg", "3480", "3480 ml"],
  ["obj.duration", "1,5 hod.", "90", "2 dni"],
  ["r.repeatAfter", "2 mesiace", "60", "1 rok"],
  ["r.qty", "3 bal.", "3", "30 tbl"],
  ["r.qty", "2 gély", "2", "50 g"],
  ["r.qty", "4 mlieka", "4", "400 ml"],
  ["ab.cigariet", "20 denne", "20", "1 krabička", { fajciar: 1 }],
  ["doklad.dni", "2 týždne", "14", "14 eur"],
  ["vv.count", "2 krát", "2", "2 dni"],
  ["vv.count", "2 ks", "2", "38 teplota"],
  ["pp.qty", "2 páry", "2", "3 deti doma"],
  ["pl.qty", "2 amp. i.m.", "2", "3 dni kašle"],
  ["pl.qty", "6 kvapiek denne", "6", "2x vracal"],
  ["td.dlzka", "1,5 roka", "18", "3 týždne"],
  ["td.frekvencia", "6 mes.", "6", "1 rok", { dispenzarizacia: 1, ok: "M" }],
  ["td.frekvencia", "1 rok", "1", "6 mes.", { dispenzarizacia: 1, ok: "R" }],
])("%s reads %j as %s, and %j as nothing measured", (place, typed, value, other, given = {}) => {
  const [code, name] = place.split(".") as [string, string];
  const section = editSections(fresh(code));
  // The values given beforehand are set in the same call, as some of these fields depend on them.
  section.set({ ...given, [name]: typed });
  expect(section.text(name)).toBe(value);
  // A refused text leaves 0 and not the number read before, so a wrong unit cannot pass unnoticed
  // as the old value.
  section.set({ [name]: other });
  expect(section.text(name)).toBe("0");
});

// A day typed without a year takes the year that suits the field. On 15 October 2026, 5 September
// becomes 2027 where a coming date is expected, and 5 December becomes 2025 where a past one is. A
// year alone stays as typed, and "10 rokov" counts back to 15 October 2016.
it.each<[string, string, string, { [name: string]: FieldInput }?]>([
  ["k.after", "5.9.", "05.09.2027"],
  ["p.at", "5.9.", "05.09.2027 00:00"],
  ["z-ct-vysetrenie.termin", "5.9.", "05.09.2027 00:00"],
  ["vl.platnost", "5.9.", "05.09.2027", { extended: 1 }],
  ["r.untilDate", "5.9.", "05.09.2027", { recommendedBy: { value: "Vrbová" } }],
  ["r.repeatLast", "5.9.", "05.09.2027", { repeatCount: 3 }],
  ["t-sposobilost-vodica.platny", "5.9.", "05.09.2027"],
  ["t-zdravotny-preukaz.platny_do", "5.9.", "05.09.2027"],
  // It also ends a diagnosis afterwards.
  ["td.to", "5.9.", "05.09.2026"],
  ["td.from", "5.12.", "05.12.2025"],
  ["od.datum", "5.12.", "05.12.2025", { reason: "O" }],
  ["r.recommendedDate", "5.12.", "05.12.2025", { recommendedBy: { value: "Vrbová" } }],
  ["b-lv.date", "5.12.", "05.12.2025"],
  ["lv.date", "5.12.", "05.12.2025"],
  ["oc.datum", "5.12.", "05.12.2025"],
  ["pv.date", "5.12.", "05.12.2025"],
  ["pv.date", "2012", "2012"],
  ["ab.fajciardlzka", "10 rokov", "15.10.2016", { fajciar: "1" }],
])("%s reads %s in autumn as %s", (place, typed, expected, given = {}) => {
  // The clock is set before the section is built, so defaults and typed dates start from the same
  // day: month 9 is October.
  vi.useFakeTimers({ toFake: ["Date"], now: new Date(2026, 9, 15, 12) });
  const [code, name] = place.split(".") as [string, string];
  const section = editSections(fresh(code));
  section.set({ ...given, [name]: typed });
  expect(section.text(name)).toBe(expected);
});

describe("defaults from the patient", () => {
  // The newest entry has an empty height and the two values wanted stand in different entries.
  // Each is taken from the first entry that has it: 172 from the second, 55 from the third.
  const summary = {
    zfp: [{ data: { height: "" } }, { data: { height: 172 } }, { data: { height: 170, op: 55 } }],
  };

  // Nothing is taken over for 008, whether it comes as the specialization or within the doctor's
  // code.
  it.each([
    [{ specialization: "020" }, "172", "55"],
    [{ specialization: "008" }, "", ""],
    [{ code: "P12345008" }, "", ""],
  ])("take measurements over for the doctor %j", (info, height, op) => {
    const section = editSections(fresh("zfp"), {
      currentUserIdentity: { info },
      currentPatientSummary: summary,
    });
    expect([section.text("height"), section.text("op")]).toEqual([height, op]);
  });

  // Age is counted to the day: on 1 March 2024 someone born on 1 March 1949 is 75 and gets 2
  // points, someone born a day later is 74 and gets 1. A woman gets one point more, hence 1 + 1 =
  // 2. Without a patient the fields stay empty and the sum is 0.
  it.each([
    [{ birthDate: "1954-03-01", gender: "female" }, ">= 65r", "Žena", "2"],
    [{ birthDate: "1949-03-02", gender: "male" }, ">= 65r", "Muž", "1"],
    [{ birthDate: "1949-03-01" }, ">= 75r", "", "2"],
    [null, "", "", "0"],
  ])("count the risk of %j", (currentPatient, vek, pohlavie, pocet) => {
    vi.useFakeTimers({ toFake: ["Date"], now: new Date(2024, 2, 1, 12) });
    const section = editSections(fresh("t-stratifikacia-cmp"), { currentPatient });
    expect([section.text("vek"), section.text("pohlavie"), section.text("pocet")]).toEqual([
      vek,
      pohlavie,
      pocet,
    ]);
  });
});

// Choosing a diagnosis must fill the note of the section where the search was opened, even if the
// caret has since moved to another.
it("ends a permanent diagnosis with the note that it had, in its own section", () => {
  const section = fresh("xtd");
  const edited = editSections(section, {}, 2);
  const id = section.byName<FieldSearchHistory>("id");
  const choose = (item: SearchItem) => {
    edited.editor.enter(edited.element(0));
    // Ties the shared field to the first copy; the handler has to go by this node and not by the
    // caret.
    id.node = edited.element(0).getElementsByTagName("div")[0];
    // The choice has moved the caret on to the next section.
    edited.editor.enter(edited.element(1));
    id._onSearchSelect!(item, id);
  };
  // The stored note is HTML, so its escaped ampersand must come out as a plain one.
  choose({ payloadSlim: { props: { section: { value: { text: { value: "na penicilín &amp; iné" } } } } } });
  expect([edited.text("text", 0), edited.text("text", 1)]).toEqual(["na penicilín & iné", ""]);
  // An item of a code list brings no stored section, so the note of the earlier choice has to be
  // cleared.
  choose({ payloadSlim: { ids: { id: "I10" } } });
  expect(edited.text("text", 0)).toBe("");
});

it("offers receipts of the practice, else the one for emergency service, and stores the amounts", () => {
  // The id of a receipt is itself an object of amounts, which are stored as separate properties of
  // the field.
  const own = [
    { label: "Výpis", id: { price: "5", priceWithVat: "6", vat: "20", currency: "Eur", byWord: "šesť" } },
  ];
  const section = editSections(fresh("b-pd"), {
    currentUserIdentity: { info: { config: { receiptDocument: own } } },
  });
  // The name priceWithVat turns into price-with-vat in the attribute, behind the prefix for the
  // value.
  section.set({ ucel: own[0]! });
  expect([section.text("ucel"), section.attribute("ucel", "data-prop-value_price-with-vat")]).toEqual([
    "Výpis",
    "6",
  ]);
  // A purpose typed by hand has no amounts; those of the former receipt must go with it.
  section.set({ ucel: "iné" });
  expect([section.text("ucel"), section.attribute("ucel", "data-prop-value_price-with-vat")]).toEqual([
    "iné",
    null,
  ]);
  // Without receipts in the user's configuration the list holds just this one item.
  expect(fresh("b-pd").byName("ucel").values).toMatchObject([{ label: "Úhrada za poskytnutie LSPP" }]);
});

// A link marked as made by the system is rendered with two readonly marks. The definition is
// reused, so reset must take the mark away before the next link is made.
it("locks a link that a service made, and no other", () => {
  const link = fresh("link");
  expect(
    link
      .setProp("sys", true)
      .toHtml(1)
      .match(/readonly/g),
  ).toHaveLength(2);
  expect(link.reset().toHtml(1)).not.toContain("readonly");
});

describe("an appointment", () => {
  // The second type has no style on purpose, to show what happens to a setting that a type does
  // not define.
  const types = [
    { id: "O", label: "Objednanie", duration: 5, display: 1, style: 0 },
    { id: "L", label: "Lekár neprítomný", duration: 120, display: 0 },
  ];
  const edit = (appointmentCals: object, count = 1) =>
    editSections(fresh("obj"), { appointmentTypes: types, appointmentCals }, count);
  const values = (section: ReturnType<typeof edit>) =>
    ["type", "cal", "duration", "display", "style"].map((name) => section.text(name));

  // A new appointment starts with the first type and the first calendar listed, although its key b
  // sorts after a. Type L then brings 120 and 0 but leaves the style of 3 set in the same call. A
  // type that is not on the list changes nothing except its own text.
  it("takes the settings of its type; one that the type lacks stays", () => {
    const section = edit({ b: { label: "Ambulancia" }, a: { label: "Sála" } });
    expect(values(section)).toEqual(["Objednanie", "Ambulancia", "5", "1", "0"]);
    section.set({ style: 3, type: "L" });
    expect(values(section)).toEqual(["Lekár neprítomný", "Ambulancia", "120", "0", "3"]);
    section.set({ type: "niečo iné" });
    expect(values(section)).toEqual(["niečo iné", "Ambulancia", "120", "0", "3"]);
  });

  // In late December 5 March means next year, and "10.30" after the day is read as the time.
  it("is one to come when its day is typed without a year", () => {
    vi.useFakeTimers({ toFake: ["Date"], now: new Date(2026, 11, 20, 12) });
    const section = edit({});
    section.set({ time: "5.3. 10.30" });
    expect(section.text("time")).toBe("05.03.2027 10:30");
  });

  it("asks for the calendar only when there are several", () => {
    expect(edit({ a: { label: "A" } }).shown()).not.toContain("cal");
    expect(edit({ a: { label: "A" }, b: { label: "B" } }).shown()).toContain("cal");
  });

  // Copies made from one definition must get different ids, else two appointments would be linked
  // as one. An id that is already stored is written out unchanged.
  it("is linked by an id of its own, which a stored one keeps", () => {
    const section = edit({}, 2);
    const ids = [0, 1].map((at) => section.element(at).getAttribute("data-obj-id"));
    expect(ids[0]).toMatch(/^\w{20,}$/);
    expect(ids[1]).not.toBe(ids[0]);
    expect(fresh("obj").setProp("objId", "x").toHtml(1)).toContain('data-obj-id="x"');
  });

  // The start of the user's calendar is used when the preferences have one, and 07:00 otherwise.
  it.each([
    ["07:00", {}],
    ["08:30", { prefs: { calendar_prefs: { minTime: "08:30" } } }],
  ])("begins at %s on a chosen day of a user with %j", (time, currentUser) => {
    const section = fresh("obj");
    section.setContext({ appData: { currentUser: () => currentUser } });
    expect(section.byName("time")._defaultTime()).toBe(time);
  });
});

describe("the end of a sick leave", () => {
  const pn = (number: string, order: number) => ({ order, value: { id: { value: number } } });

  // The order number decides, not the place in the list: A000001 stands second but has order 1. A
  // record without certificates leaves the field empty.
  it.each([
    [[pn("B000002", 3), pn("A000001", 1)], "A000001"],
    [undefined, ""],
  ])("starts with the first certificate of the record", (certificates, expected) => {
    const section = fresh("xpn");
    const editor = fakeEditor([section]);
    // The default is looked up in the record through the editor's toJSON, so it is enough to
    // replace that one method.
    editor.toJSON = () => ({ pn: certificates }) as unknown as ReturnType<typeof editor.toJSON>;
    expect(/data-name="id"[^>]*>([^<]*)</.exec(section.toHtml(1))?.[1]).toBe(expected);
  });
});

describe("an accounting document", () => {
  // Three sequences of which two serve as document types. A pattern may begin with the quoted name
  // of its own sequence, which is cut off when it is stored in the number field.
  const sequences = {
    fa0: { label: "Faktúra", pattern: '"fa0"{RRRR}{NNN}' },
    iné: { label: "Iné", pattern: "{NN}" },
    fa1: { label: "Dobropis", pattern: "`pref;D;[A-Z]`{NNN}", accountingDoc: true },
  };
  const appData = {
    currentUserIdentity: { info: { pzs: { sequences } } },
    editorHelpers: { sequenceParser: parseSequenceParts },
    sessionModel: { time: "2024-03-01T09:00:00" },
  };

  // The type is changed in the second copy alone; the number field of the first must get no
  // sequence.
  it("is numbered by the sequence of its type", () => {
    const definition = fresh("doklad");
    const section = editSections(definition, appData, 2);
    expect(definition.byName("typ").values.map(({ id }: { id: string }) => id)).toEqual(["fa0", "fa1"]);
    const sequence = (at: number) =>
      ["name", "pattern", "p"].map((prop) => section.attribute("cs", `data-prop-${prop}`, at));
    section.set({ typ: "fa1" }, 1);
    expect([sequence(0), sequence(1)]).toEqual([
      [null, null, null],
      ["fa1", "`pref;D;[A-Z]`{NNN}", "true"],
    ]);
    section.set({ typ: "fa0" }, 1);
    expect(sequence(1)).toEqual(["fa0", "{RRRR}{NNN}", "false"]);
    // A type without a sequence removes the name and the pattern, so the document cannot be
    // numbered by the former one.
    section.set({ typ: { value: "Zrušený", props: { value: "zrušený" } } }, 1);
    expect(sequence(1)).toEqual([null, null, "false"]);
  });

  // Columns are the case, the type, the number, the stored sequence and the sequence expected
  // after the editor of the number is opened. The pattern is renewed only when the number is empty
  // and the type still has a sequence: {RR}{NN} then becomes {RRRR}{NNN}. With the number 2601,
  // with the vanished type fa9 or with no type the stored pattern stays.
  it.each([
    ["made of a template", "fa0", "", {}, ["fa0", "{RRRR}{NNN}"]],
    ["copied from last year", "fa0", "", { name: "fa0", pattern: "{RR}{NN}" }, ["fa0", "{RRRR}{NNN}"]],
    ["with a number", "fa0", "2601", { name: "fa0", pattern: "{RR}{NN}" }, ["fa0", "{RR}{NN}"]],
    ["of a type that is gone", "fa9", "", { name: "fa9", pattern: "{NN}" }, ["fa9", "{NN}"]],
    ["without a type", "", "", { name: "fa0", pattern: "{RR}{NN}" }, ["fa0", "{RR}{NN}"]],
  ])("%s is numbered by the pattern of today, unless a number or no such type stands there", (...row) => {
    const [, type, number, props, expected] = row;
    const asked: string[] = [];
    // Stands in for the request for a number and records which sequence was asked for.
    const postSequence = async (sequence: string) => void asked.push(sequence);
    const definition = fresh("doklad");
    const section = editSections(definition, { ...appData, postSequence }, 2);
    // The type goes first because setting it writes a sequence of its own; the stored one must be
    // put over it afterwards to imitate an older document.
    section.set({ typ: type && { value: "Faktúra", props: { value: type } } }, 1);
    section.set({ cs: { value: number, props } }, 1);
    section.editor.placeOf = () => ({ find: () => undefined }) as never;
    definition.byName("cs")._openCustomEditor({ event: { shiftKey: true } });
    const [name, pattern] = expected as [string, string];
    expect(["name", "pattern"].map((prop) => section.attribute("cs", `data-prop-${prop}`, 1))).toEqual(
      expected,
    );
    // The request joins the quoted name and the pattern again, and is made exactly once.
    expect(asked).toEqual([`"${name}"${pattern}`]);
  });

  // Counted from the day of the record, 1 March 2024. Zero days is a real answer and means the
  // same day; only an empty field falls back to ten.
  it("is due after the given days, or ten", () => {
    const section = editSections(fresh("doklad"), appData);
    const due = ["14", "", "0"].map((dni) => {
      section.set({ dni });
      return section.text("splatnost");
    });
    expect(due).toEqual(["15.03.2024", "11.03.2024", "01.03.2024"]);
  });
});

// The mask hides everything and then excepts the same test, which it knows by the code in
// brackets: "[GLU] glukóza" gives GLU. A name without such a code offers nothing to compare, so no
// exception is made.
it("asks the history for the results of the same laboratory test", () => {
  const lv = fresh("lv");
  const mask = (value: FieldInput) => {
    const section = editSections(lv);
    section.set({ id: value });
    // The data passed is empty, so the code has to be read from the section's element.
    return lv.getHistoryActions()[0]!.payload!({}, section.element(0));
  };
  expect(mask({ value: "[GLU] glukóza" })).toEqual({
    "*": { hide: true },
    lv: { hide: true, cond: { hide: { typ: "GLU" } } },
  });
  expect(mask("glukóza")).toEqual({ "*": { hide: true }, lv: { hide: true } });
});
