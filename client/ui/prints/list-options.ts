/** What the options of several lists ask alike, and how their data steps read it. */
import {
  type Field,
  FieldDate,
  FieldList,
  FieldSearch,
  OPEN_ON_HOTKEY,
} from "../../../lib/qzeditors/fields/index.ts";
import { fixCode } from "../../../shared/clever-utils.ts";
import { localIso } from "../../../shared/time-helper.ts";
import { Store } from "../features/store-adaptor.ts";
import { UiError } from "../libs/ui-error.ts";
import { selListOfBillTo } from "../reducers/data.ts";
import { hxFindPatientId } from "../sagas/apis/hx-patient.ts";
import type { SavedSettings } from "./saved-settings.ts";

/** "Ošetrení od - do" */
export const examinedFields = (): Field[] => [
  new FieldDate("examined-from", "Ošetrení od").onNextLine(),
  new FieldDate("examined-until", "do"),
];

interface Choice {
  id: string | number | null;
  label: string;
  hint?: string;
}
/** The first choice stands there until another is made, or the one of this id. */
export function choiceField(
  name: string,
  title: string,
  choices: readonly [Choice, ...Choice[]],
  initialId = choices[0].id,
  help = "",
): Field {
  const { id, label } = choices.find((choice) => choice.id === initialId) ?? choices[0];
  return new FieldList(name, title, help, [...choices]).setDefault({ value: label, props: { value: id } });
}

export const billToField = (): Field =>
  choiceField("billTo", "Plátca", [
    { id: null, label: "nezáleží" },
    ...selListOfBillTo(Store.instance.getState()).map(({ code, v }) => ({ id: code, label: v })),
  ]).onNextLine();

const searchField = (name: string, title: string, kind: string): Field =>
  new FieldSearch(name, title, "", [kind], `@${kind} `)
    .allowUserOverride()
    .setAutoOpen(OPEN_ON_HOTKEY)
    .onNextLine();
export const patientField = (): Field => searchField("patientId", "RC/kód poistenca", "pacient");
export const doctorField = (): Field => searchField("ownerId", "Lekár", "lekar");

const isoDay = (date: Date): string => localIso(date).slice(0, 10);
export const today = (): string => isoDay(new Date());
/** "2026-03-12", null for an empty field. */
export function chosenDay(settings: SavedSettings, name: string, code = "dates"): string | null {
  const date = settings.date(name, code);
  return date ? isoDay(date) : null;
}

/** Nobody may take a list of all patients for that of the one whose number he typed. */
export async function chosenPatient(settings: SavedSettings): Promise<string | null> {
  const id = settings.id("patientId", "filter");
  const typed = settings.shown("patientId", "", "filter").trim();
  if (id || !typed) return id || null;
  const found = await hxFindPatientId(fixCode(typed));
  if (!found) throw new UiError(`Pacient "${typed}" sa nenašiel.`);
  return found;
}

/** Doctor code, "@", provider code. */
export function chosenDoctor(settings: SavedSettings): string | undefined {
  const code = settings.id("ownerId", "filter");
  if (code) return `${code}@${settings.id("ownerId", "filter", "pzs")}`;
  const typed = settings.shown("ownerId", "", "filter").trim();
  if (typed) throw new UiError(`Lekára "${typed}" vyberte z vyhľadávania.`);
  return undefined;
}
