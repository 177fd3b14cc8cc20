import { mkdir } from "node:fs/promises";
import { Notifier, Reporter } from "../../../lib/notifier.ts";
import { type ReimportParams, reimportPatients } from "../../../lib/patient-imports/reimport.ts";
import type { Call, UploadedFile } from "../../../lib/rest/index.ts";
import { deliverTo, makeHxError } from "../../../lib/utils.ts";

type Params = { [name: string]: unknown };
type Importer = (file: UploadedFile, params: Params | undefined, call: Call) => Promise<unknown>;

const importers: { [type: string]: Importer } = {
  ical: (file, params, { app }) => app.models.appointment.importIcal(file.path, params),

  async "xlsx-patients"({ path, name }, params, { app, options, req }) {
    const notifier = new Notifier(app, "reimport", req, deliverTo.onlyForEmitter);
    const reporter = new Reporter({ notifier });
    try {
      // An upload has no name on the disk, and the name tells how to read it.
      const named: ReimportParams = { ...params, fileName: name };
      await reimportPatients(app, path, named, reporter, options);
    } finally {
      await mkdir(app.olvaPath("tmp"), { recursive: true });
      reporter.dumpToFile(app.olvaPath("tmp", "patient-import-errors.json"));
    }
  },
};

export async function importData(
  type: string,
  file: UploadedFile,
  params: Params | undefined,
  call: Call,
): Promise<void> {
  const importer = Object.hasOwn(importers, type) ? importers[type] : undefined;
  if (!importer) throw makeHxError(`neznámy typ importu "${type}"`);
  await importer(file, params, call);
}
