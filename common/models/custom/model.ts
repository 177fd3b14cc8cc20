import { defineModel, type Model, type Request } from "../../../lib/rest/index.ts";
import { makeHxError } from "../../../lib/utils.ts";
import * as methods from "./methods.ts";
import { rebuildViews } from "./rebuild-views.ts";

/** What maintenance notes for itself: documents of any form, under ids of their own. */
export interface CustomRecord {
  /** The place of the last upgrade that this database got; null: it counts as new. */
  lastApplied?: number | null;
}

export interface MaintenanceParams {
  /** Patients whose search entries are made anew; all of them when absent. */
  docIds?: string[];
}

export interface CustomOperations {
  /** Null when it is missing: then the database is new. */
  getPatchLastApplied(): Promise<number | null>;
  setPatchLastApplied(value: number | null): Promise<void>;
  /** "rebuild-views", "rebuild-info" or "rebuild-index-patient"; with a request its window sees how far it is. */
  runMaintenance(command: string, params?: MaintenanceParams | null, req?: Request): Promise<unknown>;
}

declare module "../../../lib/application.ts" {
  interface Models {
    custom: Model<CustomRecord> & CustomOperations;
  }
}

const patchLast = "custom/patch-last";

/** Maintenance of the practice's data. Its records lie among those of all models, so none has a generic route. */
export const custom = defineModel<CustomRecord, CustomOperations>({
  name: "custom",
  plural: "customs",
  database: "ambdata",
  generic: [],
  methods,
  operations: (model) => ({
    async getPatchLastApplied() {
      const record = await model.findById(patchLast);
      return record?.lastApplied ?? null;
    },
    async setPatchLastApplied(lastApplied) {
      await model.upsert({ id: patchLast, lastApplied });
    },
    async runMaintenance(command, params, req) {
      const { app } = model;
      if (command === "rebuild-views") return rebuildViews(app, req);
      if (command === "rebuild-info") return app.models.patientInfo.buildAllOverwrite(Boolean(req), req);
      if (command === "rebuild-index-patient") return rebuildPatientIndex(model, params?.docIds);
      throw makeHxError(`unsupported maintenance command "${command}"`);
    },
  }),
});

function rebuildPatientIndex({ app }: Model<CustomRecord>, docIds: string[] | undefined) {
  const patients = app.get("qzSources").getSourceCtlBySourceId("pacient");
  return docIds ? patients.rebuildAllIndexesOn(docIds) : patients.rebuild();
}
