import { hotkeyMap } from "../../configs/hotkey-map.ts";
import { handleErrorFromApi } from "../../features/errors.ts";
import { goalOf, holdKeys, wherever } from "../../libs/key-line.ts";
import { redSearchSaveUi } from "../../reducers/search.ts";
import { samePlace } from "../goals.ts";
import { shownForm } from "../sections-editor.ts";
import { leaveSearch } from "../ui-helpers.ts";
import type { ResultAction, SearchKind } from "./kind.ts";

/** The form with a print's options offers the first two of these as its buttons. */
const actions: readonly ResultAction[] = [
  {
    id: "print",
    label: "Vytlačiť",
    icon: "print",
    keyShortcut: hotkeyMap.sbActionPrintConfirm,
    callback: (...args) => run(args, false),
    available: (_, item) => Boolean(item["actionFn"]),
  },
  {
    id: "export",
    label: "Exportovať",
    icon: "import_export",
    keyShortcut: hotkeyMap.sbActionExport,
    callback: (...args) => run(args, true),
    available: (_, item) => Boolean(item["exportFn"]),
  },
  {
    id: "settings",
    label: "cez nastavenia",
    icon: "print",
    iconClass: "orange-text lighten-2",
    keyShortcut: hotkeyMap.sbActionSetup,
    callback: (...args) => openSettings(args, ["print", "export"]),
    available: (_, item) => Boolean(item["setupFn"]),
  },
];
const table = { print: actions };

type Args = Parameters<ResultAction["callback"]>;

const tellFailure = (error: unknown): void => void handleErrorFromApi("print", error);

/** The next key is meant for the form. Until that is there, the record would get it: as the sum of a receipt. */
function openSettings([store, index, item]: Args, actionIds: readonly string[]): void {
  void holdKeys(() => {
    const form = shownForm();
    const isLeft = import("../../prints/index.ts")
      .then(({ executeWithSetup }) => executeWithSetup(table, store, index, item, actionIds))
      .then(() => undefined, tellFailure);
    return Promise.race([form, isLeft as Promise<undefined>]);
  });
}

function run(args: Args, isExport: boolean): void {
  const [store, index, item] = args;
  if (item["setupFn"] && item["forceSetup"]) {
    openSettings(args, [isExport ? "export" : "print"]);
    return;
  }
  store.dispatch(redSearchSaveUi({ isOpen: false, focusedIndex: index }));
  // The doctor goes on writing where he was.
  leaveSearch();
  const place = samePlace();
  void holdKeys(async () => {
    try {
      const { preparePrint } = await import("../../prints/index.ts");
      const print = await preparePrint(table, store, index, item, isExport);
      // It has copied the record then. Only an entry that leads to a page of its own has another place.
      const goal = await goalOf(() => void Promise.resolve(print()).catch(tellFailure));
      return goal === wherever ? place : goal;
    } catch (error) {
      tellFailure(error);
      return place;
    }
  });
}

export const tlac: SearchKind = {
  tag: "tlac",
  scope: { engine: "tlac", label: "tlačové zostavy", hintsHelp: {} },
  results: { print: { icon: "print", actions, defaultAction: () => "print" } },
};
