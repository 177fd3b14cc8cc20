/*
 * Moves patients, their records, reporting copies and per-identity information between the data
 * server and the interface. Answers mostly pass through apiToValues, and toRecord also drops an
 * old field from records. Failures travel in three ways: orErr returns them as `{ err }`, orReport
 * leaves the caller with undefined, and the few plain calls throw. Deletions run in an order that
 * lets a failed one be repeated.
 */
import { isTempSessionId, prepareDummyPatient } from "../../../../shared/clever-data.ts";
import { hrStates } from "../../../../shared/cs.ts";
import {
  areBornApart,
  codeBeside,
  isNamesake,
  isSamePerson,
  ownCode,
  type Person,
} from "../../../../shared/same-person.ts";
import type { AlterTask } from "../../../../shared/types/alter-task.ts";
import type { Hr, HrReporting, Patient } from "../../../../shared/types/record.ts";
import { orReport } from "../../features/errors.ts";
import type { PatientSummary, StorePatient } from "../../reducers/patient-actions.ts";
import { apiToValues, orErr, valuesToApi } from "./api-helpers.ts";
import { apiS, type Query } from "./endpoint.ts";

export { packExchangeBundle, unpackExchangeBundle } from "./exchange-bundle.ts";

/**
 * The failure is a value, not a rejection: check for `err` first.
 */
type Failable<T> = Promise<T | { err: unknown }>;

/** Stored records carry no edited form; an old `content` beside `data` would only confuse. */
function toRecord<T extends Hr>(document: T): T {
  const { content: _, ...record } = apiToValues(document);
  return record as T;
}

export interface FetchedPatient {
  patient: StorePatient;
  sessions: Hr[];
  reportings: HrReporting[];
  summary: object;
}

export const hxFetchPatient = (patientId: string): Failable<FetchedPatient> =>
  orErr(async () => {
    // Asked for at once; if one of the three fails, the whole fetch fails.
    const [patient, sessions, reportings] = await Promise.all([
      apiS.get<StorePatient>(["patients", patientId]),
      apiS.get<Hr[]>(["patients", patientId, "hrs"]),
      apiS.get<HrReporting[]>(["patients", patientId, "hrReportings"]),
    ]);
    return {
      patient: apiToValues(patient),
      sessions: sessions.map(toRecord),
      reportings: reportings.map(toRecord),
      summary: {},
    };
  });

/** The patient, and those of his records that somebody may be writing. */
export const hxFetchPatientNews = (
  patientId: string,
): Failable<Pick<FetchedPatient, "patient" | "sessions">> =>
  orErr(async () => {
    // Only records in the open state are asked for, so one missing from this answer has not
    // necessarily been deleted.
    const [patient, sessions] = await Promise.all([
      apiS.get<StorePatient>(["patients", patientId]),
      apiS.get<Hr[]>(["patients", patientId, "hrs"], { filter: { where: { state: hrStates.open } } }),
    ]);
    return { patient: apiToValues(patient), sessions: sessions.map(toRecord) };
  });

export const hxCheckKapitovany = (patientCode?: string | null): Failable<object | undefined> =>
  orErr(async () => {
    // Without a code there is nothing to ask, and no request is sent.
    if (!patientCode) return undefined;
    return apiToValues(await apiS.get<object>(["patients", "checkKapitovany"], { patientCode }));
  });

const byCode = ["patientInfos", "byCode"];

export const hxFetchPatientInfo = (patientCode: string): Failable<PatientSummary["@my"]> =>
  orErr(async () => {
    const info = await apiS.get<NonNullable<PatientSummary["@my"]> | null>(byCode, { patientCode });
    return info ? apiToValues(info) : undefined;
  });

export const hxCreatePatientInfo = (patientCode: string): Failable<void> =>
  orErr(async () => {
    await apiS.post(byCode, { patientCode });
  });

/** As the identity knows the patient, whichever is chosen by now. */
export const hxUpdatePatientInfo = (patientCode: string, data: object, identity?: string): Failable<void> =>
  orErr(async () => {
    // The identity header is sent only when one is given.
    await apiS.put(byCode, { query: { patientCode, data }, ...(identity ? { headers: { identity } } : {}) });
  });

export const hxFetchDoc = (id: string): Failable<{ [name: string]: unknown }> =>
  orErr(async () => apiToValues(await apiS.get<{ [name: string]: unknown }>(["patients", id])));

export const hxFetchPatientSession = (patientId: string, recordId?: string): Failable<Hr | Hr[]> =>
  orErr(async () => {
    // One record with `recordId`, all of them without. Unlike in hxFetchPatient, `content` is not
    // dropped.
    if (recordId) return apiToValues(await apiS.get<Hr>(["patients", patientId, "hrs", recordId]));
    return (await apiS.get<Hr[]>(["patients", patientId, "hrs"])).map(apiToValues);
  });

export const hxFetchSessionReportings = (originHrId: string): Failable<HrReporting[]> =>
  orErr(async () =>
    (await apiS.get<HrReporting[]>("hrReportings", { filter: { where: { originHrId } } })).map(toRecord),
  );

export const hxDeleteHrReporting = (ids: string | readonly string[]): Failable<void> =>
  orErr(async () => {
    // flat() lets a single id and a list go the same way; the requests run side by side.
    await Promise.all([ids].flat().map((id) => apiS.delete(["hrReportings", id])));
  });

/** Deletes one record after another with its reporting copies; the first failure ends it. */
export const hxDeleteHrs = (recordIds: readonly (string | null | undefined)[]): Failable<void> =>
  orErr(async () => {
    for (const id of recordIds) {
      // Missing and temporary ids are passed over without a request.
      if (!id || isTempSessionId(id)) continue;
      // Copies go first: if this fails, the record is still there and the deletion can be
      // repeated.
      await apiS.delete(["hrs", id, "reporting"]);
      await apiS.delete(["hrs", id]);
    }
  });

