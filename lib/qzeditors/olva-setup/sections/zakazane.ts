/*
 * Defines two sections for what is forbidden, one for a drug and one for an aid, each with a
 * single search field. They differ in the classes searched and in the history code.
 */
import { FieldSearch } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

/** What the pharmacy must not dispense as a substitute. */
export class SectionZakazanyLiek extends Section {
  constructor() {
    const classes = ["liek", "atc", "potravina"];
    super("r-zl", "Zakázaný liek", "", [
      new FieldSearch("id", "", "", classes, "@liek @atc ", "kod").expandHistory("r"),
    ]);
  }
}

export class SectionZakazanaPomocka extends Section {
  constructor() {
    super("pp-zp", "Zakázaná pomôcka", "", [
      new FieldSearch("id", "", "", ["pomocka"], "@pomocka ", "kod").expandHistory("pp"),
    ]);
  }
}
