/**
 * What the main window hands to a report window, and what a report window may ask of the main window. The report
 * window finds its job in the global `qzprint`, whole, before the script of its page runs.
 */
import type { Installation } from "../installation.ts";
import type { DekurzHTML, Hr, Patient, Scalar } from "./record.ts";
import type { UiMessagePayload } from "./ui-message.ts";

/** Which printer takes the print, and where on its paper. */
export interface PrinterProfile {
  profileId?: string | null;
  /** Name in the operating system; empty means the default printer. */
  printerId?: string | null;
  /** Millimetres from the left and the top edge. Where both are missing, the page keeps its own margins. */
  x?: number;
  y?: number;
}

/** An insurer, or who else pays, as the practice's settings know it. */
export interface PrintPayer {
  name?: string;
  address?: string;
  psc?: string;
  city?: string;
}

export interface PrintPractice {
  name?: string;
  name_short?: string;
  /** Provider code. */
  code?: string;
  ico?: string | number;
  street?: string;
  zip?: string;
  city?: string;
  tel?: string;
  fax?: string;
  email?: string;
  odborny_zastupca_name?: string;
  odborny_zastupca_kod?: string;
  reg_name?: string;
  reg_street?: string;
  reg_zip?: string;
  reg_city?: string;
}

export interface PrintIdentity {
  name?: string;
  /** Doctor code. */
  code?: string;
  /** What the doctor is: the line under his name on copies of a record. */
  type?: string;
  tel?: string;
  /** The picture itself, as a `data:` address: the report window has no token for the server's files. */
  stamp?: string;
  /** Without any password. */
  config?: { zp?: { [insurer: string]: PrintPayer }; [name: string]: unknown };
  pzs?: PrintPractice;
}

export interface PrintUser {
  display?: string;
  email?: string;
  telephone?: string;
  /** Doctor code, "@", provider code. */
  ci?: string;
  /** Of the practice's connection with the national e-health system. */
  ispzsInstallId?: string;
  identity?: PrintIdentity;
}

export interface PrintPatient extends Patient {
  gender?: string;
  address?: string;
  city?: string;
  postcode?: string;
  country?: string;
  telephone?: string;
  email?: string;
  employer?: string;
}

export interface PrintRecord extends Hr {
  /** The record rendered and cleaned, for prints that ask for it. */
  content?: DekurzHTML;
}

/** A switch as the saved settings hold it: its value (1, 0) or its text ("x"). */
export type Switch = Scalar | undefined;

/** What the settings of the printed forms add to their jobs. A print that was never set up may lack any of them. */
export interface FormOptions {
  copiesCount?: number;
  /** Takes the place of the job's `autoPrint` on forms that have this switch. */
  autoprint?: Switch;
  /** The empty form is printed, too. */
  background?: Switch;
  /** Paper of the printing house IGAZ, with its boxes elsewhere. */
  igaz?: Switch;
  horizontal?: Switch;
  /** Which of a form's versions. */
  version?: Scalar;
  type?: "social" | "preukaz";
  /** `vymenny-poukaz`: the diagnoses are printed, too. */
  isPoukaz?: boolean;
  /** `pn`: narrower lines. */
  ineRiadovanie?: Switch;
  offsetTop?: Scalar;
  offsetLeft?: Scalar;
  /** The row of barcodes on laboratory requests: millimetres, and whether they lie. */
  offsetTopBarcode?: Scalar;
  offsetLeftBarcode?: Scalar;
  horizontalBarcode?: Switch;
  /** `z-histologicky-material`: on hides the sender and the date. */
  odosielatel?: Switch;
  /** `informovany-suhlas-jednoduchy`: on leaves date and time blank. */
  datumoff?: Switch;
  /** `recept`: on leaves out the provider's code. */
  pzshide?: Switch;
  /** Doctors named in the record: "lekar", then doctor code, "/", provider code. */
  m?: { lekar?: { [code: string]: PrintDoctor } };
}

export interface PrintDoctor {
  displayName?: string;
  displaySubtitle?: string;
  displayDesc2?: string;
}

