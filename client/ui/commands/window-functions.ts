/** What report windows and the desktop host call on the main window, by name. */

import { eventToCall, mainWindowCalls } from "../../../shared/main-window-calls.ts";
import type { DesktopBridge, OpenRecord } from "../../../shared/types/desktop.ts";
import type { MainWindow, PrintTemplate } from "../../../shared/types/print.ts";
import { handleErrorFromApi } from "../features/errors.ts";
import { Store } from "../features/store-adaptor.ts";
import { closeAllDialogs } from "../libs/dialogs.ts";
import { desktop } from "../libs/environment.ts";
import { takeKeysBack } from "../libs/key-line.ts";
import { getSessionView } from "../libs/session-view.ts";
import {
  redSetActivePrintProfile,
  redSetPluginData,
  sagaMetaAction,
  sagaOpenDocById,
  sagaRealtimeMessageSend,
  sagaSaveFiles,
} from "../reducers/app.ts";
import type { UiMessage } from "../reducers/messages.ts";
import { selCurrentPatient } from "../reducers/patient.ts";
import { sagaSearchEmit } from "../reducers/search.ts";
import { valuesToApi } from "../sagas/apis/api-helpers.ts";
import templates from "../sagas/apis/templates.ts";
import { newSection } from "./append-sections.ts";
import { bundlePathKey, processBundle } from "./closing-bundle.ts";
import { lendKeysToReport } from "./lend-keys.ts";
import { isStillOpen } from "./open-record.ts";
import { askForPatient, qzDispatchUiMessage } from "./ui-helpers.ts";

/**
 * Returns nothing, so the calls built on it hand no store result back to a report window.
 */
const dispatch = (action: { type: string }): void => {
  Store.instance.dispatch(action);
};

/**
 * Takes two kinds of query. An object names a patient and perhaps a session, and goes to
 * `askForPatient` without any search; the other four arguments are then ignored. Anything else
 * becomes a search that is opened and run again even if the same text was searched before.
 */
const qzDispatchSearch: MainWindow["qzDispatchSearch"] = (
  query,
  follow,
  followParams,
  context,
  contextParams,
) => {
  if (typeof query === "object") {
    const { patientId, sessionId, mode } = query;
    askForPatient({ patientId, sessionId, changeMode: mode ?? null });
    return;
  }
  // The parameters travel only together with the name they belong to: `followParams` without
  // `follow`, or `contextParams` without `context`, are dropped. Absent values leave no key in the
  // action at all, rather than a key holding undefined.
  dispatch(
    sagaSearchEmit({
      query,
      isOpen: true,
      rerun: true,
      ...(follow ? { follow, ...(followParams ? { followParams } : {}) } : {}),
      ...(context ? { context, ...(contextParams ? { contextParams } : {}) } : {}),
    }),
  );
};

/** For report windows. */
const reportFunctions: MainWindow = {
  qzOpenDocById: (docId, targetMode) => dispatch(sagaOpenDocById({ docId, targetMode: targetMode ?? null })),
  qzMsgPrint2Ui: (action, payload) => dispatch(sagaMetaAction({ action, payload })),
  qzDispatchSearch,
  qzSetActivePrintProfile: (profileId) => dispatch(redSetActivePrintProfile({ profileId })),
  qzOpenPrintWindow: (data, opts) => {
    // Loaded on the first call, so the print code does not burden the start. The one `catch`
    // serves a failed load as well as a failure while the window is opened.
    import("../prints/run/report-window.ts")
      .then(({ openAnyWindow }) => openAnyWindow(data, opts))
      .catch((error) => handleErrorFromApi("print", error));
  },
  qzDispatchUiMessage: (text, id, processId, severity, modal) =>
    qzDispatchUiMessage(text as string | UiMessage, id ?? undefined, processId ?? undefined, severity, modal),
  // Outside the desktop `desktop()` gives nothing and the call does nothing. The host's answer
  // comes back separately, as the event `ui-print-wait-next`, which `hearHost` handles.
  qzPrintPaged: (partIdx, partsCount, message, opts) =>
    desktop()?.send("ui-print-wait", {
      winName: "print",
      partIdx,
      partsCount,
      message,
      ...(opts ? { opts } : {}),
    }),
  qzPrintAll: (opts) => desktop()?.send("ui-print-all", { opts }),
  qzSaveToDisk: (files, finalMessage) => {
    // An empty list starts no saving, so its `finalMessage` is not shown through this path either.
    if (files.length) dispatch(sagaSaveFiles({ files, ...(finalMessage ? { finalMessage } : {}) }));
  },
  qzGetTemplates: async (tags) => {
    const rows = await templates.findAll(false, true, tags);
    // Only the id and a copy of the document go out. The copy is shallow: a caller may replace its
    // top-level fields without touching the row, but nested objects are still shared.
    return rows.map(({ id, doc }) => ({ id, doc: { ...doc } }));
  },
  qzLendKeys: lendKeysToReport,
  qzTakeKeysBack: takeKeysBack,
};

