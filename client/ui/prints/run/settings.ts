/** The settings of the prints: their forms, and printing with and without them. */
import { currentPrintKeys, presentKeys } from "../../commands/current-data-for-print.ts";
import { pickExtraActions } from "../../commands/search/index.ts";
import type { ResultAction } from "../../commands/search/kind.ts";
import { handsRest } from "../../commands/ui-helpers.ts";
import type { Store } from "../../features/store-adaptor.ts";
import type { SearchItem } from "../../reducers/search.ts";
import type { PrintDefinition, PrintSearchItem } from "../definition.ts";
import { optionsForm } from "../options-form.ts";
import { type ConfiguratorForm, PrintConfigurator } from "../print-configurator.ts";

/** For prints without options of their own: the form holds just the printer profile. */
const profileOnly = (title: string): ConfiguratorForm => optionsForm(title, []);

const configurators = new Map<string, PrintConfigurator>();

/** One for each storage key, as long as the window is open. */
function getPrintConfigurator(editorDef: () => ConfiguratorForm, storageKey: string): PrintConfigurator {
  const known = configurators.get(storageKey) ?? new PrintConfigurator(editorDef, storageKey);
  configurators.set(storageKey, known);
  return known;
}

function configuratorOf({ title, setup, enableProfile }: PrintDefinition): PrintConfigurator | undefined {
  if (!setup && !enableProfile) return undefined;
  const { editorDef, storageKey } = setup ?? { editorDef: profileOnly, storageKey: true };
  return getPrintConfigurator(() => editorDef(title), storageKey === true ? title : storageKey);
}

/** What an item needs for its settings; nothing when it has none. */
export function settingsOf(definition: PrintDefinition): Partial<PrintSearchItem> {
  const configurator = configuratorOf(definition);
  if (!configurator) return {};
  const enablePrinterProfile = definition.enableProfile ?? false;
  return {
    forceSetup: definition.forceSetup ?? false,
    _getConfigurator: () => configurator,
    setupFn: (_item, actions) => configurator.open(actions, { enablePrinterProfile }),
  };
}

interface ActionTable {
  print: readonly ResultAction[];
}

const nextTask = (): Promise<void> => new Promise((resolve) => setTimeout(resolve));
const run = (action: ResultAction | undefined, store: Store, index: number, item: PrintSearchItem): void =>
  action?.callback(store, index, item as never, null, null);

/** Opens the settings, whose form offers these actions, and does what the user chose there. */
export async function executeWithSetup(
  table: ActionTable,
  store: Store,
  focusedIndex: number,
  found: SearchItem,
  actionIds: readonly string[],
): Promise<void> {
  const item = found as PrintSearchItem;
  await nextTask();
  const result = await item.setupFn?.(item, pickExtraActions(store, actionIds, table.print, item));
  const chosen = actionIds.findLast((id) => result?.[id]);
  if (!chosen) return;
  if (item.forceSetup !== "always") item.forceSetup = false;
  run(
    table.print.find(({ id }) => id === chosen),
    store,
    focusedIndex,
    { ...item, forceSetup: false },
  );
}

/** Something was wrong with them, and the user has been told. He may have gone on to another patient since. */
async function openAgain(item: PrintSearchItem, open: () => void): Promise<void> {
  await handsRest();
  const patient = item._keys && presentKeys(item._keys).patientKey;
  if (!item._keys || patient === currentPrintKeys().patientKey) open();
}

/** Gives what prints or exports with the saved settings: as soon as it has begun, the record may be left. */
export async function preparePrint(
  table: ActionTable,
  store: Store,
  focusedIndex: number,
  found: SearchItem,
  isExport = false,
): Promise<() => unknown> {
  const item = found as PrintSearchItem;
  const configurator = item._getConfigurator?.();
  if (item.enablePrinterProfile) {
    await configurator?.loadValue();
    item._printerProfile = configurator?.printerProfile ?? null;
  }
  const openSettings =
    item.setupFn &&
    (() =>
      void openAgain(item, () =>
        run(
          table.print.find(({ id }) => id === "settings"),
          store,
          focusedIndex,
          item,
        ),
      ));
  await nextTask();
  return () => (isExport ? item.exportFn : item.actionFn)?.(item, openSettings);
}

export type SavedPrint = Pick<PrintConfigurator, "docId" | "configJson" | "printerProfile">;

/** What is saved on this workstation, by storage key. */
export async function exportPrintProfiles(
  list: readonly PrintDefinition[],
): Promise<{ [storageKey: string]: SavedPrint }> {
  const saved: { [storageKey: string]: SavedPrint } = {};
  for (const configurator of new Set(list.flatMap((definition) => configuratorOf(definition) ?? []))) {
    await configurator.loadValue();
    const { docId, configJson, printerProfile } = configurator;
    saved[docId] = { docId, configJson, printerProfile };
  }
  return saved;
}
