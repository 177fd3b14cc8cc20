/*
 * Holds the state of the application window itself: its layout, bars, panels, route, speed dial,
 * busy counter and the plugin's documents. An action made by one of the creators runs through its
 * case in the reducer, and the selectors read the result. The state is an Immutable map whose
 * values are plain objects. A case must therefore never change such an object in place but put a
 * new one under its key, while untouched keys keep theirs. Some actions have no case in this
 * reducer and leave this state alone.
 */
import { Map as ImmutableMap, type MapOf } from "immutable";
import type { FolderInfo } from "../../../shared/types/desktop.ts";
import type { WindowMessage, WindowMessages } from "../../../shared/types/plugin.ts";
import { createAction } from "./create-action.ts";
import { assign, createReducer } from "./create-reducer.ts";
import type { RootState } from "./index.ts";
import { redSwitchCurrentPatient } from "./patient-actions.ts";

/**
 * `summaryMenu` is either true or absent. It is taken back by dropping the key, not by storing
 * false.
 */
export interface Layout {
  showTopBar: boolean;
  showRightPanel: boolean;
  showSummary: boolean;
  /** A request to the summary to open its menu. */
  summaryMenu?: true;
}

export interface CurrentRoute {
  title: string;
  route: string;
  name: string;
}

/**
 * `remove` is an instruction and not part of what is stored: the reducer strips it. A removal
 * finds its entries by `id`.
 */
export interface StatusBarStatus {
  id?: string;
  icon?: string;
  text?: string;
  action?: (event: Event) => void;
  remove?: boolean;
}

export interface StatusBar {
  messages: readonly { text: string }[];
  statuses: readonly StatusBarStatus[];
  /** How many key legends the bar shows. */
  keys: number;
}

/**
 * The `string & {}` keeps the two literals as suggestions in the editor while any other string is
 * accepted. A plain `string` would swallow them.
 */
export type MaskPanelMode = "all" | "notEmpty" | (string & {});

/**
 * Items carry functions, so a state that holds them can't be written to JSON and read back whole.
 */
export interface SpeedDialItem {
  id?: string;
  label: string;
  icon?: string;
  keyShortcut?: string | readonly string[];
  isAvailable?: () => boolean;
  /** "special" hides a rarely used action until it is asked for. */
  tags?: string | readonly string[];
  /** "minor" is shown in grey. */
  style?: string;
  class?: string;
  invisible?: boolean;
  isDefault?: boolean;
  /** Its key does nothing while a dialog is open: it closes, cancels, deletes or makes a record. */
  restsBehindDialog?: boolean;
  /** False keeps the list open. */
  action: (event?: Event) => unknown;
}

export interface SpeedDialData {
  items: readonly SpeedDialItem[];
  tagFilter: string;
}

export interface PageHistory {
  focusSessionId: string | null;
  showYears: number;
  total: number;
  shown: number;
  lastYear: number | null;
}

export interface PluginDocuments {
  enabled: boolean;
  _data: FolderInfo | null;
}

type AppShape = {
  layout: Layout;
  sidebar: { open: boolean };
  statusBar: StatusBar;
  currentFocus: string | null;
  /** Whether the realtime channel is open; unset until it first opens. */
  primus: boolean | undefined;
  maskPanel: { open: boolean; mode: MaskPanelMode };
  currentRoute: CurrentRoute;
  hotkeysEnabled: boolean;
  /**
   * A counter and not a flag, because several tasks may overlap.
   */
  busy: { active: number };
  speedDial: SpeedDialData;
  pageHistory: PageHistory;
  pageSplit: { focusedView: string | null };
  activePrintProfile: string | null;
  documents: PluginDocuments;
};
export type AppState = MapOf<AppShape>;

export const APP_NAVIGATION_SUCCESS = createAction<CurrentRoute>("APP_NAVIGATION_SUCCESS");
export const changeLayout = createAction<Partial<Layout>>("CHANGE_LAYOUT");
export const setSummarySpeeddial = createAction<{ visible: boolean }>("SET_SUMMARY_SPEEDDIAL");
/**
 * The payload may be anything: just a boolean decides, and every other value opens.
 */
export const showSidebar = createAction<unknown>("SHOW_SIDEBAR");
export const toggleSidebar = createAction("TOGGLE_SIDEBAR");
export const statusBarMessage = createAction<{ message?: { text: string } } | undefined>(
  "STATUS_BAR_MESSAGE",
);
export const statusBarStatus = createAction<{ status?: StatusBarStatus } | undefined>("STATUS_BAR_STATUS");
export const statusBarKeys = createAction<number>("STATUS_BAR_KEYS");
/**
 * False, null, undefined and an empty string all mean that nothing has the focus.
 */
