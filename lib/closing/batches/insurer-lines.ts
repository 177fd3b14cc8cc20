/*
 * Lists the columns of the lines that open a batch file, each taking its value from the report's
 * BatchHead or from a constant. Their order in the arrays is their order in the line. An insurer
 * "25" is written with its branch as "2500".
 */
import { type BatchHead, type Column, code, column, date, float, number, string } from "./fields.ts";

/** How files to the health insurers begin. */

export const identity: Column<BatchHead>[] = [
  column("charakter", ({ charakter }) => string(charakter), "charakter"),
  column("typ", ({ contextId }) => string(contextId, 4), "typ"),
  column("ičo", ({ ico }) => string(ico, 8), "ico"),
  column("odoslané", () => date(new Date())),
  column("číslo dávky", ({ fileNumber }) => number(fileNumber), "cislo"),
  column("dokladov", ({ rowCount }) => number(rowCount)),
  column("médií", () => 0),
  column("číslo média", () => 0),
  column("poisťovňa-pobočka", ({ poistovna }) => `${poistovna}00`, "zp"),
];

/**
 * The header spreads these in first, so a column added here shifts its later ones.
 */
export const doctor: Column<BatchHead>[] = [
  column("id. pzs", ({ lekar }) => string(lekar.identifikatorPzs, 6), "pzs-id"),
  column("kód pzs", ({ lekar }) => string(lekar.kodPzs, 12), "pzs-kod"),
  column("kód lekára", ({ lekar }) => string(lekar.kodLekara, 9), "lekar-kod"),
  column("úväzok lekára", ({ lekar }) => float(lekar.uvazok), "lekar-uvazok"),
];

/**
 * Reports write this line anew for each output, so an invoice number set after `finish` still gets
 * in.
 */
export const header: Column<BatchHead>[] = [
  ...doctor,
  column("obdobie", ({ month }) => code(month, 6), "obdobie"),
  column(["TS", "typ starostlivosti"], ({ lekar }) => code(lekar.typStarostlivosti, 3), "typ-starostlivosti"),
  // Until the month is closed a longer text stands in place of the number, so it is never cut.
  column(["FA", "číslo faktúry"], ({ cisloFa }) => number(cisloFa), "faktura"),
  column("mena", () => "EUR", "mena"),
];
