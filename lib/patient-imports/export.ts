import type { ServerApp } from "../application.ts";
import { stripDocument } from "./document.ts";
import type { PatientJson } from "./types.ts";

/** The patient with his records, or with the named ones alone; with `excludePatient` only what belongs to him. */
export async function exportPatient(
  app: ServerApp,
  patientId: string,
  hrIds?: string[] | null,
  excludePatient = false,
): Promise<Partial<PatientJson>> {
  const patient = await app.models.patient.getById(patientId);
  const where = hrIds ? { id: hrIds, patientId } : { patientId };
  const records = hrIds?.length === 0 ? [] : await app.models.hr.find({ where });
  const __ = { hrs: { data: records.map((record) => ({ ...stripDocument(record), _reportings: [] })) } };
  return excludePatient ? { __ } : { ...(stripDocument(patient) as PatientJson), __ };
}
