/*
 * Sends maintenance requests to the data server: rebuilding views and indexes, fixing models,
 * reading and setting a debug state, importing a file. Nothing is caught here, so failures reach
 * the caller.
 */
import { apiS } from "./endpoint.ts";

export const hxRebuildViews = () => apiS.get(["customs", "rebuild-views"]);
export const hxFixModels = () => apiS.post(["customs", "fix-models"]);
export const hxRebuildInfo = () => apiS.post(["patientInfos", "build-all"], { speakToUi: true });
export const hxRebuildIndexPatient = () =>
  apiS.post(["terminologyadmin", "index", "build"], { sourceId: "pacient" });
export const hxDbgStateGet = (state?: string) =>
  apiS.get<{ dbgState: string }>(["customs", "dbgState"], { state });
export const hxDbgStateSet = (state: string) => apiS.post(["customs", "dbgState"], { state });

export interface DataImport {
  file: File;
  /** The importer's name, such as "ical". */
  type: string;
  params?: object;
}

/**
 * Sent as a form because of the file; `params` goes as JSON text, since a form field holds no
 * object.
 */
export const hxImportData = ({ file, type, params }: DataImport): Promise<Response> => {
  const form = new FormData();
  form.append("file", file);
  form.append("type", type);
  if (params) form.append("params", JSON.stringify(params));
  return apiS.fetch("customs/import-data", { method: "POST", body: form });
};