/** The code under which the server knows him; nothing once he is deleted. */
export const hxFetchPatientCode = (patientId: string): Failable<string | undefined> =>
  orErr(async () => {
    // Asked as a list, so a deleted patient gives an empty one and the code is undefined.
    const [card] = await apiS.get<Patient[]>("patients", { filter: { where: { id: patientId } } });
    return card?.code;
  });

/** The patient goes last: while something of his is left, it can still be found and deleted again. */
export const hxDeletePatient = (patientId: string, patientCode?: string | null): Failable<void> =>
  orErr(async () => {
    // If any of these fails, the patient below is not deleted. Without a code, his information is
    // left alone.
    await Promise.all([
      apiS.delete(["patients", patientId, "hrs"]),
      apiS.delete(["patients", patientId, "hrReportings"]),
      patientCode ? apiS.delete(byCode, { patientCode }) : undefined,
      apiS.delete(["appointments", "byPatientId"], { patientId }),
    ]);
    await apiS.delete(["patients", patientId]);
  });

/**
 * With `hrIds` only those records are exported, without the patient; an empty list counts as given
 * too.
 */
export const hxExportPatient = (
  patientId: string,
  hrIds?: readonly string[] | null,
): Failable<{ [name: string]: unknown }> =>
  orErr(() =>
    apiS.get(["patients", "export"], hrIds ? { patientId, hrIds, excludePatient: true } : { patientId }),
  );

/** Whether an import finds his card: codes are kept in capitals, and his may be another's. */
export const hxHasPatient = (person: Person & { code?: string }): Failable<boolean> =>
  orErr(async () => {
    const find = (where: object) => apiS.get<Patient[]>("patients", { filter: { where } });
    // Both codes are looked up in one query: the one from the person's data in capitals, and the
    // one codeBeside derives from it.
    const code = ownCode(person).toUpperCase();
    const own = codeBeside({ code }, person);
    const found = await find({ code: [code, own] });
    // With nobody under either code the answer is no, and names are not compared at all.
    if (found.length === 0) return false;
    // An equal code is not enough when the two were born apart.
    const isHis = (one: Patient) => one.code === own && !areBornApart(one, person);
    if (found.some((one) => isHis(one) || isSamePerson(one, person))) return true;
    // Reached only when the codes belong to somebody else: his card may stand under yet another
    // code, so it is sought by surname.
    return (await find({ lastName: person.lastName ?? "" })).some((one) => isNamesake(one, person));
  });

export const hxFindPatientId = async (code: string): Promise<string | undefined> => {
  const [patient] = await apiS.get<{ id: string }[]>("patients", { filter: { where: { code }, limit: 1 } });
  return patient?.id;
};

/** With `dummy`, only the records are imported, for a temporary patient of that name. */
export const hxImportPatient = (
  data: { readonly [name: string]: unknown },
  handlePatient?: number,
  handleHr?: number,
  dummy?: string | true | null,
): Failable<string> =>
  orErr(() => {
    if (!dummy) return apiS.post(["patients", "import"], { data, handlePatient, handleHr });
    // `true` asks for a temporary patient without a given name. Of the data only "__" is kept; the
    // temporary patient's fields take the place of the rest.
    const patient = prepareDummyPatient(dummy === true ? null : dummy);
    return apiS.post(["patients", "import"], {
      data: { __: data["__"], ...patient },
      handlePatient: 1,
      handleHr,
    });
  });

export const hxAlterHr = (bulkPayload: readonly AlterTask[]): Failable<unknown> =>
  orErr(() => apiS.post(["hrs", "alter"], { bulkPayload, speakToUi: true }));

export const hxFixHrs = (): Failable<unknown> => orErr(() => apiS.post(["hrs", "fix"]));

/**
 * Gives undefined on failure, not `{ err }`. The patient is converted for the server and its
 * answer converted back.
 */
export const hxPostPatient = (patient: StorePatient): Promise<StorePatient | undefined> =>
  orReport("hxPostPatient", async () =>
    apiToValues(await apiS.post<StorePatient>("patients", valuesToApi(patient))),
  );

export const fetchDoc = (idOrQuery: string | Query): Promise<{ doc: object } | undefined> =>
  orReport("fetchDoc", async () => {
    // A text is an id and goes into the path; an object is a query. When the answer is a list,
    // `doc` is an array.
    const isId = typeof idOrQuery === "string";
    const answer = await (isId
      ? apiS.get<object>(["patients", idOrQuery])
      : apiS.get<object>("patients", idOrQuery));
    return { doc: Array.isArray(answer) ? answer.map(apiToValues) : apiToValues(answer) };
  });

export const fetchPatient = (id: string): Promise<{ patient: StorePatient } | undefined> =>
  orReport("fetchPatient", async () => ({
    patient: apiToValues(await apiS.get<StorePatient>(["patients", id])),
  }));

export const fetchPatientInfo = (
  id?: string,
  code?: string,
  kind?: string,
  format?: string,
): Promise<unknown> =>
  orReport("fetchPatientInfo", () => apiS.get(["patients", "info"], { id, code, kind, format }));

export const postRekap = (body: object): Promise<unknown> => apiS.post(["patients", "rekap"], body);

/**
 * The answer is keyed by patient code, then by identity; a failure is thrown to the caller.
 */
export const inspectPatients = (
  codes: readonly string[],
  identities?: readonly string[] | null,
): Promise<{ [code: string]: { [identity: string]: unknown } }> =>
  apiS.get(["patients", "inspect"], { codes, identities });
