/*
 * Builds the vaccination-type section from a search over the ockovanie class, a date preset from
 * today() and a free note, all handed to the Section constructor.
 */
import { Field, FieldDate, FieldSearch } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";
import { today } from "../rules.ts";

export class SectionOckovanie extends Section {
  constructor() {
    super("oc", "Druh očkovania", "", [
      new FieldSearch("id", "", "", ["ockovanie"], "@ockovanie ").expandHistory("oc"),
      new FieldDate("datum", "Dátum").behind().setDefault(today()),
      new Field("poznamka", "Poznámka"),
    ]);
  }
}
