import type { ParsedSearchQuery } from "../../shared/clever-data.ts";
import { analyzePatientCode } from "../../shared/clever-utils.ts";
import { allCountries } from "../../shared/cs-countries.ts";
import { asText } from "../../shared/scalar.ts";
import type { Hr, Patient } from "../../shared/types/record.ts";
import type { ServerApp } from "../application.ts";
import { openDatabase, pAllDocs, pBulkDocs, queryView, RefusedDocuments } from "../db/client.ts";
import { statusOf } from "../db/store-error.ts";
import type { StoredDoc, ViewOptions, ViewResult } from "../db/types.ts";
import { slices } from "../lists.ts";
import { createLogger } from "../logger.ts";
import { OneAfterAnother } from "../one-after-another.ts";
import { exportPatient } from "../patient-imports/export.ts";
import { itemNotFound } from "./code-list.ts";
import { conditionsOf, wholeOnly } from "./conditions.ts";
import type { CustomPrices } from "./lists/vykon.ts";
import { render } from "./rendering.ts";
import type { SearchOptions, SearchSource } from "./source.ts";
import { type Entry, TermIndex } from "./term-index.ts";
import { TermStore } from "./term-store.ts";
import { foldCode, foldHint, orderOf, wordsOf } from "./text.ts";
import type { ClassOptions, SearchItem, SourceResult } from "./types.ts";

export type PatientItem = StoredDoc & Patient & { id: string };
type PlainRecord = Omit<Hr, "_id" | "_rev">;

const PATIENTS_AT_A_TIME = 200;
const hints = new Set(["kod", "rc", "tel", "mail"]);
const log = createLogger("codesystem");

/** Supplements that the general insurer pays with certain services. */
const supplements: { [ipp: string]: string } = {
  IPP1: "60 62 63 60R 503 504 505",
  IPP2: "1544A 1594 1240 820 822 825",
  IPP3: "3286 3288 3306 3335 3337 867 869 3351 3364 841 842 845",
};

/** Names under which patients' countries are also stored. */
const longNames: { [name: string]: string } = {
  "slovenská republika": "SK",
  "česká republika": "CZ",
  "maďarská republika": "HU",
  "poľská republika": "PL",
  "rakúska republika": "AT",
};

/** The stored patients, found from the moment in which they are saved. */
export class PatientSource implements SearchSource {
  readonly id = "pacient";
  readonly database = "ambdata";
  readonly #app: ServerApp;
  readonly #store = new TermStore("pacient", 1000);
  readonly #index = new TermIndex();
  readonly #cache = new Map<string, Promise<PatientItem | undefined>>();
  readonly #turns = new OneAfterAnother();
  #loading: Promise<void> | undefined;
  #checking: Promise<void> = Promise.resolve();

  constructor(app: ServerApp) {
    this.#app = app;
  }

  defineRendering(): ClassOptions {
    return {
      props: render({
        "payloadSlim.props.birthDate": { label: "nar.", format: "date" },
        "payloadSlim.props.comment": { label: "Poznámka", data: { plugin: "comment" } },
        "info.lastHr": { label: "posledná návšteva", format: "date" },
        "info.kapitovany": { label: "kapitovaný", format: "YesNo" },
        "info.disp": { label: "dispenzarizovaný", format: "YesNo" },
      }),
      detail: render({ displayName: "meno", displayCode1: "kód" }, "Pacient"),
    };
  }

  /** Windows search the records of a patient themselves; the class only needs its line of properties. */
  supportAdditionalClassIds(): { [classId: string]: ClassOptions } {
    return { zz_section: { props: render({ "displayProps.qty": { label: false } }), detail: false } };
  }

  // Stored documents: of patients, and of their records, which lie in the same database

  async getItemById(id: string): Promise<PatientItem> {
    const patient = await this.#read(id);
    if (!patient) throw itemNotFound(id);
    return patient;
  }

  getItemByIdCached(id: string): Promise<PatientItem | undefined> {
    let patient = this.#cache.get(id);
    if (!patient) {
      patient = this.#read(id);
      this.#cache.set(id, patient);
      patient.catch(() => this.#cache.delete(id));
    }
    return patient;
  }

  cleanupCache(): void {
    this.#cache.clear();
  }

  async #read(id: string): Promise<PatientItem | undefined> {
    if (!id) return undefined;
    try {
      return { ...(await openDatabase(this.database).get(id)), id };
    } catch (error) {
      if (statusOf(error) === 404) return undefined;
      throw error;
    }
  }

  /** Missing and removed documents are passed over. */
  async fetchAllDocs(ids: string[]): Promise<StoredDoc[]> {
    if (ids.length === 0) return [];
    const { rows } = await pAllDocs(this.database, { keys: ids, include_docs: true });
    return rows.flatMap(({ doc }) => doc ?? []);
  }

