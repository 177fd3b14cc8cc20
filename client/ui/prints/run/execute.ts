import { handsRest } from "../../commands/ui-helpers.ts";
import { handleErrorFromApi } from "../../features/errors.ts";
import { qzSafeNet } from "../../features/journal.ts";
import { Store } from "../../features/store-adaptor.ts";
import { isTyping } from "../../libs/key-line.ts";
import { sagaReloadPatientIfExists, selCurrentPatientId } from "../../reducers/patient.ts";
import type { PrintSearchItem } from "../definition.ts";
import { finishJob, type JobData, startJob } from "./job.ts";
import { openPrintWindow } from "./report-window.ts";

/** Whoever has waited so long for his print has gone on with something else. */
const longestWait = 2000;

/** False: it has done everything itself, or it has failed and the user knows. */
async function addedData(
  item: PrintSearchItem,
  data: JobData,
  openSettings: (() => void) | undefined,
): Promise<object | false> {
  try {
    return (await item.payloadSlim.mergeDataOnExecFn?.(item, data)) ?? {};
  } catch (error) {
    await handleErrorFromApi(item.displayName, error);
    openSettings?.();
    return false;
  }
}

function reloadPatient(): void {
  const { instance: store } = Store;
  const patientId = selCurrentPatientId(store.getState());
  if (patientId) store.dispatch(sagaReloadPatientIfExists({ patientId }));
}

/** From the chosen entry to its report window. A failure is reported under the print's title. */
export async function executePrint(
  item: PrintSearchItem,
  openSettings?: () => void,
  isExport = false,
): Promise<void> {
  const { displayName: title, payloadSlim } = item;
  const chosenAt = performance.now();
  void handleErrorFromApi(title);
  try {
    const job = startJob(item, isExport);
    // What goes onto a patient's card is written down on this workstation, too.
    const { s } = job.data;
    if (payloadSlim.src === "zaznam-vysetrenia") qzSafeNet("p", s, s?.id ?? null);
    const added = await addedData(item, job.data, openSettings);
    if (!added) return;
    if ("reloadCurrentPatientIfExists" in added && added.reloadCurrentPatientIfExists) reloadPatient();
    const finished = await finishJob(job, added);
    // The window would take the rest of his sentence.
    if (performance.now() - chosenAt > longestWait && isTyping()) await handsRest();
    await openPrintWindow(finished);
  } catch (error) {
    await handleErrorFromApi(title, error);
  }
}
