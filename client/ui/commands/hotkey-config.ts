/*
 * Builds the table of commands that keys can start outside the text editors. Small factories give
 * related entries their category and their condition, and `globalHotkeyHelp` gathers the results
 * under fixed ids. An entry does its work through the store it is handed, or names a numbered
 * action that is carried out elsewhere. State is looked up when an entry is tested or run, not
 * when the table is built. The help gets the same table, joined with the keys of the editors.
 */
import type { Component } from "vue";
import { type EditorHotkey, multiEditHotkeyHelp } from "../configs/editor-hotkeys.ts";
import { type HotkeyName, hotkeyMap, kbdFull } from "../configs/hotkey-map.ts";
import type { Store } from "../features/store-adaptor.ts";
import { dialogActive, openDialog } from "../libs/dialogs.ts";
import { desktop, environment } from "../libs/environment.ts";
import { forDialog } from "../libs/key-line.ts";
import { actionDropdownActive, getVmRef, vmRegister } from "../libs/ui-state.ts";
import {
  sagaNavigateTo,
  selRouteName,
  setSummarySpeeddial,
  toggleMaskPanel,
  toggleSidebar,
} from "../reducers/app.ts";
import {
  patientModes,
  sagaDevBuildPatientInfo,
  sagaDevFixHrs,
  sagaDevKillDoklady,
  sagaExportPatient,
  sagaReloadPatientIfExists,
  selCanDoReporting,
  selCurrentPatient,
  selCurrentPatientId,
  selSeesHistory,
  selSeesSessionEditor,
} from "../reducers/patient.ts";
import { endCharacter, sagaSearchEmit, selSearchState } from "../reducers/search.ts";
import { openCalendarView } from "./calendar-view.ts";
import { createCbSwitchPatient } from "./callbacks.ts";
import { openRecord } from "./open-record.ts";
import { exportTemplates } from "./search/vzor.ts";
import { blurActiveElement, flushEditors, pushEditorsToModel, uiToggleSpeeddial } from "./ui-helpers.ts";
import { onlyForAdmin } from "./user-permissions.ts";

/**
 * All parts are optional: an entry without `comb` has no key but can still be listed, as
 * `documentCopyPath` is, and `globalEscape` has a key but no caption.
 */
export interface HotkeyEntry {
  /** In the notation of the key map. */
  comb?: string;
  caption?: string;
  category?: string;
  /**
   * The event may be null, when the question is asked without a key press, so a condition must not
   * read it unchecked.
   */
  isEnabled?: (event: KeyboardEvent | null, store: Store) => boolean;
  /** A function, or the number of an action that the workflows carry out. */
  exec?: ((event: KeyboardEvent | undefined, store: Store) => void) | number;
}
export interface HotkeyTable {
  readonly [id: string]: HotkeyEntry;
}

/**
 * Entries carry these numbers as their `exec`, so no two may be equal, and a changed number has to
 * be changed for whoever carries the action out as well.
 */
export const hotkeyActions = {
  SHOW_HOTKEYS: 1,
  TOGGLE_SESSION_JSON: 3,
  SHOW_BARCODE_SCANNER: 4,
  SHOW_MASK_WIZARD: 5,
  SELECT_IDENTITY: 6,
} as const;

const categories = {
  pages: "Obrazovky",
  patient: "Karta pacienta",
  stack: "Čakáreň",
  calendar: "Kalendár",
  dev: "Dev",
} as const;

/** F5 reloads the page while it is being developed. */
const comb = (keys: string): string => (environment.debug ? keys.replace("/f5", "") : keys);

/**
 * Takes the event only to fit `isEnabled`. `pagePacientReporting` also calls it as one part of its
 * own condition.
 */
const hasPatient = (_event: unknown, store: Store): boolean => selCurrentPatientId(store.getState()) !== null;

