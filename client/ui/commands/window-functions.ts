/** What report windows and the desktop host call on the main window, by name. */

import { Store } from "../features/store-adaptor.ts";
import { closeAllDialogs } from "../libs/dialogs.ts";
import { desktop } from "../libs/environment.ts";
import { EDITOR_FIELD_ACTION, publish } from "../libs/events.ts";
import {
  type FileToSave,
  redSetActivePrintProfile,
  redSetPluginData,
  sagaMetaAction,
  sagaOpenDocById,
  sagaRealtimeMessageSend,
  sagaSaveFiles,
} from "../reducers/app.ts";
import type { UiMessage } from "../reducers/messages.ts";
import { sagaSwitchCurrentPatient, selCurrentPatient } from "../reducers/patient.ts";
import { type SearchEmit, sagaSearchEmit } from "../reducers/search.ts";
import { valuesToApi } from "../sagas/apis/api-helpers.ts";
import { qzDispatchUiMessage } from "./ui-helpers.ts";

const dispatch = (action: { type: string }): void => {
  Store.instance.dispatch(action);
};

const bundlePathKey = "defaultPathUzavierka";

type DispatchSearch = (
  query: string | { patientId: string; sessionId: string; mode?: string },
  follow?: SearchEmit["follow"],
  followParams?: SearchEmit["followParams"],
  context?: string,
  contextParams?: unknown,
) => void;

const qzDispatchSearch: DispatchSearch = (query, follow, followParams, context, contextParams) => {
  if (typeof query === "object") {
    const { patientId, sessionId, mode } = query;
    dispatch(sagaSwitchCurrentPatient({ patientId, sessionId, changeMode: mode ?? null }));
    return;
  }
  dispatch(
    sagaSearchEmit({
      query,
      isOpen: true,
      ...(follow ? { follow, ...(followParams ? { followParams } : {}) } : {}),
      ...(context ? { context, ...(contextParams ? { contextParams } : {}) } : {}),
    }),
  );
};

/** The print pipeline and the record editor bring theirs along. */
export interface ProvidedFunctions {
  qzOpenPrintWindow(data: unknown, opts?: object): unknown;
  /** The catalogue's section with these values, in stored form. */
  buildSection(code: string, values: { [field: string]: unknown }): object | undefined;
}
const provided: Partial<ProvidedFunctions> = {};
export const provideWindowFunctions = (functions: Partial<ProvidedFunctions>): void => {
  Object.assign(provided, functions);
};

const functions = {
  qzOpenDocById: (docId: string, targetMode?: string) =>
    dispatch(sagaOpenDocById({ docId, targetMode: targetMode ?? null })),
  qzMsgPrint2Ui: (action: string, payload?: unknown) => dispatch(sagaMetaAction({ action, payload })),
  qzDispatchSearch,
  qzSetActivePrintProfile: (profileId: string | null) => dispatch(redSetActivePrintProfile({ profileId })),
  qzOpenPrintWindow: (data: unknown, opts?: object) => provided.qzOpenPrintWindow?.(data, opts),
  qzDispatchUiMessage: (
    text: string | UiMessage,
    id?: string,
    processId?: string,
    severity?: number,
    modal?: boolean,
  ) => qzDispatchUiMessage(text, id, processId, severity, modal),
  qzPrintPaged: (partIdx: number, partsCount: number, message: string, opts?: object) => {
    const host = desktop();
    if (!host) return printAndClose();
    const stop = host.on("ui-print-wait-next", (payload) => {
      stop();
      host.send("ui-print-wait-next", payload);
    });
    host.send("ui-print-wait", { winName: "print", partIdx, partsCount, message, ...(opts ? { opts } : {}) });
  },
  qzPrintAll: (opts?: object) => {
    const host = desktop();
    if (host) host.send("ui-print-all", { opts });
    else printAndClose();
  },
  qzSaveToDisk: (files: readonly FileToSave[], finalMessage?: string) => {
    if (files.length) dispatch(sagaSaveFiles({ files, ...(finalMessage ? { finalMessage } : {}) }));
  },
  qzGetTemplates: async (tags?: string | readonly string[]) => {
    const { default: templates } = await import("../sagas/apis/templates.ts");
    return templates.findAll(false, true, tags);
  },
  qzAddSectionToDekurz: (code: string, values: { [field: string]: unknown }) => {
    const section = provided.buildSection?.(code, values);
    if (!section) return;
    publish(EDITOR_FIELD_ACTION, {
      executeOnLastFocusedField: true,
      data: { action: "append_section", section },
    });
  },
  qzDoingScreenshot: (on: boolean) => document.documentElement.classList.toggle("gdpr-safe", on),

  qzElectronDocumentsIsActive: () =>
    dispatch(redSetPluginData({ documentsEnabled: desktop()?.sendSync("documents-is-active") ?? false })),
  qzElectronDocumentsRefresh: (code: string | false) => {
    if (code) desktop()?.send("documents-refresh", { code });
    else dispatch(redSetPluginData({ documents: null }));
  },
  qzElectronProcessBundle: (url: string) =>
    desktop()?.send("ui-process-bundle", { url, defaultPath: localStorage.getItem(bundlePathKey) }),
};
export type WindowFunctions = typeof functions;

/** In a browser the report window itself calls these, so it is the one to print. */
function printAndClose(): void {
  const caller = window.open("", "print");
  caller?.print();
  caller?.close();
}

function hearHost(): void {
  const host = desktop();
  if (!host) return;
  host.on("e2ui", (event) => {
    if (event.type === "save-path-ui-process-bundle") {
      localStorage.setItem(bundlePathKey, event.payload.defaultPath);
    } else if (event.payload.query) qzDispatchSearch(event.payload.query);
  });
  host.on("re:documents-refresh", ({ code, data }) => {
    if (selCurrentPatient(Store.instance.getState())?.code === code)
      dispatch(redSetPluginData({ documents: data }));
  });
  functions.qzElectronDocumentsIsActive();
}

/** A page of an examination's detail asks for another one; only pages of our own may. */
function hearPages(): void {
  window.addEventListener("message", ({ origin, data }) => {
    if (origin !== location.origin || data?.action !== "detailVysetrenia") return;
    closeAllDialogs();
    const patient = selCurrentPatient(Store.instance.getState());
    if (!patient) return;
    const filter = { IDZaznamuVysetrenia: data.payload };
    dispatch(
      sagaRealtimeMessageSend({
        msg: "UI_CALL_EVYSETRENIE",
        data: { patient: valuesToApi(patient), filter },
      }),
    );
  });
}

export function installWindowFunctions(): void {
  Object.assign(window, functions);
  hearHost();
  hearPages();
}
