import {
  care,
  charakterPat,
  chPoistencaLabel,
  findTypStarostBySpec,
  billTo as insurers,
  specsKapitujuce,
  starostlivost,
} from "./cs.ts";
import { codesEU, dialCodes } from "./cs-countries.ts";
import { specializationsOf } from "./odbornost.ts";
import { asText } from "./scalar.ts";

type Text = string | null | undefined;
type InsurerCode = string | number | null | undefined;

export interface RcCheck {
  isValid: boolean;
  /** Nine digits: issued before 1954, without a check digit. */
  isOld: boolean;
  /** The check digit is right. Some real numbers have a wrong one, so this is no condition of `isValid`. */
  isChecked: boolean;
  birthDate: Date | null;
  gender: "male" | "female" | null;
}

export interface PatientCodeParts {
  code: string;
  stat: string;
  /** Kind of insured person, a value of `charakterPat`. */
  typ: string;
  error: boolean;
}

/** Only digits and slashes: what may be the beginning of a birth number. */
export const rxPossibleRC = /^[\d/]+$/;

/** A word that holds the date of a birth number, perhaps with its serial part; group 1 is the number. */
export const reRcSureSequence = /\b[pP]?(\d{6}(?:[\s/]*\d{3}\d?)?)\b/;

/**
 * A calendar day as midnight UTC, the way stored birth dates ("1976-02-16") are read. Local
 * midnight would be stored as the day before.
 */
function calendarDay(year: number, month: number, day: number): Date | null {
  const date = new Date(Date.UTC(year, month - 1, day));
  const isReal =
    date.getUTCFullYear() === year && date.getUTCMonth() === month - 1 && date.getUTCDate() === day;
  return isReal ? date : null;
}

/** Numbers given out since 2004 may add 20 to the month when a day's serials run out. */
function readMonth(month: number, year: number): { month: number; gender: "male" | "female" } {
  if (month > 70 && year > 2003) return { month: month - 70, gender: "female" };
  if (month > 50) return { month: month - 50, gender: "female" };
  if (month > 20 && year > 2003) return { month: month - 20, gender: "male" };
  return { month, gender: "male" };
}

/** Reads a Slovak birth number; of a text that is only a date it gives at least the date. */
export function verifyRC(text: Text): RcCheck {
  const number = /^\s*(\d\d)(\d\d)(\d\d)[\s/]*(\d{3})(\d?)\s*$/.exec(asText(text));
  if (!number) {
    const date = /^\s*(\d\d|\d{4})(\d\d)(\d\d)\s*$/.exec(asText(text));
    const year = Number(date?.[1]);
    const dayIn = (fullYear: number) => date && calendarDay(fullYear, Number(date[2]), Number(date[3]));
    const ofThisCentury = dayIn(year + 2000);
    const isBorn = ofThisCentury && ofThisCentury.getTime() <= Date.now();
    return {
      isValid: false,
      isOld: false,
      isChecked: false,
      birthDate: date?.[1]?.length === 4 ? dayIn(year) : isBorn ? ofThisCentury : dayIn(year + 1900),
      gender: null,
    };
  }
  const [, yy = "", mm, dd = "", serial = "", check] = number;
  const isOld = !check;
  const shortYear = Number(yy);
  const century = (shortYear < 54 ? 2000 : 1900) - (isOld ? 100 : 0);
  const year = century + shortYear;
  const { month, gender } = readMonth(Number(mm), year);
  const birthDate = calendarDay(year, month, Number(dd));
  const remainder = Number(yy + mm + dd + serial) % 11;
  return {
    isValid: birthDate !== null,
    isOld,
    isChecked: !isOld && remainder % 10 === Number(check),
    birthDate,
    gender,
  };
}

/** The first word of the text that is a valid birth number. */
export function findRc(text: Text): string | undefined {
  return asText(text)
    .split(/\s+/)
    .find((word) => verifyRC(word).isValid);
}

/** "760216/1234" as a patient code: "7602161234". */
export function fixCode<T extends Text>(text: T): string | T {
  return text ? text.replace(/[/\s]/g, "").toUpperCase() : text;
}

/** A birth number as digits alone: people type it with a slash, and blanks around that. Empty without one. */
export const rcDigits = (rc: unknown): string => asText(rc).replace(/[/\s]/g, "");

/** Puts the slash of a birth number where it is missing. */
export function fixRc<T extends Text>(text: T): string | T {
  return text && text.length > 8 && text[6] !== "/" ? `${text.slice(0, 6)}/${text.slice(6)}` : text;
}

export interface RcFields {
  gender: RcCheck["gender"];
  birthDate: Date | null;
  code: string;
  rc?: string;
}

/** What a birth number says about its patient. */
export function rcToFields(text: string): RcFields {
  const { isValid, gender, birthDate } = verifyRC(text);
  const code = fixCode(text);
  return isValid ? { gender, birthDate, code, rc: fixRc(code) } : { gender, birthDate, code };
}

export function analyzePatientCode(text: Text): PatientCodeParts {
  const nothing = { code: "", stat: "", typ: "" };
  if (!text) return { ...nothing, error: false };
  const match = /^([A-Z0-9]+)(?:-([A-Z]{2}))?$/.exec(asText(text).toUpperCase());
  if (!match) return { ...nothing, error: true };
  const [, code = "", stat = "SK"] = match;
  if (stat !== "SK") {
    const typ = codesEU.includes(stat) ? charakterPat.eu : charakterPat.cudzinec;
    return { code, stat, typ, error: false };
  }
  return code.startsWith("BE")
    ? { code: code.slice(2), stat, typ: charakterPat.bezdomovec, error: false }
    : { code, stat, typ: charakterPat.normal, error: false };
}

