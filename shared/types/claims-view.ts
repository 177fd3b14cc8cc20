/** What the main window hands to the claims viewer: a month as it was calculated, and what can be asked back. */

export type ClaimsLabel = string | [short: string, long: string];

export interface ClaimsError {
  message: string;
  sessionId?: string | undefined;
  comment?: string | undefined;
  /** In the batch file, from 1; null when it belongs to none. */
  row?: number | null;
  /** Below 1 it is a tip. */
  severity?: number;
}

export interface ClaimsReport {
  reportKey: string;
  fileName: string;
  errors?: ClaimsError[];
  /** The lines of the batch file, each with one more field in front that says where it comes from. */
  content: string[];
}

/** All batch files of one kind. */
export interface ClaimsFile {
  /** "fa0": it is an invoice. */
  type?: string;
  title?: string;
  /** Of which kind they are: "751a". */
  header?: { context?: string };
  globalErrors?: ClaimsError[];
  reports?: ClaimsReport[];
  columnLabels?: {
    identity: ClaimsLabel[];
    header: ClaimsLabel[];
    data: ClaimsLabel[];
    /** The properties by which files are grouped under insurers. */
    groupBy: string[];
    /** Which property each value of the file's first two lines is; "" for none. */
    identityDef: string[];
    headerDef: string[];
  };
  money?: { src?: { reportKey?: string }[]; r?: { total?: string | number } }[];
}

export interface ClaimsPreview {
  /** "YYYY/MM" */
  monthId: string;
  /** Whether the month is closed. */
  _final: boolean;
  _nextSequence?: string | false;
  _nextSequenceInfo?: {
    /** The next invoice number, with "#" for each digit of its counter. */
    pattern: string;
    /** The counter with its leading zeros. */
    nPart: string;
  };
  overview?: { main?: string };
  files: ClaimsFile[];
}

/** An entry of the practice's settings: a practice, or a doctor under his code, "@" and the practice's code. */
export interface ClaimsDoctor {
  code?: string;
  name?: string;
  pzs?: string;
  shortName?: string;
}

export interface InvoiceOptions {
  /** "DD.MM.YYYY" */
  datumOdoslania: string;
  dniSplatnosti: string;
  /** All is claimed under this identity. */
  lekarId: string | null;
  /** The first invoice number of the month. Only one that the doctor typed: else the server counts on. */
  setSequence?: string;
}

/** What the viewer sends back to the main window's store. */
export interface ClaimsAction {
  action: string;
  payload: { contextId: string; obdobie: string; faOpts?: InvoiceOptions; [name: string]: unknown };
}

export interface ClaimsViewData {
  davka: ClaimsPreview;
  "config-pzs": { [key: string]: ClaimsDoctor };
  /** The doctor code of who looks at it. */
  currentLekarId: string | undefined;
  dispatch: { [name in "reset" | "finalize" | "zip" | "remoteZp"]: ClaimsAction };
}
