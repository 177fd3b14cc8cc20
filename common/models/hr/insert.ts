import type { ServerApp } from "../../../lib/application.ts";
import { rangeEnd, rangeStart } from "../../../lib/day-range.ts";
import { pQueryView } from "../../../lib/model-helper.ts";
import { OneAfterAnother } from "../../../lib/one-after-another.ts";
import { formatDateTime } from "../../../lib/qzeditors/date-time.ts";
import type { CallOptions, Instance } from "../../../lib/rest/index.ts";
import { makeHxError } from "../../../lib/utils.ts";
import { rcDigits } from "../../../shared/clever-utils.ts";
import { hrStates } from "../../../shared/cs.ts";
import { textToValue } from "../../../shared/html-text.ts";
import { hasSameSurname } from "../../../shared/same-person.ts";
import { asText } from "../../../shared/scalar.ts";
import { toDate } from "../../../shared/time-helper.ts";
import type { Hr, StoredField } from "../../../shared/types/record.ts";
import type { PatientOwner } from "../patient/owners.ts";
import { tellWindows } from "./alter.ts";

export interface IncomingHr {
  patientCode: string;
  /** `lastName` is the surname that came with it. */
  data: Hr & { lastName?: string };
  /** Laboratories often know only the birth number. */
  fallbackToRc: boolean;
  /** The day's results of one patient go into one record. */
  pushToExisting: boolean;
}

/** By patient id. Two services deliver results of one patient at the same moment. */
const deliveries = new OneAfterAnother();

/** Stores a record that comes from outside with its patient; null when it was joined to the day's record. */
export async function insertHrByPatientCode(
  app: ServerApp,
  { patientCode, data: { lastName, ...data }, fallbackToRc, pushToExisting }: IncomingHr,
  options: CallOptions,
): Promise<Instance<Hr> | null> {
  const { patientId, code, owner, ownerId } = await findOwner(app, patientCode, fallbackToRc);
  const patient = lastName ? await app.models.patient.findById(patientId) : undefined;
  if (patient && !hasSameSurname(patient.lastName, lastName)) nameInHeadings(data, lastName);
  const record: Hr = {
    ...data,
    patientId,
    code,
    owner: owner || options.identity,
    ownerId: ownerId || options.identity,
  };
  return deliveries.run(patientId, async () => {
    const { hr } = app.models;
    const existing = pushToExisting && (await findSameDay(app, record));
    const task = existing && { hrId: existing.id, action: "sectionsAppend", payload: { data: data.data } };
    const altered = task && (await hr.doAlter(task, options));
    // It may have been cancelled meanwhile.
    const isJoined = altered && altered.state !== hrStates.canceled;
    const stored = isJoined ? altered : await hr.create(record, options);
    tellWindows(hr, stored, { id: patientId, code });
    return isJoined ? null : stored;
  });
}

/** The number alone finds the patient: the reader has to see that it may have been copied wrongly. */
function nameInHeadings({ data }: Hr, lastName: string | undefined): void {
  for (const { value } of data?.["b-lv"] ?? []) {
    const author = asText(value["lab"]?.value);
    const text = [author, textToValue(`na meno ${lastName}`)].filter(Boolean).join(", ");
    value["lab"] = { ...value["lab"], value: text } as StoredField;
  }
}

async function findOwner(app: ServerApp, patientCode: string, fallbackToRc: boolean): Promise<PatientOwner> {
  const { patient } = app.models;
  try {
    return await patient.getPatientOwnerByPatientCode(patientCode).catch((error) => {
      if (!fallbackToRc) throw error;
      return patient.getPatientOwnerByPatientRc(rcDigits(patientCode));
    });
  } catch (error) {
    // Several patients with one code or birth number are told apart from none.
    if (!/^nezn[aá]my pacient/i.test((error as Error).message)) throw error;
    throw makeHxError(`neznamy patientCode '${patientCode}'`);
  }
}

/** Nobody looks for new results in a cancelled record. */
async function findSameDay({ models }: ServerApp, record: Hr): Promise<Instance<Hr> | undefined> {
  const day = formatDateTime(toDate(record.time), "YYYY-MM-DD");
  const { rows } = await pQueryView(models.hr, "byDate", {
    startkey: rangeStart(day),
    endkey: rangeEnd(day),
  });
  const ids = rows.flatMap(({ id, value }) => (value === record.patientId ? id : []));
  const records = ids.length > 0 ? await models.hr.find({ where: { id: ids } }) : [];
  return records.find(({ type, state }) => type === record.type && state !== hrStates.canceled);
}
