/** Texts that several pages print alike. */
import { installation } from "../../../shared/installation.ts";
import { dateSlovak, toDate } from "../../../shared/time-helper.ts";
import type { PrintPatient, PrintPractice, PrintUser, Switch } from "../../../shared/types/print.ts";
import type { FieldOf } from "../../../shared/types/record.ts";
import type { Markup } from "./html.ts";
import type { RecordReader, SectionReader } from "./record.ts";

const joined = (texts: readonly (string | undefined)[], separator: string): string =>
  texts.filter(Boolean).join(separator);

/** A switch of a print's settings comes as its value or as its text. */
export const isOn = (value: Switch): boolean => Boolean(value) && value !== "0";

/** "5.3.2024", nothing for a missing date. */
export const day = (date: Date | string | undefined): string => {
  const moment = toDate(date);
  return Number.isNaN(moment.getTime()) ? "" : dateSlovak(moment);
};

/** The codes of the sections' diagnoses, each once. */
export const diagnosisCodes = (rec: RecordReader, ...sections: ("td" | "vd")[]): string[] => [
  ...new Set(sections.flatMap((code) => rec.all(code, "").map((dg) => dg.id("id"))).filter(Boolean)),
];

/** What a request names as its diagnosis; where it names none, that of the record before it. */
export function requestedDiagnosis<Code extends string>(
  rec: RecordReader,
  request: SectionReader<Code>,
  field: FieldOf<Code>,
): { text: Markup; code: string } {
  if (request.text(field)) return { text: request.markup(field), code: request.id(field) };
  const vd = rec.before("vd", request, "");
  return { text: vd.markup("id"), code: vd.id("id") };
}

/** "Lipová 4, Zvolen, 96001; +421900000101; jan@example.com" */
export function buildAddress(patient: PrintPatient | undefined, withContacts = false): string {
  if (!patient) return "";
  const { address, city, postcode, telephone, email } = patient;
  return joined([joined([address, city, postcode], ", "), ...(withContacts ? [telephone, email] : [])], "; ");
}

/** "Zvolen, Lipová 1, 96001", as most official forms want it. */
export const practiceAddress = ({ city, street, zip }: PrintPractice): string =>
  `${city ?? ""}, ${street ?? ""}, ${zip ?? ""}`;

/** "Lipová 1, 96001 Zvolen", as on a letter. */
export const postalAddress = ({ city, street, zip }: PrintPractice): string =>
  `${street ?? ""}, ${zip ?? ""} ${city ?? ""}`;

/** "[I10] Hypertenzia" without its code. A name may hold brackets of its own. */
export const withoutCode = (text: string): string => text.replace(/^\s*\[[^\]]*\]\s*/, "");

/** The birth number, and the patient's code where it is another number. */
export function buildIcp(patient: PrintPatient | undefined): string {
  const { rc, code } = patient ?? {};
  return joined([rc, rc?.replace("/", "") === code ? "" : code], ", ");
}

/**
 * By which number care providers, laboratories and insurers know the patient. The code is whole, with its country: only
 * so a laboratory's result finds him again.
 */
export const patientNumber = ({ rc, code }: PrintPatient): string => rc || code || "";

const INSURERS: readonly (readonly [code: string, label: string, portal?: "24" | "25" | "27"])[] = [
  ["CU25", "VšZP [cudzinec]", "25"],
  ["1", "samoplátca"],
  ["0", "bez úhrady"],
  ["2", "bez úhrady"],
  ["24", "DÔVERA", "24"],
  ["25", "VšZP", "25"],
  ["27", "Union", "27"],
];

/** Branches of an insurer have longer codes that begin with his. */
export function getZpInfo(insurer: string | number | undefined): { label: string; portal?: string } {
  const code = String(insurer ?? "");
  const found =
    INSURERS.find(([known]) => known === code) ?? INSURERS.find(([known]) => known === code.slice(0, 2));
  if (!found) return { label: "neznáma" };
  const [, label, page] = found;
  const portal = page && installation.insurerPortals[page];
  return portal ? { label, portal } : { label };
}

/** Mode 1: the practice's telephone; 2: rather the doctor's; otherwise first of all the user's own. */
export function qzGetPhone(user: PrintUser, prefix = "", suffix = "", mode = 0): string {
  const { telephone, identity } = user;
  const numbers = [identity?.pzs?.tel, identity?.tel, telephone];
  const phone = numbers.slice(0, mode === 1 ? 1 : mode === 2 ? 2 : 3).findLast(Boolean);
  return phone ? prefix + phone + suffix : "";
}

/** A long list as the pages of a printout take it; the last one may be shorter. */
export const chunkArray = <T>(array: readonly T[], chunkSize: number): T[][] =>
  Array.from({ length: Math.ceil(array.length / chunkSize) }, (_, page) =>
    array.slice(page * chunkSize, (page + 1) * chunkSize),
  );

/** For counts; amounts of money are added by `shared/money.ts`. */
export const sum = (numbers: readonly number[]): number =>
  numbers.reduce((total, number) => total + number, 0);
