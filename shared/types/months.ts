/** The list of the months that were closed or simulated. */

/** An invoice that waits for its number, or has got it. */
export interface SequenceEntry {
  contextId: string;
  /** Definition of the sequence from which it is numbered. */
  sequence: string | undefined;
  /** Date of dispatch, ISO text. */
  d: string;
  /** Insurer code, or "sp". */
  zp: string;
  ch?: string;
  /** Stands for the number in every file until the render copy replaces it. */
  val: string;
  pzsId: string;
  needsFa: boolean;
  result?: string;
  /** Drawn for good. */
  _final?: boolean;
  bezFaktury?: boolean;
  [more: string]: unknown;
}

export interface SequenceRegister {
  /** The number with which the month's numbering was restarted. */
  start: number | null;
  list: SequenceEntry[];
}

export interface ListedMonth {
  /** Of every invoice: also of none, when a month without invoices was only simulated. */
  isFinalized: boolean;
  /** Its invoices with their numbers. */
  seqIdx: SequenceRegister;
}
