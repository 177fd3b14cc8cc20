/** Has the server make the practice's workbooks. */
import { Section } from "../../../lib/qzeditors/sections/index.ts";
import { fetchPrehladyAmbulancie } from "../sagas/apis/hx-report.ts";
import type { PrintDefinition, PrintSearchItem } from "./definition.ts";
import { choiceField } from "./list-options.ts";
import { optionsForm } from "./options-form.ts";
import { savedSettings } from "./saved-settings.ts";

/** Does not wait: the server tells when they are done. */
async function printPrehladyAmbulancie(item: PrintSearchItem): Promise<false> {
  // Read from the section "opts" below, whose code has to match. 0, the fallback for a form never
  // saved, is the choice of once a day.
  const force = (await savedSettings(item)).chosen("force", 0, "opts");
  void fetchPrehladyAmbulancie({ force });
  return false;
}

/**
 * The step returns false, which ends the print quietly, with no window.
 */
export const prehladyAmbulancie: PrintDefinition = {
  title: "Sumárne prehľady ambulancie (.xlsx)",
  setup: {
    // The ids go to the server as they are, and they do not follow the order in which the choices
    // are listed.
    editorDef: (title) =>
      optionsForm(title, [
        new Section("opts", "Nastavenia", "", [
          choiceField("force", " Generovanie dát", [
            { id: 0, label: "raz za deň" },
            { id: 2, label: "príprava dát a zostavy" },
            { id: 1, label: "len zostavy" },
          ]),
        ]),
      ]),
    storageKey: true,
  },
  hasNoPage: true,
  payloadSlim: { mergeDataOnExecFn: printPrehladyAmbulancie },
};
