import {
  batchAddPatientInfo,
  batchBuildInfoLog,
  batchEnsurePatientInfo,
  batchGetKapitovany,
  batchReduceIntoStats,
  type EnsureOptions,
  type PatientStats,
} from "../../../lib/info/batch.ts";
import { configuredDoctors } from "../../../lib/info/doctors.ts";
import { isByPresentRules, type RecordFacts } from "../../../lib/info/facts.ts";
import { buildAllOverwrite } from "../../../lib/info/full-rebuild.ts";
import { RebuildQueue } from "../../../lib/info/queue.ts";
import { announceInfo, buildByPatientCode } from "../../../lib/info/rebuild.ts";
import {
  collectInfoByCodes,
  collectInfosForAll,
  doUpsertInfoPerIdentity,
  makeIdPerIdentity,
  parseIdentity,
  stripInfo,
  type UpsertedInfo,
} from "../../../lib/info/store.ts";
import type { InfosByCode, PatientInfo, PatientInfoDoc, PatientItem } from "../../../lib/info/types.ts";
import { OneAfterAnother, writesInTurn } from "../../../lib/one-after-another.ts";
import { deepMerge } from "../../../lib/qzeditors/deep-merge.ts";
import { defineModel, type Instance, type Model, type Request } from "../../../lib/rest/index.ts";
import * as methods from "./methods.ts";

export interface PatientInfoOperations {
  /**
   * Queues a rebuild for all doctors; a burst of calls makes one. The windows of `identity`, without one all windows,
   * are told when it is done, others only of what changed for them.
   */
  debouncedRebuildInfo(patientId: string, identity: string | null | undefined): void;
  /** Does at once what is queued, and ends when it is done. */
  finishRebuilds(): Promise<void>;
  /** What the identity knows of the patient; built at once when there is nothing yet. Empty for an unknown patient. */
  getMergedInfo(identity: string | undefined, patientCode: string): Promise<PatientInfo>;
  /** Builds and announces the information of the identity, with `createForAll` that of all others too. */
  buildByPatientCode(
    patientCode: string,
    identity: string | undefined,
    createForAll?: boolean,
  ): Promise<PatientInfo>;
  /** Reads, merges and writes in one turn. `merge` gets a copy. */
  doUpsertInfoPerIdentity(
    identity: string,
    patientCode: string,
    merge: (old: PatientInfo) => PatientInfo | Promise<PatientInfo>,
  ): Promise<UpsertedInfo>;
  /** Merges the data deeply into the information and tells the windows when that changed it. */
  updateInfoPerIdentity(identity: string, patientCode: string, data: object): Promise<void>;
  /** Lets the information follow a patient to his new code. */
  moveInfos(oldCode: string, newCode: string): Promise<void>;
  stripInfo(document: object | null | undefined): PatientInfo;
  makeIdPerIdentity(identity: string, patientCode: string): string;
  /** The information that names the patient as capitated. */
  getInfoKapitovany(patientCode: string): Promise<Instance<PatientInfoDoc> | undefined>;
  /** The patient's information of a doctor, in every provider for which he works. */
  getInfoByLekarId(lekarId: string, patientCode: string): Promise<Instance<PatientInfoDoc>[]>;
  collectInfoByCodes(codes: unknown[], identities: string[]): Promise<InfosByCode>;
  collectInfosForAll(identity?: string | null, progress?: (count: number) => void): Promise<InfosByCode>;
  /** Builds the information of all patients for all doctors. */
  buildAllOverwrite(speakToUi: boolean, req?: Request): Promise<void>;

  batchAddPatientInfo(chunk: PatientItem[], stored: InfosByCode): PatientItem[];
  batchEnsurePatientInfo(
    chunk: PatientItem[],
    fromRecords?: Map<string, RecordFacts> | null,
    stored?: InfosByCode | null,
    options?: EnsureOptions,
  ): Promise<PatientItem[]>;
  batchGetKapitovany(chunk: PatientItem[], monthId: string): PatientItem[];
  batchBuildInfoLog(
    chunk: PatientItem[],
    monthId: string,
    log: { infoKey: string; sectionId: string },
  ): PatientItem[];
  batchReduceIntoStats(total: PatientStats, patient: PatientItem): PatientStats;
}

