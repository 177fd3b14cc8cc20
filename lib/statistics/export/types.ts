import type { StatisticsLog } from "../log.ts";

/** A document on its way: its id is `id_`, and a visit record names its patient in `p_`. */
export interface Exported {
  id_: string;
  [field: string]: unknown;
}

/** Hands documents over one at a time, and waits until each is stored. */
export interface Reader {
  open(): Promise<void> | void;
  run(writer: Writer, progress?: (done: number, total: number) => void): Promise<void>;
  close(): Promise<void> | void;
}

export interface Writer {
  log: StatisticsLog;
  open(): Promise<void> | void;
  patient(document: Exported): Promise<void> | void;
  hr(record: Exported): Promise<void> | void;
  close(): Promise<void> | void;
  /** Lets go of a file that won't be finished. */
  discard?(): void;
}
