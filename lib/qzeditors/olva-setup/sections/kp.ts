/*
 * Records a patient's capitation: the starting date, a remark and the previous doctor, whose
 * search field gets a text limit of 30 and the hotkey opening mode.
 */
import { Field, FieldDate, FieldSearchLekar, OPEN_ON_HOTKEY } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

export class SectionKapitovany extends Section {
  constructor() {
    super("kp", "Kapitácia", "Kapitácia", [
      new FieldDate("date", "odo dňa").ofOneCase(),
      new Field("comment", "poznámka", "komentár ku kapitácii pacienta"),
      new FieldSearchLekar("prev_lekar", "predchádzajúci lekár").setMaxText(30).setAutoOpen(OPEN_ON_HOTKEY),
    ]);
  }
}
