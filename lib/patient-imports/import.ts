import type { Hr, HrReporting } from "../../shared/types/record.ts";
import type { ServerApp } from "../application.ts";
import { createLogger } from "../logger.ts";
import { pQueryView } from "../model-helper.ts";
import { OneAfterAnother } from "../one-after-another.ts";
import type { CallOptions } from "../rest/index.ts";
import { checkRelated, codeOf, isReporting, listOf, readPatient, stripDocument } from "./document.ts";
import type { ImportedRecord, PatientJson } from "./types.ts";

export interface ImportModes {
  /** What becomes of an existing patient. 0: nothing is imported; 1: he stays as he is; 2: he is updated. */
  handlePatient: number;
  /** 0: his records are deleted first; 1: only missing ones are stored; 2: existing ones are replaced too. */
  handleHr: number;
  /** 0: his appointments are deleted first; else they stay. */
  handleAppo: number;
}

const log = createLogger("patient-import");

/** Stored contents come back: nothing is sent to the insurers once more, and the summaries are built once at the end. */
const quietly = { skipChanged: true, bulkRun: true, keepsTimeStamp: true };

/** Two windows may have the same patient: the second one finds what the first has stored. */
const turns = new OneAfterAnother();

/** Imports an exported patient, given as a document or as the path of its file; gives his id. */
export const importPatient = (...asked: Parameters<typeof importInTurn>): Promise<string | undefined> =>
  turns.run("import", () => importInTurn(...asked));

async function importInTurn(
  app: ServerApp,
  source: object | string | null | undefined,
  { handlePatient, handleHr, handleAppo }: ImportModes,
  options: CallOptions = {},
): Promise<string | undefined> {
  const { patient, related } = await readPatient(source);
  const existing = await findExisting(app, patient);
  const code = codeOf(patient.code ? patient : existing);
  if (existing && handlePatient === 0) return undefined;
  checkRelated(app, related);

  const data = { ...(stripDocument(patient) as PatientJson & { lastName: string }), code };
  const { _id } = patient;
  const { id } = existing ?? (await app.models.patient.create({ ...data, ...(_id && { id: _id }) }, options));
  if (existing && handlePatient === 2) await app.models.patient.updateAttributes(id, data, options);
  if (existing && handleHr === 0) await app.models.patient.removeAllHrs(id);
  if (existing && handleAppo === 0) await app.models.appointment.destroyAll({ patientId: id });

  const records = listOf(related.hrs, "hrs");
  const known = existing && handleHr !== 0 ? await knownRecords(app, id) : new Map<string, string>();
  const results = await Promise.allSettled([
    inTurn(records, (record) => storeRecord(app, record, id, known, handleHr === 2, options)),
    storeInfos(app, code, records, related.info),
    inTurn(listOf(related.appointments, "appointments"), (appointment) =>
      app.models.appointment.create(appointmentOf(appointment, id), options),
    ),
  ]);
  if (Object.keys(related).length > 0) app.models.patientInfo.debouncedRebuildInfo(id, null);
  for (const result of results) if (result.status === "rejected") throw result.reason;
  return id;
}

async function inTurn<T>(list: T[], store: (item: T) => Promise<unknown>): Promise<void> {
  for (const item of list) await store(item);
}

/** By the id that the document names, else by the code. */
async function findExisting(app: ServerApp, { _id, code }: PatientJson) {
  const { patient } = app.models;
  const named = _id && (await patient.findOne({ where: { id: _id } }));
  if (named || !code) return named || undefined;
  const { rows } = await pQueryView(patient, "byCode", { key: String(code).toLowerCase(), limit: 1 });
  return rows[0] && patient.findById(rows[0].id);
}

const modelOf = (app: ServerApp, record: ImportedRecord) =>
  isReporting(record) ? app.models.hrReporting : app.models.hr;
const keyOf = (app: ServerApp, record: ImportedRecord): string =>
  `${modelOf(app, record).name} ${modelOf(app, record).makeImportKey(record)}`;

/** The stored records and reporting copies by what makes them the same ones in an import. */
async function knownRecords(app: ServerApp, patientId: string): Promise<Map<string, string>> {
  const { hr, hrReporting } = app.models;
  const [records, copies] = await Promise.all([
    hr.find({ where: { patientId }, fields: ["patientId", "time", "loopbackModel"] }),
    hrReporting.find({ where: { patientId }, fields: ["originHrId", "mode", "loopbackModel"] }),
  ]);
  return new Map([...records, ...copies].map((record) => [keyOf(app, record), record.id]));
}

async function storeRecord(
  app: ServerApp,
  imported: ImportedRecord,
  patientId: string,
  known: Map<string, string>,
  replaces: boolean,
  options: CallOptions,
): Promise<void> {
  const { _reportings, ...properties } = stripDocument(imported);
  const record = { ...properties, patientId } as Hr & HrReporting;
  const model = modelOf(app, record);
  const id = known.get(keyOf(app, record));
  if (!id) await model.create(record, { ...options, ...quietly });
  else if (replaces) await model.updateAttributes(id, record, { ...options, ...quietly });
}

/** What windows had stored goes to every doctor who has records of the patient; the rest is computed anew. */
export async function storeInfos(
  app: ServerApp,
  patientCode: string,
  records: ImportedRecord[],
  info: object | undefined,
): Promise<void> {
  if (!info) return;
  const owners = new Set(records.flatMap(({ ownerId }) => ownerId ?? []));
  for (const identity of owners) {
    try {
      await app.models.patientInfo.doUpsertInfoPerIdentity(identity, patientCode, (old) => ({
        ...old,
        ...info,
      }));
    } catch (error) {
      log.error({ err: error }, "the information of %s on %s was not stored", identity, patientCode);
      throw error;
    }
  }
}

export const appointmentOf = <T extends object>(appointment: T, patientId: string) => ({
  ...stripDocument(appointment),
  ref: { source: "calendar", patientId },
});
