/** What the page and the desktop host say to each other: each channel with its payload, and its answer. */
import type { SheetGrid } from "./grid.ts";
import type { MainWindow, PrinterProfile, PrintJob, PrintOptions, PrintTemplate } from "./print.ts";

/**
 * Calls of a report window to the main window, each as an event of the function's name. `shared/main-window-calls.ts`
 * makes the event of a call, and the call of an event.
 */
type ReportCalls = { [Name in keyof MainWindow]: object };

/** What a patient's folder holds. */
export interface FolderInfo {
  /** Entries directly in the folder. */
  count: number;
  /** When the newest one changed; none in a folder that is empty or missing. */
  lastFile?: string | number | null;
}

/** A visit record as it stood when a key was pressed. Only the page understands key and state. */
export interface OpenRecord {
  /** The patient's name. */
  patient: string;
  key: string | null;
  state: number | null;
}

/** A window for a printout. One of that name that is open gives way to it. */
export interface PrintWindow {
  /** The whole page, as markup. Its address is that of the main window, and it has the bridge. */
  page: string;
  /** The page finds it as the global `qzprintData`, before any of its scripts run. */
  data?: object;
  opts: {
    name: string;
    title: string;
    maximize?: boolean;
    /** A viewer's menu only closes it. */
    role: NonNullable<PrintJob["role"]>;
    printerProfile?: PrinterProfile | false;
    currentGlobalProfile?: string | null;
    /** It prints by itself as soon as it is open. */
    autoPrint?: boolean;
    /** To be kept as a PDF under the window's title. */
    pdf?: boolean;
  };
}

/** One part of a long print. */
export interface PrintPart {
  winName: string;
  partIdx: number;
  partsCount: number;
  message: string | null;
  opts?: PrintOptions;
}

export interface PartPrinted extends Pick<PrintPart, "winName" | "partIdx" | "partsCount"> {
  /** The user doesn't want the next part. */
  cancel?: boolean;
}

export interface LaboratoryPortalTask {
  username: unknown;
  password: unknown;
  /** AlphaLAB: results and requests of the patient. */
  list?: true;
  /** synlab: his results, or his requests. */
  listVysledky?: true;
  listZiadanky?: true;
  /** Of a new request. */
  templateId?: string | number;
  data: { [name: string]: unknown };
}

/** What the page of a laboratory's portal has done. */
export const portalDeeds = { filled: 1, opened: 2, listed: 3, loginRefused: 4 } as const;

/** Picked in the portal of drugs. */
export interface PortalProduct {
  id: string;
  /** "pom_pot": a medical aid or a food. */
  type: "liek" | "pom_pot";
  href: string;
}

/** How a page becomes a PDF. */
export interface PdfOptions {
  format: "A4";
  /** Lengths such as "1cm". */
  border: { top: string; right: string; bottom: string; left: string };
  /** For the archive. */
  sign?: boolean;
  /** The printer; without one the default one. */
  deviceName?: string;
}

/** The account to which tickets go. */
export interface HelpDesk {
  url: string;
  /** Where users find it themselves. */
  page: string;
  key: string;
}

/** Who has logged in, and to which server. */
export interface UserInfo {
  serverName: string;
  serverVersion: string;
  user?: { email?: string; emailSupport?: string; customerInst?: string } | null;
  installation?: object;
  helpDesk?: HelpDesk;
}

/** What is known of a ticket before its form is filled. */
export interface TicketForm {
  fromEmail: string;
  fromCustomer: string;
  /** Where in the program the user is. */
  url: string;
  /** The picture's file. */
  screenshot: string | false;
  withLogs: false;
}

/** From the page to the host. */
export interface HostMessages extends ReportCalls {
  /** Data servers on the network are looked for until "search-hx-stop"; each comes as "hx-discovery". */
  "search-hx": object;
  "search-hx-stop": object;
  "ui-user-info": UserInfo;
  /** A line for the journal of what was sent. */
  "data-safenet": { action: string; data: unknown; id: string | null };

  /** Into the field that has the focus, as the key does it. Pages that come over plain http can't read the clipboard. */
  "ui-paste": undefined;

  /** Another data server's own page takes the place of this one. */
  "ui-open-server": { url: string };

  "ui-folder-select": { defaultPath: string | null; title: string };
  "ui-show-message": { message: string; title?: string };
  /** Into the user's documents, and opened there; `content` is base64. */
  "ui-open-document": { prefix: string; fn: string; content: string };
  "ui-open-address": { url: string };
  "ui-download": { url: string; fn: string };
  /** Where the user chooses: a file to download, or bytes. */
  "ui-dialog-save-file": { fn: string; fnUrl: string } | { data: Uint8Array; defaultPath: string };
  /** Unpacks the files of a monthly closing, and prints its invoices. */
  "ui-process-bundle": { url: string; defaultPath: string | null };

  "ui-print-open": PrintWindow;
  "ui-print-wait": PrintPart;
  /** Handed on to the window that prints. */
  "ui-print-wait-next": PartPrinted;
  "ui-print-all": { opts?: PrintOptions | undefined };
  /** The menu of a report window: at once to its printer, or into a file. */
  "ui-print-now": undefined;
  "ui-print-save": undefined;
  /** From the main window to the report window that asked. */
  "re:qzGetTemplates": readonly PrintTemplate[];

