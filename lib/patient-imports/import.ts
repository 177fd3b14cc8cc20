import { rcDigits } from "../../shared/clever-utils.ts";
import { isNobodys, ownCode } from "../../shared/same-person.ts";
import { asText, sameText } from "../../shared/scalar.ts";
import type { Appointment } from "../../shared/types/appointments.ts";
import type { Hr, HrReporting } from "../../shared/types/record.ts";
import type { ServerApp } from "../application.ts";
import { createLogger } from "../logger.ts";
import { OneAfterAnother } from "../one-after-another.ts";
import type { CallOptions } from "../rest/index.ts";
import { checkRelated, codeOf, isReporting, listOf, readPatient, stripDocument } from "./document.ts";
import { findPerson } from "./known-patient.ts";
import { moveRecord } from "./moved.ts";
import type { ImportedRecord, PatientJson } from "./types.ts";

export interface ImportModes {
  /** What becomes of an existing patient. 0: nothing is imported; 1: he stays as he is; 2: he is updated. */
  handlePatient: number;
  /** 0: his records are deleted first; 1: only missing ones are stored; 2: existing ones are replaced too. */
  handleHr: number;
  /** 0: his appointments are deleted first; else they stay. */
  handleAppo: number;
  /**
   * An import may have been cut off in this patient, and doctors may have worked with him since. All that is stored
   * stays as it is, and what is missing is added.
   */
  goesOn?: boolean;
  /** Ids of patients whom the same import has brought already. Another card of one of them only adds what it has. */
  brought?: ReadonlySet<string>;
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
  { handlePatient, handleHr, handleAppo, goesOn = false, brought }: ImportModes,
  options: CallOptions = {},
): Promise<string | undefined> {
  const { patient, related } = await readPatient(source);
  const { existing, person } = await identify(app, patient);
  const { code } = person;
  if (existing && handlePatient === 0) return undefined;
  checkRelated(app, related);

  const data = stripDocument(person) as PatientJson & { code: string; lastName: string };
  const { _id } = patient;
  const { id } = existing ?? (await app.models.patient.create({ ...data, ...(_id && { id: _id }) }, options));
  const isOtherCard = brought?.has(id) === true;
  if (existing && handlePatient === 2) {
    await app.models.patient.updateAttributes(id, isOtherCard ? filledOf(data) : data, options);
  }
  const isAnew = handleHr === 0 && !isOtherCard;
  if (existing && isAnew) await app.models.patient.removeAllHrs(id);
  if (existing && handleAppo === 0) await app.models.appointment.destroyAll({ patientId: id });

  const isGiven = !patient.lastName || asText(patient.code).startsWith("TMP");
  const moved = new Set<ImportedRecord>();
  const records = await Promise.all(
    listOf(related.hrs, "hrs").map(async (record) => {
      // His number may be somebody else's.
      if (patient.code && sameText(record.code, patient.code)) return { ...record, code };
      // What comes without its patient is moved to this one. What names him comes back.
      const isOwn = record.patientId === id || record.code === code;
      if (!isGiven || isOwn) return record;
      const given = await moveRecord(app, record, { ...(existing ?? patient), code });
      moved.add(given);
      return given;
    }),
  );
  const comesBack = (record: ImportedRecord) => !isOtherCard && !moved.has(record);
  const known = existing && !isAnew ? await pairWithStored(app, id, records, comesBack) : new Map();
  const appointments = listOf(related.appointments, "appointments");
  const booked = existing && appointments.length > 0 ? await knownAppointments(app, id) : new Known();
  const results = await Promise.allSettled([
    inTurn(records, (record) => storeRecord(app, record, id, known.get(record), handleHr === 2, options)),
    storeInfos(app, code, records, related.info, goesOn),
    inTurn(appointments, async (appointment) => {
      if (!booked.take(slotOf(appointment)))
        await app.models.appointment.create(appointmentOf(appointment, id), options);
    }),
  ]);
  if (Object.keys(related).length > 0) app.models.patientInfo.debouncedRebuildInfo(id, null);
  for (const result of results) if (result.status === "rejected") throw result.reason;
  return id;
}

/** What one card leaves empty may stand on the other. */
const filledOf = <T extends object>(data: T): Partial<T> =>
  Object.fromEntries(Object.entries(data).filter(([, value]) => asText(value) !== "")) as Partial<T>;

async function inTurn<T>(list: T[], store: (item: T) => Promise<unknown>): Promise<void> {
  for (const item of list) await store(item);
}

/**
 * The person in the document and his card, if he has one. Whose number is another's gets a temporary code: a refused file
 * would lose all his records.
 */
