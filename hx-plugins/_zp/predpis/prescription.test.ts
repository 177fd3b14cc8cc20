/*
 * Builds records in memory, passes them through buildPrescription and compares the object that
 * comes out, with no server or insurer behind it. The cases go through `sent`, which turns section
 * drafts into a session, takes the first section of the wanted code and adds a fixed doctor and,
 * unless told otherwise, the same patient. Expectations with toMatchObject look only at the
 * elements they name, while dosages are compared whole. A patient's debt is remembered outside the
 * record and shared by the cases, so the last one clears what it sets. The expected dates hold
 * where local time is that of Central Europe.
 */
import { describe, expect, it } from "vitest";
import type { SafeIdentity } from "../../../lib/practice/types.ts";
import { HrHelper } from "../../../shared/hr-helper.ts";
import type { Patient, RawProps } from "../../../shared/types/record.ts";
import { type FieldDraft, hr, r, type SectionDraft, section, vd } from "../../../test/builders.ts";
import { patientKeyOf } from "../codes.ts";
import { shareData } from "../patient-memory.ts";
import type { PrescriptionKind } from "./dosage.ts";
import { buildPrescription } from "./prescription.ts";

/**
 * buildPrescription reads `code`, `pzs.code` and `pzs.ico` from this; the three differ, so a
 * mix-up between doctor, department and company number would show. The cast stands for the rest of
 * SafeIdentity.
 */
const identity = {
  code: "A90001020",
  pzs: { code: "P90001020101", vz: "P90001", ico: "90001020" },
} as unknown as SafeIdentity;
const jan = { rc: "760216/1237", code: "7602161237", gender: "male" };

/** What is sent for the first section of the code. */
function sent(sections: SectionDraft[], code = "r", kind: PrescriptionKind = "liek", patient: Patient = jan) {
  // 23:30 UTC on 28 March is 00:30 on 29 March in Central Europe, so a date cut from the UTC text
  // would be a day early.
  const session = { ...hr(...sections), time: "2026-03-28T23:30:00.000Z" };
  const [prescription] = new HrHelper(session).getSectionsByType(code) || [];
  if (!prescription) throw new Error(`no ${code}`);
  const patientKey = patientKeyOf(patient) ?? "";
  return buildPrescription({ session, patient, identity, patientKey }, prescription, kind) as {
    [element: string]: unknown;
  };
}

/**
 * The text behind the bar is what substance() cuts out as the supplement. Given props win over the
 * defaults, even when undefined: `idAtc: undefined` makes a product without the code of its
 * substance.
 */
const drug = (
  props: RawProps = {},
  text = "PARALEN 500 | tbl 24x500 mg",
): { [name: string]: FieldDraft } => ({
  id: [text, { id: "12345", idClassid: "liek", idAtc: "N02BE01", ...props }],
});
/**
 * Serves the fields that are read through getBoolFromField: atc, noReplacement and force.
 */
const on: FieldDraft = ["áno", { propValue: 1 }];

it("says who prescribes what to whom, when and why", () => {
  // The prescription is the third section, hence "s2". Of the diagnoses before it the nearer one
  // counts, and "J02.-†" loses its closing signs; Z00 stands behind it and is not looked at.
  expect(sent([vd("I10.9*"), vd("J02.-†"), r("", "", drug({ propGp: "0" })), vd("Z00")])).toMatchObject({
    ExternyIdentifikatorRiadku: "s2",
    ICOHlavnaZlozkaVykaz: "90001020",
    KodNizsiaZlozkaPredpisujucehoLekara: "P90001020101",
    KodPredpisujuciLekar: "A90001020",
    RodneCisloVykazane: "7602161237",
    // The doctor's day, not that of Greenwich.
    Datum2Vykazany: "2026-03-29",
    KodProduktPZSVykaz: "C12345",
    KodDiagnozaVykazana: "J02",
    MnozstvoVykazane: 1,
    NeodkladnaZS: false,
    Neplatic: false,
    ZakazVydaniaNahrady: false,
    VynutenyZapis: false,
  });
  // Both doctor fields exist but name nobody. doctorIn has to give undefined then, or the request
  // would claim a doctor without a code.
  const untouched = section("zl", { id: ["", {}] });
  expect(sent([r("", "", { ...drug(), recommendedBy: ["", {}] }), untouched])).toMatchObject({
    KodOdporucajuciLekar: undefined,
    KodOdporucajucaNZ: undefined,
    KodZastupovanyLekar: undefined,
    KodZastupovanaNZ: undefined,
  });
  // The drug has an ATC id, but nothing asks for it to go by substance, so the key must be missing
  // altogether.
  expect(sent([r("", "", drug())])).not.toHaveProperty("KodATCVykazany");
  // No diagnosis stands before this one.
  expect(sent([r("")]).KodDiagnozaVykazana).toBeUndefined();
});

