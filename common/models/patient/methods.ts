/*
 * Declares the patient model's HTTP routes. Each export ties a route and its accepted arguments to
 * a handler, which gets the parsed arguments first and the call second, and leaves the work to a
 * library function or another model. `model.ts` spreads all exports into the model's `methods`, so
 * whatever is exported here becomes one of them. File names from callers pass through
 * `resolveDataFile` before an import gets them, and the caller's identity comes from the call's
 * options, not from an argument.
 */
import { resolveDataFile } from "../../../lib/data-file.ts";
import { actualize } from "../../../lib/info/actualize.ts";
import { viewPatient } from "../../../lib/info/patient-view.ts";
import { recapitate } from "../../../lib/info/recapitation.ts";
import { parseIdentity } from "../../../lib/info/store.ts";
import { exportPatient as doExport } from "../../../lib/patient-imports/export.ts";
import { importPatient as doImport } from "../../../lib/patient-imports/import.ts";
import { importPatientsFast } from "../../../lib/patient-imports/import-fast.ts";
import { type ReimportParams, reimportForWindow } from "../../../lib/patient-imports/reimport.ts";
import { demand } from "../../../lib/permission.ts";
import { arg, method } from "../../../lib/rest/index.ts";
import { queryPatient as find } from "./query.ts";

/**
 * `dryRun` is true unless the caller sends false, so leaving it out never asks for the real run.
 */
export const postRekap = method({
  route: "POST /rekap",
  timeout: 9_999_999,
  accepts: {
    fromLekar: arg.string(),
    toLekar: arg.string(),
    dFrom: arg.date(),
    dryRun: arg.boolean().default(true),
  },
  handler: async (move, call) => {
    // Awaited first: when the role is missing and this rejects, `recapitate` is not reached.
    await demand(call, { roles: ["admin"] });
    return recapitate(call.app, move, call.req);
  },
});

export const importPatientFast = method({
  route: "POST /import-fast",
  accepts: { fn: arg.texts() },
  // All names are resolved before the import is called, so one that throws stops the request
  // before the first file is imported.
  handler: async ({ fn }, { app }) => {
    await importPatientsFast(
      app,
      fn.map((name) => resolveDataFile(app, name)),
    );
  },
});

export const importPatient = method({
  route: "POST /import",
  accepts: {
    data: arg.object().optional(),
    fn: arg.string().optional(),
    handlePatient: arg.number().default(1),
    handleHr: arg.number().default(1),
    handleAppo: arg.number().default(1),
  },
  // `data` wins over `fn`. The rest pattern gathers the three `handle…` numbers into `modes`; an
  // argument added to `accepts` would land there too unless it is taken out by name.
  handler: ({ data, fn, ...modes }, { app, options }) =>
    doImport(app, data ?? (fn && resolveDataFile(app, fn)), modes, options),
});

export const exportPatient = method({
  route: "GET /export",
  accepts: {
    patientId: arg.string(),
    hrIds: arg.texts().default(null),
    excludePatient: arg.boolean().default(false),
  },
  handler: ({ patientId, hrIds, excludePatient }, { app }) => doExport(app, patientId, hrIds, excludePatient),
});

export const reimport = method({
  route: "GET /reimport",
  accepts: { fn: arg.string(), params: arg.object<ReimportParams>().default({}) },
  handler: ({ fn, params }, call) => reimportForWindow(call, resolveDataFile(call.app, fn), params),
});

/** Once ran free tests. Callers still get their answer. */
export const qFree = method({ route: "GET /q", accepts: { testFn: arg.string() }, handler: () => undefined });

export const queryPatient = method({
  route: "GET /query",
  accepts: {
    examinedFrom: arg.string().optional(),
    examinedUntil: arg.string().optional(),
    bornFrom: arg.string().optional(),
    bornUntil: arg.string().optional(),
    kapit: arg.number().optional(),
    nonsk: arg.number().optional(),
    billTo: arg.string().optional(),
    // Sent by windows, without a meaning.
    hasVD: arg.list().optional(),
    includeHr: arg.boolean().default(false),
  },
  handler: (query, { app, options }) => find(app, query, options.identity),
});

export const inspect = method({
  route: "GET /inspect",
  accepts: { codes: arg.texts(), identities: arg.texts().optional(), keys: arg.texts().optional() },
  handler: async ({ codes, identities, keys }, { app, options }) => {
    const own = options.identity ? [options.identity] : [];
    // An empty list counts like a missing one: both fall back to the caller's own identity, and to
    // an empty list when the call has none.
    const wanted = identities?.length ? identities : own;
    return actualize(await app.models.patientInfo.collectInfoByCodes(codes, wanted), keys);
  },
});

export const checkKapitovany = method({
  route: "GET /checkKapitovany",
  accepts: { patientCode: arg.string() },
  handler: async ({ patientCode }, { app }) => {
    // Without an info the answer is `{ identity: null }`, not an error. Otherwise the identity is
    // read out of the info's id.
    const info = await app.models.patientInfo.getInfoKapitovany(patientCode);
    return { identity: info ? parseIdentity(info.id) : null };
  },
});

export const patientInfo = method({
  route: "GET /info",
  accepts: {
    id: arg.string().optional(),
    code: arg.string().optional(),
    kind: arg.string().default("comment"),
    format: arg.string().optional(),
  },
  handler: (view, { app, options }) => viewPatient(app, view, options.identity),
});