declare module "../../../lib/application.ts" {
  interface Models {
    patientInfo: Model<PatientInfoDoc> & PatientInfoOperations;
  }
}

/** What each doctor sees of a patient at a glance: computed from the records, never the master of any fact. */
export const patientInfo = defineModel<PatientInfoDoc, PatientInfoOperations>({
  name: "patientInfo",
  plural: "patientInfos",
  database: "amb-info",
  tag: "p-info",
  designDocs: {
    patientInfo: {
      views: {
        byPatientCode: {
          map: "function (doc) { if (doc.loopbackModel === 'p-info') emit(doc.patientCode, null); }",
        },
      },
    },
  },
  methods,
  operations,
});

function operations(model: Model<PatientInfoDoc>): PatientInfoOperations {
  const { app } = model;
  const turns = new OneAfterAnother();
  const queue = new RebuildQueue(app);
  const upsert: PatientInfoOperations["doUpsertInfoPerIdentity"] = (identity, patientCode, merge) =>
    doUpsertInfoPerIdentity(model, turns, identity, patientCode, merge);

  const getMergedInfo: PatientInfoOperations["getMergedInfo"] = async (identity, patientCode) => {
    if (!identity || !patientCode) return {};
    const stored = stripInfo(await model.findById(makeIdPerIdentity(identity, patientCode)));
    const doctor = configuredDoctors(app).find((one) => one.identity === identity);
    if (isByPresentRules(stored, doctor)) return stored;
    return (await buildByPatientCode(app, patientCode, identity, true)) ?? stored;
  };

  return {
    ...writesInTurn(model, turns),
    debouncedRebuildInfo: (patientId, identity) => void queue.request(patientId, identity ?? null),
    finishRebuilds: () => queue.finish(),
    getMergedInfo,
    buildByPatientCode: async (patientCode, identity, createForAll = false) =>
      (await buildByPatientCode(app, patientCode, identity, createForAll)) ?? {},
    doUpsertInfoPerIdentity: upsert,
    async updateInfoPerIdentity(identity, patientCode, data) {
      // Information that holds nothing but this data would pass for complete.
      await getMergedInfo(identity, patientCode);
      const merged = await upsert(identity, patientCode, (old) => deepMerge(old, data));
      if (merged.wasModified) announceInfo(app, identity, patientCode, merged.patientInfo);
    },
    async moveInfos(oldCode, newCode) {
      for (const { id, info } of await model.find({ where: { patientCode: oldCode } })) {
        await upsert(parseIdentity(id), newCode, (known) => ({ ...info, ...known }));
        await model.deleteById(id);
      }
    },
    stripInfo,
    makeIdPerIdentity,
    async getInfoKapitovany(patientCode) {
      const infos = await model.find({ where: { patientCode } });
      // The doctor from whom a patient was moved never ended the capitation himself: the latest one counts.
      const since = ({ id, info }: Instance<PatientInfoDoc>) =>
        info.kapLog?.findLast(({ ownerId }) => ownerId === parseIdentity(id))?.d ?? "";
      return infos
        .filter(({ info }) => info?.kapitovany)
        .reduce<Instance<PatientInfoDoc> | undefined>(
          (latest, one) => (latest && since(latest) >= since(one) ? latest : one),
          undefined,
        );
    },
    async getInfoByLekarId(lekarId, patientCode) {
      const infos = await model.find({ where: { patientCode } });
      return infos.filter(({ id }) => {
        const identity = parseIdentity(id);
        return identity === lekarId || identity.split("@")[0] === lekarId;
      });
    },
    collectInfoByCodes: (codes, identities) => collectInfoByCodes(model, codes, identities),
    // Claims begin with it: they must know what was saved a moment ago.
    collectInfosForAll: async (identity, progress) => {
      await queue.finish();
      return collectInfosForAll(model, identity, progress);
    },
    buildAllOverwrite: (speakToUi, req) => queue.during(() => buildAllOverwrite(app, speakToUi, req)),

    batchAddPatientInfo: (chunk, stored) => batchAddPatientInfo(app, chunk, stored),
    batchEnsurePatientInfo: (...args) => queue.during(() => batchEnsurePatientInfo(app, ...args)),
    batchGetKapitovany,
    batchBuildInfoLog,
    batchReduceIntoStats,
  };
}
