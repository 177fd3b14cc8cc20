/*
 * Reads visits in a span of time from the "byDate" view and narrows them in memory by patient,
 * doctor, insurer and state. queryHrs loads the documents at once, strips and cuts them, then
 * joins patients and doctors' names and, if asked to enrich, prices. readStored first takes only
 * ids from the view and loads the documents page by page, handing them on unchanged. Both pass
 * their records through the same isWanted, so a filter means the same in either.
 */
import type { ServerApp } from "../../../lib/application.ts";
import { rangeEnd, rangeStart } from "../../../lib/day-range.ts";
import { createLogger } from "../../../lib/logger.ts";
import { pAllDocs, pQueryView } from "../../../lib/model-helper.ts";
import type { Instance, Model } from "../../../lib/rest/index.ts";
import type { CustomPrices } from "../../../lib/sources/lists/vykon.ts";
import type { StoredHr } from "../../../lib/tests/types.ts";
import { buildCsLekarId } from "../../../shared/clever-data.ts";
import { hrStates } from "../../../shared/cs.ts";
import { asText, sameText } from "../../../shared/scalar.ts";
import type { DekurzJSON, Hr, Patient } from "../../../shared/types/record.ts";

/**
 * Only the two times reach the database; the other filters are applied afterwards, and one that is
 * missing or empty does not narrow anything. filterSections and enrich concern queryHrs alone.
 */
export interface HrQuery {
  /** A day ("YYYY-MM-DD") with all its hours, or a moment. */
  examinedFrom: string;
  /**
   * Inclusive: a day as the end covers its visits up to the next local midnight.
   */
  examinedUntil: string;
  /**
   * Compared as text, so a stored number 24 matches "24".
   */
  billTo?: string;
  /** "0" means all that are not closed. */
  hrState?: string;
  patientId?: string;
  ownerId?: string;
  filterSections?: string[];
  /** Adds points and prices of services, and leaves out records whose patient is gone. */
  enrich?: boolean;
}

/**
 * A patient's other fields stay out of the answer; a field that is needed there has to be added
 * here.
 */
const patientFields = [
  "rc",
  "code",
  "firstName",
  "lastName",
  "billTo",
  "telephone",
  "address",
  "city",
  "postcode",
  "email",
] as const;

export type QueriedHr = Instance<Hr> & {
  /**
   * Missing if the patient was not found, which is also how enriching recognises the records to
   * leave out.
   */
  _patient?: Partial<Pick<Patient, (typeof patientFields)[number]>>;
  /**
   * Undefined if neither the configuration nor the code list knows the doctor, and not set at all
   * without a patient.
   */
  _ownerName?: string;
};

/**
 * Documents loaded per page by readStored: 450 ids are read as 200, 200 and 50.
 */
const RECORDS = 200;

const log = createLogger("hr");

/** The visit book: records by the time of the visit, with their patients and the names of their doctors. */
export async function queryHrs(hr: Model<Hr>, query: HrQuery): Promise<QueriedHr[]> {
  const { app } = hr;
  const { enrich = true } = query;
  const { rows } = await pQueryView(hr, "byDate", {
    startkey: rangeStart(query.examinedFrom),
    endkey: rangeEnd(query.examinedUntil),
    include_docs: true,
  });
  // A row may come with an error, without a document or with a deleted one; such rows are skipped
  // instead of failing the query.
  const records = rows
    .flatMap(({ doc, error }) => (doc && !error && !doc._deleted ? [doc as unknown as QueriedHr] : []))
    .filter((record) => isWanted(record, query));
  // Sections are cut before prices are added, so if vv is not asked for, no service is looked up.
  for (const record of records) {
    record.id = record._id;
    delete record._rev;
    if (query.filterSections?.length) record.data = keepSections(record.data, query.filterSections);
  }

  // Neither lookup needs the other's result, so they run side by side.
  const [patients, names] = await Promise.all([loadPatients(app, records), loadOwnerNames(app, records)]);
  for (const record of records) {
    const patient = patients.get(asText(record.patientId));
    if (!patient) continue;
    record._patient = Object.fromEntries(patientFields.map((name) => [name, patient[name]]));
    record._ownerName = names.get(asText(record.ownerId));
  }
  // Here records without a patient are still included.
  if (!enrich) return records;
  const known = records.filter(({ _patient }) => _patient);
  await addPrices(app, known);
  return known;
}

