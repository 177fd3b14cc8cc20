/** Bodies of the national services about people, departments, insurers and consents. */
import type { XmlElement } from "../xml.ts";
import { identifier, oids, patientIdentifier, placeholders } from "./identifiers.ts";
import { consentNamespace, jruzNamespace } from "./namespaces.ts";

/**
 * Kept apart from the default namespace because not every request declares them:
 * `departmentRequest` goes out with `inRegistry` alone.
 */
const schemas = {
  "xmlns:xsi": "http://www.w3.org/2001/XMLSchema-instance",
  "xmlns:xsd": "http://www.w3.org/2001/XMLSchema",
};
const inRegistry = { xmlns: jruzNamespace };

/**
 * Built once when the module loads and shared by four requests, so it holds a placeholder and not
 * a clock reading, which would grow old while the server runs.
 */
const asOfNow: XmlElement = ["Aktualnost_Metadata", [["Datum", placeholders.now]]];

export const professionalRequest = (id: string): XmlElement => [
  "DajZPr_Request",
  [identifier("IdZPr", id, oids.professionals), asOfNow],
  { ...inRegistry, ...schemas },
];

export const departmentRequest = (id: string): XmlElement => [
  "DajOUPZS_Request",
  [identifier("IdOUPZS", id, oids.departments), asOfNow],
  inRegistry,
];

/**
 * A constant, unlike the two requests above: nothing in it comes from a caller, since the date and
 * the patient are taken from `identifiers.ts`.
 */
export const insurerRequest: XmlElement = [
  "DajZP_PrZS_Request",
  [["DajZP_PrZS_Kriteria", [["DatumDo", placeholders.today], patientIdentifier("IdPrZS")]], asOfNow],
  { ...inRegistry, ...schemas },
];

export const identificationRequest: XmlElement = [
  "DajElIdentifikacnyPredmetPrZS_Request",
  [patientIdentifier("IdPrZS"), asOfNow],
  { ...inRegistry, ...schemas },
];

/** What a consent opens to the doctor, unless others are asked for. */
export const defaultAccess = "LAB LIEK LPaLP OAU OPP OUP PHR PSU UVLIEK VVP".split(" ");

/**
 * Each kind becomes a `PovolenyPristup` element of its own between `TypSuhlasu` and
 * `SeidPacienta`: ["LAB", "LIEK"] gives two, an empty list none. `defaultAccess` is not filled in
 * here, so the caller has to pass it.
 */
export const consentRequest = (access: string[]): XmlElement => [
  "ZapisSuhlasu",
  [
    ["Citlivost", "5"],
    ["PlatnyOd", placeholders.now],
    ["Poznamka", "Default data"],
    ["PodpisanaDohoda", "false"],
    ["TypSuhlasu", "O"],
    ...access.map((kind): XmlElement => ["PovolenyPristup", [["TypStrankyEZK", kind]]]),
    ["SeidPacienta", placeholders.patient],
    [
      "Subjekt",
      [
        ["SeidSubjektu", placeholders.professional],
        ["TypOidSubjektu", oids.professionals],
      ],
    ],
  ],
  { xmlns: consentNamespace },
];
