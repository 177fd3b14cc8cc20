/*
 * Builds a confirmation of a visit with start and end times, an examination date preset from
 * today() and extra text; only the two times are marked ofOneCase.
 */
import { Field, FieldDate } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";
import { today } from "../rules.ts";

export const pot = () =>
  new Section("pot", "Potvrdenie", "", [
    new Field("od", "Od času", "čas kedy sa vyšetrenie začalo").ofOneCase(),
    new Field("do", "Do času", "čas kedy sa vyšetrenie ukončilo").ofOneCase(),
    new FieldDate("datum", "Dátum vyšetrenia").setDefault(today()),
    new Field("poznamka", "Poznámka/Doplnok", "tu možte dopísať extra text ktorý sa objaví na potvrdení"),
  ]);
