/*
 * Declares the appointment routes: each names its path and arguments and passes them to the model,
 * where the work is done. Only the name of an export file is checked here, before the model gets
 * it. `options` go along with the calls that change appointments, not with queries and exports.
 */
import type { ServerApp } from "../../../lib/application.ts";
import { resolveDataFile } from "../../../lib/data-file.ts";
import { arg, method } from "../../../lib/rest/index.ts";
import { makeHxError } from "../../../lib/utils.ts";

export const sourceCreate = method({
  route: "POST /:source",
  accepts: { source: arg.string(), data: arg.body<object>() },
  handler: ({ source, data }, { app, options }) => app.models.appointment.sourceCreate(source, data, options),
});

/**
 * The body tells which appointment is meant: by `id` for "calendar", by `objId` for "session".
 */
export const sourceReplaceById = method({
  route: "PUT /:source/:id",
  accepts: { source: arg.string(), data: arg.body<object>() },
  handler: ({ source, data }, { app, options }) =>
    app.models.appointment.sourceReplaceById(source, data, options),
});

export const sourceDeleteById = method({
  route: "DELETE /:source/:id",
  accepts: { source: arg.string(), id: arg.string() },
  handler: ({ source, id }, { app, options }) => app.models.appointment.sourceDeleteById(source, id, options),
});

export const queryAppointments = method({
  route: "GET /query",
  accepts: { dateFrom: arg.string(), dateTo: arg.string(), patientData: arg.boolean().optional() },
  handler: ({ dateFrom, dateTo, patientData }, { app }) =>
    app.models.appointment.queryAppointments(dateFrom, dateTo, patientData),
});

/** For a patient who is being deleted: nobody needs his information anew. */
export const deleteByPatientId = method({
  route: "DELETE /byPatientId",
  accepts: { patientId: arg.string() },
  handler: async ({ patientId }, { app, options }) => {
    await app.models.appointment.destroyAll({ patientId }, options);
  },
});

/** Another file, such as a stored attachment, must not be written over. */
function calendarFile(app: ServerApp, name: string): string {
  // The ending is checked on the resolved path, the one that will be written.
  const path = resolveDataFile(app, name, ["tmp"]);
  if (!path.endsWith(".ics")) throw makeHxError(`súbor "${name}" nie je kalendár (.ics)`);
  return path;
}

export const exportAppointments = method({
  route: "GET /export",
  accepts: {
    dateFrom: arg.string().optional(),
    dateTo: arg.string().optional(),
    file: arg.string().optional(),
  },
  // An empty `file` counts as none, and the export then uses its own name, appointments.ics.
  handler: ({ dateFrom, dateTo, file }, { app }) =>
    app.models.appointment.exportIcal(dateFrom, dateTo, file ? calendarFile(app, file) : undefined),
});
