/*
 * Declares the HTTP routes of the visit records: each names its path and arguments, and its
 * handler passes them on. Most of the work lies in the operations of `app.models.hr` or in a
 * function beside it; the two reporting routes work on `hrReporting` directly. `model.ts` takes
 * this module in whole as `methods`, so whatever is exported here reaches `defineModel`. Two
 * imports are renamed because the routes carry the same names.
 */
import { demand } from "../../../lib/permission.ts";
import { arg, method } from "../../../lib/rest/index.ts";
import { makeHxError } from "../../../lib/utils.ts";
import { bulkProcedures } from "../../../shared/bulk-procedures.ts";
import { mergeHrReporting } from "../../../shared/clever-data.ts";
import { HrHelper } from "../../../shared/hr-helper.ts";
import type { AlterTask } from "../../../shared/types/alter-task.ts";
import type { Hr } from "../../../shared/types/record.ts";
import { fixHrs as fixAll } from "./fix.ts";
import { insertHrByPatientCode as insertByCode } from "./insert.ts";

export const queryHrs = method({
  route: "GET /query",
  accepts: {
    examinedFrom: arg.string(),
    examinedUntil: arg.string(),
    billTo: arg.string().optional(),
    hrState: arg.string().optional(),
    patientId: arg.string().optional(),
    ownerId: arg.string().optional(),
    filterSections: arg.texts().optional(),
    enrich: arg.boolean().default(true),
  },
  handler: (query, { app }) => app.models.hr.queryHrs(query),
});

export const testHrs = method({
  route: "GET /test",
  accepts: {
    examinedFrom: arg.string(),
    examinedUntil: arg.string(),
    billTo: arg.string().optional(),
    patientId: arg.string().optional(),
    procedure: arg.string(),
    allowWrite: arg.boolean().default(false),
  },
  // Taking out `procedure` and `allowWrite` leaves just the filter that selects the records.
  handler: async ({ procedure, allowWrite, ...query }, call) => {
    await demand(call, { roles: ["admin"] });
    // Asked on top of the admin role, and before any record is read.
    await demand(call, bulkProcedures.find(({ code }) => code === procedure)?.perm);
    return call.app.models.hr.testHrs(query, procedure, allowWrite);
  },
});

/**
 * With `pushToExisting`, results join an uncancelled record of the same patient, day and type, and
 * the answer is null; otherwise a new record is stored and returned.
 */
export const insertHrByPatientCode = method({
  route: "POST /byPatientCode",
  accepts: {
    patientCode: arg.string(),
    data: arg.object<Hr>(),
    fallbackToRc: arg.boolean().default(false),
    pushToExisting: arg.boolean().default(false),
  },
  handler: (incoming, { app, options }) => insertByCode(app, incoming, options),
});

export const alterHr = method({
  route: "POST /alter",
  accepts: { bulkPayload: arg.list<AlterTask>(), speakToUi: arg.boolean().default(true) },
  handler: ({ bulkPayload, speakToUi }, { app, options }) =>
    app.models.hr.alterHr(bulkPayload, speakToUi, options),
});

export const fixHrs = method({
  route: "POST /fix",
  handler: (_args, { app, req }) => fixAll(app.models.hr, req),
});

/** Once ran free tests. Callers still get their answer. */
export const qFree = method({ route: "GET /q", accepts: { testFn: arg.string() }, handler: () => undefined });

export const destroyReportingByHrId = method({
  route: "DELETE /:hrId/reporting",
  accepts: { hrId: arg.string() },
  handler: async ({ hrId }, { app, options }) => {
    // Goes by `originHrId`, so the visit itself stays.
    await app.models.hrReporting.destroyAll({ originHrId: hrId }, options);
  },
});

export const testReportingMerge = method({
  route: "GET /testReportingMerge",
  accepts: { hrId: arg.string(), mode: arg.string() },
  handler: async ({ hrId, mode }, { app }) => {
    const hr = await app.models.hr.getById(hrId);
    const copy = await app.models.hrReporting.findOne({ where: { originHrId: hrId } });
    if (!copy) throw makeHxError(`hr '${hrId}' has no reporting copy`);
    // Merging into a clone keeps `copy.data` as it was read, so the answer can show it beside the
    // merged result. The handler saves nothing.
    const merged = mergeHrReporting(mode, hr, structuredClone(copy), new HrHelper(hr).getMaxOrder());
    return { orig: hr.data, reporting: copy.data, merged: merged.data };
  },
});