export const setCurrentFocus = createAction<string | false | null | undefined>("SET_CURRENT_FOCUS");
export const showMaskPanel = createAction<unknown>("SHOW_MASK_PANEL");
export const toggleMaskPanel = createAction("TOGGLE_MASK_PANEL");
export const toggleMaskPanelModes = createAction<MaskPanelMode>("TOGGLE_MASK_PANEL_MODES");
export const primusOpen = createAction<{ firstConnect?: boolean } | undefined>("PRIMUS_OPEN");
export const primusClose = createAction("PRIMUS_CLOSE");
export const hotkeysEnable = createAction<boolean>("HOTKEYS_ENABLE");
export const redAppBusy = createAction("RED_APP_BUSY");
export const redAppReady = createAction<{ force?: boolean } | undefined>("RED_APP_READY");
export const redSetSpeedDialItems = createAction<{ items?: readonly SpeedDialItem[] }>(
  "RED_SET_SPEED_DIAL_ITEMS",
);
export const redSetSpeedDialTag = createAction<{ tagFilter?: string | null }>("RED_SET_SPEED_DIAL_TAG");
export const redSetPageHistoryLegend = createAction<Pick<PageHistory, "total" | "shown" | "lastYear">>(
  "RED_SET_PAGE_HISTORY_LEGEND",
);
/**
 * `set` gives the number of years outright, `inc` adds to the present one. An empty object adds
 * one year.
 */
export const redSetPageHistoryShowYears = createAction<{ inc?: number; set?: number }>(
  "RED_SET_PAGE_HISTORY_SHOW_YEARS",
);
export const redSetPageHistoryFocusSessionId = createAction<string | null>(
  "RED_SET_PAGE_HISTORY_FOCUS_SESSION_ID",
);
export const redPageSplitSetFocusedView = createAction<string | null>("RED_PAGE_SPLIT_SET_FOCUSED_VIEW");
export const redSetActivePrintProfile = createAction<{ profileId: string | null }>(
  "RED_SET_ACTIVE_PRINT_PROFILE",
);
/**
 * A field that is left out stays as it is. For `documents`, null is a value and empties the
 * folder.
 */
export const redSetPluginData = createAction<{ documents?: FolderInfo | null; documentsEnabled?: boolean }>(
  "RED_SET_PLUGIN_DATA",
);

export interface NavigateToPayload {
  route: string;
  params?: { [name: string]: string | undefined };
  cbDone?: (error?: unknown) => void;
}
/**
 * Neither the creators named `saga…` nor the two `docChanged` ones have a case in the reducer
 * below. They ask for work and change nothing here by themselves.
 */
export const sagaNavigateTo = createAction<NavigateToPayload>("SAGA_NAVIGATE_TO");
export const sagaSetSpeedDialItems = createAction<{ items?: readonly SpeedDialItem[] }>(
  "SAGA_SET_SPEED_DIAL_ITEMS",
);
export const sagaHotkeyAction = createAction<{ action: number | false }>("SAGA_HOTKEY_ACTION");
export const sagaHandleError = createAction<{
  key: string;
  error: { message?: string; details?: object } | null;
}>("SAGA_HANDLE_ERROR");
/** Calls back when all is saved, or has been refused. */
export const sagaSafeFlushModels = createAction<(() => void) | undefined>("SAGA_SAFE_FLUSH_MODELS");
export const sagaOpenDocById = createAction<{ docId: string; targetMode?: string | null }>(
  "SAGA_OPEN_DOC_BY_ID",
);
export const sagaMetaAction = createAction<{ action: string; payload?: unknown }>("SAGA_META_ACTION");
export interface FileToSave {
  /** File name, or a path below the chosen folder. */
  fn?: string;
  content?: string | ArrayBuffer | Uint8Array<ArrayBuffer> | Blob;
  url?: string;
}
export const sagaSaveFiles = createAction<{ files: readonly FileToSave[]; finalMessage?: string }>(
  "SAGA_SAVE_FILES",
);
export const sagaHandleDownload = createAction<{ download?: unknown }>("SAGA_HANDLE_DOWNLOAD");
export const sagaRealtimeMessageSend = createAction<WindowMessage>("SAGA_REALTIME_MESSAGE_SEND");
export const docChanged = createAction<WindowMessages["UI_DOC_CHANGE"]>("DOC_CHANGED");
export const docChangedBulk = createAction<WindowMessages["UI_DOC_CHANGE_BULK"]>("DOC_CHANGED_BULK");

/**
 * Lets an action without a payload, or with something like an event, mean "open". Just an explicit
 * false closes.
 */
const asOpen = (value: unknown): boolean => (typeof value === "boolean" ? value : true);

/**
 * Each key of the shape must stand here, since the cases and selectors read them without a
 * fallback. `primus` begins as undefined and not false, which keeps "never connected" apart from
 * "connection lost".
 */
