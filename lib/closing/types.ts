import type { PostProcJob } from "../../shared/types/closing-bundle.ts";
import type { SequenceRegister } from "../../shared/types/months.ts";
import type { Hr, HrReporting, Patient } from "../../shared/types/record.ts";
import type { Models, ServerApp } from "../application.ts";
import type { Capitation, DiagnosisEntry, Infos, LogEntry, PatientItem } from "../info/types.ts";
import type { ConfigHelper } from "../practice/config-helper.ts";
import type { ConfigEntry, PzsConfig } from "../practice/types.ts";
import type { Instance } from "../rest/index.ts";
import type { ClosedMonths } from "./closed-months.ts";
import type { FactIndex, FactStore } from "./facts.ts";
import type { KnownPatients } from "./patients.ts";

export type { SequenceEntry, SequenceRegister } from "../../shared/types/months.ts";

/** Shapes that the closing service, the month contexts and the batch builders share. */

/** An invoice, as the model `doklad` stores it. */
export type Doklad = ReturnType<Models["doklad"]["initDoc"]>;

/** Says that a context was built for a month. */
export interface Month {
  /** "YYYY/MM" */
  month: string;
  context: string;
  /** When it was built to be closed; ISO text. */
  dateDavkaProper: string | null;
  dateDavkaAmend: string | null;
  summary: unknown[];
  /** Of contexts that send something: dates of dispatch and payment. */
  header?: MonthHeader;
}

export interface MonthHeader {
  datumOdoslania: string;
  datumSplatnosti: string;
  dniSplatnosti: number | string | undefined;
}

export interface FileIndexEntry {
  type: "davka" | "davka-xml" | "doklad" | "print" | "stat" | "stats";
  fn: string;
}

type Produced<T> = T | (() => T | Promise<T>);

/** Files by name, with their jobs. Content given as a function is produced when its turn comes. */
export interface FileMap {
  files: { [fn: string]: Produced<string> };
  postproc: PostProcJob[];
}

/**
 * The practices of one company (`ico`). `app` is the server's application as this company sees it: its `pzsConfig`
 * and `configHelper` know no other practice. Contexts and builders ask only this one.
 */
export interface Company {
  ico: string;
  app: ServerApp;
  configHelper: ConfigHelper;
  pzsConfig: PzsConfig;
  /** Practices that were its own until an IČO was corrected. */
  parted: ConfigEntry[];
  /** Whether a record or log entry of this doctor identity is the company's own. */
  owns(ownerId: string | undefined): boolean;
  ownsInvoice(invoice: { header?: { from?: { [key: string]: unknown } } }): boolean;
}

/** The state of one closing run, common to all its contexts. */
export interface MasterState {
  company: Company;
  /** Name of the archive: "ico90001020-751a-202603". */
  bundleName: string;
  /** "YYYY/MM" */
  monthId: string;
  sequenceRegister: SequenceRegister;
  facts: FactStore;
  filesIndex: FileIndexEntry[];
  patients: KnownPatients;
  closed: ClosedMonths;
  /** What could not be read and is missing in the batches: the month can be looked at, but not closed. */
  dropped: string[];
}

/** What the user asks of a run. */
export interface ClosingOptions {
  close: boolean;
  /** The doctor identity that closes. */
  identity: string | undefined;
  /** Day of dispatch of the invoices. */
  datumOdoslania: Date;
  /** Days in which they are to be paid. */
  dniSplatnosti?: number | string | undefined;
  /** All records are claimed under this identity, or under this doctor code. */
  lekarId?: string | undefined;
  /** The first invoice number of the month. */
  setSequence?: number | undefined;
}

/** A record on its way into a batch: a copy that may be changed. The members with "_" are never stored. */
export type ReportedHr = Instance<Hr> & {
  _reportingMode?: "rProper" | "rAmend";
  /** The reporting copy that was laid over it. */
  _reportingId?: string;
  /** Its identity before all were merged into one. */
  _origOwnerId?: string | undefined;
};

export type ReportedPatient = Patient & { _id: string; _info?: Infos; _kap?: Capitation };

/** A record with its patient. */
export interface RecordItem extends PatientItem {
  hr: ReportedHr;
  hrRep?: Instance<HrReporting>[];
}

/** What a record of a log-based batch is built from. */
export interface LogEvent extends LogEntry {
  section?: DiagnosisEntry["section"];
  hr?: DiagnosisEntry["hr"];
  /** Its place in the log. */
  baseIdx?: number;
}

export type LogMode = "state" | "diff";

export type LogItem = PatientItem;

export interface DavkaSummaryEntry {
  reportKey: string;
  // biome-ignore lint/suspicious/noExplicitAny: the key as its batch kind reads it
  ref: any;
  _factIndex: FactIndex;
  zp?: string | false;
  charakterDavky?: string;
  cisloFa?: string;
}

export interface BatchError {
  message: string;
  sessionId?: string | undefined;
  comment?: string | undefined;
  row: number | null;
  /** 1 an error, 0 a tip; findings of the whole batch kind have none. */
  severity?: number;
}

export type Label = string | [short: string, long: string];

export interface ColumnLabels {
  identity: Label[];
  header: Label[];
  data: Label[];
  groupBy: string[];
  identityDef: string[];
  headerDef: string[];
  columnDef?: { [name: string]: number };
}

/** A batch as the claims viewer shows it. */
export interface DavkaData {
  title: string;
  globalErrors: BatchError[];
  reports: {
    reportKey: string;
    ref: DavkaSummaryEntry["ref"];
    fileName: string;
    errors: BatchError[];
    content: string[];
    _factIndex?: FactIndex;
  }[];
  columnLabels?: ColumnLabels;
}

/** What a batch builder is told of its run. */
export interface BatchRun {
  masterState: MasterState;
  /** The provider code of the identity that closes. */
  pzsId: string;
  /** All records are claimed under this identity, or under this doctor code; without it under their own. */
  lekarId?: string | null | undefined;
  /** Day of dispatch of the invoices. */
  datumOdoslania?: Date;
}

/** All files of one batch kind in one run. */
export interface BulkBuilder {
  contextId: string;
  title: string;
  /** A finding that belongs to no row; it is among the `globalErrors`. 0 is a tip. */
  addError(error: unknown, sessionId?: string, comment?: string, severity?: 0): void;
  /** Comes after the last record: identity lines, the fact of each file, the order of the rows. */
  finito(): Promise<void>;
  toMonthSummary(): DavkaSummaryEntry[];
  toDataFile(): DavkaData;
  /** However often it is asked, each file has one entry in the file index. */
  toFiles(): FileMap;
}

/** Batches made from visit records: 751a, 753a, social insurance. */
export interface RecordBulkBuilder extends BulkBuilder {
  /** Makes the record's rows. It never fails: what is wrong with a record is told among the errors. */
  addHr(item: RecordItem): Promise<void>;
  /** Puts the invoice numbers of the summary into the headers. */
  updateCislaFaInOwnReports(summary: DavkaSummaryEntry[]): void;
}

/** Batches made from the logs of the patients: 748n, 799a. */
export interface LogBulkBuilder extends BulkBuilder {
  /** Makes the rows of a patient's events, in their order. It never fails either. */
  addEvents(item: LogItem, mode: LogMode, events: LogEvent[], log: LogEntry[]): Promise<void>;
}
