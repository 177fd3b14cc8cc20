/** The same doctor's recommendation stands at several prescriptions: it is changed once for all of them. */
import { type SectionData, sectionsToJSON } from "../../../../lib/qzeditors/data/index.ts";
import { recommendation } from "../../../../lib/qzeditors/olva-setup/prescription-fields.ts";
import { Section } from "../../../../lib/qzeditors/sections/index.ts";
import { createCbUpdateRecommendation } from "../../commands/callbacks.ts";
import { SectionsEditor } from "../../commands/sections-editor.ts";
import { qzDispatchUiMessage } from "../../commands/ui-helpers.ts";

const CODE = "recommendation";

/** `former` is what stands at the prescription where the doctor asked for the change. */
export async function changeRecommendation(former: SectionData): Promise<void> {
  if (!former["recommendedBy"]?.ids?.["id"]) {
    qzDispatchUiMessage({ text: "Recept ešte nemá odporúčajúceho lekára.", severity: 1, autoremove: 4000 });
    return;
  }
  const fields = Object.values(recommendation());
  for (const field of fields) field.setValue({ ...former[field.name] });
  const sections = [new Section(CODE, "Odporučenie", "", fields)];
  const { wasCancelled, output } = await SectionsEditor.open({
    sections,
    value: sectionsToJSON(sections),
    disableInsertSection: true,
    disableRemoveSection: true,
    disableMoveSection: true,
  });
  const changed = output?.[CODE]?.[0]?.value;
  // The record is shown when it is changed; otherwise the doctor goes back to it.
  if (!wasCancelled && changed) createCbUpdateRecommendation(changed, former)();
  else SectionsEditor.leave();
}
