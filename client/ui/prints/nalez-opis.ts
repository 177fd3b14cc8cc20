/** The record on paper: as a finding for another doctor, and as a plain copy. */
import { Field, FieldN, FieldSwitchX } from "../../../lib/qzeditors/fields/index.ts";
import { Section } from "../../../lib/qzeditors/sections/index.ts";
import type { RecordPrintOptions } from "../../../shared/types/print.ts";
import { Store } from "../features/store-adaptor.ts";
import { selCurrentUserSectionShortcutMap } from "../reducers/current-user.ts";
import { needsRecord } from "./availability.ts";
import type { PrintDefinition, PrintSearchItem } from "./definition.ts";
import { optionsForm } from "./options-form.ts";
import type { ConfiguratorForm } from "./print-configurator.ts";
import { numberedRecord } from "./run/first-stored.ts";
import { copiesCount, type SavedSettings, savedSettings } from "./saved-settings.ts";
import { getVzorHtml } from "./vzor-html.ts";

const hideSekcie = (): Field =>
  new Field(
    "hideSekcie",
    "Netlač tieto sekcie",
    "Zoznam skratiek sekcii oddelenych čiarkou ktoré nechte vôbec tlačiť",
  );

/**
 * Fields in `own` stand between the consent switch and the hidden sections. `nalez` passes none,
 * `opis` adds two switches.
 */
function settingsForm(title: string, own: readonly Field[] = []): ConfiguratorForm {
  const fields = [
    new FieldN("copies", "Počet kópií"),
    new FieldSwitchX("informovanySuhlas", "Pridaj informovaný súhlas"),
    ...own,
    hideSekcie(),
    new FieldSwitchX("autoprint", "Tlač automaticky"),
  ];
  // Runs over the joined list, so the fields in `own` get a line of their own as well.
  for (const field of fields) field.onNextLine();
  return optionsForm(title, [new Section("print", "Tlač", "", fields)]);
}

/** The doctor names sections by the shortcuts that he types in the editor, or by their codes: "pa" or "pa.". */
function hiddenSections(typed: string): string {
  // The map goes from section code to shortcut, so it is searched by value, and one shortcut may
  // yield several codes.
  const shortcuts = Object.entries(selCurrentUserSectionShortcutMap(Store.instance.getState()));
  // Spaces around a name, one closing dot and capitals do not matter: " PA. , t" becomes "pa" and
  // "t".
  const names = typed.split(",").map((name) => name.trim().replace(/\.$/, "").toLowerCase());
  // The typed name is kept beside the codes found for it, because it may be a code already. If
  // "pa" is the shortcut of a code "x", the result holds both "pa" and "x".
  const codes = names.flatMap((name) => [
    name,
    ...shortcuts.flatMap(([code, shortcut]) => (shortcut === name ? code : [])),
  ]);
  // An empty setting splits into one empty name, and "a,,b" has one in the middle. Dropping them
  // gives "" and "a,b".
  return codes.filter(Boolean).join();
}

/**
 * Shared by both prints. The text of the consent is fetched even if the switch for it is off, and
 * becomes "" if there is none.
 */
async function recordOptions(settings: SavedSettings): Promise<RecordPrintOptions> {
  const vzor = await getVzorHtml("Informovaný súhlas pacienta");
  return {
    copiesCount: copiesCount(settings),
    informovanySuhlas: settings.chosen("informovanySuhlas", 0),
    hideSekcie: hiddenSections(settings.shown("hideSekcie", "")),
    autoprint: settings.chosen("autoprint", 0),
    vzor: vzor ?? "",
  };
}

/**
 * The record is spread last, so where it has a key of the same name as an option, the record's
 * value wins.
 */
async function nalezData(item: PrintSearchItem): Promise<object> {
  const options = await recordOptions(await savedSettings(item));
  return { ...options, ...(await numberedRecord(item)) };
}

/**
 * The settings are read once and serve both the shared options and the two switches that only this
 * form offers.
 */
async function opisData(item: PrintSearchItem): Promise<RecordPrintOptions> {
  const settings = await savedSettings(item);
  return {
    ...(await recordOptions(settings)),
    skryDiagnozy: settings.shown("skryDiagnozy", 0),
    tlacDatum: settings.shown("tlacDatum", 0),
  };
}

export const nalez: PrintDefinition = {
  title: "Lekárska správa - nález",
  enableProfile: true,
  isDisabled: needsRecord,
  setup: { editorDef: (title) => settingsForm(title), storageKey: true },
  payloadSlim: { src: "nalez", _dataToHtml: true, _namesOwner: true, mergeDataOnExecFn: nalezData },
};

export const opis: PrintDefinition = {
  title: "Opis - Tlač celý dekurz",
  enableProfile: true,
  isDisabled: needsRecord,
  setup: {
    editorDef: (title) =>
      settingsForm(title, [
        new FieldSwitchX("skryDiagnozy", "Skry diagnózy"),
        new FieldSwitchX("tlacDatum", "Tlač dátum"),
      ]),
    storageKey: true,
  },
  payloadSlim: { src: "opis", _dataToHtml: true, _namesOwner: true, mergeDataOnExecFn: opisData },
};
