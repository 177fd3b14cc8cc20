/*
 * Describes where a set of laboratory results comes from: date, laboratory, request and source
 * file. The section can be grouped and names "lv", the single result, as its preferred section.
 */
import { Field, FieldDate } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

export const bLv = () =>
  new Section("b-lv", "Opis laboratórnych výsledkov", "", [
    new FieldDate("date", "zo dňa", "výsledky vypracované dňa").behind(),
    new Field("lab", "autor", "názov laboratória, ktoré vypracovalo výsledky"),
    new Field("ref", "referencia", "odkaz na žiadanku"),
    new Field("file", "súbor", "odkaz na originálny súbor, z ktorého sú dáta importnuté"),
  ])
    .makeGroupable()
    .preferSections(["lv"])
    .ofPatient();
