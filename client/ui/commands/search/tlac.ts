import { hotkeyMap } from "../../configs/hotkey-map.ts";
import { handleErrorFromApi } from "../../features/errors.ts";
import { TypeAhead } from "../../libs/type-ahead.ts";
import { redSearchSaveUi } from "../../reducers/search.ts";
import { focusInForm } from "../sections-editor.ts";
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

/** A busy workstation takes seconds to read what was set last. */
const longestOpening = 20_000;

function openSettings([store, index, item]: Args, actionIds: readonly string[]): void {
  // The next key is meant for the form. Until that is there, the record would get it: as the sum of a receipt.
  const typed = TypeAhead.begin(focusInForm);
  setTimeout(() => typed.drop(), longestOpening);
  import("../../prints/index.ts")
    .then(({ executeWithSetup }) => executeWithSetup(table, store, index, item, actionIds))
    .finally(() => typed.drop())
    .catch((error) => handleErrorFromApi("print", error));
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
  import("../../prints/index.ts")
    .then(({ executeWithOutSetup }) => executeWithOutSetup(table, store, index, item, isExport))
    .catch((error) => handleErrorFromApi("print", error));
}

export const tlac: SearchKind = {
  tag: "tlac",
  scope: { engine: "tlac", label: "tlačové zostavy", hintsHelp: {} },
  results: { print: { icon: "print", actions, defaultAction: () => "print" } },
};
