/** Fields that several prescription sections have in common. */
import { Field, FieldDate, FieldN, FieldSearchLekar, FieldSwitch, OPEN_ON_HOTKEY } from "../fields/index.ts";
import type { SectionAction } from "../sections/index.ts";
import { hasText } from "./rules.ts";

/** Who recommended what only a specialist may prescribe, and for how long. */
export const recommendation = () => ({
  recommendedBy: new FieldSearchLekar("recommendedBy", "odporúčajúci lekár")
    .expandHistory("od")
    .setMaxText(30)
    .setAutoOpen(OPEN_ON_HOTKEY),
  recommendedDate: new FieldDate("recommendedDate", "dátum odp.", "dátum odporúčania")
    .behind()
    .showIf(hasText("recommendedBy")),
  untilDate: new FieldDate("untilDate", "platné do", "obmedzuje platnosť odporúčania ak vyplnené")
    .ahead()
    .showIf(hasText("recommendedBy")),
});

export const updateRecommendation: SectionAction = {
  label: "Zmena odporúčania",
  event: "update_recommendation",
};

export const paidByPatient = () =>
  new FieldSwitch("reasonPayoff", "uhradí", "", [{ id: "JASAM", label: "plne pacient" }]);

/** Written when the record is closed and the insurer has answered, never by the doctor. */
export const insurerAnswer = () => [
  new Field("barcode", "čiarový kód").dontCopy().readonly().showIf(hasText("barcode")),
  new Field("note_zp", "poznámka ZP").dontCopy().readonly().showIf(hasText("note_zp")),
  new FieldN("status", "stav").dontCopy().readonly().invisible().setDefault(0),
];
