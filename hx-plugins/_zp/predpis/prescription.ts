/*
 * Turns one prescription section of a record into the plain object that a request to the insurer
 * carries. buildPrescription reads the section's own fields, looks up what stands elsewhere in the
 * record (the diagnosis before it, the substituted doctor, the forbidden replacements) and joins
 * the objects of the small helpers by spreading them. Which elements appear depends on the kind of
 * prescription and on whether a drug goes by its active substance. Besides the record it needs the
 * patient's remembered debt, found under `patientKey`.
 */
import type { SafeIdentity } from "../../../lib/practice/types.ts";
import { HrHelper, type SectionHelper } from "../../../shared/hr-helper.ts";
import { htmlToText } from "../../../shared/html-text.ts";
import { asNumber, asText, isOn } from "../../../shared/scalar.ts";
import { localIso } from "../../../shared/time-helper.ts";
import type { Hr, Patient } from "../../../shared/types/record.ts";
import { fixKodPolozky, foreignInsurance } from "../codes.ts";
import { shareData } from "../patient-memory.ts";
import type { Passage } from "../soap/transport.ts";
import { dosageOf, type PrescriptionKind } from "./dosage.ts";

/**
 * `patientKey` has to belong to `patient`: the key goes out as the birth number and finds the
 * debt, while `patient` decides whether foreign insurance takes the number's place.
 */
export interface PrescriptionContext {
  session: Hr;
  patient: Patient;
  identity: SafeIdentity;
  patientKey: string;
}

/** What all requests of one close share: until when it waits, and whether they may be signed. */
export type Close = Pick<Passage, "signal" | "maySign" | "obstacle">;

type Section = SectionHelper;

/**
 * The visible content without markup. Trimming makes a field of blanks count as empty, on which
 * the `||` fallbacks below rely.
 */
const textOf = (section: Section, field: string): string => htmlToText(section.print(field)).trim();
/**
 * The value stored behind the visible text, such as the ISO time behind "1.3.2026".
 */
const propertyOf = (section: Section, field: string): string =>
  asText(section.getPropertyValueFromField(field));

/** "2026-03-29" in local time. */
const dayOf = (time: string | undefined): string | undefined =>
  time ? localIso(new Date(time)).slice(0, 10) || undefined : undefined;

/**
 * Works on the local day, so the offset is the one valid on that day: "2026-10-29T23:00:00.000Z"
 * is 30 October in Central Europe and gives "2026-10-30T23:59:59+01:00".
 */
function endOfDay(time: string): string | undefined {
  const day = new Date(time);
  day.setHours(23, 59, 59, 0);
  return localIso(day) || undefined;
}

/** The nearest diagnosis before the prescription, without the signs that the code list puts behind it. */
export function getDg(record: HrHelper, section: Section): string | undefined {
  // Only a run of signs at the very end goes, so an inner dot stays: "I10.9*" gives "I10.9",
  // "J02.-†" gives "J02". No diagnosis, or one without a code, gives undefined.
  const diagnosis = record.findBefore("vd", section);
  return (diagnosis && asText(diagnosis.getIdFromField("id", "id")).replace(/[.*†-]+$/, "")) || undefined;
}

/** What the pharmacy may not give in place of the prescribed. */
function getZakazaneLiekyPomocky(record: HrHelper, areAids: boolean): object | undefined {
  const sections = record.getSectionsByType(areAids ? "pp-zp" : "r-zl") || [];
  // Rows in which nothing was chosen have no code and would otherwise become empty entries.
  const codes = sections.map((one) => asText(one.getIdFromField("id", "id"))).filter(Boolean);
  // The arrow function keeps map from passing its index as the second argument, where
  // fixKodPolozky takes the code list.
  return codes.length ? { ZakazanyLiek: codes.map((code) => fixKodPolozky(code)) } : undefined;
}

function product(section: Section, kind: PrescriptionKind): object {
  if (kind === "ml") return { NazovProduktVykaz: textOf(section, "title") || "Individuálny prípravok" };
  const code = asText(section.getIdFromField("id", "id"));
  const codeList = asText(section.getIdFromField("classid", "id"));
  // The code list decides the letter in front: id 12345 becomes "C12345" from "liek" and "S12345"
  // from "potravina".
  return { KodProduktPZSVykaz: fixKodPolozky(code, codeList) };
}

/** The law has most drugs prescribed by their active substance; the name is a supplement then. */
const isByAtc = (section: Section): boolean =>
  isOn(section.getBoolFromField("atc")) ||
  section.getIdFromField("classid", "id") === "atc" ||
  isOn(section.getPropertyFromField("gp", "id"));

/**
 * Where the group itself was chosen there is no `atc` id, and its own id is the substance. The
 * supplement is all that follows the first bar, line breaks included: "PARALEN 500 | tbl 24x500
 * mg" gives "tbl 24x500 mg", a text without a bar gives "".
 */