/** Whether a typed word may be meant as a patient code; a word of letters alone is rather a name. */
export function detectPatientCode(text: Text): boolean {
  return /^[A-Z0-9]+(-[A-Z]{2})?$/.test(asText(text)) && /[\d/-]/.test(asText(text));
}

/** `typ` is the prefix that codes of the kind carry ("BE" for the homeless), not the kind's name. */
export function buildPatientCode(parts: { typ?: Text; code?: Text; stat?: Text }): string {
  const { typ, code, stat } = parts;
  const country = stat && stat.toUpperCase() !== "SK" ? `-${stat}` : "";
  return `${typ ?? ""}${code ?? ""}${country}`.toUpperCase();
}

/** The insurer code used in claims: null when nothing is stored, false for a patient without insurer. */
export function billto2ZP(billTo: InsurerCode): string | false | null {
  const text = asText(billTo);
  if (!text) return null;
  const prefix = text.slice(0, 2);
  const zp = insurers.some(({ code }) => code === prefix) ? prefix : text;
  if (zp === "0") return false;
  // Written by older versions for foreigners and the homeless, whom the general insurer pays for.
  return ["BE25", "CU25", "NE25", "NH25"].includes(zp) ? "25" : zp;
}

/** The kind of insured person; the insurer has no say in it. */
export function getCharakterPoistenca(code: Text, _billTo?: InsurerCode): string {
  return analyzePatientCode(code).typ;
}

/**
 * The patient's code for a print or request: the present one, as that of an old visit may have been mistyped. A visit of
 * a foreigner or homeless person has its own.
 */
export function codeForVisit(visit: { code?: Text } | undefined, patient: { code?: Text } | undefined): Text {
  const isOwn = !["", charakterPat.normal].includes(getCharakterPoistenca(visit?.code));
  return isOwn ? visit?.code : patient?.code || visit?.code;
}

export function isEuPatient(code: Text, billTo?: InsurerCode): boolean {
  return getCharakterPoistenca(code, billTo) === charakterPat.eu;
}

/** "VšZP" or, for a patient of another kind, "VšZP  / eu". */
export function billToLabel(code: Text, billTo: InsurerCode): string {
  const zp = billto2ZP(billTo);
  const label = (zp && insurers.find((insurer) => insurer.zp === zp)?.short) || "samoplátca";
  const kind = getCharakterPoistenca(code, billTo);
  if (kind === charakterPat.normal) return label;
  return `${label}  / ${chPoistencaLabel[kind] ?? "?"}`;
}

/** By the doctor's code alone. */
const specialisationOf = (code: Text): string => specializationsOf({ code })[0] ?? "";

export function getTypStarostlivostiLekara(lekarCode: Text): ReturnType<typeof findTypStarostBySpec> {
  return findTypStarostBySpec(specialisationOf(lekarCode));
}

/** Few codes say what kind of care a doctor gives. Where his says nothing, the `care` of his settings does. */
export function jeSpecialista(lekarCode: Text, ownCare?: unknown): boolean {
  const typ = getTypStarostlivostiLekara(lekarCode);
  return typ ? typ.code === starostlivost.specialista.code : ownCare === care.specialista;
}

export function jeLekarKapitujuci(lekarCode: Text): boolean {
  return specsKapitujuce.includes(specialisationOf(lekarCode));
}

/** The number in E.164 form, a Slovak one when it names no country; the empty text when it has no digit. */
export function normalizePhoneNumber<T extends Text>(text: T): string | T {
  if (!text) return text;
  let number = asText(text).replace(/[^\d+]/g, "");
  if (!/\d/.test(number)) return "";
  if (number.startsWith("00")) number = `+${number.slice(2)}`;
  else if (/^42[01]\d{9}$/.test(number)) number = `+${number}`;
  else if (!number.startsWith("+")) number = `+421${number.replace(/^0/, "")}`;
  // "+421 0905 ..." keeps the national zero, which must not be dialled after a country code.
  const dialCode = Object.keys(dialCodes).find((code) => number.startsWith(`+${code}0`));
  if (dialCode) number = `+${dialCode}${number.slice(dialCode.length + 2)}`;
  return `+${number.replace(/\D/g, "")}`.slice(0, 15);
}

/** A text that is exactly one telephone number in E.164 form; several, or one with a remark, as they were typed. */
export function fixPhoneNumber<T extends Text>(text: T): string | T {
  if (!text || !/^\s*\+?[\d\s()/.-]+$/.test(text)) return text;
  const number = normalizePhoneNumber(text);
  // Slovak and Czech numbers have nine digits, so that two of them aren't taken for one.
  return /^\+(42[01]\d{9}|(?!42[01])\d{7,13})$/.test(number) ? number : text;
}

/** The insurer named in a typed line ("Nováková Jana 25"), when it names exactly one. */
export function mineCreatePatientString(text: Text): { billto?: string } {
  const found = [...asText(text).matchAll(/\s(24|25|27)(?!\S)/g)];
  return found.length === 1 ? { billto: found[0]?.[1] } : {};
}

export function firstWords(text: Text, count = 1): string {
  return asText(text).trim().split(/\s+/).slice(0, count).join(" ");
}

/** The part of display HTML before its first line break. */
export function firstLine(html: Text): string | undefined {
  return html ? html.split(/<br\s*\/?>/i)[0] : undefined;
}

/** Nested data as readable text: one line per leaf, named by its dotted path. */
export function jsonDotized(data: object): string {
  const flat: { [path: string]: unknown } = {};
  const walk = (value: object, path: string) => {
    for (const [key, item] of Object.entries(value)) {
      if (item !== null && typeof item === "object") walk(item, `${path}${key}.`);
      else flat[path + key] = item;
    }
  };
  walk(data, "");
  return JSON.stringify(flat, null, 2);
}
