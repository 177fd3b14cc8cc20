/*
 * Reads records, patient documents and appointments for portions of patients. The `batchLoad`
 * functions write what they find into the items of the chunk itself and return the same array, so
 * callers may ignore the result. Records pass through `readRecords`, which either feeds
 * `readFacts` page by page or is collected whole by `batchLoadPatientHrs`.
 */
import type { Hr, Patient } from "../../shared/types/record.ts";
import type { ServerApp } from "../application.ts";
import { pAllDocs, pQueryView } from "../model-helper.ts";
import type { Instance } from "../rest/index.ts";
import { addRecord, noFacts, type RecordFacts } from "./facts.ts";
import type { PatientAppointment, PatientItem } from "./types.ts";

/** So many records are read at a time: other requests are answered in between. */
const RECORDS = 100;
const DAY = 86_400_000;
const APPOINTMENT_DAYS = 30;

/** The records of patients in portions. */
export async function* readRecords(app: ServerApp, patientIds: string[]): AsyncGenerator<Instance<Hr>[]> {
  const { hr } = app.models;
  // The view supplies just the ids, for all patients at once; the documents follow in pages. 250
  // ids make pages of 100, 100 and 50.
  const { rows } = await pQueryView(hr, "byPatientId", { keys: patientIds });
  for (let start = 0; start < rows.length; start += RECORDS) {
    const keys = rows.slice(start, start + RECORDS).map(({ id }) => id);
    const page = await pAllDocs(hr, { keys, include_docs: true });
    // A row without a document, such as a record deleted since the view was read, is dropped, so a
    // page can be shorter than its keys or even empty.
    yield page.rows.flatMap(({ doc }) => (doc ? [{ ...doc, id: doc._id } as Instance<Hr>] : []));
  }
}

/** What the records say; none of them is kept. */
export async function readFacts(app: ServerApp, patientId: string): Promise<RecordFacts> {
  const facts = noFacts();
  const now = new Date();
  for await (const page of readRecords(app, [patientId])) {
    for (const record of page) addRecord(facts, record, now);
  }
  return facts;
}

function groupBy<T>(list: T[], keyOf: (item: T) => unknown): Map<unknown, T[]> {
  const groups = new Map<unknown, T[]>();
  for (const item of list) {
    const key = keyOf(item);
    const group = groups.get(key);
    if (group) group.push(item);
    else groups.set(key, [item]);
  }
  return groups;
}

/**
 * A patient may stand in the chunk twice. Repeated keys would bring his records twice and double
 * his visits and log entries.
 */
const distinct = (chunk: PatientItem[]): string[] => [...new Set(chunk.map(({ id }) => id))];

/** Adds the patient documents. */
export async function batchLoadPatientData(app: ServerApp, chunk: PatientItem[]): Promise<PatientItem[]> {
  const { rows } = await pAllDocs(app.models.patient, { keys: distinct(chunk), include_docs: true });
  const patients = new Map(
    rows.flatMap(({ doc }) => {
      if (!doc || doc._deleted) return [];
      // The revision is left out of the item's data; `_id` stays.
      const { _rev, ...data } = doc;
      return [[doc._id, data as Patient & { _id: string }]];
    }),
  );
  for (const item of chunk) {
    const data = patients.get(item.id);
    // An item whose patient is not found keeps what it had; without `data` the later steps pass it
    // over.
    if (data) item.data = data;
  }
  return chunk;
}

/** Adds the records of those patients who have any. */
export async function batchLoadPatientHrs(app: ServerApp, chunk: PatientItem[]): Promise<PatientItem[]> {
  const records: Hr[] = [];
  for await (const page of readRecords(app, distinct(chunk))) records.push(...page);
  const byPatient = groupBy(records, ({ patientId }) => patientId);
  for (const item of chunk) {
    const hrs = byPatient.get(item.id);
    // Patients without records keep `hrs` undefined, which `factsOf` reads as an empty list.
    if (hrs) item.hrs = hrs;
  }
  return chunk;
}

/** Adds the appointments of the last month and all coming ones. */
export async function batchLoadPatientAppos(app: ServerApp, chunk: PatientItem[]): Promise<PatientItem[]> {
  const all = await app.models.appointment.find({ where: { patientId: distinct(chunk) } });
  const since = Date.now() - APPOINTMENT_DAYS * DAY;
  // An unreadable start parses to NaN, fails the comparison and is dropped. The limit is 30 times
  // 24 hours back from now, not a calendar month.
  const recent = all.filter(({ start, ref }) => ref?.patientId && Date.parse(start) > since);
  const byPatient = groupBy(recent as PatientAppointment[], ({ ref }) => ref?.patientId);
  // An empty list is set too: `batchEnsurePatientInfo` takes absent `appos` as not loaded yet and
  // would query them again.
  for (const item of chunk) item.appos = byPatient.get(item.id) ?? [];
  return chunk;
}