const initial: AppState = ImmutableMap<AppShape>({
  layout: { showTopBar: true, showRightPanel: true, showSummary: true },
  sidebar: { open: false },
  statusBar: { messages: [], statuses: [], keys: 0 },
  currentFocus: null,
  primus: undefined,
  maskPanel: { open: false, mode: "all" },
  currentRoute: { title: "", route: "", name: "" },
  hotkeysEnabled: true,
  busy: { active: 0 },
  speedDial: { items: [], tagFilter: "" },
  pageHistory: { focusSessionId: null, showYears: 3, total: 0, shown: 0, lastYear: null },
  pageSplit: { focusedView: null },
  activePrintProfile: null,
  documents: { enabled: false, _data: null },
});

export const app = createReducer<AppState>(initial, (on) => {
  on(APP_NAVIGATION_SUCCESS, (state, route) => state.set("currentRoute", route));

  // Just the flags given are replaced. A flag that is present but undefined overwrites the old
  // value as well, so leave it out to keep that.
  on(changeLayout, (state, flags) => state.update("layout", (layout) => ({ ...layout, ...flags })));
  // The request is ignored while the right panel or the summary is hidden, for showing and for
  // taking back alike. Otherwise a new layout object is stored each time, even when the menu was
  // already asked for.
  on(setSummarySpeeddial, (state, { visible }) => {
    // Takes the old request out first, so that the rest can be stored without it when `visible` is
    // false.
    const { summaryMenu: _, ...layout } = state.get("layout");
    if (!layout.showRightPanel || !layout.showSummary) return state;
    return state.set("layout", visible ? { ...layout, summaryMenu: true } : layout);
  });
  on(showSidebar, (state, open) => state.set("sidebar", { open: asOpen(open) }));
  on(toggleSidebar, (state) => state.set("sidebar", { open: !state.get("sidebar").open }));

  // Without a payload the message is cleared, and a payload without a message changes nothing. A
  // new message replaces the old one, so there is never more than one in the list.
  on(statusBarMessage, (state, payload) => {
    if (payload && !payload.message) return state;
    const messages = payload?.message ? [payload.message] : [];
    const bar = state.get("statusBar");
    // Clearing a bar that is already empty returns the same state, so nothing looks changed to
    // those who compare by reference.
    return messages.length || bar.messages.length ? state.set("statusBar", { ...bar, messages }) : state;
  });
  // Without a payload all statuses are cleared; one without a status is ignored.
  on(statusBarStatus, (state, payload) => {
    if (payload && !payload.status) return state;
    return state.update("statusBar", (bar) => {
      if (!payload?.status) return { ...bar, statuses: [] };
      const { remove, ...status } = payload.status;
      // A removal takes away every entry with that id. Adding doesn't look for the id: the same
      // status sent twice stands in the list twice until it is removed.
      const statuses =
        remove && status.id
          ? bar.statuses.filter((other) => other.id !== status.id)
          : [...bar.statuses, status];
      return { ...bar, statuses };
    });
  });
  on(statusBarKeys, (state, keys) => state.update("statusBar", (bar) => ({ ...bar, keys })));
  // `||` and not `??`, since false and an empty string must become null, too.
  on(setCurrentFocus, (state, context) => state.set("currentFocus", context || null));

  on(showMaskPanel, (state, open) =>
    state.update("maskPanel", (panel) => ({ ...panel, open: asOpen(open) })),
  );
  on(toggleMaskPanel, (state) => state.update("maskPanel", (panel) => ({ ...panel, open: !panel.open })));
  on(toggleMaskPanelModes, (state, mode) => state.update("maskPanel", (panel) => ({ ...panel, mode })));

  on(primusOpen, (state) => state.set("primus", true));
  on(primusClose, (state) => state.set("primus", false));
  on(hotkeysEnable, (state, flag) => state.set("hotkeysEnabled", Boolean(flag)));
  // Each of these needs its own `redAppReady`: after two of them and one ready, `active` is 1 and
  // the application is still busy.
  on(redAppBusy, (state) => state.update("busy", ({ active }) => ({ active: active + 1 })));
  // Never falls below zero, so a surplus call can't swallow the next task's busy state. `force`
  // drops all running tasks at once; what they report later is caught by the same limit.
  on(redAppReady, (state, payload) =>
    state.update("busy", ({ active }) => ({ active: payload?.force ? 0 : Math.max(0, active - 1) })),
  );

  // New items always clear the tag filter, as a tag of the old list might match none of the new
  // ones.
  on(redSetSpeedDialItems, (state, { items }) =>
    state.set("speedDial", { items: items ?? [], tagFilter: "" }),
  );
  on(redSetSpeedDialTag, (state, { tagFilter }) =>
    state.update("speedDial", (dial) => ({ ...dial, tagFilter: tagFilter ?? "" })),
  );

  on(redSetPageHistoryLegend, (state, { total, shown, lastYear }) =>
    state.update("pageHistory", (page) => ({ ...page, total, shown, lastYear })),
  );
  // `set` wins over `inc`, even when it is 0. From the initial 3, an empty payload gives 4, `{
  // inc: 2 }` gives 5 and `{ set: 10 }` gives 10.
  on(redSetPageHistoryShowYears, (state, { inc = 1, set }) =>
    state.update("pageHistory", (page) => ({ ...page, showYears: set ?? page.showYears + inc })),
  );
  on(redSetPageHistoryFocusSessionId, (state, focusSessionId) =>
    state.update("pageHistory", (page) => ({ ...page, focusSessionId })),
  );
  on(redPageSplitSetFocusedView, (state, focusedView) => state.set("pageSplit", { focusedView }));

  on(redSetActivePrintProfile, (state, { profileId }) => assign(state, { activePrintProfile: profileId }));
  // Tested against undefined and not with `??`, because null has to get through: it says that
  // there is no folder, while undefined keeps the old one.
  on(redSetPluginData, (state, { documents, documentsEnabled }) =>
    state.update("documents", (old) => ({
      enabled: documentsEnabled ?? old.enabled,
      _data: documents === undefined ? old._data : documents,
    })),
  );
  // The host tells of the next patient's folder in its own time.
  on(redSwitchCurrentPatient, (state) =>
    state.update("documents", (documents) => ({ ...documents, _data: null })),
  );
});

