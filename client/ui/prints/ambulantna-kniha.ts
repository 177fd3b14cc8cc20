/** The visits of up to a week, day by day. */
import { FieldSwitchLogical } from "../../../lib/qzeditors/fields/index.ts";
import { Section } from "../../../lib/qzeditors/sections/index.ts";
import { addDays } from "../../../shared/calendar-helper.ts";
import { hrStates } from "../../../shared/cs.ts";
import { daysBetween, formatDay } from "../../../shared/date-math.ts";
import { localIso } from "../../../shared/time-helper.ts";
import type { VisitList, VisitOptions } from "../../../shared/types/print-lists.ts";
import { uiPrompt } from "../libs/prompt.ts";
import type { PrintDefinition, PrintSearchItem } from "./definition.ts";
import {
  billToField,
  choiceField,
  chosenDay,
  chosenDoctor,
  chosenPatient,
  doctorField,
  examinedFields,
  patientField,
  today,
} from "./list-options.ts";
import { optionsForm } from "./options-form.ts";
import type { ConfiguratorForm } from "./print-configurator.ts";
import { savedSettings } from "./saved-settings.ts";
import { printAmbulantnaKniha } from "./visit-list.ts";

/**
 * Turns the saved options of the visit book into one query and hands it to the printing of the
 * visit list. The form and the query meet only through names: each section and field defined in
 * the form is read back under the same name. Missing answers get defaults, and the range of days
 * is cut last, when both of its ends are known.
 */
const MOST_DAYS = 7;

/**
 * These stand in when no switches were saved. They repeat the switches that the form below turns
 * on by default, so a change in one place needs the same in the other.
 */
const SHOWN = ["add", "vd", "vv"];
const SUMMED_UP = ["r", "pl", "od"];

const yesNo = (name: string, title: string, isOn: boolean) =>
  new FieldSwitchLogical(name, title).setDefault(Number(isOn)).onNextLine();

const form = (title: string): ConfiguratorForm =>
  optionsForm(title, [
    new Section("dates", "Dátumy", "", examinedFields()),
    new Section("filter", "Filtrovať", "filter obsahu", [
      choiceField("hrState", "Stav dekurzu", [
        { id: null, label: "všetky", hint: "bez pohladu na stav" },
        { id: hrStates.closed, label: "uzavreté", hint: "len uzavreté dekurzy" },
        { id: hrStates.open, label: "neuzatvorené", hint: "len otvorené dekurzy" },
      ]).onNextLine(),
      billToField(),
      patientField(),
      doctorField(),
    ]),
    new Section("show", "Označené polia sa zobrazia v zostave", "", [
      yesNo("add", "adresa", true),
      yesNo("vd", "vykázané diagnózy", true),
      yesNo("vv", "vykázané výkony", true),
      yesNo("dekurz", "celý dekurz", false),
    ]),
    new Section("filterSections", "Označené sekcie budú zahrnuté do detailu", "", [
      yesNo("r", "Recept", true),
      yesNo("pl", "Podaný liek", true),
      yesNo("od", "Dôvod vyšetrenia", true),
    ]),
    new Section("asPdf", "El. archivácia", "", [new FieldSwitchLogical("asPdf")]),
  ]);

/**
 * The time is added because a bare date would be read as midnight UTC, which in zones west of it
 * is still the day before. The pattern drops the century, so an ending of 2024 becomes 24.
 */
const shortYear = (day: string): string => formatDay(new Date(`${day}T00:00`)).replace(/\d\d(?=\d\d$)/, "");

/**
 * Gives back the end of the range to use. From 2024-03-01 until 2024-03-20, the end becomes
 * 2024-03-08; a distance of 7 or less leaves it as chosen.
 */
async function atMostAWeek(from: string, until: string): Promise<string> {
  const first = new Date(`${from}T00:00`);
  if (daysBetween(first, new Date(`${until}T00:00`)) <= MOST_DAYS) return until;
  const last = localIso(addDays(first, MOST_DAYS)).slice(0, 10);
  // The list is fetched only after this message has been answered, as the caller waits for the
  // returned day.
  await uiPrompt(
    `Ambulantná kniha môže naraz ukázať najviac 7 dní. Zobrazujeme záznamy od ${shortYear(from)} do ${shortYear(last)}`,
  );
  return last;
}

async function visits(item: PrintSearchItem): Promise<VisitList | false> {
  const settings = await savedSettings(item);
  const options: VisitOptions = {
    examinedFrom: chosenDay(settings, "examined-from") ?? today(),
    examinedUntil: chosenDay(settings, "examined-until") ?? today(),
    billTo: settings.chosen("billTo", null, "filter"),
    hrState: settings.chosen("hrState", null, "filter"),
    patientId: await chosenPatient(settings),
    ownerId: chosenDoctor(settings),
    filterSections: settings.switchedOn("filterSections") ?? SUMMED_UP,
    show: settings.switchedOn("show") ?? SHOWN,
    asPdf: settings.chosen("asPdf", 0, "asPdf"),
  };
  // Has to follow the defaults above, since either end may have come from today() and not from the
  // settings.
  options.examinedUntil = await atMostAWeek(options.examinedFrom, options.examinedUntil);
  return printAmbulantnaKniha(options);
}

export const ambulantnaKniha: PrintDefinition = {
  title: "Ambulantná kniha - tlač/export",
  enableExport: true,
  setup: { editorDef: form, storageKey: true },
  payloadSlim: { src: "ambulantna-kniha", mergeDataOnExecFn: visits },
};
