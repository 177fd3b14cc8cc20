import { readFile } from "node:fs/promises";
import { decodeText } from "../../shared/decode-text.ts";
import { toDate } from "../../shared/time-helper.ts";
import type { HrReporting } from "../../shared/types/record.ts";
import type { ServerApp } from "../application.ts";
import { createLogger } from "../logger.ts";
import { makeHxError } from "../utils.ts";
import type { ImportedRecord, PatientJson } from "./types.ts";

const log = createLogger("patient-import");

/** A document without what belongs to the database that it came from. */
export function stripDocument<T extends object>(document: T): Omit<T, "id" | "_id" | "_rev"> {
  const { id, _id, _rev, ...properties } = document as T & { id?: unknown; _id?: unknown; _rev?: unknown };
  return properties as Omit<T, "id" | "_id" | "_rev">;
}

export interface ImportedPatient {
  patient: PatientJson;
  related: NonNullable<PatientJson["__"]>;
}

/** The document, or the one in a file, with the patient apart from what belongs to him. */
export async function readPatient(source: object | string | null | undefined): Promise<ImportedPatient> {
  const document = typeof source === "string" ? await readJson(source) : source;
  if (!document || typeof document !== "object" || Array.isArray(document)) {
    throw makeHxError("no valid data supplied");
  }
  const { __, _action, ...patient } = document as PatientJson;
  return { patient, related: __ ?? {} };
}

export function codeOf(patient: PatientJson | undefined): string {
  if (!patient?.code) throw makeHxError("patient data has no `code` field");
  return String(patient.code);
}

async function readJson(fileName: string): Promise<unknown> {
  try {
    return JSON.parse(decodeText(await readFile(fileName)));
  } catch (error) {
    log.error({ err: error }, "%s can't be read", fileName);
    return undefined;
  }
}

export const isReporting = (record: ImportedRecord): record is HrReporting =>
  record["loopbackModel"] === "hr-r";

/** Fails when any part could not be stored: what is there already is deleted or changed only for a whole document. */
export function checkRelated(app: ServerApp, { hrs, appointments }: ImportedPatient["related"]): void {
  const { hr, hrReporting, appointment } = app.models;
  for (const [index, record] of listOf(hrs, "hrs").entries()) {
    const definition = isReporting(record) ? hrReporting.definition : hr.definition;
    checkDocument(definition, record, index);
    if (!isReporting(record) && Number.isNaN(toDate(record.time).getTime())) {
      throw makeHxError(`hr ${index + 1}: "${record.time}" is not a time`);
    }
  }
  for (const [index, one] of listOf(appointments, "appointments").entries()) {
    checkDocument(appointment.definition, one, index);
  }
}

/** The list under a key of the related data; nothing at all means that there are none. */
export function listOf<T>(holder: { data?: T[] } | null | undefined, name: string): T[] {
  const list = holder?.data ?? [];
  const isHolder = typeof (holder ?? {}) === "object" && !Array.isArray(holder);
  if (!isHolder || !Array.isArray(list)) {
    throw makeHxError(`"${name}" of the patient data has no list under "data"`);
  }
  return list;
}

/** The database refuses all other names that begin so; answers of queries have some. */
const specialKeys = ["_id", "_rev", "_attachments", "_reportings"];

function checkDocument(
  { name, required = [] }: { name: string; required?: string[] },
  document: object,
  index: number,
): void {
  const given = document as { [key: string]: unknown } | null;
  const missing = required.filter((key) => (given?.[key] ?? "") === "");
  if (missing.length > 0) throw makeHxError(`${name} ${index + 1}: ${missing.join(", ")} is missing`);
  const refused = Object.keys(document).find((key) => key.startsWith("_") && !specialKeys.includes(key));
  if (refused) throw makeHxError(`${name} ${index + 1}: ${refused} can't be stored`);
}
