import PQueue from "p-queue";
import { asText } from "../../shared/scalar.ts";
import type { Hr } from "../../shared/types/record.ts";
import type { ServerApp } from "../application.ts";
import { createLogger } from "../logger.ts";
import { pQueryView } from "../model-helper.ts";
import { makeHxError } from "../utils.ts";
import { checkRelated, codeOf, listOf, readPatient, stripDocument } from "./document.ts";
import { appointmentOf, storeInfos } from "./import.ts";
import type { PatientJson } from "./types.ts";

const FILES_AT_ONCE = 4;

const log = createLogger("patient-import");

/** The database is empty: nothing is compared or announced. */
const initial = { importMode: true, skipChanged: true, bulkRun: true, keepsTimeStamp: true };

/** Fills an empty database with exported patients. All files are tried; the failed ones are named in the error. */
export async function importPatientsFast(app: ServerApp, fileNames: string[]): Promise<void> {
  const failedImports: { fn: string; err: string }[] = [];
  const ids: string[] = [];
  const codes = await storedCodes(app);
  const queue = new PQueue({ concurrency: FILES_AT_ONCE });
  await queue.addAll(
    fileNames.map((fn) => async () => {
      try {
        ids.push(await importFile(app, fn, codes));
      } catch (error) {
        log.error({ err: error }, "%s was not imported", fn);
        failedImports.push({ fn, err: (error as Error).message });
      }
    }),
  );
  await rebuildPatientIndex(app, ids);
  if (failedImports.length === 0) return;
  const names = failedImports.map(({ fn }) => fn).join(",");
  throw makeHxError(`Failed imports: ${names}`, 422, { failedImports });
}

/** In lower case, as patients are looked up. Asked for each file, they would make the import slow. */
async function storedCodes(app: ServerApp): Promise<Set<string>> {
  const { rows } = await pQueryView(app.models.patient, "byCode");
  return new Set(rows.map(({ key }) => asText(key)));
}

async function importFile(app: ServerApp, fileName: string, codes: Set<string>): Promise<string> {
  const { patient, related } = await readPatient(fileName);
  const code = codeOf(patient);
  checkRelated(app, related);
  const data = { ...(stripDocument(patient) as PatientJson), code };
  for (const name of ["firstName", "lastName"] as const) {
    if (data[name]) continue;
    log.warn("%s: %s is empty", fileName, name);
    data[name] = "???";
  }
  // Two cards of one code could not be saved any more.
  if (codes.has(code.toLowerCase())) throw makeHxError(`Duplicitný kód pacienta ${code}`);
  codes.add(code.toLowerCase());
  const { id } = await app.models.patient.create(data, initial);
  const records = listOf(related.hrs, "hrs");
  for (const record of records) {
    const { _reportings, ...properties } = stripDocument(record);
    await app.models.hr.create({ ...(properties as Hr), patientId: id }, initial);
  }
  for (const appointment of listOf(related.appointments, "appointments")) {
    await app.models.appointment.create(appointmentOf(appointment, id), initial);
  }
  await storeInfos(app, code, records, related.info);
  // Without any information it is built at the first look; this would pass for complete.
  if (related.info) app.models.patientInfo.debouncedRebuildInfo(id, null);
  return id;
}

/** Makes imported patients found. They are stored whatever becomes of it. */
export async function rebuildPatientIndex(app: ServerApp, docIds: string[]): Promise<void> {
  if (docIds.length === 0) return;
  try {
    await app.models.custom.runMaintenance("rebuild-index-patient", { docIds });
  } catch (error) {
    log.error({ err: error }, "the search index of the imported patients is not current");
  }
}
