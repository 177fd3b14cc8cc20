import { defineModel, type Model } from "../../../lib/rest/index.ts";
import type { HrReporting } from "../../../shared/types/record.ts";

export interface HrReportingOperations {
  /** Copies with the same key are the same one: an import stores it once. */
  makeImportKey(copy: HrReporting): string;
}

declare module "../../../lib/application.ts" {
  interface Models {
    hrReporting: Model<HrReporting> & HrReportingOperations;
  }
}

/** The corrected copy of a visit record, as it was reported to an insurer. */
export const hrReporting = defineModel<HrReporting, HrReportingOperations>({
  name: "hrReporting",
  plural: "hrReportings",
  database: "ambdata",
  tag: "hr-r",
  required: ["type"],
  timeStampOnChange: true,
  designDocs: {
    hrReporting: {
      views: {
        byOriginHrId: {
          map: "function (doc) { if (doc.loopbackModel === 'hr-r') emit(doc.originHrId, null); }",
        },
      },
    },
  },
  hooks: { afterDelete: (ctx) => ctx.app.models.deleteLog.logDeletion(ctx) },
  operations: () => ({ makeImportKey: ({ originHrId, mode }) => `${originHrId}/${mode}` }),
});