const page = (key: HotkeyName, route: string, caption: string): HotkeyEntry => ({
  comb: comb(hotkeyMap[key]),
  caption,
  category: categories.pages,
  // The editors are flushed before the route changes, while the page that holds them is still
  // there.
  exec: (_, store) => {
    flushEditors();
    store.dispatch(sagaNavigateTo({ route }));
  },
});
const mode = (key: HotkeyName, patientMode: string, caption: string): HotkeyEntry => ({
  comb: comb(hotkeyMap[key]),
  caption,
  category: categories.patient,
  isEnabled: hasPatient,
  // The callback is made at the key press, not while the table is built, so loading this module
  // doesn't touch the patient.
  exec: () => createCbSwitchPatient(patientMode)(),
});

/**
 * Opens a dialog whose code is loaded on demand. `load` is a function, so the download begins only
 * at the key press. While another dialog is open the call does nothing, so a key pressed twice
 * doesn't put a second one on top.
 */
async function openLoaded(load: () => Promise<{ default: Component }>, model?: object): Promise<void> {
  if (dialogActive()) return;
  // What is typed until the dialog is there is not meant for the record.
  blurActiveElement();
  // Comes after the blur, so that what a field hands over on losing the focus is there already
  // when the editors are pushed to the model.
  pushEditorsToModel();
  // The download runs inside `forDialog`, not before it, so that the wait for the file is covered
  // too and not just the opening.
  await forDialog(async () => openDialog((await load()).default, model));
}

/** Commands of the desktop host that concern the open patient. */
const documents = (caption: string, keys: string | undefined, run: (code: string) => void): HotkeyEntry => ({
  ...(keys ? { comb: comb(keys) } : {}),
  caption,
  category: categories.patient,
  // Needs the desktop host and a patient with a code. `exec` relies on this: it casts the code to
  // a string without asking again.
  isEnabled: (_, store) => desktop() !== undefined && Boolean(selCurrentPatient(store.getState())?.code),
  exec: (_, store) => run(selCurrentPatient(store.getState())?.code as string),
});

/**
 * For administrators only, whatever the environment. `developerEntries` are held back further, as
 * they join the table only in debug mode.
 */
const dev = (keys: string | undefined, caption: string, exec: HotkeyEntry["exec"]): HotkeyEntry => ({
  ...(keys ? { comb: comb(keys) } : {}),
  caption,
  category: categories.dev,
  isEnabled: onlyForAdmin,
  exec,
});

const developerEntries: HotkeyTable = {
  devKillDoklady: dev("ctrl+shift+d,k", "Zmazať mesiace a doklady", (_, store) =>
    store.dispatch(sagaDevKillDoklady()),
  ),
  devBuildPatientInfo: dev("ctrl+shift+d,i", "Prepočítať informácie o pacientoch", (_, store) =>
    store.dispatch(sagaDevBuildPatientInfo()),
  ),
  devFixHrs: dev("ctrl+shift+d,f", "Opraviť dekurzy", (_, store) => store.dispatch(sagaDevFixHrs())),
  devReloadPatient: dev("ctrl+shift+d,r", "Znova načítať pacienta", (_, store) => {
    // Read at the key press, so it is the patient open at that moment. With none open nothing is
    // dispatched.
    const patientId = selCurrentPatientId(store.getState());
    if (patientId) store.dispatch(sagaReloadPatientIfExists({ patientId }));
  }),
  devReloadDemographics: dev("ctrl+shift+d,u", "Znova načítať údaje pacienta", (_, store) => {
    const patientId = selCurrentPatientId(store.getState());
    if (patientId) store.dispatch(sagaReloadPatientIfExists({ patientId, onlyDemog: true }));
  }),
  devSaveSearch: dev("ctrl+shift+d,s", "Zapamätať si hľadaný výraz", (_, store) =>
    localStorage.setItem("lastSearch", selSearchState(store.getState()).get("query")),
  ),
};

/**
 * Put together once, when the module loads: the combinations and the choice of developer entries
 * are fixed from then on. Conditions and commands get the store at each call and so see its
 * present state.
 */