/**
 * The report calls plus those that are reachable only as properties of the window. `hearReports`
 * looks names up in `reportFunctions`, so a function added here does not become a desktop event.
 */
const functions = {
  ...reportFunctions,
  /** With `record`, only while that one is still open. Tells whether the section is there. */
  qzAddSectionToDekurz: async (
    code: string,
    values: Parameters<typeof newSection>[1],
    record?: OpenRecord,
  ) => {
    const section = newSection(code, values);
    if (!section || (record && !isStillOpen(record))) return false;
    // Nothing is awaited between the check of `record` and this append, so the open record cannot
    // change in between. Without a session view the answer is false as well.
    return getSessionView()?.append(section) ?? false;
  },
  qzDoingScreenshot: (on: boolean) => document.documentElement.classList.toggle("gdpr-safe", on),

  qzElectronDocumentsIsActive: () =>
    dispatch(redSetPluginData({ documentsEnabled: desktop()?.sendSync("documents-is-active") ?? false })),
  qzElectronDocumentsRefresh: (code: string | false) => {
    // A code only sends the request; the documents arrive later through `re:documents-refresh`.
    // False empties the list at once, without the host.
    if (code) desktop()?.send("documents-refresh", { code });
    else dispatch(redSetPluginData({ documents: null }));
  },
  qzElectronProcessBundle: processBundle,
};
export type WindowFunctions = typeof functions;

/** In the desktop the calls of report windows come as events. */
function hearReports(host: DesktopBridge): void {
  for (const name of mainWindowCalls) {
    host.on(name, async (event) => {
      const call = reportFunctions[name] as (...args: unknown[]) => unknown;
      // `eventToCall` turns the single event into the argument list of the call. Awaiting the
      // result lets synchronous and asynchronous functions be treated alike.
      const answer = await call(...eventToCall(name, event));
      // This is the one answer sent back; the results of the other calls are discarded.
      if (name === "qzGetTemplates") host.send("re:qzGetTemplates", answer as PrintTemplate[]);
    });
  }
}

function hearHost(): void {
  const host = desktop();
  if (!host) return;
  hearReports(host);
  // A report that was closed gets none, so nobody listens for a single answer.
  host.on("ui-print-wait-next", (printed) => host.send("ui-print-wait-next", printed));
  host.on("e2ui", (event) => {
    if (event.type === "save-path-ui-process-bundle") {
      localStorage.setItem(bundlePathKey, event.payload.defaultPath);
    } else if (event.payload.query) qzDispatchSearch(event.payload.query);
  });
  host.on("re:documents-refresh", ({ code, data }) => {
    // The answer may come after the user has moved to another patient. Comparing the codes keeps
    // the documents of the former patient from appearing under the present one.
    if (selCurrentPatient(Store.instance.getState())?.code === code)
      dispatch(redSetPluginData({ documents: data }));
  });
  functions.qzElectronDocumentsIsActive();
}

/** The detail of another examination of the open patient, in place of what is shown. */
export function openExamination(id: string): void {
  // Runs before the patient is looked up, so dialogs close even when no patient is open and
  // nothing is requested.
  closeAllDialogs();
  const patient = selCurrentPatient(Store.instance.getState());
  if (!patient) return;
  const data = { patient: valuesToApi(patient), filter: { IDZaznamuVysetrenia: id } };
  dispatch(sagaRealtimeMessageSend({ msg: "UI_CALL_EVYSETRENIE", data }));
}

/** Pages of our own may ask for it; those in a frame without an origin are heard by the dialog that shows them. */
function hearPages(): void {
  window.addEventListener("message", ({ origin, data }) => {
    // A frame with an opaque origin reports "null", which does not equal the page's own origin.
    // The optional access lets messages without data pass by unharmed.
    if (origin === location.origin && data?.action === "detailVysetrenia")
      openExamination(String(data.payload));
  });
}

/**
 * To be called once: a second call would register the message listener again, and each request for
 * an examination would be sent twice.
 */
export function installWindowFunctions(): void {
  Object.assign(window, functions);
  hearHost();
  hearPages();
}
