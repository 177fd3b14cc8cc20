import type { Readable } from "node:stream";
import { setTimeout as wait } from "node:timers/promises";
import { streamModels } from "../../../lib/model-helper.ts";
import { OneAfterAnother, writesInTurn } from "../../../lib/one-after-another.ts";
import {
  type CallOptions,
  defineModel,
  type FindOptions,
  type Instance,
  type Model,
} from "../../../lib/rest/index.ts";
import { runProcedure } from "../../../lib/tests/run.ts";
import type { TestReport } from "../../../lib/tests/types.ts";
import type { AlterTask } from "../../../shared/types/alter-task.ts";
import type { PredpisResult } from "../../../shared/types/plugin.ts";
import type { Hr } from "../../../shared/types/record.ts";
import { alterRecord, alterRecords, takeAnswers } from "./alter.ts";
import { changeCard, type NewCard } from "./card.ts";
import {
  changeUnderWay,
  endChange,
  failChange,
  hasUnstoredAnswers,
  isOutdated,
  onChanged,
  shareRefusal,
} from "./close.ts";
import { applyCmd, type HrCommand } from "./commands.ts";
import { afterDelete, afterSave, beforeSave, isoTime } from "./hooks.ts";
import * as methods from "./methods.ts";
import { type HrQuery, type QueriedHr, queryHrs, readStored } from "./query.ts";
import { batchLoadHrReporting, type StreamedHr, streamFind } from "./streams.ts";
import { firstTimeStamp } from "./time-stamp.ts";

export interface HrOperations {
  queryHrs(query: HrQuery): Promise<QueriedHr[]>;
  /** Runs the named bulk procedure over the records of the query; without `allowWrite` it only reports. */
  testHrs(query: HrQuery, procedure: string, allowWrite?: boolean): Promise<TestReport | [string]>;
  /** One alteration of one record; gives the record as it is stored then. */
  doAlter(task: AlterTask, options?: CallOptions): Promise<Instance<Hr>>;
  /** Alterations one after another, up to the first failure. */
  alterHr(tasks: AlterTask[], speakToUi: boolean, options: CallOptions): Promise<void>;
  /**
   * Writes what an insurer answered after the close into the record as it is then, and shows it in the windows. Ends
   * behind every save that is under way; gives the record, nothing when it is gone.
   */
  takeAnswers(recordId: string, results: PredpisResult[]): Promise<Instance<Hr> | undefined>;
  /** Hands today's open visits of a patient on to his new insurer, under his new code. */
  changeCard(change: NewCard, options?: CallOptions): Promise<void>;
  /** Alters many whole records for the bulk procedures. */
  applyCmd(command: HrCommand, options?: CallOptions): Promise<void>;
  /** Every record as `StreamedDoc`, one by one or a list for each `limit` documents that were read. */
  streamAllHrs(docIds?: null, limit?: number, inBatch?: boolean): Readable;
  /** `StreamedHr` items of one query, one by one or in lists. */
  streamFind(filter: FindOptions, chunkSize?: number | false): Readable;
  batchLoadHrReporting(chunk: StreamedHr[]): Promise<StreamedHr[]>;
  /** Two records with the same key may be the same visit. A doctor can have several of one time. */
  makeImportKey(record: Hr): string;
}

declare module "../../../lib/application.ts" {
  interface Models {
    hr: Model<Hr> & HrOperations;
  }
}

/** A visit record. Closing it hands its prescriptions to the plugins: `close.ts`. */
export const hr = defineModel<Hr, HrOperations>({
  name: "hr",
  plural: "hrs",
  database: "ambdata",
  tag: "hr",
  required: ["time", "ownerId", "type"],
  timeStampOnCreate: firstTimeStamp,
  changed: { properties: ["state"], when: "before", onChanged },
  designDocs: {
    hr: {
      views: {
        byPatientId: {
          map: "function (doc) { if (doc.loopbackModel === 'hr') emit(doc.patientId, null); }",
        },
        byDate: {
          map: "function (doc) { if (doc.loopbackModel === 'hr') emit(doc.time, doc.patientId); }",
        },
      },
    },
  },
  hooks: { beforeSave, afterSave, afterDelete },
  methods,
  operations: (model) => {
    const turns = new OneAfterAnother();
    return {
      ...writesOfRecords(model, turns),
      queryHrs: (query) => queryHrs(model, query),
      testHrs: (query, procedure, allowWrite = false) =>
        runProcedure(model.app, procedure, readStored(model, query), allowWrite),
      doAlter: (task, options) => alterRecord(model, turns, task, options),
      alterHr: (tasks, speakToUi, options) => alterRecords(model, turns, tasks, speakToUi, options),
      takeAnswers: (recordId, results) => takeAnswers(model, turns, recordId, results),
      changeCard: (change, options) => changeCard(model, turns, change, options),
      applyCmd: (command, options) => applyCmd(model, command, options),
      streamAllHrs: (_docIds, limit = 5000, inBatch = false) => streamModels<Hr>(model, limit, inBatch),
      streamFind: (filter, chunkSize) => streamFind(model, filter, chunkSize),
      batchLoadHrReporting: (chunk) => batchLoadHrReporting(model, chunk),
      makeImportKey: ({ patientId, time, ownerId }) => `${patientId}/${isoTime(time) ?? time}/${ownerId}`,
    };
  },
});

const TRIES = 4;
const PAUSE = 500;

/** The insurers have registered the prescriptions: a database that is just starting again must not lose that. */
async function insist<R>(id: string, write: () => Promise<R>): Promise<R> {
  for (let tries = 1; ; tries++) {
    try {
      return await write();
    } catch (error) {
      if (tries === TRIES || !hasUnstoredAnswers(id)) throw error;
      await wait(PAUSE);
    }
  }
}

/** Saves wait for a close or cancel that is under way. One that it has overtaken gets the record as it is now. */
function writesOfRecords(model: Model<Hr>, turns: OneAfterAnother) {
  const writes = writesInTurn(model, turns);
  const save = <D extends Partial<Hr>>(
    id: string,
    data: D,
    options: CallOptions | undefined,
    write: (data: D) => Promise<Instance<Hr>>,
  ) => {
    const change = changeUnderWay(id);
    return turns.run(id, async () => {
      try {
        const mayUndo = data.state !== undefined && !options?.skipChanged;
        const stored = mayUndo ? await model.findById(id) : undefined;
        if (stored && isOutdated(data, stored)) return stored;
        const shared = change ? shareRefusal(data, change) : data;
        // What the insurers answered is news to the window that has sent it.
        if (stored && shared !== data && options?.ifMatch) return stored;
        return await insist(id, () => write(shared));
      } catch (error) {
        failChange(id);
        throw error;
      } finally {
        endChange(id);
      }
    });
  };
  return {
    ...writes,
    updateAttributes: (id: string, data: Partial<Hr>, options?: CallOptions) =>
      save(id, data, options, (merged) => writes.updateAttributes(id, merged, options)),
    replaceById: (id: string, data: Partial<Hr>, options?: CallOptions) =>
      save(id, data, options, (merged) => writes.replaceById(id, merged, options)),
    upsert: (data: Partial<Hr>, options?: CallOptions) =>
      data.id === undefined
        ? writes.upsert(data, options)
        : save(data.id, data, options, (merged) => writes.upsert(merged, options)),
  };
}