describe("the dosage", () => {
  it.each<[string, FieldDraft, object]>([
    [
      "in parts of the day",
      ["1-0-0-0 tbl", { propType: "PEV1", propParts_morning: 1, propUnit_id: "15054000", propForDays: 10 }],
      {
        TypDavkovania: "PEV",
        DenneDavkovanie1: { DenneDavkovanie1: [1, 0, 0, 0] },
        JednotkaDavkovania: "15054000",
        DobaLiecby: 10,
        PrepisDavkovania: "1-0-0-0 tbl",
      },
    ],
    [
      "every few hours",
      ["1 á 8 hod", { propType: "PEV2", propUnitsperhour: 1, propHours: 8, propText: "po jedle" }],
      {
        TypDavkovania: "PEV",
        DenneDavkovanie2: { PocetJednotiek: 1, OpakovanieVHodinach: 8 },
        Poznamka: "po jedle",
        PrepisDavkovania: "1 á 8 hod",
      },
    ],
    [
      "by the doctor's hand, without amounts",
      ["ad manus medici", { propType: "AMM", propUnit_id: "1", propWay_id: "2", propForDays: 3 }],
      { TypDavkovania: "AMM", DobaLiecby: 3, PrepisDavkovania: "ad manus medici" },
    ],
    [
      "that varies, in the doctor's words",
      ["variabilné dávkovanie, podľa INR", { propType: "VAR", propText: "podľa INR", propPeriod_id: "D" }],
      { TypDavkovania: "VAR", Poznamka: "podľa INR", PrepisDavkovania: "variabilné dávkovanie, podľa INR" },
    ],
    ["typed freely", "pri&nbsp;bolesti", { TypDavkovania: "RAD", PrepisDavkovania: "dľa rady, pri bolesti" }],
  ])("%s", (_what, schedule, dosage) => {
    // toEqual also fails on surplus members, which matters here: "ad manus medici" is given a unit
    // and a way, and neither may reach the request.
    expect(sent([r("", "", { ...drug(), schedule })]).Davkovanie).toEqual(dosage);
  });

  it("of an aid and of a preparation is a recommendation", () => {
    const asRecommended = { TypDavkovania: "DOP", PrepisDavkovania: "D.S. podľa doporučenia" };
    // An aid has no schedule; its reason becomes the note of the dosage.
    const aid = section("pp", { id: ["Obväz", { id: "A10001" }], reason: "vred" });
    expect(sent([aid], "pp", "pomocka")).toMatchObject({
      KodProduktPZSVykaz: "A10001",
      Davkovanie: { ...asRecommended, Poznamka: "vred" },
    });
    // The title is a mere blank, so trimming leaves nothing and the default name steps in. The
    // composition loses its markup: the break becomes a new line, the entity a plain "&".
    const ointment = section("r-ml", { title: " ", instruction: "Acidi borici<br>Vaselini &amp; aquae" });
    expect(sent([ointment], "r-ml", "ml")).toMatchObject({
      NazovProduktVykaz: "Individuálny prípravok",
      Davkovanie: asRecommended,
      UdajeIPL: { ZlozenieIPL: "Acidi borici\nVaselini & aquae", PokynyPriVyrobeIPL: "viď. zloženie" },
    });
  });
});

// Each row meets one of the three conditions of isByAtc. The group has no ATC id of its own, so
// its product id is sent as the substance, and no bar in its text, so the supplement is empty.
it.each<[string, { [name: string]: FieldDraft }, object]>([
  ["a drug of a generic group", drug({ propGp: "1" }), { ATCDoplnok: "tbl 24x500 mg" }],
  ["a drug that the doctor prescribes so", { ...drug(), atc: on }, { ATCDoplnok: "tbl 24x500 mg" }],
  [
    "a group without supplement",
    drug({ id: "N02BE01", idClassid: "atc", idAtc: undefined }, "Paracetamol"),
    { KodProduktPZSVykaz: "N02BE01", ATCDoplnok: "" },
  ],
])("by its active substance goes %s", (_what, fields, elements) => {
  expect(sent([r("", "", fields)])).toMatchObject({ KodATCVykazany: "N02BE01", ...elements });
});