export const globalHotkeyHelp: HotkeyTable = {
  showHotkeyHelp: {
    comb: comb(kbdFull.helpHotkeys.k),
    caption: kbdFull.helpHotkeys.t,
    exec: hotkeyActions.SHOW_HOTKEYS,
  },
  showMainSearch: {
    comb: comb(hotkeyMap.search),
    caption: "Hlavné vyhľadávanie",
    exec: (_, store) => {
      // A field that still waits for its drug would get the patient, and what is typed after him.
      const bar = getVmRef(vmRegister.searchBar);
      // Only a search line with a token is reset. Otherwise `anew` is empty and the request says
      // nothing of token or context, so it doesn't ask for them to be changed.
      const isForField = bar && (bar as { token?: unknown }).token;
      const anew = isForField ? { token: false as const, context: null, contextParams: null } : {};
      store.dispatch(sagaSearchEmit({ isOpen: true, focusEditor: true, ...anew }));
    },
  },
  showPrintOutputs: {
    comb: comb(hotkeyMap.sbActionPrint),
    caption: "Tlačové výstupy",
    exec: (_, store) => {
      // The search line takes the focus. Given back before that, it would forget where the caret was.
      blurActiveElement();
      // What was just written should be in the model before the user picks something to print from
      // it.
      pushEditorsToModel();
      store.dispatch(
        sagaSearchEmit({ query: `@tlac${endCharacter}`, token: false, isOpen: true, focusEditor: true }),
      );
    },
  },
  toggleMainMenu: {
    comb: comb(hotkeyMap.menuMain),
    caption: "Hlavné menu",
    exec: (_, store) => store.dispatch(toggleSidebar()),
  },
  toggleSpeedial: {
    comb: comb(hotkeyMap.toggleSpeedial),
    caption: "Zobraziť aktuálne rýchle voľby",
    exec: (_, store) => {
      // As with a change of page, the editors are flushed first. The menu that follows belongs to
      // the search while that is open, else to the application.
      flushEditors();
      uiToggleSpeeddial(selSearchState(store.getState()).get("isOpen") ? "search" : "app");
    },
  },
  toggleSummarySpeedial: {
    comb: comb(hotkeyMap.toggleSummarySpeedial),
    caption: "Zobraziť menu sumáru",
    exec: (_, store) => store.dispatch(setSummarySpeeddial({ visible: true })),
  },
  selectIdentity: {
    comb: comb(hotkeyMap.selectIdentity),
    caption: "Vybrať identitu",
    exec: hotkeyActions.SELECT_IDENTITY,
  },
  scanCode: {
    comb: comb(hotkeyMap.scanner),
    caption: "Čítačka čiarového kódu",
    exec: hotkeyActions.SHOW_BARCODE_SCANNER,
  },
  openCalendarView: {
    comb: comb("ctrl+shift+k"),
    caption: "Kalendár s výpočtom dní",
    exec: () => void openCalendarView(),
  },

  pageStack: page("pageStack", "stack", "Čakáreň"),
  pageCalendar: page("pageCalendar", "calendar", "Kalendár"),
  pageHelp: page("pageHelp", "help", "Nápoveda"),

  pagePacientSplit: mode("pagePacientSplit", patientModes.MODE_SPLIT, "História & vyšetrenie"),
  pagePacientSession: mode("pagePacientSession", patientModes.MODE_SESSION, "Vyšetrenie"),
  pagePacientHistory: mode("pagePacientHistory", patientModes.MODE_HISTORY, "História"),
  pagePacientDemographics: mode("pagePacientDemographics", patientModes.MODE_DEMOGRAPHICS, "Údaje"),
  pagePacientReporting: {
    ...mode("pagePacientReporting", patientModes.MODE_REPORTING_PROPER, "Výkazníctvo"),
    // Stands after the spread and so replaces the condition from `mode`. That is why `hasPatient`
    // is asked here again: both the open patient and the right to report are needed.
    isEnabled: (event, store) => hasPatient(event, store) && selCanDoReporting(store.getState()),
  },
  toggleMaskPanel: {
    comb: comb(hotkeyMap.maskPanel),
    caption: "Filtrovať históriu",
    category: categories.patient,
    // The test sits in the command and not in `isEnabled`, so the entry counts as enabled even
    // where no history is seen. The key then changes nothing.
    exec: (_, store) => {
      if (selSeesHistory(store.getState())) store.dispatch(toggleMaskPanel());
    },
  },
  showMaskWizard: {
    comb: comb(hotkeyMap.maskWizard),
    caption: "Upraviť masku sekcií",
    category: categories.patient,
    exec: hotkeyActions.SHOW_MASK_WIZARD,
  },
  openPatientOverview: {
    comb: comb(hotkeyMap.openPatientOverview),
    caption: "Prehľad dát pacienta",
    category: categories.patient,
    isEnabled: hasPatient,
    exec: () =>
      void openLoaded(() => import("../resources/patient/overview/patient-overview-dialog.vue"), {
        mode: "lv",
      }),
  },
  exportPatientData: {
    comb: comb(hotkeyMap.exportData),
    caption: "Export dát pacienta",
    category: categories.patient,
    // An open search comes first: its selected results are exported, even when a patient is open
    // behind it. Of three selected rows with one of class `vzor`, that one goes out. With the
    // search closed the open patient is exported, and without one nothing happens.
    exec: (_, store) => {
      const search = selSearchState(store.getState());
      const patientId = selCurrentPatientId(store.getState());
      if (search.get("isOpen")) {
        const selected = search
          .get("results")
          .filter(({ itemId }) => search.get("selectedIds").includes(itemId ?? ""));
        void exportTemplates(selected.filter(({ classId }) => classId === "vzor"));
      } else if (patientId) {
        store.dispatch(sagaExportPatient({ patientId }));
      }
    },
  },
  importPatientData: {
    comb: comb("ctrl+shift+s"),
    caption: "Import dát pacienta",
    category: categories.patient,
    exec: () =>
      void openLoaded(() => import("../resources/exchange/import-data.vue"), {
        title: "Import dát",
        clipboardContent: "",
      }),
  },
  dataExchange: {
    comb: comb("alt+shift+e"),
    caption: "Výmena dát",
    isEnabled: onlyForAdmin,
    exec: () => void openLoaded(() => import("../resources/exchange/data-exchange.vue")),
  },

  documentOpenFolder: documents("Zobraziť dokumenty pacienta", "alt+shift+d", (code) =>
    desktop()?.send("documents-open-folder", { code }),
  ),
  documentCopyPath: documents("Skopírovať cestu k súborom pacienta do schránky", undefined, (code) =>
    desktop()?.sendSync("documents-copy-path", { code, unique: false }),
  ),
  documentCopyUniquePath: documents(
    "Dátum a cesta k súborom pacienta do schránky",
    "ctrl+alt+shift+d",
    (code) => desktop()?.sendSync("documents-copy-path", { code, unique: true }),
  ),
  devicesGetData: {
    ...documents("Načítať dáta zo zariadenia...", "alt+shift+z", () =>
      desktop()?.send("devices-get-data", { record: openRecord() }),
    ),
    // Replaces the condition from `documents`: the device data goes with the open record, so the
    // session editor has to be in view, while a patient code isn't needed. The command ignores the
    // code it is handed.
    isEnabled: (_, store) => desktop() !== undefined && selSeesSessionEditor(store.getState()),
  },

  globalEscape: {
    comb: comb(hotkeyMap.esc),
    // Gives the focus back to the list of the stack page. An open dropdown or search keeps this
    // from happening, so that Escape there doesn't also pull the focus away. The route is checked
    // besides the reference to the page.
    exec: (_, store) => {
      const stackPage = getVmRef(vmRegister.stackPage);
      const isFree = !actionDropdownActive() && !selSearchState(store.getState()).get("isOpen");
      if (stackPage && isFree && selRouteName(store.getState()) === "stack") stackPage.mainFocus?.();
    },
  },
  showSessionJson: dev("ctrl+shift+d,d", "Zobraziť JSON dekurzu", hotkeyActions.TOGGLE_SESSION_JSON),
  ...(environment.debug ? developerEntries : {}),
};

export { type EditorHotkey, multiEditHotkeyHelp };

/** All keys that the help lists. */
export const forHotkeyHelp = (): { [id: string]: HotkeyEntry | EditorHotkey } => ({
  ...globalHotkeyHelp,
  ...multiEditHotkeyHelp,
});