/** What the settings of the two printouts of a whole record add. */
export interface RecordPrintOptions {
  copiesCount?: number;
  autoprint?: Switch;
  informovanySuhlas?: Switch;
  /** Codes of the sections that are not printed, separated by commas. */
  hideSekcie?: string;
  skryDiagnozy?: Switch;
  tlacDatum?: Switch;
  /** The practice's own consent text, rendered and cleaned; without it a default one is printed. */
  vzor?: DekurzHTML;
}

/** From whose papers a print is made. */
export interface PrintData {
  u?: PrintUser;
  p?: PrintPatient;
  s?: PrintRecord;
  /** The user chose to export. */
  export?: boolean;
  /** All records of the patient, and his summary, for prints that ask for them. */
  sessions?: PrintRecord[];
  _currentPatientSummary?: { [key: string]: unknown };
}

/** `Data` is what the print's own data step adds. */
export interface PrintJob<Data extends object = object> {
  /** Name of the report page. */
  src: string;
  autoPrint?: Switch;
  printerProfile?: PrinterProfile | false;
  currentGlobalProfile?: string | null;
  /** A viewer has no print commands. */
  role?: "printable" | "viewer";
  maximize?: boolean;
  data?: PrintData & Data;
  /** The practice's addresses of what lies outside. */
  installation?: Installation;
  [key: string]: unknown;
}

/** A further window that holds just this. */
export interface WindowContent {
  style?: string;
  body?: string;
  content?: string;
}

export interface SavedFile {
  fn?: string;
  content?: string | ArrayBuffer | Uint8Array<ArrayBuffer> | Blob;
}

/** A template of the practice, as `qzGetTemplates` gives it. */
export interface PrintTemplate {
  id?: string;
  doc: { _id?: string; title?: string; [field: string]: unknown };
}

/**
 * What a report window asks of the main window, by name: in a browser it calls these functions of its opener, in
 * the desktop the host carries the calls.
 */
export interface MainWindow {
  qzOpenDocById(docId: string, targetMode?: string): void;
  /** Sends an action of the store. */
  qzMsgPrint2Ui(action: string, payload?: unknown): void;
  /** A text opens the search line; the ids of a visit open that. */
  qzDispatchSearch(
    query: string | { patientId: string; sessionId: string; mode?: string },
    follow?: string | false,
    followParams?: { [name: string]: unknown } | false,
    context?: string | false,
    contextParams?: unknown,
  ): void;
  qzSetActivePrintProfile(profileId: string | null): void;
  /** Whatever has a `src` is a job of its own. */
  qzOpenPrintWindow(data: PrintJob | WindowContent, opts?: { title?: string; pdf?: boolean }): void;
  qzDispatchUiMessage(
    text: string | UiMessagePayload,
    id?: string | null,
    processId?: string | null,
    severity?: number,
    modal?: boolean,
  ): void;
  /** Desktop only: prints one part of the report window; "ui-print-wait-next" tells when it is done. */
  qzPrintPaged(partIdx: number, partsCount: number, message: string | null, opts?: PrintOptions): void;
  /** Desktop only: prints the whole report window. */
  qzPrintAll(opts?: PrintOptions): void;
  qzSaveToDisk(files: readonly SavedFile[], finalMessage?: string): void;
  qzGetTemplates(tags?: string | readonly string[]): Promise<readonly PrintTemplate[]>;
  /** The report window prints, and then closes by itself. */
  qzLendKeys(): void;
  /** The user closes the report window himself, and what he types next is meant for the main one. */
  qzTakeKeysBack(): void;
}

export interface PrintOptions {
  /** Without one the default printer. */
  deviceName?: string;
}

/** What the paper card is continued with. */
export interface CardOptions {
  /** Millimetres below the upper border where the last print ended; 0 is a fresh sheet. */
  posTop: number;
  addSuhlas: Switch;
  /** Points. */
  fontSize: number;
  fromTime: string;
  /** With an end, nothing is remembered of the print. */
  toTime: string | null;
  /** Of the newest record that was looked at. */
  lastTime: string;
  /** Of the newest result, empty without any. */
  lastResultTs: string;
  /** How far the last weeks' records are on the card then. */
  recent: string;
  /** Whose card it is; none for a patient who is not stored yet. */
  patientCode: string | null;
}
