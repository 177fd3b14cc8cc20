/*
 * Describes a vaccine given to the patient through a drug search narrowed by ol=1, with its batch,
 * the quantity in basic billing units and a note.
 */
import { Field, FieldR, FieldSearch } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

export class SectionOckovaciaLatka extends Section {
  constructor() {
    super("ol", "Očkovacia látka", "Podaná očkovacia látka", [
      new FieldSearch("id", "", "", ["liek"], "@liek ol=1 ").expandHistory("ol"),
      new Field("sn", "šarza"),
      new FieldR("qty", "množstvo ZVJ", "množstvo podaného lieku v základnej vykazovacej jednotke"),
      new Field("text", "poznámka"),
    ]);
  }
}
