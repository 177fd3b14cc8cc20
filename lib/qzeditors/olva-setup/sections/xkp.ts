/*
 * Builds the section that ends a patient's capitation, with a date, a reason and a comment.
 */
import { Field, FieldDate, FieldList } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

export class SectionKapitovanyCanceled extends Section {
  constructor() {
    // Each reason pairs a string id with a label, so a label can be reworded while the id stays.
    // The comment is free text and does not depend on the reason.
    super("xkp", "Kapitácia ukončená", "Kapitácia ukončená", [
      new FieldDate("date", "do dňa").ofOneCase(),
      new FieldList("dovod", "dôvod ukončenia", "", [
        { id: "1", label: "úmrtie" },
        { id: "2", label: "zmena poisťovne" },
        { id: "3", label: "zmena bydliska" },
        { id: "4", label: "zmena lekára" },
        { id: "5", label: "odchod do cudziny" },
      ]),
      new Field("comment", "poznámka", "komentár k ukončeniu kapitácie pacienta"),
    ]);
  }
}
