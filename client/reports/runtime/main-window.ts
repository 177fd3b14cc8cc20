/**
 * The only way out of a report page: what it asks of the main window and, in the desktop, of the host. In a browser
 * these are calls of the window that opened this one; without one they do nothing.
 */
import { callToEvent } from "../../../shared/main-window-calls.ts";
import type { DesktopBridge, HostQuestions, PdfOptions } from "../../../shared/types/desktop.ts";
import type {
  MainWindow,
  PrintJob,
  PrintTemplate,
  SavedFile,
  WindowContent,
} from "../../../shared/types/print.ts";
import type { UiMessagePayload } from "../../../shared/types/ui-message.ts";

export const host = (globalThis as { olvaDesktop?: DesktopBridge }).olvaDesktop;
/** The host where it prints without a dialog; else its pages print as in a browser. */
export const printingHost = host?.printsWithDialog ? undefined : host;

const opener = (): (Window & Partial<MainWindow>) | null => window.opener;

function call<Name extends keyof MainWindow>(
  name: Name,
  ...args: Parameters<MainWindow[Name]>
): ReturnType<MainWindow[Name]> | undefined {
  if (host) {
    // All these events are plain objects, which the compiler sees only of a single one.
    host.send(name as "qzPrintAll", callToEvent(name, args));
    return undefined;
  }
  const main = opener()?.[name] as ((...args: unknown[]) => ReturnType<MainWindow[Name]>) | undefined;
  return main?.(...args);
}

/** The host brings the main window to the front itself. */
function callAndShow<Name extends keyof MainWindow>(name: Name, ...args: Parameters<MainWindow[Name]>): void {
  call(name, ...args);
  if (!host) opener()?.focus();
}

/** Sends an action to the main window's store. */
export const uiMsgPrint2Ui = (action: string, payload?: unknown): void => {
  call("qzMsgPrint2Ui", action, payload);
};

/**
 * What only one doctor knows of a patient: the one chosen in the main window of the patient who is open there, or those
 * named.
 */
export const uiUpdateCurrentPatientInfo = (data: object, patientCode?: string, identity?: string): void =>
  uiMsgPrint2Ui("SAGA_PATIENT_INFO_UPDATE", {
    data,
    ...(patientCode ? { patientCode } : {}),
    ...(identity ? { identity } : {}),
  });

/** A text is searched for, the ids of a visit open that. */
export const uiOpenPatient = (
  query: Parameters<MainWindow["qzDispatchSearch"]>[0],
  follow: string | false = "open-demographics",
  followParams: { [name: string]: unknown } | false = false,
  context: string | false = false,
  contextParams: unknown = false,
): void => callAndShow("qzDispatchSearch", query, follow, followParams, context, contextParams);

export const uiOpenDocById = (docId: string, targetMode?: string): void =>
  callAndShow("qzOpenDocById", docId, targetMode);

export const uiSaveToDisk = (files: readonly SavedFile[], finalMessage?: string): void =>
  callAndShow("qzSaveToDisk", files, finalMessage);

export function uiDispatchUiMessage(
  text: string | UiMessagePayload,
  id: string | null = null,
  processId: string | null = null,
  severity?: number,
  modal?: boolean,
): void {
  call("qzDispatchUiMessage", text, id, processId, severity, modal);
  if (modal && !host) opener()?.focus();
}

export function uiOpenPrintWindow(data: WindowContent, opts?: { title?: string; pdf?: boolean }): void {
  if (host) {
    call("qzOpenPrintWindow", data, opts);
    return;
  }
  const { style = "", body = "" } = data;
  const opened = window.open("", "_blank");
  setTimeout(() => {
    if (!opened) return;
    const element = opened.document.createElement("style");
    element.textContent = style;
    opened.document.head.append(element);
    opened.document.body.innerHTML = body;
  });
}

export const uiCloseWindow = (): void => window.close();

/** By the user's own key: his next one is meant for the main window. */
export function uiLeaveWindow(): void {
  call("qzTakeKeysBack");
  uiCloseWindow();
}

type Answer<Channel extends keyof HostQuestions> = (answer: HostQuestions[Channel]["answer"]) => void;

/** The page waits until the host has made the PDF, and printed or archived it. */
export function uiAsPdf(html: string, options: PdfOptions, callback?: Answer<"ui-print-as-pdf">): void {
  if (!host) return;
  const answer = host.sendSync("ui-print-as-pdf", { html, options });
  callback?.(answer);
}

/** Prints a finished PDF; a browser shows it in this window. */
export function uiPrintPdf(
  pdf: Uint8Array<ArrayBuffer>,
  options: object,
  callback?: Answer<"ui-print-pdf">,
): void {
  if (printingHost) {
    const answer = printingHost.sendSync("ui-print-pdf", { pdf, options });
    callback?.(answer);
  } else location.href = URL.createObjectURL(new Blob([pdf], { type: "application/pdf" }));
}

/** Settings of the report windows of this workstation. `null` forgets one; no value, or an empty one, reads it. */
export function uiPrintConfig(key: string, value?: string | null): string | undefined {
  if (value) localStorage.setItem(key, value);
  else if (value === null) localStorage.removeItem(key);
  else return localStorage.getItem(key) ?? undefined;
  return undefined;
}

/** The practice's templates that bear one of the tags. */
export function uiGetTemplates(
  tags?: string | readonly string[],
): Promise<readonly PrintTemplate[]> | undefined {
  if (!host) return call("qzGetTemplates", tags);
  return new Promise((resolve) => {
    const stop = host.on("re:qzGetTemplates", (templates) => {
      stop();
      resolve(templates);
    });
    call("qzGetTemplates", tags);
  });
}

const DEBUG_KEY = "debug-print";

/** Keeps a job for a page that is worked on, or gives the one that was kept. */
export function debugQzPrint(job?: PrintJob): PrintJob | undefined {
  if (job) {
    localStorage.setItem(DEBUG_KEY, JSON.stringify(job));
    return job;
  }
  const kept = localStorage.getItem(DEBUG_KEY);
  return kept ? (JSON.parse(kept) as PrintJob) : undefined;
}
