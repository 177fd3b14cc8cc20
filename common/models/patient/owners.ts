/*
 * Finds the one patient that incoming data means, by code or by birth number, and names the owner
 * for that data. Both searches refuse no match as well as a second one, so data never goes to a
 * guessed patient.
 */
import { pQueryView } from "../../../lib/model-helper.ts";
import type { Model } from "../../../lib/rest/index.ts";
import { makeHxError } from "../../../lib/utils.ts";
import type { StoredPatient } from "./model.ts";

export interface PatientOwner {
  patientId: string;
  code: string;
  owner?: string;
  ownerId?: string;
}

/** Whose patient incoming data belongs to. */
const nobodys = { owner: "system", ownerId: "system" };

export async function getPatientOwnerByPatientCode(
  model: Model<StoredPatient>,
  code: string,
): Promise<PatientOwner> {
  // An empty code skips the search and ends in the error for an unknown patient.
  const [patient, another] = code ? await model.find({ where: { code }, fields: ["code"] }) : [];
  if (!patient) throw makeHxError(`Neznámy pacient s 'code':'${code}'!`);
  if (another) throw makeHxError(`CODE pacienta'${code}' nie je unikatne!`);
  return { patientId: patient.id, code: patient.code, ...nobodys };
}

/** `rcClean` is the birth number without blanks and slash. The owner is that of the latest record. */
export async function getPatientOwnerByPatientRc(
  model: Model<StoredPatient>,
  rcClean: string,
): Promise<PatientOwner> {
  const { rows } = rcClean
    ? await pQueryView(model, "byRc", { key: rcClean, include_docs: true })
    : { rows: [] };
  const [patient, another] = rows;
  if (!patient?.doc) throw makeHxError(`Neznamy pacient s RC '${rcClean}'!`);
  if (another) throw makeHxError(`RC pacienta '${rcClean}' nie je unikatne!`);

  const records = await model.app.models.hr.find({
    where: { patientId: patient.id },
    fields: ["ts", "time", "owner", "ownerId"],
  });
  // `ts` goes before `time`. A missing or unreadable date gives NaN and so becomes 0, which makes
  // that record the oldest instead of spoiling the comparison.
  const savedAt = ({ ts, time }: (typeof records)[number]): number => Date.parse(String(ts ?? time)) || 0;
  // On a tie the record met first stays.
  const latest = records.reduce<(typeof records)[number] | undefined>(
    (last, one) => (last && savedAt(last) >= savedAt(one) ? last : one),
    undefined,
  );
  return {
    patientId: patient.id,
    code: String(patient.doc["code"]),
    ...(latest ? { owner: latest.owner, ownerId: latest.ownerId } : nobodys),
  };
}
