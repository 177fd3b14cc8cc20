/*
 * Answers a patient query in stages: it gathers candidates, drops those whose own data don't fit,
 * fetches their information and turns what is left into sorted rows. Visit days are settled first,
 * by reading records rather than patients; birth day, foreigner and payer are checked on the
 * loaded patient data; capitation comes last, since it is known only from the information. Records
 * are attached at the very end, so they are read just for the patients that are returned.
 */
import type { ServerApp } from "../../../lib/application.ts";
import { actualizeInfo } from "../../../lib/info/actualize.ts";
import type { InfosByCode, PatientItem } from "../../../lib/info/types.ts";
import { formatDateTime } from "../../../lib/qzeditors/date-time.ts";
import { getCharakterPoistenca } from "../../../shared/clever-utils.ts";
import { charakterPat, hrStates } from "../../../shared/cs.ts";
import { sameText } from "../../../shared/scalar.ts";
import { toDate } from "../../../shared/time-helper.ts";
import type { Hr, Patient } from "../../../shared/types/record.ts";
import { readStored } from "../hr/query.ts";

export interface PatientQuery {
  /** Days "YYYY-MM-DD" of the visits, both included. */
  examinedFrom?: string;
  examinedUntil?: string;
  /** Days "YYYY-MM-DD"; who was born on them is left out. */
  bornFrom?: string;
  bornUntil?: string;
  /** 0: only who is not capitated, 1: only who is. */
  kapit?: number;
  /** 0: without foreigners, 1: only them. */
  nonsk?: number;
  billTo?: string;
  includeHr?: boolean;
}

export interface QueriedPatient extends Patient {
  _lastPrint?: string;
  _lastHr?: string;
  _nextAppo: unknown;
  /** Since when; empty when a colleague holds the capitation, null without one. */
  _kap: string | null;
  /**
   * Filled by addRecords, and only when includeHr is set.
   */
  __?: { hrs: Hr[] };
}

const SLICE = 1000;
/** Up to so many patients their information is looked up one by one, else all of it is read. */
const FEW = 2000;

/**
 * Bounds for a side left open; with four-digit years they also hold when days are compared as
 * text.
 */
const EVER = ["1000-01-01", "9000-01-01"] as const;

const byName = new Intl.Collator("sk");

export async function queryPatient(
  app: ServerApp,
  query: PatientQuery,
  identity: string | undefined,
): Promise<QueriedPatient[]> {
  const patients = (await findCandidates(app, query)).filter(({ data }) => isWanted(data, query));
  const infos = await collectInfos(app, patients);
  const found = patients.flatMap((item): QueriedPatient[] => {
    const patient = item.data as Patient;
    const all = infos.get(patient.code ?? "") ?? {};
    // One identity with the flag is enough: the patient counts as capitated even when the asking
    // identity has no information on him.
    const isCapitated = Object.values(all).some(({ kapitovany }) => kapitovany);
    if (query.kapit !== undefined && isCapitated !== (query.kapit !== 0)) return [];
    // Without an identity, or with no information under it, the patient still gets a row, just
    // without these values of its own.
    const own = (identity && all[identity]) || {};
    // The log holds the entries of all doctors.
    const since = own.kapitovany && own.kapLog?.findLast(({ ownerId }) => ownerId === identity)?.d;
    return [
      {
        ...patient,
        id: item.id,
        _lastPrint: own.print?.["zaznam-vysetrenia"]?.lastFromTime,
        _lastHr: own.lastHr,
        _nextAppo: actualizeInfo(own, ["nextAppo"])["nextAppo"],
        _kap: isCapitated ? (since ? formatDateTime(toDate(since), "DD.MM.YYYY") : "") : null,
      },
    ];
  });
  found.sort(
    (a, b) =>
      byName.compare(a.lastName ?? "", b.lastName ?? "") ||
      byName.compare(a.firstName ?? "", b.firstName ?? ""),
  );
  if (query.includeHr) await addRecords(app, found);
  return found;
}

async function findCandidates(
  app: ServerApp,
  { examinedFrom, examinedUntil }: PatientQuery,
): Promise<PatientItem[]> {
  const { patient, hr } = app.models;
  const found: PatientItem[] = [];
  const load = async (chunk: PatientItem[]) => {
    await patient.batchLoadPatientData(chunk);
    // The load fills the chunk's items in place; ids that got no data are dropped here.
    found.push(...chunk.filter(({ data }) => data));
  };
  if (!examinedFrom && !examinedUntil) {
    for await (const chunk of patient.streamAllPatientIds(SLICE, true)) await load(chunk);
    return found;
  }
  // A patient with several visits in the range is loaded once; one visit that isn't cancelled is
  // enough.
  const seen = new Set<string>();
  const range = { examinedFrom: examinedFrom || EVER[0], examinedUntil: examinedUntil || EVER[1] };
  for await (const records of readStored(hr, range)) {
    for (const { patientId, state } of records) {
      if (patientId && !sameText(state, hrStates.canceled)) seen.add(patientId);
    }
  }
  const ids = [...seen];
  for (let start = 0; start < ids.length; start += SLICE) {
    await load(ids.slice(start, start + SLICE).map((id) => ({ id })));
  }
  return found;
}

function isWanted(
  patient: Patient | undefined,
  { bornFrom, bornUntil, nonsk, billTo }: PatientQuery,
): boolean {
  if (!patient) return false;
  if (bornFrom || bornUntil) {
    const born = toDate(patient.birthDate);
    // With a bound set, an unreadable birth date leaves the patient out; without bounds the date
    // isn't looked at.
    if (Number.isNaN(born.getTime())) return false;
    const day = formatDateTime(born, "YYYY-MM-DD");
    if (day <= (bornFrom || EVER[0]) || day >= (bornUntil || EVER[1])) return false;
  }
  if (nonsk !== undefined) {
    const isForeigner = getCharakterPoistenca(patient.code) !== charakterPat.normal;
    // With nonsk 0 a foreigner gives true !== false and is left out; with 1 the others are.
    if (isForeigner !== (nonsk !== 0)) return false;
  }
  return !billTo || sameText(patient.billTo, billTo);
}

async function collectInfos(app: ServerApp, patients: PatientItem[]): Promise<InfosByCode> {
  const { patientInfo } = app.models;
  // Exactly 2000 patients are still looked up by their codes; from 2001 on all information is
  // read.
  if (patients.length > FEW) return patientInfo.collectInfosForAll();
  const identities = Object.keys(app.get("pzsConfig") ?? {});
  return patientInfo.collectInfoByCodes(
    patients.map(({ data }) => data?.code),
    identities,
  );
}

async function addRecords(app: ServerApp, patients: QueriedPatient[]): Promise<void> {
  for (let start = 0; start < patients.length; start += SLICE) {
    const part = patients.slice(start, start + SLICE);
    const items = part.map((patient): PatientItem => ({ id: patient.id ?? "" }));
    await app.models.patient.batchLoadPatientHrs(items);
    // Items lie in the order of the part, so the index joins the records to their patient; one
    // without records gets an empty list.
    for (const [index, patient] of part.entries()) patient.__ = { hrs: items[index]?.hrs ?? [] };
  }
}
