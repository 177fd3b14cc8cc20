import type { ServerApp } from "../application.ts";
import { OneAfterAnother } from "../one-after-another.ts";
import { deliverTo } from "../utils.ts";
import { appointmentEvents } from "./appointments.ts";
import { configuredDoctors } from "./doctors.ts";
import { infoFromFacts, type RecordFacts } from "./facts.ts";
import { batchLoadPatientAppos, readFacts } from "./load.ts";
import { layDerived } from "./store.ts";
import type { DerivedInfo, Doctor, Infos, PatientAppointment, PatientInfo } from "./types.ts";

/** By patient id: what was read first is also written first. */
const rebuilds = new OneAfterAnother();

export const deriveInfo = (
  facts: RecordFacts,
  appointments: PatientAppointment[],
  doctor: Doctor,
): DerivedInfo => ({
  ...infoFromFacts(facts, doctor),
  appos: appointmentEvents(appointments, doctor),
});

/** Every open window learns of it; each takes what belongs to its own identity. */
export function announceInfo(app: ServerApp, identity: string, patientCode: string, data: PatientInfo): void {
  app.get("hxToUI")("PATIENT_INFO_CHANGED", { identity, patientCode, data }, { identity }, deliverTo.toAll);
}

/**
 * Reads a patient's records and appointments once and writes what changed of the information of all doctors, or of
 * `only` one.
 */
export function rebuildInfo(
  app: ServerApp,
  patient: { id: string; code: string },
  isAnnounced: (identity: string, hasChanged: boolean) => boolean,
  only?: string,
): Promise<Infos> {
  return rebuilds.run(patient.id, async () => {
    const [facts, [item]] = await Promise.all([
      readFacts(app, patient.id),
      batchLoadPatientAppos(app, [{ id: patient.id }]),
    ]);
    const infos: Infos = {};
    for (const doctor of configuredDoctors(app)) {
      const { identity } = doctor;
      if (only !== undefined && identity !== only) continue;
      const derived = deriveInfo(facts, item?.appos ?? [], doctor);
      const { patientInfo, wasModified } = await app.models.patientInfo.doUpsertInfoPerIdentity(
        identity,
        patient.code,
        (old) => layDerived(old, derived),
      );
      infos[identity] = patientInfo;
      if (isAnnounced(identity, wasModified)) announceInfo(app, identity, patient.code, patientInfo);
    }
    // Deleted or given another code meanwhile: the next patient with this code must not inherit anything.
    const { patientInfo } = app.models;
    const current = await app.models.patient.findById(patient.id);
    if (!current) await patientInfo.destroyAll({ patientCode: patient.code });
    else if (current.code !== patient.code) await patientInfo.moveInfos(patient.code, current.code);
    return infos;
  });
}

/** The new information of this identity, if the practice has both; with `createForAll` that of all others is built too, without a word to the windows. */
export async function buildByPatientCode(
  app: ServerApp,
  patientCode: string,
  identity: string | undefined,
  createForAll: boolean,
): Promise<PatientInfo | undefined> {
  const patient = await app.models.patient.findOne({ where: { code: patientCode } });
  if (!patient || !identity) return undefined;
  const infos = await rebuildInfo(
    app,
    patient,
    (one) => one === identity,
    createForAll ? undefined : identity,
  );
  return infos[identity];
}