  /** `view` is "hr/byDate" and the like. */
  queryView(view: string, options?: ViewOptions): Promise<ViewResult> {
    const [model = "", name = ""] = view.split("/");
    return queryView(this.database, model, name, options);
  }

  async getSomeHrs(patientId: string, ids: string[]): Promise<PlainRecord[]> {
    const docs = await this.fetchAllDocs(ids);
    return docs.filter((doc) => doc["patientId"] === patientId).map(withoutRevision);
  }

  async getAllHrs(patientId: string): Promise<PlainRecord[]> {
    const { rows } = await this.queryView("hr/byPatientId", { key: patientId, include_docs: true });
    return rows.flatMap(({ doc }) => (doc ? [withoutRevision(doc)] : []));
  }

  exportToJson(patientId: string, hrIds?: string[] | null): Promise<object> {
    return exportPatient(this.#app, patientId, hrIds);
  }

  async removeRevision(id: string, rev: string): Promise<void> {
    await openDatabase(this.database).remove(id, rev);
  }

  async removeByIds(ids: string[]): Promise<void> {
    const docs = await this.fetchAllDocs(ids);
    await this.bulkUpdate(docs.map(({ _id, _rev }) => ({ _id, _rev, _deleted: true })));
  }

  /** Writes whole documents in one go; fails when one is refused. */
  async bulkUpdate(docs: object[]): Promise<void> {
    const refused = (await pBulkDocs(this.database, docs)).filter(({ error }) => error);
    if (refused.length > 0) throw new RefusedDocuments(this.database, refused);
  }

  // What claims need to know of a patient

  getRc({ rc }: Pick<Patient, "rc">): string | false {
    return rc || false;
  }

  getSex({ gender }: { gender?: unknown }): string {
    return asText(gender).charAt(0).toUpperCase();
  }

  getCountryCode(patient: { country?: unknown } | undefined, { code }: { code?: string }): string {
    const { stat } = analyzePatientCode(code);
    if (stat) return stat;
    const name = asText(patient?.country).trim().toLowerCase();
    return longNames[name] ?? allCountries.find(({ v }) => v.toLowerCase() === name)?.code ?? "";
  }

  getIPP(_period: unknown, insurer: unknown, service: unknown): { code: string; count: 1 } | null {
    if (!asText(insurer).startsWith("25")) return null;
    const code = Object.keys(supplements).find((ipp) =>
      supplements[ipp]?.split(" ").includes(asText(service)),
    );
    return code ? { code, count: 1 } : null;
  }

  /** The practice's own prices of services: it keeps none. */
  async getCustomVykony(): Promise<CustomPrices | undefined> {
    return undefined;
  }

  // Search

  async search(queries: ParsedSearchQuery[], { limit }: SearchOptions): Promise<SourceResult> {
    await this.load();
    const { items, all } = this.#index.find(
      queries.flatMap((query) => conditionsOf(query, hints) ?? []),
      limit,
    );
    return { items: items.map((item) => JSON.parse(item)), all };
  }

  async itemsByIds(ids: string[]): Promise<{ [id: string]: SearchItem }> {
    const docs = await this.fetchAllDocs(ids);
    return Object.fromEntries(
      docs.filter(isPatient).map((doc) => [doc._id, toResult(doc as unknown as PatientItem)]),
    );
  }

  /** The index whose documents hold, under "$kod=" and a code, the ids of its patients. */
  getDefaultTermEngine(): TermStore {
    return this.#store;
  }

