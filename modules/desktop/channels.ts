/** Every channel on which pages speak to the host, and who hears it. Payloads: `shared/types/desktop.ts`. */
import type { HostMessages } from "../../shared/types/desktop.ts";
import type { MainWindow } from "../../shared/types/print.ts";
import openAlphalab from "../alphalab/index.ts";
import processBundle from "../processor/index.ts";
import { dialogs } from "../shell/dialogs.ts";
import { messages } from "../shell/messages.ts";
import { openAddress } from "../shell/system.ts";
import type { DesktopWindow } from "../shell/window.ts";
import openSynlab from "../synlab/index.ts";
import { searchServers, stopSearch } from "./discovery.ts";
import {
  carryCalls,
  openReport,
  printAll,
  printMarkup,
  printNow,
  printPart,
  printPdf,
  saveReport,
  toReports,
} from "./reports.ts";
import { openDocument, saveAs, saveFile, selectFolder, writeChosen } from "./saving.ts";
import { openServer } from "./servers.ts";

import { offerUpdates } from "./updates.ts";
import { forgetUser, takeUser } from "./user.ts";

/** Their modules hear these by themselves (`messages.on`, `messages.answer`). */
type OfModules =
  | "about-pick"
  | "adc-product"
  | "alphalab-done"
  | "data-safenet"
  | "devices-get-data"
  | "grid-view-load"
  | "documents-refresh"
  | "documents-follow"
  | "documents-upload"
  | "documents-open-folder"
  | "portal-fills"
  | "submit"
  | "support-open-dlg"
  | "synlab-done";

/**
 * The type demands an entry for each channel of `HostMessages` that neither a module nor the main
 * window takes, and refuses an entry for the others. Whoever adds a channel must therefore write
 * its hearer here or name it in `OfModules`; otherwise this does not compile. Each hearer gets the
 * payload and the window that sent it, and may leave out what it does not need.
 */
const hearers: {
  [Channel in Exclude<keyof HostMessages, OfModules | keyof MainWindow>]: (
    payload: HostMessages[Channel],
    from: DesktopWindow,
  ) => unknown;
} = {
  "ui-user-info": takeUser,
  "search-hx": (_, from) => {
    // The page that asks offers a login.
    forgetUser();
    // Ends a search still running for an earlier page, then reports to this window alone.
    searchServers(from);
  },
  "search-hx-stop": stopSearch,
  "ui-paste": (_, from) => from.paste(),
  "ui-open-server": ({ url }, from) => openServer(url, from),

  "ui-folder-select": selectFolder,
  "ui-show-message": ({ message, title }) => dialogs.message(message, title, "info"),
  "ui-open-document": openDocument,
  "ui-open-address": ({ url }) => openAddress(url),
  "ui-download": ({ url, fn }) => saveAs(fn, { url }),
  "ui-dialog-save-file": saveFile,
  "ui-process-bundle": ({ url, defaultPath }) =>
    processBundle(url, defaultPath, (_error, folder) =>
      messages.send("main", "e2ui", {
        type: "save-path-ui-process-bundle",
        payload: { defaultPath: folder },
      }),
    ),

  "ui-alphalab-fill": openAlphalab,
  "ui-synlab-fill": openSynlab,

  "ui-print-open": openReport,
  "ui-print-all": printAll,
  "ui-print-wait": printPart,
  "ui-print-wait-next": (printed) => messages.send(printed.winName, "ui-print-wait-next", printed),
  "re:qzGetTemplates": (templates) => toReports("re:qzGetTemplates", templates),
  "ui-print-now": (_, from) => printNow(from),
  "ui-print-save": (_, from) => saveReport(from),
};

/** While the page stands still: a drive may be slow, and a printer may take its time. */
const patience = { drive: 10_000, printer: 60_000 };

/**
 * Has to run before the first window opens, or a page could speak to a channel that nobody hears
 * yet.
 */
export function connectChannels(): void {
  // `Object.entries` forgets which payload belongs to which channel, hence the casts. The pairs
  // were checked where the table was written.
  for (const [channel, hear] of Object.entries(hearers))
    messages.on(channel as keyof HostMessages, hear as never);
  carryCalls();
  messages.answer("ui-update-ready", offerUpdates);
  // A page waits for these answers, so each names how long that may last: the drive's patience for
  // writing a file, the printer's for the two ways to a PDF. `ui-print-as-pdf` can answer before
  // the user has chosen where to save, so the question itself does not hold the page up.
  messages.answer("ui-write-file", writeChosen, patience.drive);
  messages.answer("ui-print-as-pdf", printMarkup, patience.printer);
  messages.answer("ui-print-pdf", printPdf, patience.printer);
}
