import { hotkeyMap } from "../../configs/hotkey-map.ts";
import { redSearchSaveUi } from "../../reducers/search.ts";
import type { ResultAction, SearchKind } from "./kind.ts";
import { services } from "./services.ts";

const run =
  (isExport: boolean): ResultAction["callback"] =>
  (store, index, item) => {
    const wantsSetup = item["setupFn"] && item["forceSetup"];
    if (wantsSetup) services.executeWithSetup?.(table, store, index, item, [isExport ? "export" : "print"]);
    else {
      store.dispatch(redSearchSaveUi({ isOpen: false, focusedIndex: index }));
      services.executeWithOutSetup?.(table, store, index, item, isExport);
    }
  };

const actions: readonly ResultAction[] = [
  {
    id: "print",
    label: "Vytlačiť",
    icon: "print",
    keyShortcut: hotkeyMap.sbActionPrintConfirm,
    callback: run(false),
    available: (_, item) => Boolean(services.executeWithOutSetup && item["actionFn"]),
  },
  {
    id: "export",
    label: "Exportovať",
    icon: "import_export",
    keyShortcut: hotkeyMap.sbActionExport,
    callback: run(true),
    available: (_, item) => Boolean(services.executeWithOutSetup && item["exportFn"]),
  },
  {
    id: "settings",
    label: "cez nastavenia",
    icon: "print",
    iconClass: "orange-text lighten-2",
    keyShortcut: hotkeyMap.sbActionSetup,
    callback: (store, index, item) =>
      services.executeWithSetup?.(table, store, index, item, ["print", "export"]),
    available: (_, item) =>
      Boolean(services.executeWithSetup && (item["setupFn"] || item["enablePrinterProfile"])),
  },
];
/** The form with a print's options offers these actions as its buttons. */
const table = { print: actions };

export const tlac: SearchKind = {
  tag: "tlac",
  scope: { engine: "tlac", label: "tlačové zostavy", hintsHelp: {} },
  results: { print: { icon: "print", actions, defaultAction: () => "print" } },
};
