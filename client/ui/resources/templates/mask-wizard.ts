/** The history mask as a form of its own, from any page. */
import { createCbNavigateTo } from "../../commands/callbacks.ts";
import { changeMask, currentMask, shortcutOf } from "../../commands/mask-lists.ts";
import { SectionsEditor } from "../../commands/sections-editor.ts";
import { Store } from "../../features/store-adaptor.ts";
import { showMaskPanel } from "../../reducers/app.ts";
import { patientModes, selCurrentPatientId, selSeesHistory } from "../../reducers/patient.ts";
import { endCharacter, sagaSearchEmit } from "../../reducers/search.ts";
import { fillMaskForm, maskSections, maskToContent, readMask, savedMaskHtml } from "./mask-sections.ts";

/** The search bar offers saved masks, whose switches then replace those of the form. */
const searchMasks = (): void => {
  const query = `@maska${endCharacter}`;
  const context = "mask-panel-load";
  Store.instance.dispatch(
    sagaSearchEmit({ query, context, isOpen: true, focusEditor: true, follow: false, token: false }),
  );
};

/** A saved mask in the wizard's form, to which the search bar gives it. */
export const wizardHtml = (content: string | undefined): string =>
  savedMaskHtml(content, maskSections(shortcutOf));

export async function openMaskWizard(): Promise<void> {
  const state = Store.instance.getState();
  const leadsToHistory = !selSeesHistory(state) && selCurrentPatientId(state) !== null;
  const sections = maskSections(shortcutOf);
  const { wasCancelled, output } = await SectionsEditor.open({
    title: "Maska sekcií",
    sections,
    value: fillMaskForm(maskToContent(currentMask()), sections),
    disableInsertSection: true,
    disableRemoveSection: true,
    disableMoveSection: true,
    actions: [{ label: "Načítať", icon: "file_download", action: searchMasks }],
  });
  if (!wasCancelled && output) {
    Store.instance.dispatch(showMaskPanel(true));
    changeMask(readMask(output));
    if (leadsToHistory) {
      createCbNavigateTo("patient", { mode: patientModes.MODE_HISTORY })();
      return;
    }
  }
  SectionsEditor.leave();
}
