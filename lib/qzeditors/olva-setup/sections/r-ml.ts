/*
 * Builds the prescription for a drug prepared to order, with its name, dosage, composition and
 * directions, plus the shared payment and insurer fields. It has no package count, so unlike the
 * ordinary prescription its schedule needs no calculation.
 */
import { Field, FieldHtml, FieldMedicationSchedule } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";
import { insurerAnswer, paidByPatient } from "../prescription-fields.ts";

export class SectionReceptMagistraliter extends Section {
  constructor() {
    super("r-ml", "Magistraliter", "", [
      new Field("title", "", "názov pripravovaného liečiva"),
      new FieldMedicationSchedule("schedule", "dávkovanie", "odporúčané užívanie liečiva", "davkovanie"),
      paidByPatient(),
      new FieldHtml("instruction", "zloženie:", "popis zloženia liečiva"),
      new Field("priprava", "inštrukcie pre prípravu:", "popis prípravy liečiva"),
      new Field("aplikacia", "inštrukcie pre užívanie:", "popis užívania liečiva"),
      ...insurerAnswer(),
    ]);
  }
}
