/*
 * Stored records go page by page through one named procedure, which queues a write or a removal
 * and report rows for the record at hand. Values it returns are folded into a memo, and writing
 * starts only after the last record was examined and the memo closed, so a run that fails earlier
 * changes nothing. Writes go out in slices; records that changed in the meantime are fetched and
 * examined again, and their new outcome replaces the old one in a shared map. The report is built
 * from that map at the end.
 */
import type { ServerApp } from "../application.ts";
import { RefusedDocuments } from "../db/client.ts";
import type { PatientItem } from "../info/types.ts";
import { slices } from "../lists.ts";
import { createLogger } from "../logger.ts";
import type { PatientSource } from "../sources/patient.ts";
import { procedures } from "./procedures/index.ts";
import type { PrepareProcedure, Procedure, Queue, StoredHr, TestReport } from "./types.ts";

/** Records written, and patients whose information is built, in one go. */
const SLICE = 200;
/**
 * The fifth refusal of a slice ends the run, so records of one slice are examined again at most
 * four times.
 */
const TRIES = 5;
const CONFLICT = 409;

const log = createLogger("tests");

/** What came of one record, until all have been looked at. */
class Outcome implements Queue {
  readonly rows: string[][] = [];
  readonly topRows: string[][] = [];
  /**
   * Stays undefined when the procedure leaves the record alone; a later `update` or `remove`
   * replaces an earlier one.
   */
  write: object | undefined;
  patientId: string | undefined;

  update(record: StoredHr): void {
    this.write = record;
    this.patientId = record.patientId;
  }
  /**
   * A deletion needs only the id, the revision and the mark. The patient is kept beside it, as the
   * written stub no longer names one.
   */
  remove({ _id, _rev, patientId }: StoredHr): void {
    this.write = { _id, _rev, _deleted: true };
    this.patientId = patientId;
  }
  addMessage(row: string[], unshift = false): void {
    if (unshift) this.topRows.unshift(row);
    else this.rows.push(row);
  }
}

/** Passes stored records through the named procedure. Only with `allowWrite` anything is changed. */
export async function runProcedure(
  app: ServerApp,
  name: string,
  records: AsyncIterable<StoredHr[]>,
  allowWrite: boolean,
): Promise<TestReport | [string]> {
  // Looking at own properties only keeps a name such as "toString" from reaching an inherited
  // function.
  const prepare = (Object.hasOwn(procedures, name) && procedures[name]) as PrepareProcedure | false;
  if (!prepare) return ["unknown test procedure"];
  const patients = app.get("qzSources").getSourceCtlBySourceId("pacient");
  const procedure = prepare(app);
  const outcomes = new Map<string, Outcome>();
  const end = new Outcome();
  let { memo } = procedure;
  try {
    for await (const page of records) {
      for (const record of page) {
        const { outcome, value } = await examine(procedure, record, patients);
        outcomes.set(record._id, outcome);
        // A record without a value doesn't touch the memo, and a reducer that returns nothing
        // keeps the one before.
        if (value !== undefined) memo = procedure.reducerFunction?.(memo, value, outcome) ?? memo;
      }
    }
    procedure.memoFunction?.(memo, end);
    if (allowWrite) await write(app, procedure, outcomes, patients);
  } finally {
    procedure.cleanupFunction?.();
  }
  const all = [...outcomes.values(), end];
  // Top rows run backwards over the outcomes, so those of the closing step stand first and those
  // of a later record stand above an earlier one's.
  const rows = [
    ...all.toReversed().flatMap((outcome) => outcome.topRows),
    ...all.flatMap((outcome) => outcome.rows),
  ];
  return { title: name, headers: procedure.headers, rows, memo };
}

async function examine(
  procedure: Procedure,
  record: StoredHr,
  patients: PatientSource,
): Promise<{ outcome: Outcome; value?: unknown }> {
  const outcome = new Outcome();
  let result: unknown;
  try {
    // Not awaited here: an exception thrown at once is caught below, while a rejected promise
    // surfaces at the later `await` and ends the run.
    result = procedure.testProc(record, outcome, patients);
  } catch (error) {
    log.error({ err: error }, "record %s was passed over", record._id);
    // A fresh outcome drops whatever the procedure had queued before it threw, so no half-made
    // change is written.
    return { outcome: new Outcome() };
  }
  const value = await result;
  if (value instanceof Error) throw value;
  return { outcome, value };
}

/** Each record goes over the revision that was examined. One that was saved meanwhile is examined anew. */
async function write(
  app: ServerApp,
  procedure: Procedure,
  outcomes: Map<string, Outcome>,
  patients: PatientSource,
): Promise<void> {
  // Copied to an array first, because the map loses and gains entries while the slices are
  // written.
  const changed = [...outcomes].filter(([, outcome]) => outcome.write);
  const patientIds = new Set<string>();
  for (const slice of slices(changed, SLICE)) {
    let open = slice.map(([, outcome]) => outcome);
    for (let tries = 1; open.length > 0; tries++) {
      for (const { patientId } of open) if (patientId) patientIds.add(patientId);
      const overtaken = await writeOnce(patients, open, tries === TRIES);
      open = [];
      // A record deleted meanwhile isn't examined again and thus leaves the report; one that is
      // moves to the end of the map, and its rows with it.
      for (const id of overtaken) outcomes.delete(id);
      for (const record of (await patients.fetchAllDocs(overtaken)) as StoredHr[]) {
        const { outcome } = await examine(procedure, record, patients);
        outcomes.set(record._id, outcome);
        if (outcome.write) open.push(outcome);
      }
    }
  }
  await rebuildInfos(app, [...patientIds]);
}

/** Gives the ids of the records that were saved since they were read; any other refusal is an error. */
async function writeOnce(patients: PatientSource, open: Outcome[], isLast: boolean): Promise<string[]> {
  try {
    await patients.bulkUpdate(open.flatMap((outcome) => outcome.write ?? []));
    return [];
  } catch (error) {
    if (!(error instanceof RefusedDocuments) || isLast) throw error;
    // One refusal for another reason is enough to give up, even among conflicts.
    if (error.refused.some(({ status }) => status !== CONFLICT)) throw error;
    return error.refused.map(({ id }) => id);
  }
}

/** The records were written past their hooks. */
async function rebuildInfos(app: ServerApp, patientIds: string[]): Promise<void> {
  const { patient, patientInfo } = app.models;
  for (const ids of slices(patientIds, SLICE)) {
    const items = ids.map((id): PatientItem => ({ id }));
    await patient.batchLoadPatientData(items);
    await patientInfo.batchEnsurePatientInfo(items, null, null, { forceRebuild: true });
  }
}