  /** Makes the patients found by what they are now; ends when the index would survive the end of the server. */
  async rebuildAllIndexesOn(ids: string[], callback?: (error: unknown) => void): Promise<void> {
    const done = this.load().then(() => this.#update(ids));
    if (!callback) return done;
    done.then(() => callback(null), callback);
  }

  load(): Promise<void> {
    this.#loading ??= this.#load().catch((error) => {
      this.#loading = undefined;
      throw error;
    });
    return this.#loading;
  }

  async rebuild(): Promise<void> {
    this.cleanupCache();
    await this.load();
    await this.checked();
    await this.#compare(true);
    await this.#storeAll();
  }

  /** Ends when what was stored has been compared with the patients, and what is in memory is stored. */
  async checked(): Promise<void> {
    await this.#checking.catch(() => {});
  }

  async #load(): Promise<void> {
    const isWhole = await this.#store.isWhole(this.database);
    if (isWhole) await this.#store.read((entry) => this.#index.put(entry));
    else await this.#compare(false);
    // Restored databases, imports and a crash between two writes leave patients that the index doesn't know.
    this.#checking = isWhole ? this.#compare(false, true) : this.#storeAll();
    this.#checking.catch((error) => log.error({ err: error }, "the patients' index is not current"));
  }

  /** Makes the entries of changed patients anew, or those of all. */
  async #compare(all: boolean, alsoStored = false): Promise<void> {
    const gone = new Set(this.#index.ids());
    const isKnown = !all && gone.size > 0;
    const update = (ids: string[]) =>
      alsoStored ? this.#update(ids) : this.#turns.run("", () => this.#remember(ids));
    const pages = this.#app.models.patient?.streamAllPatientIds(PATIENTS_AT_A_TIME, true) ?? [];
    for await (const page of pages as AsyncIterable<{ id: string }[]>) {
      const ids = page.map(({ id }) => id);
      await update(isKnown ? await this.#changedOf(ids) : ids);
      for (const id of ids) gone.delete(id);
    }
    // Who was saved in the meantime is among them too, and stays.
    await update([...gone]);
  }

  async #changedOf(ids: string[]): Promise<string[]> {
    const { rows } = await pAllDocs(this.database, { keys: ids });
    return rows.flatMap(({ id, value }) => (this.#index.revisionOf(id) === value?.rev ? [] : id));
  }

  /** One after another: patients with one code share a leaf, and the last state must be the one that stays. */
  #update(ids: string[]): Promise<void> {
    return this.#turns.run("", async () => {
      const leaves = new Set(ids.flatMap((id) => this.#leavesOf(id)));
      await this.#remember(ids);
      for (const id of ids) for (const leaf of this.#leavesOf(id)) leaves.add(leaf);
      await this.#storeLeaves([...leaves]);
    });
  }

  /** Makes the patients found by what is stored of them now. */
  async #remember(ids: string[]): Promise<void> {
    const patients = new Map((await this.fetchAllDocs(ids)).filter(isPatient).map((doc) => [doc._id, doc]));
    for (const id of ids) {
      this.#cache.delete(id);
      const patient = patients.get(id);
      if (patient) this.#index.put(entryOf(patient as unknown as PatientItem));
      else this.#index.remove(id);
    }
  }

  #leavesOf(id: string): string[] {
    return this.#index.termsOf(id).filter((term) => term.startsWith("$kod="));
  }

  /** In portions, so that a patient who is saved meanwhile doesn't wait for all the others. */
  async #storeAll(): Promise<void> {
    for (const ids of slices(this.#index.ids(), PATIENTS_AT_A_TIME)) {
      await this.#turns.run("", () => {
        const leaves = new Set(ids.flatMap((id) => this.#leavesOf(id)));
        return this.#storeLeaves([...leaves]);
      });
    }
    await this.#store.keepOnly((leaf) => this.#index.entriesOf(leaf).length > 0);
    await this.#store.markWhole(this.database);
  }

  #storeLeaves(ids: string[]): Promise<void> {
    return this.#store.write(
      ids.map((_id) => {
        const entries = this.#index.entriesOf(_id);
        return { _id, docIds: entries.map(({ id }) => id), entries };
      }),
    );
  }
}

const isPatient = (doc: StoredDoc): boolean => doc.loopbackModel === "patient";
const leafOf = (code: unknown): string => `$kod=${foldCode(asText(code))}`;

function withoutRevision({ _id, _rev, ...record }: StoredDoc): PlainRecord {
  return record as PlainRecord;
}

function toResult(patient: PatientItem): SearchItem {
  const { _id, code, title, firstName, lastName, birthDate, comment, address, postcode, city } = patient;
  const street = [asText(address), [postcode, city].map(asText).filter(Boolean).join(" ")];
  return {
    sourceId: "pacient",
    classId: "pacient",
    itemId: _id,
    displayName: [lastName, firstName].filter(Boolean).join(" "),
    displaySubtitle: asText(title),
    displayCode1: asText(code),
    displayDesc1: street.filter(Boolean).join(", "),
    displayProps: {},
    payloadSlim: {
      ids: { id: _id, code },
      props: { title, firstName, lastName, birthDate, comment: Boolean(comment) },
    },
  };
}

function entryOf(patient: PatientItem): Entry {
  const { _id, _rev, code, rc, rcClean, firstName, lastName, title, telephone, email } = patient;
  const item = toResult(patient);
  const values: [hint: string, value: unknown][] = [
    ["rc", rc || rcClean],
    // Fields that hold a patient look him up by the id of his document.
    [wholeOnly("rc"), foldCode(_id)],
    // Imported patients may have several in one text.
    ...asText(telephone)
      .split(/[,;]/)
      .map((number): [string, unknown] => ["tel", number]),
    ["mail", email],
  ];
  const terms = values.flatMap(([hint, value]) => {
    const text = foldHint(hint, asText(value));
    return text ? `$${hint}=${text}` : [];
  });
  const words = [lastName, firstName, title].flatMap((text) => wordsOf(asText(text)));
  return {
    id: _id,
    order: orderOf(item.displayName),
    terms: [...new Set([...words, leafOf(code), ...terms])].join("\n"),
    item: JSON.stringify(item),
    ...(_rev && { rev: _rev }),
  };
}
