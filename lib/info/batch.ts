import type { ServerApp } from "../application.ts";
import { dateToMonthId } from "../utils.ts";
import { configuredDoctors } from "./doctors.ts";
import { addRecord, isByPresentRules, noFacts, type RecordFacts } from "./facts.ts";
import { batchLoadPatientAppos, batchLoadPatientHrs } from "./load.ts";
import { deriveInfo } from "./rebuild.ts";
import { type DerivedDoc, layDerived, storeDerived } from "./store.ts";
import type { Capitation, InfosByCode, LogEntry, PatientItem } from "./types.ts";

/** Steps over portions of patients, for the monthly closing, the full rebuild and the recapitation. */

/** Patients whose records are in memory at a time. */
const PATIENTS = 50;

/** Adds the stored information, without that of identities that the practice no longer has. */
export function batchAddPatientInfo(
  app: ServerApp,
  chunk: PatientItem[],
  stored: InfosByCode,
): PatientItem[] {
  const doctors = configuredDoctors(app);
  for (const item of chunk) {
    if (!item.data?.code) continue;
    const infos = stored.get(item.data.code);
    item._infoStatus = false;
    if (!infos) continue;
    const own = doctors.flatMap(({ identity }) =>
      infos[identity] ? [[identity, infos[identity]] as const] : [],
    );
    item._info = Object.fromEntries(own);
    item._infoStatus = doctors.every((doctor) => {
      const info = infos[doctor.identity];
      return info !== undefined && isByPresentRules(info, doctor);
    });
  }
  return chunk;
}

export interface EnsureOptions {
  forceRebuild?: boolean;
  /** Builds it for the next steps, but stores nothing. */
  isDryRun?: boolean;
}

/**
 * Builds and stores the information of patients who lack some of it, or of all of them. With `fromRecords`, by
 * patient id, no records are read.
 */
export async function batchEnsurePatientInfo(
  app: ServerApp,
  chunk: PatientItem[],
  fromRecords?: Map<string, RecordFacts> | null,
  stored?: InfosByCode | null,
  { forceRebuild = false, isDryRun = false }: EnsureOptions = {},
): Promise<PatientItem[]> {
  const doctors = configuredDoctors(app);
  const open = chunk.filter(({ data, _infoStatus }) => data?.code && (forceRebuild || !_infoStatus));
  const documents: DerivedDoc[] = [];
  for (let start = 0; start < open.length; start += PATIENTS) {
    const part = open.slice(start, start + PATIENTS);
    const facts = fromRecords ?? (await factsOf(app, part));
    const unknown = part.filter(({ appos }) => !appos);
    if (unknown.length > 0) await batchLoadPatientAppos(app, unknown);
    for (const item of part) {
      const patientCode = item.data?.code ?? "";
      const old = stored?.get(patientCode) ?? item._info ?? {};
      const infos: PatientItem["_info"] = {};
      for (const doctor of doctors) {
        const { identity } = doctor;
        const derived = deriveInfo(facts.get(item.id) ?? noFacts(), item.appos ?? [], doctor);
        infos[identity] = layDerived(old[identity] ?? {}, derived);
        documents.push({ identity, patientCode, derived });
      }
      item._info = infos;
      item._infoStatus = true;
    }
  }
  if (!isDryRun) await storeDerived(app.models.patientInfo, documents);
  return chunk;
}

async function factsOf(app: ServerApp, chunk: PatientItem[]): Promise<Map<string, RecordFacts>> {
  const items = chunk.map(({ id, hrs }): PatientItem => ({ id, ...(hrs && { hrs }) }));
  const unknown = items.filter(({ hrs }) => !hrs);
  if (unknown.length > 0) await batchLoadPatientHrs(app, unknown);
  return new Map(
    items.map(({ id, hrs = [] }) => {
      const facts = noFacts();
      for (const record of hrs) addRecord(facts, record);
      return [id, facts];
    }),
  );
}

/** Who capitated each patient in the month ("YYYY/MM"), as `_kap`. */
export function batchGetKapitovany(chunk: PatientItem[], monthId: string): PatientItem[] {
  for (const item of chunk) item._kap = findHolder(item, monthId, "kapLog", "kp");
  return chunk;
}

/** The same of any log, under the name of the log. */
export function batchBuildInfoLog(
  chunk: PatientItem[],
  monthId: string,
  { infoKey, sectionId }: { infoKey: string; sectionId: string },
): PatientItem[] {
  for (const item of chunk) item[infoKey] = findHolder(item, monthId, infoKey, sectionId);
  return chunk;
}

/** The first identity whose own entry is the last one up to the end of the month, whoever wrote the others. */
function findHolder({ _info }: PatientItem, monthId: string, infoKey: string, sectionId: string): Capitation {
  const holder: Capitation = {};
  for (const [identity, info] of Object.entries(_info ?? {})) {
    const log = info[infoKey] as LogEntry[] | undefined;
    if (!log) continue;
    holder.log = log;
    const last = log.findLast(({ d }) => (dateToMonthId(d) ?? "") <= monthId);
    if (holder.lekar || last?.s !== sectionId || last.ownerId !== identity) continue;
    holder.lekar = identity;
    holder.d = last.d;
    if (last.zp !== undefined) holder.zp = last.zp;
  }
  return holder;
}

interface Counts {
  [name: string]: number | string[];
}

export interface PatientStats {
  "@patient-count"?: number;
  byMonth?: { [monthId: string]: Counts };
  " ALL"?: Counts;
  "hrs per patient"?: { [bucket: string]: Counts };
}

const LISTED_FROM = 80;
const LISTED_PATIENTS = 10;

/** Counts one patient with his records into the statistics. */
export function batchReduceIntoStats(total: PatientStats, { id, hrs = [] }: PatientItem): PatientStats {
  const add = (counts: Counts, name: string, count: number): number => {
    const sum = ((counts[name] as number | undefined) ?? 0) + count;
    counts[name] = sum;
    return sum;
  };
  total["@patient-count"] = (total["@patient-count"] ?? 0) + 1;
  if (hrs.length === 0) return total;

  total.byMonth ??= {};
  const months = new Map<string, number>();
  for (const { time } of hrs) {
    const monthId = dateToMonthId(time) ?? "";
    months.set(monthId, (months.get(monthId) ?? 0) + 1);
  }
  for (const [monthId, count] of months) {
    total.byMonth[monthId] ??= {};
    add(total.byMonth[monthId], "@sum-hr-count", count);
    add(total.byMonth[monthId], "@sum-patient-count", 1);
  }

  total[" ALL"] ??= {};
  const all = total[" ALL"];
  const patients = add(all, "@sum-patient-count", 1);
  const records = add(all, "@hr-count-sum", hrs.length);
  all["@hr-count-max"] = Math.max((all["@hr-count-max"] as number | undefined) ?? 0, hrs.length);
  all["@hr-count-mean"] = records / patients;

  total["hrs per patient"] ??= {};
  const label = `> ${String(10 * Math.ceil(hrs.length / 10)).padStart(4)}`;
  total["hrs per patient"][label] ??= {};
  const bucket = total["hrs per patient"][label];
  add(bucket, "@sum-hr-count", 1);
  if (hrs.length > LISTED_FROM) {
    bucket["@patient-list"] ??= [];
    const list = bucket["@patient-list"] as string[];
    if (list.length < LISTED_PATIENTS) list.push(id);
  }
  return total;
}
