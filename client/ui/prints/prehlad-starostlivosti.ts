/** What was done and reported in some days, checked by the rules of the claims. */
import { FieldSwitchLogical } from "../../../lib/qzeditors/fields/index.ts";
import { Section } from "../../../lib/qzeditors/sections/index.ts";
import type { VisitList } from "../../../shared/types/print-lists.ts";
import type { PrintDefinition, PrintSearchItem } from "./definition.ts";
import { chosenDay, examinedFields, today } from "./list-options.ts";
import { optionsForm } from "./options-form.ts";
import { savedSettings } from "./saved-settings.ts";
import { printAmbulantnaKniha } from "./visit-list.ts";

/**
 * Each end of the period falls back to today by itself, so a saved start without an end runs from
 * that day until today. The third argument of chosen is the code of the section that holds the
 * field, so it must stay the same as that of the Section below; 0 counts when nothing was saved.
 */
async function visits(item: PrintSearchItem): Promise<VisitList | false> {
  const settings = await savedSettings(item);
  return printAmbulantnaKniha({
    examinedFrom: chosenDay(settings, "examined-from") ?? today(),
    examinedUntil: chosenDay(settings, "examined-until") ?? today(),
    check: settings.chosen("check", 0, "dates"),
    billTo: null,
    patientId: null,
    ownerId: null,
    filterSections: ["r", "pl", "od", "th", "b-pd"],
    show: ["add", "vd", "vv"],
  });
}

export const prehladStarostlivosti: PrintDefinition = {
  title: "Prehľad zdravotnej starostlivosti",
  enableProfile: true,
  setup: {
    // Saved settings are kept under the title, so a renamed print starts again from these
    // defaults.
    editorDef: (title) =>
      optionsForm(title, [
        new Section("dates", "Dátumy", "", [
          ...examinedFields(),
          new FieldSwitchLogical("check", "skontrolovať dáta").onNextLine(),
        ]),
      ]),
    storageKey: true,
  },
  payloadSlim: { src: "prehlad", mergeDataOnExecFn: visits },
};