it("names what may not be given in its place, for what can be replaced", () => {
  const forbidden = ["1", "2"].map((id) => section("r-zl", { id: ["", { id }] }));
  const generic = r("", "", { ...drug({ propGp: "1" }), noReplacement: on });
  expect(sent([generic, ...forbidden])).toMatchObject({
    ZakazVydaniaNahrady: true,
    ZakazaneLieky: { ZakazanyLiek: ["C1", "C2"] },
  });
  // The ban needs no list: with nothing named, the element is left undefined instead of being sent
  // empty.
  expect(sent([generic]).ZakazaneLieky).toBeUndefined();
  // A drug that goes by its product can't be replaced anyway, so neither the tick nor the listed
  // drugs have an effect.
  expect(sent([r("", "", { ...drug(), noReplacement: on }), ...forbidden])).toMatchObject({
    ZakazVydaniaNahrady: false,
    ZakazaneLieky: undefined,
  });
});

it("carries repetition, recommendation, substitution and force", () => {
  // Both stored times are local midnights: 23:00 UTC on 28 February is 1 March, and 23:00 UTC on
  // 29 October is 30 October, whose last second ends the validity. The quantity has no property,
  // so its text "2,5" is read and gives 2.5.
  const fields: { [name: string]: FieldDraft } = {
    ...drug({ idClassid: "potravina" }),
    qty: ["2,5", {}],
    repeatCount: "3",
    repeatAfter: "30",
    repeatLast: ["30.10.2026", { propValue: "2026-10-29T23:00:00.000Z" }],
    recommendedBy: ["MUDr. Javor", { id: "A90002001", idPzs: "P90001020101" }],
    recommendedDate: ["1.3.2026", { propValue: "2026-02-28T23:00:00.000Z" }],
    reasonPayoff: ["plne pacient", { propValue: "JASAM" }],
    force: on,
    forceReason: "alergia na&nbsp;náhradu",
  };
  const substituted = section("zl", { id: ["MUDr. Iná", { id: "A1", idPzs: "P1" }] });
  expect(sent([r("", "", fields), substituted])).toMatchObject({
    KodProduktPZSVykaz: "S12345",
    MnozstvoVykazane: 2.5,
    PocetOpakovaniOpakovanehoReceptu: "3",
    PeriodaOpakovanehoReceptu: "30",
    // Winter time has come by then.
    PlatnostReceptu: "2026-10-30T23:59:59+01:00",
    KodOdporucajucaNZ: "P90001020101",
    KodOdporucajuciLekar: "A90002001",
    DatumOdporucania: "2026-03-01",
    KodZastupovanaNZ: "P1",
    KodZastupovanyLekar: "A1",
    DovodUhradyPacienta: "JASAM",
    VynutenyZapis: true,
    VynutenyZapisDovod: "alergia na náhradu",
  });
  // A count of 1 is no repetition, even with the other two fields filled.
  expect(sent([r("", "", { ...fields, repeatCount: "1" })])).not.toHaveProperty("PlatnostReceptu");
});

it("knows patients by their birth number however it was typed, and foreigners by their own", () => {
  expect(sent([r("")], "r", "liek", { ...jan, rc: " 760216 / 1237" }).RodneCisloVykazane).toBe("7602161237");
  // Without a birth number the code is taken apart into number and country. RodneCisloVykazane
  // must stay undefined then, so that the patient goes out under one identity.
  expect(sent([r("")], "r", "liek", { rc: "", code: "8855123456-CZ", gender: "female" })).toMatchObject({
    RodneCisloVykazane: undefined,
    StatPoistenca: "CZ",
    IdentifikacneCisloPoistenca: "8855123456",
    PohlaviePoistenca: "Z",
  });
});

it("knows debtors", () => {
  // The debt is found by the patient key, not by anything in the record. Null takes it back, after
  // which `?? false` in buildPrescription or the stored value gives false.
  shareData("7602161237", true);
  expect(sent([r("")]).Neplatic).toBe(true);
  shareData("7602161237", null);
  expect(sent([r("")]).Neplatic).toBe(false);
});
