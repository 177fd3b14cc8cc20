import { billto2ZP } from "../../../shared/clever-utils.ts";
import { dayOf } from "../days.ts";
import { type CellFunction, type Column, field, type SourceRow } from "../sheet.ts";

/** The name of a drug or aid without the code before it: "[A10002] Obväz". */
export const withoutCode: CellFunction = (name) =>
  String(name ?? "")
    .replace(/^\[.*\]/s, "")
    .trim();

export const gender: CellFunction = (value) => (value === "female" ? "ž" : "m");

/** Some patients are stored with the number of the insurer's branch, "2521". */
export const insurerOf = ({ billto }: SourceRow): string => billto2ZP(billto as string) || "";

/** A formula that the patient's insurer decides about; `rest` serves those that aren't named. */
export const byInsurer =
  (formulas: { [insurer: string]: string }, rest?: string): CellFunction =>
  (_value, _sheetRow, row) => {
    const formula = formulas[insurerOf(row)] ?? rest;
    return formula && [formula];
  };

/** The age on the day that another column names. It means nothing where either is missing. */
export const ageOn =
  (column: string, isGiven: (row: SourceRow) => boolean = () => true): CellFunction =>
  (_value, _sheetRow, row) =>
    dayOf(row["birthdate"]) && isGiven(row) ? [`=ROUNDUP(YEARFRAC(D,${column}),2)`] : undefined;

const AGE = "ROUNDUP(YEARFRAC(D,TODAY()),2)";
const AGE_TEXT = `=ROUNDDOWN(${AGE},0)&" r / "&ROUND(12*(${AGE}-ROUNDDOWN(${AGE},0)),0)&" m"`;

/** Who it is: the columns A to F. */
export const patientColumns: { [key: string]: Column } = {
  rc: field("RČ"),
  code: field("Kód"),
  billto: field("ZP"),
  birthdate: field("Narodený", "d"),
  vek: field("Vek", "0.00", (_value, _sheetRow, { birthdate }) =>
    dayOf(birthdate) ? [AGE_TEXT] : undefined,
  ),
  gender: field("Pohlavie", "t", gender),
};

/** How he is reached: the last eight columns. */
export const contactColumns: { [key: string]: Column } = {
  firstname: field("Meno"),
  lastname: field("Priezvisko"),
  email: field("Email"),
  telephone: field("Telefón"),
  address: field("Adresa"),
  city: field("Mesto"),
  postcode: field("PSČ"),
  country: field("Štát"),
};
