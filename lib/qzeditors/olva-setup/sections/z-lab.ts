/*
 * Builds a laboratory request, where the recommending doctor is searched for on the hotkey and the
 * shown text is limited to 30.
 */
import { Field, FieldHtml, FieldSearchLekar, OPEN_ON_HOTKEY } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

export const zLab = () =>
  new Section("z-lab", "Žiadanka o laboratórne vyšetrenie", "", [
    new Field("code", "kód preddefinovaného vyšetrenia", "napr. alphalab-9"),
    new FieldHtml("comment", "poznámka"),
    new FieldSearchLekar("recommendedBy", "odporúčajúci lekár").setMaxText(30).setAutoOpen(OPEN_ON_HOTKEY),
  ]);
