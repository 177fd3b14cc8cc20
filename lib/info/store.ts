/*
 * Keeps one document per doctor identity and patient, with both in its id. Windows change single
 * documents through a merge function, while rebuilds write computed keys in bulk. Both read the
 * document first, write against the revision read and, on a conflict, start again from the newer
 * one, so neither loses what the other wrote. The readers gather documents into a map from patient
 * code to the infos by identity.
 */
import { isDeepStrictEqual } from "node:util";
import { statusOf } from "../db/store-error.ts";
import { pAllDocs, pBulkDocs, pQueryView, type StreamedDoc, streamModels } from "../model-helper.ts";
import type { OneAfterAnother } from "../one-after-another.ts";
import type { Model } from "../rest/index.ts";
import type { DerivedInfo, Infos, InfosByCode, PatientInfo, PatientInfoDoc } from "./types.ts";

type InfoModel = Model<PatientInfoDoc>;

export interface UpsertedInfo {
  patientInfo: PatientInfo;
  wasModified: boolean;
}

/**
 * Attempts for one document or slice before a conflict is reported as an error.
 */
const TRIES = 10;
const PAGE = 1000;
/** Documents between two calls of `progress`. */
const REPORTED = 10_000;
/** Documents of one bulk write. */
const SLICE = 1001;

/** Keys that a rebuild computes; all others belong to the windows. */
const derivedKeys = [
  "rules",
  "lastHr",
  "lmVisits",
  "lastLab",
  "kapLog",
  "kapitovany",
  "tdLog",
  "disp",
  "appos",
] as const satisfies (keyof DerivedInfo)[];

export const makeIdPerIdentity = (identity: string, patientCode: string): string =>
  `${identity}/${patientCode}`;
/**
 * Splits at the first slash: an identity must not contain one, a patient code may. "a@b/12/3"
 * gives "a@b" and "12/3".
 */
export const parseIdentity = (id: string): string => id.slice(0, id.indexOf("/"));
const parseCode = (id: string): string => id.slice(id.indexOf("/") + 1);

/**
 * A document that doesn't exist counts as empty information.
 */
export const stripInfo = (document: object | null | undefined): PatientInfo =>
  (document as Partial<PatientInfoDoc> | undefined)?.info ?? {};

/** What a rebuild found, over what it leaves alone. */
export function layDerived(old: PatientInfo, derived: DerivedInfo): PatientInfo {
  // Computed keys go first, so one that the rebuild no longer finds disappears: {disp, print} with
  // a derived {lastHr} becomes {print, lastHr}. The copy leaves the old object intact for the
  // comparison in writeSlice.
  const kept = { ...old };
  for (const key of derivedKeys) delete kept[key];
  return { ...kept, ...derived };
}

/**
 * Reads, changes and writes the information of one identity; `merge` gets a copy of the old one. Nothing is written
 * when nothing changed.
 */
export function doUpsertInfoPerIdentity(
  model: InfoModel,
  turns: OneAfterAnother,
  identity: string,
  patientCode: string,
  merge: (old: PatientInfo) => PatientInfo | Promise<PatientInfo>,
): Promise<UpsertedInfo> {
  // Changes of the same document wait for each other; those of different documents don't.
  const id = makeIdPerIdentity(identity, patientCode);
  return turns.run(id, async () => {
    for (let tries = 1; ; tries++) {
      const stored = await model.findById(id);
      const old = stripInfo(stored);
      // The clone lets the merge change its argument without spoiling the comparison below. After
      // a conflict the merge runs again on newer data, so it must bear being called repeatedly.
      const patientInfo = await merge(structuredClone(old));
      // A document not stored yet is created even when the merge returns nothing new.
      if (stored && isDeepStrictEqual(patientInfo, old)) return { patientInfo, wasModified: false };
      const doc = { patientCode, info: patientInfo, ...(stored?._rev && { _rev: stored._rev }) };
      try {
        if (stored) await model.replaceById(id, doc, { checkRevision: true });
        else await model.create({ id, ...doc });
        return { patientInfo, wasModified: true };
      } catch (error) {
        // A bulk write was faster: what it found must not be lost.
        if (statusOf(error) !== 409 || tries >= TRIES) throw error;
      }
    }
  });
}

