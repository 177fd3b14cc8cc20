/** The practice's patients, with their contacts and what this doctor has done and planned with them. */
import { FieldDate } from "../../../lib/qzeditors/fields/index.ts";
import { Section } from "../../../lib/qzeditors/sections/index.ts";
import { asText } from "../../../shared/scalar.ts";
import type { ListedPatient, PatientList, PatientQuery } from "../../../shared/types/print-lists.ts";
import { Busy } from "../commands/busy.ts";
import { fetchPatientQuery } from "../sagas/apis/hx-report.ts";
import type { PrintDefinition, PrintSearchItem } from "./definition.ts";
import { billToField, choiceField, chosenDay, examinedFields } from "./list-options.ts";
import { optionsForm } from "./options-form.ts";
import type { ConfiguratorForm } from "./print-configurator.ts";
import { savedSettings } from "./saved-settings.ts";

/**
 * Stands for no restriction. It can't be 0, which is a choice of its own: "len nekapitovaný" and
 * "bez cudzincov".
 */
const ALL = 2;

/**
 * The field names and the section name "filter" are the keys under which `patients` reads the
 * settings back, so both must be changed together.
 */
const form = (title: string): ConfiguratorForm =>
  optionsForm(title, [
    new Section("dates", "Dátumy", "", [
      ...examinedFields(),
      new FieldDate("born-from", "Narodení od").onNextLine(),
      new FieldDate("born-until", "do"),
    ]),
    new Section("filter", "Filtrovať", "filter obsahu", [
      billToField(),
      choiceField(
        "kapit",
        "Kapitácia",
        [
          { id: 1, label: "len kapitovaný" },
          { id: 0, label: "len nekapitovaný" },
          { id: ALL, label: "všetci" },
        ],
        ALL,
      ),
      choiceField(
        "nonsk",
        "Cudzinci",
        [
          { id: 1, label: "len cudzinci" },
          { id: 0, label: "bez cudzincov" },
          { id: ALL, label: "všetci" },
        ],
        ALL,
      ),
    ]),
  ]);

/**
 * Gives false when no answer came. Otherwise the query travels with the list as `_options`, so the
 * print can tell what was asked for.
 */
async function printZoznamPacientov(query: PatientQuery): Promise<PatientList | false> {
  const answer = await Busy.instance.whileReading(() => fetchPatientQuery({ ...query }));
  return answer ? { patients: answer.patients as ListedPatient[], _options: query } : false;
}

/**
 * Runs when the print is carried out: it turns the saved settings into a query and returns the
 * list to be merged into the print's data.
 */
async function patients(item: PrintSearchItem): Promise<PatientList | false> {
  const settings = await savedSettings(item);
  // Turns "všetci" into null and leaves 0 and 1 as they are. Compared as text, so a saved "2"
  // counts like the number 2.
  const only = (name: string) => {
    const value = settings.chosen(name, null, "filter");
    return asText(value) === String(ALL) ? null : value;
  };
  return printZoznamPacientov({
    examinedFrom: chosenDay(settings, "examined-from"),
    examinedUntil: chosenDay(settings, "examined-until"),
    bornFrom: chosenDay(settings, "born-from"),
    bornUntil: chosenDay(settings, "born-until"),
    billTo: settings.chosen("billTo", null, "filter"),
    kapit: only("kapit"),
    nonsk: only("nonsk"),
  });
}

/**
 * The form saves its values under a storage key, and `patients` reads the confirmed ones from the
 * print item.
 */
export const zoznamPacientov: PrintDefinition = {
  title: "Zoznam pacientov - tlač/export",
  enableExport: true,
  enableProfile: true,
  setup: { editorDef: form, storageKey: true },
  payloadSlim: { src: "zoznam-pacientov", mergeDataOnExecFn: patients },
};