function substance(section: Section): object {
  const atc = asText(section.getIdFromField("atc", "id"));
  const [, supplement = ""] = /\|(.*)/s.exec(textOf(section, "id")) ?? [];
  return {
    KodATCVykazany: atc || fixKodPolozky(asText(section.getIdFromField("id", "id"))),
    ATCDoplnok: supplement.trim(),
  };
}

/** A doctor who was chosen into a field, and his practice. A field that nobody touched is stored, too. */
function doctorIn(section: Section | false | undefined, field: string) {
  const found = section ? section.getField(field) : false;
  const doctor = found ? found.getId() : "";
  // Without a doctor's id the practice is dropped as well, so the two codes go out together or not
  // at all.
  return found && doctor ? { doctor, practice: found.getId("pzs") } : undefined;
}

function foreigner({ patient }: PrescriptionContext): object | undefined {
  const insurance = foreignInsurance(patient);
  if (!insurance) return undefined;
  // An unknown gender is "X"; any other than "male" counts as "Z".
  const { gender } = patient;
  return {
    StatPoistenca: insurance.country,
    IdentifikacneCisloPoistenca: insurance.id,
    PohlaviePoistenca: gender ? (gender === "male" ? "M" : "Z") : "X",
  };
}

function repetition(section: Section): object {
  const count = textOf(section, "repeatCount");
  if (asNumber(count) <= 1) return {};
  const last = propertyOf(section, "repeatLast");
  return {
    PeriodaOpakovanehoReceptu: textOf(section, "repeatAfter"),
    PocetOpakovaniOpakovanehoReceptu: count,
    PlatnostReceptu: last ? endOfDay(last) : undefined,
  };
}

/** The element `PreskripcnyZaznam`; members without a value are left out when it is sent. */
export function buildPrescription(
  context: PrescriptionContext,
  section: Section,
  kind: PrescriptionKind,
): object {
  const { session, identity, patientKey } = context;
  const record = new HrHelper(session);
  // Serves twice below: it blanks the birth number and adds the foreign elements, so the two
  // identities exclude each other.
  const foreign = foreigner(context);
  const byAtc = kind === "liek" && isByAtc(section);
  const recommending = doctorIn(section, "recommendedBy");
  // Only the first `zl` section counts.
  const substituted = doctorIn(record.getNth(record.getSectionsByType("zl"), 0), "id");
  // Replacement can be forbidden for aids and for drugs that go by substance. Elsewhere the tick
  // is ignored, and the list of forbidden items with it.
  const mayForbid = byAtc || kind === "pomocka";
  const isReplacementForbidden = mayForbid && isOn(section.getBoolFromField("noReplacement"));
  const isForced = isOn(section.getBoolFromField("force"));
  // UdajeIPL depends on this text, not on the kind of prescription.
  const composition = textOf(section, "instruction");
  // The quantity is the stored property, else the visible text, else 1. The debt is false when
  // nothing is remembered.
  return {
    ExternyIdentifikatorRiadku: section.data.id,
    ICOHlavnaZlozkaVykaz: identity.pzs.ico,
    KodNizsiaZlozkaPredpisujucehoLekara: identity.pzs.code,
    KodPredpisujuciLekar: identity.code,
    RodneCisloVykazane: foreign ? undefined : patientKey,
    Datum2Vykazany: dayOf(session.time),
    ...product(section, kind),
    Davkovanie: dosageOf(kind, section),
    ...(byAtc && substance(section)),
    KodDiagnozaVykazana: getDg(record, section),
    MnozstvoVykazane: asNumber(propertyOf(section, "qty") || textOf(section, "qty") || 1),
    KodOdporucajucaNZ: recommending?.practice,
    KodOdporucajuciLekar: recommending?.doctor,
    KodZastupovanaNZ: substituted?.practice,
    KodZastupovanyLekar: substituted?.doctor,
    ...foreign,
    NeodkladnaZS: false,
    Neplatic: shareData(patientKey) ?? false,
    ZakazVydaniaNahrady: isReplacementForbidden,
    ZakazaneLieky: isReplacementForbidden ? getZakazaneLiekyPomocky(record, kind === "pomocka") : undefined,
    ...repetition(section),
    VynutenyZapis: isForced,
    VynutenyZapisDovod: isForced
      ? propertyOf(section, "forceReason") || textOf(section, "forceReason")
      : undefined,
    DovodUhradyPacienta: propertyOf(section, "reasonPayoff") || undefined,
    ProduktNaVynimku: false,
    UdajeIPL: composition
      ? {
          ZlozenieIPL: composition,
          PokynyPriVyrobeIPL: "viď. zloženie",
          PokynKUzivaniuIPL: textOf(section, "schedule"),
        }
      : undefined,
    DatumOdporucania: dayOf(propertyOf(section, "recommendedDate")),
  };
}