export interface DerivedDoc {
  identity: string;
  patientCode: string;
  derived: DerivedInfo;
}

/** Writes what was computed for many patients, each over its document as it is at that moment. */
export async function storeDerived(model: InfoModel, documents: DerivedDoc[]): Promise<void> {
  for (let start = 0; start < documents.length; start += SLICE) {
    // Keyed by document id; of duplicates within a slice the last one counts. 2500 documents make
    // slices of 1001, 1001 and 498.
    let open = new Map(
      documents
        .slice(start, start + SLICE)
        .map((document) => [makeIdPerIdentity(document.identity, document.patientCode), document]),
    );
    // Each round takes only the documents refused in the one before and reads them anew.
    for (let tries = 1; open.size > 0; tries++) {
      const refused = await writeSlice(model, open);
      // A conflict is tolerated until the tenth try, any other failure not even once. What was
      // written before the error stays written.
      const error = refused.find(({ status }) => status !== 409 || tries >= TRIES);
      if (error) throw new Error(`patient information ${error.id} was not written: ${error.message}`);
      open = new Map(refused.map(({ id }) => [id, open.get(id)!]));
    }
  }
}

/**
 * Returns the refused rows only; an empty list means that the slice is done.
 */
async function writeSlice(model: InfoModel, documents: Map<string, DerivedDoc>) {
  const { rows } = await pAllDocs(model, { keys: [...documents.keys()], include_docs: true });
  const stored = new Map(rows.flatMap(({ doc }) => (doc ? [[doc._id, doc]] : [])));
  const changed = [...documents].flatMap(([_id, { patientCode, derived }]) => {
    const old = stored.get(_id);
    const info = layDerived(stripInfo(old), derived);
    // Unchanged documents are left out and so get no new revision.
    if (old && isDeepStrictEqual(info, old["info"])) return [];
    // The old document is spread first for its revision and its other fields. The bulk call works
    // on raw documents, so the model's tag is set here.
    return [{ ...old, _id, loopbackModel: model.definition.tag, patientCode, info }];
  });
  const results = changed.length > 0 ? await pBulkDocs(model, changed) : [];
  return results.filter(({ error }) => error);
}

/** The information on these patients, of these identities alone. */
export async function collectInfoByCodes(
  model: InfoModel,
  codes: unknown[],
  identities: string[],
): Promise<InfosByCode> {
  // Drops empty codes and duplicates; 7 and "7" become one key.
  const keys = [...new Set(codes.filter(Boolean).map(String))];
  const { rows } = await pQueryView(model, "byPatientCode", { keys, include_docs: true });
  const found: InfosByCode = new Map();
  for (const { id, doc } of rows) {
    const identity = parseIdentity(id);
    // The view is asked by patient code only, so other identities are sorted out here.
    if (doc && identities.includes(identity)) addInfo(found, identity, parseCode(id), stripInfo(doc));
  }
  return found;
}

/** All stored information, or that of one identity. `progress` gets the count since its last call. */
export async function collectInfosForAll(
  model: InfoModel,
  identity?: string | null,
  progress?: (count: number) => void,
): Promise<InfosByCode> {
  const found: InfosByCode = new Map();
  let count = 0;
  for await (const page of streamModels<PatientInfoDoc>(model, PAGE, true)) {
    const documents = page as StreamedDoc<PatientInfoDoc>[];
    for (const { id, data } of documents) {
      const owner = parseIdentity(id);
      if (!identity || owner === identity) addInfo(found, owner, parseCode(id), stripInfo(data));
    }
    // Counts all documents read, including those of identities not wanted. With full pages, 12,500
    // documents report 10,000 and then 2500.
    count += documents.length;
    if (count < REPORTED) continue;
    progress?.(count);
    count = 0;
  }
  // Reports the rest, which may be 0.
  progress?.(count);
  return found;
}

function addInfo(found: InfosByCode, identity: string, patientCode: string, info: PatientInfo): void {
  const infos: Infos = found.get(patientCode) ?? {};
  infos[identity] = info;
  found.set(patientCode, infos);
}
