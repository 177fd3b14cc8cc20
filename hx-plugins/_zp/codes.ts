/** How the insurers name patients and what is prescribed. */
import { analyzePatientCode, rcDigits } from "../../shared/clever-utils.ts";
import { charakterPat } from "../../shared/cs.ts";

export interface PatientCodes {
  rc?: string | null;
  code?: string | null;
}

export interface PatientIds {
  RC: string;
  ICP?: string;
}

export function getPatientIds(patient: PatientCodes): PatientIds {
  const RC = rcDigits(patient.rc);
  const { code } = patient;
  return code && code !== RC ? { RC, ICP: analyzePatientCode(code).code } : { RC };
}

/** The country whose insurance pays for somebody from another state of the Union. */
export function foreignInsurance({ code }: PatientCodes): { country: string; id: string } | undefined {
  const { typ, stat, code: id } = analyzePatientCode(code);
  return typ === charakterPat.eu ? { country: stat, id } : undefined;
}

/** By it messages and memories belong to a patient; his code when he has no birth number. */
export const patientKeyOf = (patient: PatientCodes | null | undefined): string | undefined =>
  (patient && (rcDigits(patient.rc) || patient.code)) || undefined;

/** Foods for special diets begin with "S", everything else that has a number with "C". */
export function fixKodPolozky(code: string, codeList = "liek"): string {
  if (codeList === "potravina") return code.startsWith("S") ? code : `S${code}`;
  return /^\d/.test(code) ? `C${code}` : code;
}

export const unfixKodPolozky = (code: string, codeList = "liek"): string =>
  code.replace(codeList === "potravina" ? /^S/ : /^C/, "");

/** The month as "YYYYMM", so many before the present one. */
export function monthCode(before = 0, today = new Date()): string {
  const month = new Date(today.getFullYear(), today.getMonth() - before, 1);
  return `${month.getFullYear()}${String(month.getMonth() + 1).padStart(2, "0")}`;
}

/** Where the insurers send one item or many, the SOAP client may give either. */
export const listOf = <Item>(value: Item | Item[] | null | undefined): Item[] => {
  if (value === null || value === undefined) return [];
  return Array.isArray(value) ? value : [value];
};
