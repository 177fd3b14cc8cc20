/** Mends the records of some days by one of the server's procedures. */
import { FieldList, FieldSwitchLogical } from "../../../lib/qzeditors/fields/index.ts";
import { Section } from "../../../lib/qzeditors/sections/index.ts";
import { asText, isOn } from "../../../shared/scalar.ts";
import type { BulkEdit, BulkEditQuery } from "../../../shared/types/print-lists.ts";
import { Busy } from "../commands/busy.ts";
import { createCbLeaveEditors } from "../commands/callbacks.ts";
import { filterOptionsList, hasRoleAdmin } from "../commands/user-permissions.ts";
import { Store } from "../features/store-adaptor.ts";
import { UiError } from "../libs/ui-error.ts";
import { selListOfTestHr } from "../reducers/data.ts";
import { fetchTestHr } from "../sagas/apis/hx-report.ts";
import type { PrintDefinition, PrintSearchItem } from "./definition.ts";
import { billToField, chosenDay, chosenPatient, examinedFields, patientField } from "./list-options.ts";
import { askAnew, optionsForm } from "./options-form.ts";
import type { ConfiguratorForm } from "./print-configurator.ts";
import { savedSettings } from "./saved-settings.ts";

/**
 * Read from the store at each call, so the form and the title of the result follow the present
 * list and the present user's permissions.
 */
const procedures = () => filterOptionsList(selListOfTestHr(Store.instance.getState()));

const hint =
  "pokiaľ nenastavíte tento atribút na 'áno' nebudú zmeny skutočne vykonané a prebehne len simulácia opravy";

/**
 * The switch for writing is asked for anew, so that a run which changed records isn't repeated
 * just by confirming the form again. Dates, procedure and filter may stay from last time.
 */
const form = (title: string): ConfiguratorForm =>
  askAnew(
    optionsForm(title, [
      new Section("dates", "Dátumy", "", examinedFields()),
      new Section("test", "Hromadná úprava", "", [
        new FieldList(
          "proc",
          "",
          "",
          procedures().map(({ code, v }) => ({ id: code, label: v })),
        ),
        new FieldSwitchLogical("allowWrite", "zmeny skutočne aplikovať", hint).onNextLine(),
      ]),
      new Section("filter", "Filtrovať", "filter obsahu", [billToField(), patientField()]),
    ]),
    "allowWrite",
  );

/**
 * Turns the saved form into what the server is asked. A missing date or procedure ends it with a
 * message that sends the user to the settings.
 */
async function readQuery(item: PrintSearchItem): Promise<BulkEditQuery> {
  const settings = await savedSettings(item);
  const examinedFrom = chosenDay(settings, "examined-from");
  const examinedUntil = chosenDay(settings, "examined-until");
  if (!examinedFrom || !examinedUntil)
    throw new UiError(
      'Neznáme rozmedzie dátumov "Ošetrení od - do". Tento údaj je povinný. Použite prosím nastavenia.',
    );
  const procedure = asText(settings.chosen("proc", null, "test"));
  if (!procedure) throw new UiError("Neznáme testovacia procedúra. Použite prosím nastavenia.");
  // If the list has no entry for the saved code, the code itself serves as the title. A switch
  // that was never saved counts as 0, which means a simulation.
  return {
    examinedFrom,
    examinedUntil,
    procedure,
    procedureTitle: procedures().find(({ code }) => code === procedure)?.v ?? procedure,
    billTo: settings.chosen("billTo", null, "filter"),
    patientId: await chosenPatient(settings),
    allowWrite: isOn(settings.chosen("allowWrite", 0, "test")) ? 1 : 0,
  };
}

async function runProcedure(item: PrintSearchItem): Promise<BulkEdit | false> {
  // Comes before the editors are left, so an incomplete form stops the run while the open record
  // is still untouched.
  const _options = await readQuery(item);
  // An open record would be saved over what the procedure mended.
  await new Promise<void>((resolve) => createCbLeaveEditors(resolve)());
  // Switched on only once the editors have been left, and off again in the finally block, so a
  // failed request doesn't leave the program busy.
  Busy.instance.on();
  try {
    const answer = (await fetchTestHr({ ..._options })) as Partial<BulkEdit> | undefined;
    if (!answer) return false;
    // An answer may lack either list; an empty one takes its place, so the report can count on
    // both.
    const { headers = [], rows = [] } = answer;
    const { procedureTitle } = _options;
    // The answer is spread first, so that the completed lists and the title win over fields of the
    // same name in it. The query goes along, which lets the result tell what it was made with.
    return { ...answer, headers, rows, procedureTitle, _options, reloadCurrentPatientIfExists: true };
  } finally {
    Busy.instance.off();
  }
}

export const testHr: PrintDefinition = {
  title: "Hromadné úpravy dekurzov",
  autoPrint: false,
  // A plain true, without a reason as text, keeps the entry out of the search list altogether,
  // even when the user asks for everything with "*".
  isDisabled: () => !hasRoleAdmin(),
  forceSetup: "always",
  setup: { editorDef: form, storageKey: true },
  payloadSlim: { src: "test-hr", mergeDataOnExecFn: runProcedure },
};