async function identify(app: ServerApp, { rc, ...patient }: PatientJson) {
  const { _id, firstName, lastName, birthDate } = patient;
  // A code may be the number 0; without any, the document needs the id of its patient.
  const code = asText(patient.code) === "" ? undefined : ownCode(patient);
  const found = await findPerson(app, { _id, code, firstName, lastName, birthDate });
  const { how, known, other } = found;
  const others = other ? [code, rcDigits(other.rc)] : [];
  const hasOwnRc = rc !== undefined && !isNobodys(rc) && !others.includes(rcDigits(rc));
  const person = {
    ...patient,
    ...(hasOwnRc && { rc }),
    code: how === "taken" ? found.codeBeside : (how !== "beside" && code) || codeOf(known),
  };
  return { existing: known, person };
}

const modelOf = (app: ServerApp, record: ImportedRecord) =>
  isReporting(record) ? app.models.hrReporting : app.models.hr;
const keyOf = (app: ServerApp, record: ImportedRecord): string =>
  `${modelOf(app, record).name} ${modelOf(app, record).makeImportKey(record)}`;

/** Ids of stored documents by what makes them the same ones in an import. */
class Known {
  readonly #ids = new Map<string, string[]>();

  constructor(entries: Iterable<readonly [key: string, id: string]> = []) {
    for (const [key, id] of entries) this.#ids.set(key, [...(this.#ids.get(key) ?? []), id]);
  }

  /** Each stands for one document. */
  take(key: string): string | undefined {
    return this.#ids.get(key)?.shift();
  }
}

const slotOf = ({ start, end, title }: Partial<Appointment>): string => JSON.stringify([start, end, title]);

async function knownAppointments(app: ServerApp, patientId: string): Promise<Known> {
  const booked = await app.models.appointment.find({ where: { patientId } });
  return new Known(booked.map((one) => [slotOf(one), one.id]));
}

const contentOf = ({ data, summary, type }: ImportedRecord): string => JSON.stringify([data, summary, type]);

/**
 * The stored record for which an imported one stands, records and reporting copies. Each stands for one: with several
 * of one time, those that say the same belong together, as bookings and reporting copies hang on the stored id. Only one
 * that comes back may say something else by now: all results of a day have one time, also those of two people.
 */
async function pairWithStored(
  app: ServerApp,
  patientId: string,
  imported: ImportedRecord[],
  comesBack: (record: ImportedRecord) => boolean,
): Promise<Map<ImportedRecord, string>> {
  const { hr, hrReporting } = app.models;
  const where = { patientId };
  const stored = (await Promise.all([hr.find({ where }), hrReporting.find({ where })])).flat();
  const pairs = new Map<ImportedRecord, string>();
  const taken = new Set<string>();
  const pair = (records: ImportedRecord[], makeKey: (record: ImportedRecord) => string): void => {
    const free = new Known(
      stored.flatMap((record) => (taken.has(record.id) ? [] : [[makeKey(record), record.id] as const])),
    );
    for (const record of records) {
      const id = pairs.has(record) ? undefined : free.take(makeKey({ ...record, patientId }));
      if (!id) continue;
      pairs.set(record, id);
      taken.add(id);
    }
  };
  pair(imported, (record) => `${keyOf(app, record)} ${contentOf(record)}`);
  pair(imported.filter(comesBack), (record) => keyOf(app, record));
  return pairs;
}

async function storeRecord(
  app: ServerApp,
  imported: ImportedRecord,
  patientId: string,
  id: string | undefined,
  replaces: boolean,
  options: CallOptions,
): Promise<void> {
  const { _reportings, ...properties } = stripDocument(imported);
  const record = { ...properties, patientId } as Hr & HrReporting;
  const model = modelOf(app, record);
  if (!id) await model.create(record, { ...options, ...quietly });
  else if (replaces) await model.updateAttributes(id, record, { ...options, ...quietly });
}

/** What windows had stored goes to every doctor who has records of the patient; the rest is computed anew. */
export async function storeInfos(
  app: ServerApp,
  patientCode: string,
  records: ImportedRecord[],
  info: object | undefined,
  keepsOwn = false,
): Promise<void> {
  if (!info) return;
  const owners = new Set(records.flatMap(({ ownerId }) => ownerId ?? []));
  for (const identity of owners) {
    try {
      await app.models.patientInfo.doUpsertInfoPerIdentity(identity, patientCode, (old) =>
        keepsOwn ? { ...info, ...old } : { ...old, ...info },
      );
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