/**
 * The selectors below go through here, so the place of this state in the root is named once for
 * them.
 */
const slice = (state: RootState): AppState => state.get("app");

/**
 * The selectors hand out the stored objects themselves and build none. The same reference comes
 * back until a case replaces it, and callers must not change what they get.
 */
export const selLayout = (state: RootState): Layout => slice(state).get("layout");
export const selSidebar = (state: RootState) => slice(state).get("sidebar");
export const selStatusBarMessages = (state: RootState) => slice(state).get("statusBar").messages;
export const selStatusBarStatuses = (state: RootState) => slice(state).get("statusBar").statuses;
export const selStatusBarKeys = (state: RootState) => slice(state).get("statusBar").keys;
export const selCurrentFocus = (state: RootState) => slice(state).get("currentFocus");
/**
 * Both undefined and false count as not connected.
 */
export const selIsPrimusConnected = (state: RootState): boolean => slice(state).get("primus") === true;
export const selMaskPanel = (state: RootState) => slice(state).get("maskPanel");
export const selRouteName = (state: RootState) => slice(state).get("currentRoute").name;
export const selRouteTitle = (state: RootState) => slice(state).get("currentRoute").title;
export const selRouteRoute = (state: RootState) => slice(state).get("currentRoute").route;
export const selHotkeysEnabled = (state: RootState) => slice(state).get("hotkeysEnabled");
export const selBusy = (state: RootState) => slice(state).get("busy");
export const selSpeedDialTagFilter = (state: RootState) => slice(state).get("speedDial").tagFilter;
export const selPageHistory = (state: RootState): PageHistory => slice(state).get("pageHistory");
export const selPageSplit = (state: RootState) => slice(state).get("pageSplit");
export const selPrinterProfilesCurrent = (state: RootState) => slice(state).get("activePrintProfile");
export const selPluginDocuments = (state: RootState): PluginDocuments => slice(state).get("documents");

/** Where a speed dial's data stands: [slice, key]. */
export type SpeedDialPath = readonly ["app" | "search", "speedDial"];
/**
 * Says which of the two speed dials is meant; the functions of `aSpeedDial` take it as their
 * second argument.
 */
export const globalSpeedDialPath: SpeedDialPath = ["app", "speedDial"];
export const searchbarSpeedDialPath: SpeedDialPath = ["search", "speedDial"];

/**
 * One shared object, so that repeated reads without data return the same reference and don't look
 * like a change.
 */
const emptySpeedDial: SpeedDialData = { items: [], tagFilter: "" };
export const aSpeedDial = {
  // The name decides which slice is read, and the fallback covers both. The cast is needed for the
  // search slice, whose value isn't typed as speed dial data here.
  getData: (state: RootState, [name, key]: SpeedDialPath): SpeedDialData =>
    (name === "app" ? state.get("app").get(key) : (state.get("search").get(key) as SpeedDialData)) ??
    emptySpeedDial,
  getItems: (state: RootState, path: SpeedDialPath) => aSpeedDial.getData(state, path).items,
  // Falls back to an empty string, so callers can treat the filter as text even when the data
  // lacks one.
  getTagFilter: (state: RootState, path: SpeedDialPath) => aSpeedDial.getData(state, path).tagFilter ?? "",
};