  /** Opens a laboratory's portal, logged in, with a new request or with what there is of the patient. */
  "ui-alphalab-fill": LaboratoryPortalTask;
  "ui-synlab-fill": LaboratoryPortalTask;

  /** A sheet of a file on this computer, without a name its first one. */
  "grid-view-load": { file: string; sheet?: string };

  /** From the page of a portal: `a` is one of `portalDeeds`, `d` the templates of AlphaLAB by their numbers. */
  "alphalab-done": { a: number; d?: unknown };
  "synlab-done": { a: number };
  /** It has begun with what was asked for: what the window shows later is the user's. */
  "portal-fills": undefined;
  "adc-product": PortalProduct;

  "documents-refresh": { code: string };
  /** The patient has another code: his folder follows it. */
  "documents-follow": { old: string; code: string };
  /** Into the patient's folder: 1 files by their paths, which are moved or copied, 2 links to download. */
  "documents-upload": { code: string | null; data: readonly string[]; type: 1 | 2; move: boolean };
  "documents-open-folder": { code: string };
  /** An item that the about window offers, by its place in the list. */
  "about-pick": { place: number };
  /** The form in which the help desk is asked. */
  "support-open-dlg": undefined;
  /** That form, filled. With `attach` the picture is sent. */
  submit: TicketForm & { subject: string; description: string; attach: boolean };
  /** A measurement from the connected device goes into the open record. */
  "devices-get-data": { record: OpenRecord };
}

/** From the page to the host, which answers while the page waits. */
export interface HostQuestions {
  "ui-update-ready": { payload: { updates: unknown; baseUrl: string }; answer: unknown };
  "ui-write-file": {
    payload: { folder: string; fn: string; content: string | ArrayBuffer | Uint8Array | Blob };
    /** Why it was not written. Null when nobody knows whether it was. */
    answer: { error?: string } | null;
  };
  /**
   * `close`: the report window may close. `posTop`: where the text ended, in millimetres below the top border; without
   * it the page's own measure counts. Null, or a negative `posTop`: nothing was printed, and no card is continued there.
   */
  "ui-print-as-pdf": {
    payload: { html: string; options: PdfOptions };
    answer: { close?: boolean; posTop?: number } | null;
  };
  "ui-print-pdf": { payload: { pdf: ArrayBuffer | Uint8Array; options: PrintOptions }; answer: unknown };
  /** Without the form; the answer is the ticket's address. It has no picture: the page could hide nothing meanwhile. */
  "support-send-ui": {
    payload: {
      subject: string;
      description: string;
      screenshot: boolean;
      withLogs: boolean;
      fromPlace: string;
      fromEmail: string;
      fromCustomer: string;
    };
    answer: string | false | null;
  };
  /** Whether the login may still be filled in since the portal was opened. With true it has been. */
  "alphalab-first-login": { payload: true | undefined; answer: boolean };
  "synlab-first-login": { payload: true | undefined; answer: boolean };
  /** True for the first page after an opening. */
  "adc-ready": { payload: undefined; answer: boolean };
  "documents-is-active": { payload: undefined; answer: boolean };
  /** Null when there are no such folders, or this one can't be read. */
  "documents-get-info": { payload: { code: string }; answer: FolderInfo | null };
  /** The path is on the clipboard, too; with `unique` it ends in today's date, for a new file's name. */
  "documents-copy-path": { payload: { code: string; unique: boolean }; answer: string | null };
}

/** From the host to the page. */
export interface PageMessages extends ReportCalls {
  /** To the ticket's form; `picture` is an address that shows it. */
  "form-data": TicketForm & { picture: string | false };
  "about-items": { label: string; checked?: boolean | undefined }[];
  "hx-discovery": { online: boolean; id: string; text: string };
  /** Nothing when the user chose no folder. */
  "ui-folder-selected": { path?: string } | undefined;
  "ui-print-wait-next": PartPrinted;
  "re:qzGetTemplates": readonly PrintTemplate[];
  "re:grid-view-load": SheetGrid | { err: string };
  "re:documents-refresh": { code: string; data: FolderInfo | null };
  "re:documents-upload": { code: string; data: FolderInfo | null };
  e2ui:
    | { type: "dispatch-search-item"; payload: { query: string } }
    | { type: "save-path-ui-process-bundle"; payload: { defaultPath: string } };
}

/** Channels without a payload are called by their name alone. */
type Payload<P> = P extends undefined ? [] : [payload: P];

/** What the host puts into the page before any script of ours. */
export interface DesktopBridge {
  send<Channel extends keyof HostMessages>(
    channel: Channel,
    ...payload: Payload<HostMessages[Channel]>
  ): void;
  sendSync<Channel extends keyof HostQuestions>(
    channel: Channel,
    ...payload: Payload<HostQuestions[Channel]["payload"]>
  ): HostQuestions[Channel]["answer"];
  /** Listens until the function that comes back is called. */
  on<Channel extends keyof PageMessages>(
    channel: Channel,
    listener: (payload: PageMessages[Channel]) => void,
  ): () => void;
  /** Where a file lies that the user chose or dropped: the page itself knows only its name. */
  filePath(file: File): Promise<string>;
  /** In report windows, where the system has no program that prints: the page does it as in a browser. */
  printsWithDialog?: boolean;
}