/** The records of a query as they are stored, in the order of the visits: a few at a time, as there may be years of them. */
export async function* readStored(hr: Model<Hr>, query: HrQuery): AsyncGenerator<StoredHr[]> {
  // Fetched without documents, so that a span of years costs only a list of ids.
  const { rows } = await pQueryView(hr, "byDate", {
    startkey: rangeStart(query.examinedFrom),
    endkey: rangeEnd(query.examinedUntil),
  });
  // The view's value is the patient's id, so visits of others are sorted out before their
  // documents are read.
  const ids = rows.flatMap(({ id, value }) => (query.patientId && value !== query.patientId ? [] : id));
  for (let start = 0; start < ids.length; start += RECORDS) {
    const page = await pAllDocs(hr, { keys: ids.slice(start, start + RECORDS), include_docs: true });
    const records = page.rows.flatMap(({ doc }) => (doc && !doc._deleted ? [doc as StoredHr] : []));
    // The filters work on each page by itself, so a list may be shorter than the page, or empty.
    yield records.filter((record) => isWanted(record, query));
  }
}

/**
 * Filters add up: a record must meet each one that is given.
 */
function isWanted(record: Hr, { patientId, ownerId, billTo, hrState }: HrQuery): boolean {
  if (patientId && record.patientId !== patientId) return false;
  if (ownerId && record.ownerId !== ownerId) return false;
  if (billTo && !sameText(record.billTo, billTo)) return false;
  if (!hrState) return true;
  const state = Number(hrState);
  // State "0" lets canceled records through as well, since only closed ones are excluded; other
  // states must be equal.
  return state === hrStates.open ? record.state !== hrStates.closed : record.state === state;
}

function keepSections(data: DekurzJSON | undefined, codes: string[]): DekurzJSON {
  // Missing data gives an empty object, and codes that the record lacks add nothing.
  return Object.fromEntries(
    Object.entries(data ?? {}).filter(([code]) => codes.includes(code)),
  ) as DekurzJSON;
}

async function loadPatients(app: ServerApp, records: Hr[]): Promise<Map<string, Patient>> {
  // Several visits of one patient ask for him once; without any id the database is not asked.
  const ids = [...new Set(records.flatMap(({ patientId }) => patientId ?? []))];
  const patients = ids.length > 0 ? await app.models.patient.find({ where: { id: ids } }) : [];
  return new Map(patients.map((patient) => [patient.id, patient as Patient]));
}

/** Doctors of the practice by its configuration; former ones and substitutes by the doctors' code list. */
async function loadOwnerNames(app: ServerApp, records: Hr[]): Promise<Map<string, string | undefined>> {
  const ids = [...new Set(records.flatMap(({ ownerId }) => ownerId ?? []))];
  const own = app.get("configHelper").getAllLekarIdentities(ids);
  const names = new Map(Object.entries(own).map(([id, { name }]) => [id, name]));
  // Maps the code list's id back to the identity, because the list's documents know only their own
  // _id. An identity that lacks either half around "@" is passed over and stays without a name.
  const others = new Map(
    ids.flatMap((id) => {
      const [code, pzs] = id.split("@");
      return !names.has(id) && code && pzs ? [[buildCsLekarId(code, pzs), id] as const] : [];
    }),
  );
  if (others.size === 0) return names;
  const doctors = app.get("qzSources").getSourceCtlBySourceId("lekar");
  for (const doctor of await doctors.fetchAllDocs([...others.keys()])) {
    const id = others.get(doctor._id);
    if (id) names.set(id, doctor.displayName);
  }
  return names;
}

async function addPrices(app: ServerApp, records: Hr[]): Promise<void> {
  // Pairs each vv section with its record, since the price depends on the record's insurer. With
  // no sections at all, the sources are not touched.
  const sections = records.flatMap((record) =>
    (record.data?.vv ?? []).map((section) => ({ record, section })),
  );
  if (sections.length === 0) return;
  const custom = await loadOwnPrices(app);
  const services = app.get("qzSources").getSourceCtlBySourceId("vykon");
  for (const { record, section } of sections) {
    const field = section.value?.id;
    if (!field) continue;
    const code = asText(field.props?.id);
    const price = code ? await services.vvInfo(record.billTo, code, custom) : undefined;
    // Without a code or a price both become false, while a price of 0 stays 0 because ?? replaces
    // only null and undefined.
    field.props = { ...field.props, propBody: price?.body ?? false, propCena: price?.cena ?? false };
  }
}

/**
 * Own prices are optional: a failure is logged and the query goes on with undefined.
 */
async function loadOwnPrices(app: ServerApp): Promise<CustomPrices | undefined> {
  try {
    return await app.get("qzSources").getSourceCtlBySourceId("pacient").getCustomVykony();
  } catch (error) {
    log.warn({ err: error }, "the practice's own service prices are missing");
    return undefined;
  }
}
