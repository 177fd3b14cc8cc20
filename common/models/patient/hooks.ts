import { createLogger } from "../../../lib/logger.ts";
import type { Changeset, HookContext } from "../../../lib/rest/index.ts";
import { makeHxError } from "../../../lib/utils.ts";
import { rcDigits } from "../../../shared/clever-utils.ts";
import { sameText } from "../../../shared/scalar.ts";
import type { ServerMessage } from "../../../shared/types/plugin.ts";
import { takeBack } from "./duplicity.ts";
import type { StoredPatient } from "./model.ts";
import { tellSharedNumber } from "./shared-number.ts";

type Context = HookContext<StoredPatient>;

const log = createLogger("patient");

/** Initial imports fill an empty database: nothing is compared, nobody is told. */
const isImported = ({ app, options }: Context): boolean =>
  Boolean(app.get("importMode") || options["importMode"]);

export async function beforeSave(ctx: Context): Promise<void> {
  const { app, instance, currentInstance, data } = ctx;
  const saved = instance ?? (data as Partial<StoredPatient> | undefined);
  const patient = instance ?? currentInstance;
  if (!saved || !patient) throw makeHxError("prazdna instancia!");
  delete saved["@my"];
  setRcClean(saved, instance ? undefined : currentInstance);
  if (isImported(ctx)) return;
  try {
    await app.models.patient.checkForDuplicity("code" in saved ? saved.code : patient.code, patient.id);
  } catch (error) {
    // The window has given it to the visit that is being written: there it would stay somebody else's.
    if (currentInstance) handToVisits(ctx, { ...currentInstance, ...saved }, currentInstance);
    throw error;
  }
}

/** The patient's open visits go on with his card. Nobody waits for one that is just being closed. */
function handToVisits({ app, options }: Context, former: StoredPatient, card: StoredPatient): void {
  const { id: patientId = "", code, billTo = "0" } = card;
  const change = { patientId, former: { code: former.code, billTo: former.billTo }, card: { code, billTo } };
  void orLog(patientId, () => app.models.hr.changeCard(change, options));
}

/** Laboratories know a patient by the digits of his birth number alone. */
function setRcClean(saved: Partial<StoredPatient>, current: Partial<StoredPatient> | undefined): void {
  const rc = "rc" in saved ? saved.rc : current?.rc;
  const clean = rcDigits(rc);
  if (clean) saved.rcClean = clean;
  else if (current?.rcClean) saved.rcClean = "";
  else delete saved.rcClean;
}

export async function afterSave(ctx: Context): Promise<void> {
  const { app, instance, currentInstance, isNewInstance, options } = ctx;
  if (!instance || isImported(ctx)) return;
  try {
    // Another writer of the database may have been faster.
    await app.models.patient.checkForDuplicity(instance.code, instance.id);
  } catch (error) {
    await takeBack(ctx);
    throw error;
  }
  if (isNewInstance) tellPlugins(ctx, { msg: "DATA_PATIENT_NEW", payload: { patient: instance } }, options);
  const hasNewCode = currentInstance && currentInstance.code !== instance.code;
  if (hasNewCode) {
    await orLog(instance.id, () => app.models.patientInfo.moveInfos(currentInstance.code, instance.code));
    await orLog(instance.id, () => app.models.stack.moveEntry(currentInstance.code, instance.code));
    const { id: patientId, code } = instance;
    app.get("hxToUI")?.("PATIENT_CODE_CHANGED", { patientId, old: currentInstance.code, code });
  }
  if (!options["bulkRun"]) void orLog(instance.id, () => tellSharedNumber(ctx));
  const hasNewPayer = currentInstance && !sameText(currentInstance.billTo, instance.billTo ?? "0");
  if ((hasNewCode || hasNewPayer) && !options["bulkRun"]) handToVisits(ctx, currentInstance, instance);
  // Other windows hear of his new insurer or address with it; an import has thousands of patients.
  if (hasNewCode || (currentInstance && !options["bulkRun"]))
    app.models.patientInfo.debouncedRebuildInfo(instance.id, null);
  if (app.get("hoooked") !== false && !options["bulkRun"]) await keepIndexCurrent(ctx, instance.id);
}

export async function afterDelete(ctx: Context): Promise<void> {
  const { app, currentInstance } = ctx;
  if (!currentInstance) return;
  const { id, code } = currentInstance;
  await app.models.deleteLog.logDeletion(ctx);
  // The next patient with this code must not inherit anything.
  if (code) await orLog(id, () => app.models.patientInfo.destroyAll({ patientCode: code }));
  await keepIndexCurrent(ctx, id);
}

function keepIndexCurrent({ app }: Context, id: string): Promise<void> {
  return orLog(id, () => app.get("qzSources").getSourceCtlBySourceId("pacient").rebuildAllIndexesOn([id]));
}

/** The patient himself is stored, or gone, whatever becomes of what follows from it. */
async function orLog(patientId: string, consequence: () => Promise<unknown>): Promise<void> {
  try {
    await consequence();
  } catch (error) {
    log.error({ err: error }, "patient %s: what follows from his card is not current", patientId);
  }
}

/** Hears of every save that changes the insurer, the code or the birth number of a known patient. */
export function onChanged(changeset: Changeset<StoredPatient>, ctx: Context): void {
  for (const [id, oldValues] of Object.entries(changeset.oldValues)) {
    const payload = { patient: changeset.newRecord[id], oldValues, changed: Object.keys(oldValues) };
    tellPlugins(ctx, { msg: "DATA_PATIENT_CHANGE", payload }, changeset);
  }
}

function tellPlugins(
  { app }: Context,
  message: ServerMessage,
  { identity, sparkId }: { identity?: string; sparkId?: string },
): void {
  // Patients that come in during the start are older than the plugins.
  app
    .get("msgToHx")?.({ ...message, identity }, { uiId: sparkId, ci: identity })
    .catch((error) => log.error({ err: error }, "%s did not reach the plugins", message.msg));
}
