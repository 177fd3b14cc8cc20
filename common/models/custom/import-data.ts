/*
 * Picks the function that reads an upload by the import's type, hands it the file, the parameters
 * and the call, and passes its result back unchanged.
 */
import { reimportForWindow } from "../../../lib/patient-imports/reimport.ts";
import type { Call, UploadedFile } from "../../../lib/rest/index.ts";
import { makeHxError } from "../../../lib/utils.ts";

type Params = { [name: string]: unknown };
type Importer = (file: UploadedFile, params: Params | undefined, call: Call) => Promise<unknown>;

const importers: { [type: string]: Importer } = {
  ical: (file, params, { app }) => app.models.appointment.importIcal(file.path, params),

  // An upload has no name on the disk, and the name tells how to read it.
  "xlsx-patients": ({ path, name }, params, call) =>
    reimportForWindow(call, path, { ...params, fileName: name }),
};

export async function importData(
  type: string,
  file: UploadedFile,
  params: Params | undefined,
  call: Call,
): Promise<unknown> {
  // A bare lookup would also find inherited members: "toString" would get past the check below and
  // be called as an importer.
  const importer = Object.hasOwn(importers, type) ? importers[type] : undefined;
  if (!importer) throw makeHxError(`neznámy typ importu "${type}"`);
  return importer(file, params, call);
}
