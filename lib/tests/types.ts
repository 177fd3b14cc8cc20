import type { Hr } from "../../shared/types/record.ts";
import type { ServerApp } from "../application.ts";
import type { PatientSource } from "../sources/patient.ts";

/** A record as the database holds it. */
export type StoredHr = Hr & { _id: string; _rev?: string };

/** What a procedure wants done and said about the record that it looks at. */
export interface Queue {
  update(record: StoredHr): void;
  remove(record: StoredHr): void;
  /** A row of the report, of cells in HTML; with `unshift` above all others. */
  addMessage(row: string[], unshift?: boolean): void;
}

export interface Procedure<Memo extends object = object, Value = unknown> {
  headers: string[];
  /** An exception passes over the record; an error that is returned, and a rejected promise, end the run. */
  testProc(record: StoredHr, queue: Queue, patients: PatientSource): Value | undefined | Promise<Value>;
  /** Takes in what `testProc` gave for a record. */
  reducerFunction?(memo: Memo, value: Value, queue: Queue): Memo;
  /** After the last record. */
  memoFunction?(memo: Memo, queue: Queue): void;
  /** At the very end, also of a failed run. */
  cleanupFunction?(): void;
  memo?: Memo;
}

/** Makes a procedure ready for one run. */
// biome-ignore lint/suspicious/noExplicitAny: each keeps its own memo
export type PrepareProcedure = (app: ServerApp) => Procedure<any, any>;

export interface TestReport {
  title: string;
  headers: string[];
  rows: string[][];
  memo: object | undefined;
}
