/*
 * Builds the voucher for a prescribed medical aid. The recommendation, patient payment and insurer
 * fields come from shared prescription helpers, and the section adds the matching action and check
 * so that the recommendation behaves as it does on a drug prescription.
 */
import { Field, FieldList, FieldN, FieldSwitchLogical, SENTENCE } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";
import { FieldPrescribed } from "../prescribed-item.ts";
import { _validateRecommendation } from "../prescription-checks.ts";
import {
  insurerAnswer,
  paidByPatient,
  recommendation,
  updateRecommendation,
} from "../prescription-fields.ts";

export class SectionPredpisanaPomocka extends Section {
  constructor() {
    // Called ahead of super() because its three fields go into that call; nothing placed here may
    // touch this.
    const { recommendedBy, recommendedDate, untilDate } = recommendation();
    super("pp", "Zdravotná pomôcka", "Lekársky poukaz na predpísanú pomôcku", [
      new FieldPrescribed("id", "", "", ["pomocka"], "@pomocka ").expandHistory("pp"),
      new FieldN("qty", "počet").notIn(SENTENCE).setDefault(1),
      new FieldList("need", "potreba", "poteba pomôcky", [
        { id: "0", label: "dočasná" },
        { id: "1", label: "trvalá" },
      ]).setDefault("0"),
      new Field("reason", "odôvodnenie", "odôvodnenie vystavenia poukazu na zdravotnú pomôcku"),
      recommendedBy,
      recommendedDate,
      untilDate,
      new FieldSwitchLogical("noReplacement", "zákaz vydania náhrady"),
      paidByPatient(),
      ...insurerAnswer(),
    ]);
    // The action and the check belong to the three recommendation fields above, so keep them
    // together when changing the list.
    this.addActions(updateRecommendation).validate(_validateRecommendation);
  }
}
