/*
 * Maps REST calls to operations of the patientInfo model. The identity comes from the call
 * options, never from an argument, so a caller reads and updates under his own identity; without
 * one the call ends as a bad request before the model is asked. DELETE passes a filter of the code
 * alone, so it concerns the documents of all identities.
 */
import { createLogger } from "../../../lib/logger.ts";
import { arg, badRequest, type CallOptions, method } from "../../../lib/rest/index.ts";

const log = createLogger("patient-info");
const patientCode = arg.string();

const identityOf = ({ identity }: CallOptions): string => {
  if (!identity) throw badRequest("the header identity is missing");
  return identity;
};

export const getByPatientCode = method({
  route: "GET /byCode",
  accepts: { patientCode },
  handler: ({ patientCode }, { app, options }) =>
    app.models.patientInfo.getMergedInfo(identityOf(options), patientCode),
});

export const postByPatientCode = method({
  route: "POST /byCode",
  accepts: { patientCode },
  handler: ({ patientCode }, { app, options }) =>
    app.models.patientInfo.buildByPatientCode(patientCode, identityOf(options)),
});

export const updateInfoPerIdentity = method({
  route: "PUT /byCode",
  accepts: { patientCode, data: arg.object() },
  handler: async ({ patientCode, data }, { app, options }) => {
    await app.models.patientInfo.updateInfoPerIdentity(identityOf(options), patientCode, data);
    return null;
  },
});

export const destroyByPatientCode = method({
  route: "DELETE /byCode",
  accepts: { patientCode },
  handler: async ({ patientCode }, { app, options }) => {
    await app.models.patientInfo.destroyAll({ patientCode }, options);
  },
});

export const buildAll = method({
  route: "POST /build-all",
  access: "account:admin",
  timeout: 9_999_999,
  accepts: { wait: arg.boolean().default(false), speakToUi: arg.boolean().default(false) },
  handler: async ({ wait, speakToUi }, { app, req }) => {
    const building = app.models.patientInfo.buildAllOverwrite(speakToUi, req);
    // Without `wait` the answer goes out while the build still runs. Nobody awaits the promise
    // then, so it needs its own catch, or a failure would be an unhandled rejection.
    if (wait) await building;
    else building.catch((error) => log.error({ err: error }, "the full rebuild ended early"));
  },
});
