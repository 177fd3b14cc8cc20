/*
 * Builds the certificate that a sick leave continues, tied to a pn section found in the patient's
 * history. Details of a changed diagnosis appear only after the question about the change is
 * answered yes.
 */
import { FieldDate, FieldSearchHistory, FieldSwitchLogical, FieldSwitchX } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";
import { chosen, today } from "../rules.ts";

/**
 * Day 0 of the next month is the last day of this one: on 10 February 2024 it gives 29 February.
 * In December the month index 12 rolls into the next year, and day 0 still gives 31 December.
 */
function lastOfMonth(): Date {
  const now = new Date();
  return new Date(now.getFullYear(), now.getMonth() + 1, 0);
}

export class SectionPreukazTrvaniaDpn extends Section {
  constructor() {
    // The default for praceneschopny_do is passed as a function, not as a date. The six causes and
    // zmena_od all depend on zmena_diagnozy being 1.
    super("t-preukaz-trvania-dpn", "TDPN - Preukaz o trvaní dočasnej PN", "", [
      new FieldSearchHistory("id", "Číslo potvrdenia PN", "", ["pn"]).ofPatient().allowUserOverride(),
      new FieldDate("praceneschopny_do", "Poistenec je dočasne práceneschopný ku dňu").setDefault(
        lastOfMonth,
      ),
      new FieldSwitchLogical("zmena_diagnozy", "Došlo ku zmene diagnózy?"),
      new FieldSwitchX("choroba", "Choroba").showIf(chosen("zmena_diagnozy", 1)),
      new FieldSwitchX("karantenne_opatrenie", "Karanténne opatrenie").showIf(chosen("zmena_diagnozy", 1)),
      new FieldSwitchX("uraz", "Úraz").showIf(chosen("zmena_diagnozy", 1)),
      new FieldSwitchX("choroba_povolanie", "Choroba z povolania").showIf(chosen("zmena_diagnozy", 1)),
      new FieldSwitchX("uraz_pracovny", "Pracovný úraz").showIf(chosen("zmena_diagnozy", 1)),
      new FieldSwitchX("uraz_ina_osoba", "Úraz zavinený inou osobou").showIf(chosen("zmena_diagnozy", 1)),
      new FieldDate("zmena_od", "Zmena diagnózy od").setDefault(today()).showIf(chosen("zmena_diagnozy", 1)),
    ]);
    this.searchKeywords("tdpn, dpn");
  }
}
