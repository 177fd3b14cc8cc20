/** Takes document numbers, for papers that are written by hand. */
import { FieldDate, FieldLabel, FieldList, FieldN } from "../../../lib/qzeditors/fields/index.ts";
import { Section } from "../../../lib/qzeditors/sections/index.ts";
import { asText } from "../../../shared/scalar.ts";
import type { IssuedNumbers } from "../../../shared/types/print-lists.ts";
import { Busy } from "../commands/busy.ts";
import { Store } from "../features/store-adaptor.ts";
import { UiError } from "../libs/ui-error.ts";
import { selCurrentPzsSequences } from "../reducers/current-user.ts";
import { postSequence } from "../sagas/apis/hx-doklad.ts";
import type { PrintDefinition, PrintSearchItem } from "./definition.ts";
import { chosenDay } from "./list-options.ts";
import { askAnew, optionsForm } from "./options-form.ts";
import type { ConfiguratorForm } from "./print-configurator.ts";
import { getNoCopies, savedSettings } from "./saved-settings.ts";

function form(title: string): ConfiguratorForm {
  const sequences = selCurrentPzsSequences(Store.instance.getState());
  const choices = sequences.map(({ label, pattern }) => ({ id: pattern, label: label ?? pattern }));
  const fields = [
    new FieldList("ciselnyRad", "Číselný rad", "", choices).allowUserOverride().setDefault(choices[0]?.id),
    new FieldDate("date", "Dátum vystavenia").setDefault(true),
    new FieldN("copies", "Počet čísiel").setDefault(1),
    new FieldLabel("negative", "* je možné použiť aj záporné číslo"),
  ];
  for (const field of fields) field.onNextLine();
  // After a step back the same form would issue numbers that are already on paper.
  return askAnew(optionsForm(title, [new Section("print", "Tlač", "", fields)]), "date", "copies");
}

async function takeNumbers(item: PrintSearchItem): Promise<IssuedNumbers> {
  const settings = await savedSettings(item);
  const date = chosenDay(settings, "date", "print");
  if (!date) throw new UiError("Neznámy dátum vystavenia.Tento údaj je povinný. Použite prosím nastavenia.");
  const sequence = asText(settings.chosen("ciselnyRad")) || settings.shown("ciselnyRad", "");
  const [pattern, start] = sequence.split(",");
  if (!pattern) throw new UiError("Neznámy číselný rad. Tento údaj je povinný. Použite prosím nastavenia.");
  const count = Number(getNoCopies(settings) || 1);
  // Sent as it is, it would take one number.
  if (!Number.isInteger(count)) throw new UiError(`"${getNoCopies(settings)}" nie je počet čísiel.`);
  Busy.instance.on();
  try {
    return { sequences: await postSequence(pattern, date, Number(start) || 0, count, true) };
  } finally {
    Busy.instance.off();
  }
}

export const sequenceUpdate: PrintDefinition = {
  id: "sequence",
  title: "Posuň číselný rad",
  autoPrint: false,
  forceSetup: "always",
  setup: { editorDef: form, storageKey: true },
  payloadSlim: { src: "sequence", maximize: true, mergeDataOnExecFn: takeNumbers },
};
