/*
 * Builds the health card form, where the choice between a limited and an unlimited validity
 * decides whether an end date is asked for.
 */
import { Field, FieldDate, FieldList } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";
import { chosen } from "../rules.ts";

/**
 * The end date appears for option 1, the limited period; with 0 the start date stands alone. Both
 * dates are marked as belonging to one case, unlike the identity card number, which is marked as
 * the patient's.
 */
export const tZdravotnyPreukaz = () =>
  new Section("t-zdravotny-preukaz", "Zdravotný preukaz", "", [
    new Field("vysetrenie", "Základné zdravotné vyšetrenie"),
    new Field("rtg", "RTG"),
    new Field("op", "Číslo OP").ofPatient(),
    new Field("druh_prace", "Druh práce"),
    new FieldList("doba_urcita", "Tento preukaz platí na dobu", "", [
      { id: 1, label: "určitú" },
      { id: 0, label: "neurčitú" },
    ]),
    new FieldDate("platny_od", "Plati od").ofOneCase(),
    new FieldDate("platny_do", "do").ahead().ofOneCase().showIf(chosen("doba_urcita", 1)),
  ]);
