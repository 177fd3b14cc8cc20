/** Another doctor takes over the capitated patients of one who leaves. */
import { Field, FieldDate, FieldList, FieldSwitchLogical } from "../../../lib/qzeditors/fields/index.ts";
import { Section } from "../../../lib/qzeditors/sections/index.ts";
import { asText, isOn } from "../../../shared/scalar.ts";
import { Busy } from "../commands/busy.ts";
import { hasRoleAdmin } from "../commands/user-permissions.ts";
import { Store } from "../features/store-adaptor.ts";
import { UiError } from "../libs/ui-error.ts";
import { selListLekari } from "../reducers/current-user.ts";
import { postRekap } from "../sagas/apis/hx-patient.ts";
import type { PrintDefinition, PrintSearchItem } from "./definition.ts";
import { askAnew, optionsForm } from "./options-form.ts";
import type { ConfiguratorForm } from "./print-configurator.ts";
import { savedSettings } from "./saved-settings.ts";

/**
 * Moves capitated patients from one doctor to another through the print machinery, without
 * printing anything. The form collects a date, both doctors and a switch for real changes. When
 * the entry is executed, the saved answers are read back, checked and posted to the server, and no
 * report window follows.
 */
const labels = { dFrom: "Odo dňa", fromLekar: "Pôvodný lekár", toLekar: "Na lekára" };

function form(title: string): ConfiguratorForm {
  const fields = [
    new FieldDate("dFrom", labels.dFrom),
    new Field("fromLekar", labels.fromLekar),
    new FieldList("toLekar", labels.toLekar, "", [...selListLekari(Store.instance.getState())]),
    new FieldSwitchLogical("allowWrite", "vykonaj zmeny!"),
  ];
  for (const field of fields) field.onNextLine();
  const section = new Section("rekap", "Presunúť kapitáciu pacientov", "", fields);
  return askAnew(optionsForm(title, [section]), "allowWrite");
}

/** The server tells what it did, or would do. */
async function moveCapitation(item: PrintSearchItem): Promise<false> {
  const settings = await savedSettings(item);
  const request = {
    dFrom: settings.date("dFrom", "rekap")?.toISOString(),
    fromLekar: settings.shown("fromLekar", "", "rekap").trim(),
    toLekar: asText(settings.chosen("toLekar", "", "rekap")),
  };
  // The keys of the labels double as the list of required answers, so a new label needs a field of
  // the same name in the request. A source doctor of spaces only is trimmed to "" and stops here,
  // before anything is posted.
  for (const [name, label] of Object.entries(labels)) {
    if (!request[name as keyof typeof labels]) throw new UiError(`Chýba údaj "${label}"`);
  }
  Busy.instance.on();
  try {
    // The switch is inverted: turned on, it sends dryRun false.
    await postRekap({ ...request, dryRun: !isOn(settings.chosen("allowWrite", 0, "rekap")) });
  } finally {
    // A failed request also ends the busy state; its error goes on to addedData, which reports it
    // and reopens the settings.
    Busy.instance.off();
  }
  // Undefined would become {} there and executePrint would go on to open a window; only false ends
  // it.
  return false;
}

export const rekap: PrintDefinition = {
  title: "Presunúť kapitovaných pacientov",
  isDisabled: () => !hasRoleAdmin(),
  forceSetup: "always",
  setup: { editorDef: form, storageKey: true },
  hasNoPage: true,
  payloadSlim: { mergeDataOnExecFn: moveCapitation },
};
