/** The template language in this window. Loaded when the first template is asked for. */
import type { EditorMultiCtl } from "../../../lib/qzeditors/editor-multi/index.ts";
import { writtenAnew } from "../../../lib/qzeditors/sections/index.ts";
import {
  patientContext,
  type TemplateContext,
  TemplateParser,
} from "../../../lib/qzeditors/templates/index.ts";
import type { LabConfig } from "../../../shared/dekurz-to-text.ts";
import type { Patient } from "../../../shared/types/record.ts";
import { Store } from "../features/store-adaptor.ts";
import { inSlices } from "../libs/give-way.ts";
import { selConfigLabDef, selCurrentUserIdentity } from "../reducers/current-user.ts";
import {
  selCurrentPatient,
  selCurrentPatientIsKapitovany,
  selCurrentPatientSessionId,
  selCurrentPatientValidSessions,
} from "../reducers/patient.ts";
import templates from "../sagas/apis/templates.ts";
import { patchHistorySections, templateToHtml } from "./session-editor-helpers.ts";
import { qzDispatchUiMessage } from "./ui-helpers.ts";

/** Nothing while no patient is open. */
export function getCurrentPatientContext(): TemplateContext | undefined {
  // Read once, so that the patient, his records and the open session all come from the same state.
  const state = Store.instance.getState();
  const patient = selCurrentPatient(state);
  if (!patient) return undefined;
  return patientContext({
    identity: selCurrentUserIdentity(state),
    patient: patient as Patient,
    isCapitated: selCurrentPatientIsKapitovany(state),
    records: selCurrentPatientValidSessions(state),
    sessionKey: selCurrentPatientSessionId(state),
  });
}

/**
 * One parser serves the whole window. Its callbacks read the store when they are called, so it
 * need not be made again when another patient is opened.
 */
export const templateParser = new TemplateParser({
  templatesApi: templates,
  getCurrentPatientContext,
  // The call inside goes to the imported function, not to this method, which has the same name.
  async templateToHtml(template, opts) {
    // The cast checks nothing: callers must pass the editor itself, since its kinds are read here
    // and the section definitions are bound to it.
    const editor = opts as EditorMultiCtl;
    return writtenAnew(await templateToHtml({ ...template }, editor), editor.kinds.all(), "template");
  },
  patchHistorySections,
  selConfigLabDef: () => selConfigLabDef(Store.instance.getState()) as LabConfig | false,
  qzDispatchUiMessage,
});

/** Without a patient, all of them. */
export async function offeredForCurrentPatient<Row extends { doc: { if?: string } }>(
  rows: readonly Row[],
): Promise<Row[]> {
  // Taken once before the loop, so all rows are judged by the same patient even if another is
  // opened during the waits.
  const patient = getCurrentPatientContext();
  if (!patient) return [...rows];
  const offered: Row[] = [];
  const giveWay = inSlices();
  // One row after another, which keeps the given order. A condition that rejects ends the whole
  // call, without a partial list.
  for (const row of rows) {
    if (await templateParser.isOffered(row.doc.if, patient)) offered.push(row);
    await giveWay();
  }
  return offered;
}
